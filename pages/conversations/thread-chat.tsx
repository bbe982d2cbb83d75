import { useParams } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { NoOrganization } from '@/chat/conversation/conversation-notices'
import { ConversationPage } from './topics/conversation-page'

/** Stands at two routes: of channels, and of threads that are opened by their id alone. */
export function ThreadChat() {
  const { topicId, threadId = '' } = useParams()
  const { company } = useAuth()
  if (!company) return <NoOrganization purpose="threads" />
  return topicId ? (
    <ConversationPage key={topicId} kind="topic" id={topicId} />
  ) : (
    <ConversationPage key={threadId} kind="thread" id={threadId} />
  )
}
