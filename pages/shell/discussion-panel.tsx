import { useDiscussionPanelStore } from '@/chat/messages/discussion-panel'
import { QuietPanel } from '@/workspace/quiet-panel'

/** What people say to each other about one message. */
export const DiscussionPanel = () => (
  <QuietPanel name="Discussion" onClose={useDiscussionPanelStore().close} />
)
