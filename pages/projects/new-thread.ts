/**
 * How a new agent thread begins. Its page, at the route "new", makes the thread with the first message. The
 * thread may go on in the worktree of an earlier one; the wish for that travels in the route's query, which
 * outlives a reload, in the navigation's state and in the page's memory.
 */
import type { NavigateFunction } from 'react-router'
import { toast } from 'sonner'
import { ArtifactPanelStore } from '@/chat/place/artifact-panel'
import { artifactThreadKey } from '@/core/artifacts'
import { authState } from '@/core/accounts/auth-state'
import { threadsApi } from '@/core/endpoints/threads'
import { asAgentType, sessionAgentType } from '@/core/git-sessions'
import { projectThreadPath } from '@/core/paths'
import type { AgentThread } from '@/core/records'
import { discardDraft, keepUnsentText, newAgentDraftKey } from '@/core/stores/drafts'
import { DEFAULT_THREAD_TITLE, NEW_THREAD_ID } from '@/core/threads'
import { expectCode } from '@/ui/later'
import { tellFailure } from '@/ui/tell-failure'
import { listCommittedThread } from '@/workspace/lists/project-threads'

type AgentType = AgentThread['agent_type']

export interface SessionReuse {
  reuseGitSessionId: string
  agentType?: AgentType | undefined
}

interface SessionReuseRequest extends SessionReuse {
  projectId: string
}

let pending: SessionReuseRequest | null = null

export const peekPendingSessionReuse = (projectId: string): SessionReuseRequest | null =>
  pending?.projectId === projectId.trim() ? pending : null

export function clearPendingSessionReuse(projectId = ''): void {
  if (!projectId.trim() || peekPendingSessionReuse(projectId)) pending = null
}

export function sessionReuseThreadPath(
  projectId: string,
  { reuseGitSessionId, agentType }: SessionReuse,
): string {
  const query = new URLSearchParams({ reuse_session: reuseGitSessionId.trim() })
  if (asAgentType(agentType)) query.set('agent_type', agentType!)
  return `${projectThreadPath(projectId, NEW_THREAD_ID)}?${query}`
}

/** For the project's next agent nothing is written yet. What had been begun can be had back. */
export function beginAnew(projectId: string): void {
  const key = newAgentDraftKey(authState.getState().activeWorkspaceId, projectId)
  const text = discardDraft(key)
  if (text.trim())
    toast('The text that you had begun was cleared', {
      action: { label: 'Undo', onClick: () => keepUnsentText(key, text) },
    })
}

/** Opens the page of a new agent, with nothing written yet. */
export function openNewThreadReusingSession({
  projectId,
  reuseGitSessionId,
  navigate,
  agentType,
  existingThreads = [],
}: SessionReuseRequest & {
  navigate: NavigateFunction
  existingThreads?: readonly AgentThread[]
}): void {
  const sessionId = reuseGitSessionId.trim()
  if (!sessionId) return
  const reuse = {
    reuseGitSessionId: sessionId,
    agentType: agentType ?? sessionAgentType(existingThreads, sessionId),
  }
  pending = projectId.trim() ? { projectId: projectId.trim(), ...reuse } : null
  beginAnew(projectId)
  void navigate(sessionReuseThreadPath(projectId, reuse), { state: reuse })
}

/** The first carrier that names a session counts; they are never mixed. */
export function readSessionReuseRequest(
  projectId: string,
  query: URLSearchParams,
  state: unknown,
): SessionReuseRequest | null {
  const id = projectId.trim()
  if (!id) return null
  const { reuseGitSessionId, agentType } = (state ?? {}) as Record<string, unknown>
  const carriers = [
    [query.get('reuse_session'), query.get('agent_type')],
    [reuseGitSessionId, agentType],
  ]
  for (const [session, type] of carriers) {
    if (typeof session !== 'string' || !session.trim()) continue
    return { projectId: id, reuseGitSessionId: session.trim(), agentType: asAgentType(type) }
  }
  return peekPendingSessionReuse(id)
}

const loadFirstMessage = expectCode(() => import('@/chat/engine/first-message'))

/** Makes the thread, sends it its message and opens it. Rejects when the thread can't be made. */
export async function startProjectThread({
  projectId,
  message,
  media = [],
  agentType,
  modelType,
  reuseGitSessionId,
  navigate,
}: {
  projectId: string
  message: string
  media?: readonly string[] | undefined
  agentType: AgentType
  modelType?: string | undefined
  reuseGitSessionId?: string | undefined
  navigate: (path: string, options: { replace: boolean; state: object }, thread: AgentThread) => unknown
}): Promise<void> {
  const sessionId = reuseGitSessionId?.trim()
  // First, so that no thread is left without its message where this can't be loaded.
  const { sendFirstMessage } = await loadFirstMessage()
  const thread = await threadsApi.create(projectId, {
    title: DEFAULT_THREAD_TITLE,
    agent_type: agentType,
    ...(sessionId ? { reuse_git_session_id: sessionId } : {}),
  })
  clearPendingSessionReuse(projectId)
  listCommittedThread(projectId, thread)
  const initialMessage = {
    content: message,
    requestId: crypto.randomUUID(),
    ...(modelType && { modelType }),
    ...(media.length > 0 && { media: [...media] }),
  }
  if (thread.session_id) sendFirstMessage(thread, initialMessage)
  // What lay open beside the draft belongs to the thread now.
  const { threadKey, switchThread } = ArtifactPanelStore.getState()
  if (threadKey === artifactThreadKey(projectId, NEW_THREAD_ID))
    switchThread(artifactThreadKey(projectId, thread.id), { carry: true })
  void navigate(projectThreadPath(projectId, thread.id), { replace: true, state: { initialMessage } }, thread)
}

/** For those who have gone on while their agent was to be made: its message waits on the page at the path. */
export const tellNotStarted = (error: unknown, path: string, navigate: NavigateFunction): void =>
  tellFailure("Couldn't start the agent", error, {
    label: 'Open message',
    onClick: () => void navigate(path),
  })
