/**
 * What happens when an agent's version of a file meets one that has changed meanwhile: a copy stands beside the file
 * until somebody settles it. All open conflicts of a project show as one tab beside the conversation.
 */
import { type Artifact, ARTIFACT_TYPES } from '@/core/artifacts'
import { createAtomStore } from '@/core/stores/atom-store'
import type { FileConflict } from '../engine/message/chat-message'
import { fileConflictKey, openConflictsOf } from '../engine/message/file-conflicts'
import { artifactIdOf, ArtifactPanelStore } from './artifact-panel'

const conflictBatchArtifactId = (projectId: string): string => artifactIdOf('conflict-batch', projectId)

interface ConflictBatch {
  projectId: string
  conflicts: readonly FileConflict[]
  /** The conflict to show first. */
  activeKey?: string | undefined
  messageId?: string | undefined
  sessionId?: string | undefined
}

const buildConflictBatchArtifact = (batch: ConflictBatch): Artifact => ({
  id: conflictBatchArtifactId(batch.projectId),
  identifier: 'file-conflict-batch',
  type: ARTIFACT_TYPES.CONFLICT,
  title: `Merge conflicts (${batch.conflicts.length})`,
  content: '',
  conflicts: batch.conflicts,
  conflictProjectId: batch.projectId,
  conflictMessageId: batch.messageId,
  conflictSessionId: batch.sessionId,
  conflictFocusKey: batch.activeKey,
  lastUpdateTime: Date.now(),
})

/** The tab may come back by itself: nobody has dismissed it. */
const closeBatch = (projectId: string) =>
  ArtifactPanelStore.getState().closeTab(conflictBatchArtifactId(projectId), { dismiss: false })

function refreshConflictBatchArtifact(projectId: string, resolvedKey: string): void {
  const { artifacts, currentArtifactId, setArtifact, autoRevealArtifact } = ArtifactPanelStore.getState()
  const shown = artifacts.get(conflictBatchArtifactId(projectId))
  if (!shown) return
  const { conflictMessageId: messageId, conflictSessionId: sessionId } = shown
  const conflicts = openConflictsOf(messageId, (shown.conflicts ?? []) as readonly FileConflict[], [
    resolvedKey,
  ])
  if (conflicts.length === 0) {
    closeBatch(projectId)
    return
  }
  setArtifact(buildConflictBatchArtifact({ projectId, conflicts, messageId, sessionId }))
  if (currentArtifactId === shown.id) autoRevealArtifact(shown.id)
}

interface FileConflictState {
  /** Of the conflicts that the user has settled since the page was loaded. */
  resolvedKeys: readonly string[]
  /** Rises with each of them, for the views that show project files. */
  refreshNonce: number
  openConflicts: (batch: ConflictBatch) => void
  markResolved: (conflict: FileConflict, projectId: string, messageId?: string) => void
}

export const useFileConflictStore = createAtomStore<FileConflictState>((set, get) => ({
  resolvedKeys: [],
  refreshNonce: 0,
  openConflicts: (batch) => {
    const conflicts = openConflictsOf(batch.messageId, batch.conflicts, get().resolvedKeys)
    if (conflicts.length === 0) {
      closeBatch(batch.projectId)
      return
    }
    const artifact = buildConflictBatchArtifact({ ...batch, conflicts })
    const { setArtifact, openArtifact } = ArtifactPanelStore.getState()
    setArtifact(artifact, { fromUser: true })
    openArtifact(artifact.id)
  },
  markResolved: (conflict, projectId, messageId) => {
    const key = fileConflictKey(messageId, conflict)
    set(({ resolvedKeys, refreshNonce }) => ({
      resolvedKeys: resolvedKeys.includes(key) ? resolvedKeys : [...resolvedKeys, key],
      refreshNonce: refreshNonce + 1,
    }))
    refreshConflictBatchArtifact(projectId, key)
  },
}))
