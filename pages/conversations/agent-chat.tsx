import { useParams } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { isNewThreadId } from '@/core/threads'
import { EmptyState } from '@/ui/states'
import { NoOrganization } from '@/chat/conversation/conversation-notices'
import { AgentThreadPage } from './threads/agent-thread-page'
import { NewAgentPage } from './threads/new-agent-page'

/** The page of an agent of a project, also of one that its first message is still to make. */
export function AgentChat() {
  const { projectId, threadId = '' } = useParams()
  const { company } = useAuth()
  if (!company) return <NoOrganization purpose="agent chat" />
  if (!projectId) return <EmptyState title="No Project" description="Project ID is missing from the URL." />
  return isNewThreadId(threadId) ? (
    <NewAgentPage projectId={projectId} />
  ) : (
    <AgentThreadPage projectId={projectId} threadId={threadId} />
  )
}
