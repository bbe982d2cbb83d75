/** What happens when an agent's version of a file meets one that has changed meanwhile: a copy stands beside the file. */
import { isRecord, textValue } from '@/core/json-record'
import type { FileConflict } from './chat-message'

export type ConflictPlace = Pick<FileConflict, 'path' | 'conflictPath'>

export const fileConflictKey = ({ path, conflictPath }: ConflictPlace): string => `${path}\0${conflictPath}`

/** Without those that were settled, here or elsewhere. */
export const openConflictsOf = (
  conflicts: readonly FileConflict[],
  resolvedKeys: readonly string[],
): FileConflict[] =>
  conflicts.filter((conflict) => !conflict.resolution && !resolvedKeys.includes(fileConflictKey(conflict)))

/** As the backend tells of them. One that lacks a path says nothing. */
export const fileConflictsOf = (entries: unknown): FileConflict[] =>
  (Array.isArray(entries) ? entries.filter(isRecord) : []).flatMap((entry) => {
    const path = textValue(entry.path)
    const conflictPath = textValue(entry.conflict_path)
    const reason = textValue(entry.reason)
    return path && conflictPath ? [{ path, conflictPath, ...(reason && { reason }) }] : []
  })
