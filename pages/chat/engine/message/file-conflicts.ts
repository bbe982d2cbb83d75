/** What happens when an agent's version of a file meets one that has changed meanwhile: a copy stands beside the file. */
import { isRecord, textValue } from '@/core/json-record'
import type { FileConflict } from './chat-message'

type ConflictPlace = Pick<FileConflict, 'path' | 'conflictPath'>

/** The same file may be contested again, and another message tells of that. */
export const fileConflictKey = (
  messageId: string | undefined,
  { path, conflictPath }: ConflictPlace,
): string => [messageId, path, conflictPath].join('\0')

/** Without those that were settled, here or elsewhere. */
export const openConflictsOf = (
  messageId: string | undefined,
  conflicts: readonly FileConflict[],
  resolvedKeys: readonly string[],
): FileConflict[] =>
  conflicts.filter(
    (conflict) => !conflict.resolution && !resolvedKeys.includes(fileConflictKey(messageId, conflict)),
  )

/** As the backend tells of them. One that lacks a path says nothing. */
export const fileConflictsOf = (entries: unknown): FileConflict[] =>
  (Array.isArray(entries) ? entries.filter(isRecord) : []).flatMap((entry) => {
    const path = textValue(entry.path)
    const conflictPath = textValue(entry.conflict_path)
    return path && conflictPath ? [{ path, conflictPath, reason: textValue(entry.reason) }] : []
  })
