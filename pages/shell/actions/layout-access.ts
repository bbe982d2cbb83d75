import type { NavigateFunction } from 'react-router'
import type { openConversation } from '../lists/open-conversation'

/** What the actions read and change of the layout. */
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

/** The actions stay the same functions, so they ask for the layout of the moment. */
export type LayoutNow = () => ShellActionsInput & {
  navigate: NavigateFunction
  open: ReturnType<typeof openConversation>
  /** Without it nobody starts threads, channels or projects. */
  canSendMessages: boolean
}
