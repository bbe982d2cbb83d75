import type { NavigateFunction } from 'react-router'
import type { openConversation } from '@/workspace/open-conversation'

/** The actions stay the same functions, so they ask for the shell of the moment. */
export type ShellNow = () => {
  selectedProjectId: string | null
  open: ReturnType<typeof openConversation>
  navigate: NavigateFunction
  /** Without it nobody starts threads, channels or projects. */
  canSendMessages: boolean
}
