import type { NavigateFunction } from 'react-router'
import type { openConversation } from '@/workspace/open-conversation'

/** What an action reads of the layout when it runs; the actions themselves are made once. */
export type ShellNow = () => {
  selectedProjectId: string | null
  /** Whoever asks for something that takes a while, and then goes to another page, isn't taken away from there. */
  path: string
  open: ReturnType<typeof openConversation>
  navigate: NavigateFunction
  /** Without it nobody starts threads, channels or projects. */
  canSendMessages: boolean
}
