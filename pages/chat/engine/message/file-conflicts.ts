/** What happens when an agent's version of a file meets one that has changed meanwhile: a copy stands beside the file. */
import type { FileConflict } from './chat-message'

export type ConflictPlace = Pick<FileConflict, 'path' | 'conflictPath'>

export const fileConflictKey = ({ path, conflictPath }: ConflictPlace): string => `${path}\0${conflictPath}`

/** Without those that were settled, here or elsewhere. */
export const openConflictsOf = (
  conflicts: readonly FileConflict[],
  resolvedKeys: readonly string[],
): FileConflict[] =>
  conflicts.filter((conflict) => !conflict.resolution && !resolvedKeys.includes(fileConflictKey(conflict)))
