import type { DashboardOutletContext } from '@/core/data/outlet-context'

/** What a row says of the conversation that it shows. */
export interface ThreadRef {
  threadId: string
  threadType: 'topic' | 'agent'
  /** Only agent threads have one. */
  projectId?: string | undefined
}

/** What the actions change in the layout. */
export interface ShellActionsInput {
  selectedProjectId: string | null
  setSelectedProjectId: (projectId: string | null) => void
  /** Turns the project panel to its threads. */
  showThreadsPanel: () => void
  /** Has the files tab load anew. */
  reloadProjectFiles: () => void
  unpinThread: (threadId: string) => void
  /** Expands the sidebar and opens its channels section. */
  revealChannels: () => void
}

/** The field in the sidebar in which a new channel is named. */
export interface NewTopicField {
  isCreating: boolean
  error: string | null
  onSubmit: (title: string) => Promise<void>
  onCancel: () => void
}

export interface ArchiveUndo {
  /** New for every archive. */
  key: string
  threadId: string
}

export interface ShellActions extends Pick<
  DashboardOutletContext,
  | 'openNewTopic'
  | 'openProjectSettings'
  | 'draftAgentProjectId'
  | 'draftResetKey'
  | 'commitDraftAgent'
  | 'openNewAgent'
> {
  /** Rejects when it fails, so that the row becomes usable again. */
  onArchiveThread: (thread: ThreadRef) => Promise<void>
  onForkThread: (thread: Pick<ThreadRef, 'threadId' | 'projectId'>) => Promise<void>
  /** The renames reject when they fail; the field that asked shows why. */
  onRenameThread: (thread: Pick<ThreadRef, 'threadId' | 'threadType'> & { title: string }) => Promise<void>
  onRenameProject: (projectId: string, name: string) => Promise<void>
  onRestoreThread: (threadId: string) => Promise<void>
  onDeleteThreadPermanently: (threadId: string) => Promise<void>
  archiveUndo: ArchiveUndo | null
  onDismissArchiveUndo: () => void

  isCreatingThread: boolean
  /** Without a project in the selected one. */
  onCreateAgent: (projectId?: string) => void
  onCreateAgentOnWorktree: (projectId: string, sessionId: string) => void
  onMergeWorktree: (projectId: string, sessionId: string, state: { hasPr: boolean }) => void
  onRenameWorktree: (projectId: string, sessionId: string, branchName: string) => void

  /** Null while no channel is being made. */
  newTopic: NewTopicField | null
  openCreateProjectModal: () => void
}
