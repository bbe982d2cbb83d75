import { Navigate, useParams } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { projectThreadPath } from '@/core/paths'
import { readLastThreadId, resolveThreadId } from '@/core/threads'
import { AgentChat } from './agent-chat'

/** The thread "main" stands for the one that this window had open last in the project. */
export function ProjectThread() {
  const { projectId, threadId } = useParams()
  const { activeWorkspaceId } = useAuth()
  if (threadId === 'main' && projectId) {
    return (
      <Navigate replace to={projectThreadPath(projectId, resolveThreadId(readLastThreadId(projectId)))} />
    )
  }
  return <AgentChat key={`${activeWorkspaceId ?? ''}:${threadId ?? 'default'}`} />
}
