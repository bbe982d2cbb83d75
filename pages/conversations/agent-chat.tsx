import { useState } from 'react'
import { NavigationType, useLocation, useNavigationType, useParams } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { isNewThreadId } from '@/core/threads'
import { EmptyState } from '@/ui/states'
import { NoOrganization } from '@/chat/conversation/conversation-notices'
import { AgentThreadPage } from './threads/agent-thread-page'
import { NewAgentPage } from './threads/new-agent-page'

/** Another one for each press that leads here. Where only the address is put right, it stays the same. */
function useVisit(): string {
  const { key } = useLocation()
  const isPutRight = useNavigationType() === NavigationType.Replace
  const [visit, setVisit] = useState(key)
  if (visit !== key && !isPutRight) setVisit(key)
  return visit
}

/** The page of an agent of a project, also of one that its first message is still to make. */
export function AgentChat() {
  const { projectId, threadId = '' } = useParams()
  const { company } = useAuth()
  const visit = useVisit()
  if (!company) return <NoOrganization purpose="agent chat" />
  if (!projectId) return <EmptyState title="No Project" description="Project ID is missing from the URL." />
  return isNewThreadId(threadId) ? (
    // Whoever calls for a new agent while the one before is being made begins anew.
    <NewAgentPage key={visit} projectId={projectId} />
  ) : (
    <AgentThreadPage projectId={projectId} threadId={threadId} />
  )
}
