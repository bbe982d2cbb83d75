import type { ProjectSettingsSection } from '@/workspace/outlet-context'
import { createAtomStore } from '@/core/stores/atom-store'

interface ArchiveUndo {
  /** Another one for each archive, also of the same thread. */
  key: string
  threadId: string
}

export interface WorktreeToRename {
  projectId: string
  sessionId: string
  branchName: string
}

interface ActionState {
  /** The thread or channel that is being archived. */
  archivingId: string | null
  archiveUndo: ArchiveUndo | null
  isCreatingThread: boolean
  /** The field for a new channel's name, another one for each press that calls for it; null while it isn't shown. */
  newTopicField: { key: string; isCreating: boolean; error: string | null } | null
  isNewProjectOpen: boolean
  projectSettings: ProjectSettingsSection | null
  worktreeToRename: WorktreeToRename | null
}

/** What the actions have under way: the layout and the dialogs show it. */
export const actionState = createAtomStore<ActionState>(() => ({
  archivingId: null,
  archiveUndo: null,
  isCreatingThread: false,
  newTopicField: null,
  isNewProjectOpen: false,
  projectSettings: null,
  worktreeToRename: null,
}))
