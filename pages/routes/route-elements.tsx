/** Small elements that stand on former and shortcut paths. */
import { lazy } from 'react'
import { Navigate, useLocation, useParams } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { canvasPath, projectThreadPath, ROUTES } from '@/core/paths'
import { readLastThreadId, resolveThreadId } from '@/core/threads'

const AgentChat = lazy(async () => ({ default: (await import('@/conversations/agent-chat')).AgentChat }))

/** The thread "main" stands for the one that this window had open last in the project. */
export function ProjectThreadRoute() {
  const { projectId, threadId } = useParams()
  const { activeWorkspaceId } = useAuth()
  if (threadId === 'main' && projectId) {
    return (
      <Navigate replace to={projectThreadPath(projectId, resolveThreadId(readLastThreadId(projectId)))} />
    )
  }
  return <AgentChat key={`${activeWorkspaceId ?? ''}:${threadId ?? 'default'}`} />
}

export function LegacyCanvasRedirect() {
  const { canvasId } = useParams()
  return <Navigate replace to={canvasId ? canvasPath(canvasId) : ROUTES.CANVASES} />
}

export const SecretsRedirect = () => <Navigate replace to={ROUTES.SECRETS + useLocation().search} />

export function LegacySettingsTabRedirect() {
  const { tab = 'account' } = useParams()
  return <Navigate replace to={`${ROUTES.SETTINGS}/${tab === 'workspace' ? 'workspace-details' : tab}`} />
}
