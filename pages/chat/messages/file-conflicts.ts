import { createAtomStore } from '@/core/stores/atom-store'

/** An agent's version of a file met one that had changed meanwhile; a copy stands beside the file. */
export interface FileConflict {
  path: string
  conflictPath: string
}

export const fileConflictKey = ({ path, conflictPath }: FileConflict): string => `${path}\0${conflictPath}`

interface FileConflictState {
  /** Of the conflicts that the user has settled since the page was loaded. */
  resolvedKeys: readonly string[]
  /** Rises with each of them, for the views that show project files. */
  refreshNonce: number
  markResolved: (conflict: FileConflict) => void
}

export const useFileConflictStore = createAtomStore<FileConflictState>((set) => ({
  resolvedKeys: [],
  refreshNonce: 0,
  markResolved: (conflict) =>
    set(({ resolvedKeys, refreshNonce }) => ({
      resolvedKeys: [...new Set([...resolvedKeys, fileConflictKey(conflict)])],
      refreshNonce: refreshNonce + 1,
    })),
}))
