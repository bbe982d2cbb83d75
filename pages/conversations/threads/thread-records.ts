/** The records that an agent thread's page stands on: as the shell lists them, else read by themselves. */
import { useEffect } from 'react'
import { useNavigate } from 'react-router'
import { useProjects } from '@/core/data/shared-lists'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { projectsApi } from '@/core/endpoints/projects'
import { threadsApi } from '@/core/endpoints/threads'
import { queryKeys } from '@/core/query/query-keys'
import { useRetryWhenConnected } from '../parts/follow-others'
import type { AgentThread, Project } from '@/core/records'
import { useListedThread } from '@/workspace/lists/project-threads'
import { openDiscussionThread } from '@/chat/place/discussions'
import { conversationErrorReason } from '@/chat/place/message-links'

export function useOpenedProject(projectId: string | null | undefined): {
  project: Project | null
  error: object | null
} {
  const { projects, isLoading } = useProjects()
  const listed = projects.find(({ id }) => id === projectId)
  const { data, error } = useWorkspaceQuery({
    queryKey: (company) => queryKeys.projects.detail(company, projectId),
    queryFn: () => projectsApi.get(projectId!),
    enabled: Boolean(projectId) && !listed && !isLoading,
    retry: false,
  })
  if (listed) return { project: listed, error: null }
  return { project: conversationErrorReason(error) ? null : (data ?? null), error }
}

/** None while it isn't known. Without it the page goes on as for a project without a repository. */
export const useThreadProject = (projectId: string | null | undefined): Project | null =>
  useOpenedProject(projectId).project

/** A discussion has no page of its own: whoever comes to one is taken to the message that it is about. */
export function useDiscussionRedirect(
  record: { id: string; thread_type?: string | undefined } | null | undefined,
): boolean {
  const navigate = useNavigate()
  const discussionId = record?.thread_type === 'discussion' ? record.id : null
  useEffect(() => {
    if (!discussionId) return
    openDiscussionThread(discussionId, navigate).catch((failure: unknown) =>
      console.warn('[chat] The discussion could not be opened:', failure),
    )
  }, [discussionId, navigate])
  return discussionId !== null
}

const withSessionOf = (listed: AgentThread, read: AgentThread | undefined): AgentThread =>
  read ? { ...listed, session_id: read.session_id } : listed

interface OpenedThread {
  thread: AgentThread | null
  /** Why the thread can't be opened, or not yet. */
  error: object | null
}

export function useAgentThread(projectId: string, threadId: string): OpenedThread {
  const listed = useListedThread(projectId, threadId)
  const query = useWorkspaceQuery({
    queryKey: (company) => queryKeys.projects.thread(company, threadId),
    queryFn: () => threadsApi.get(threadId),
    enabled: !listed?.session_id,
    retry: false,
  })
  const { data, error } = query
  useRetryWhenConnected(query)
  const isDiscussion = useDiscussionRedirect(listed ? undefined : data)
  // Without its session, nothing could be written in a thread.
  if (listed) return { thread: listed.session_id ? listed : withSessionOf(listed, data), error: null }
  // What it was is no news to whom it is closed now.
  if (error && (!data || conversationErrorReason(error))) return { thread: null, error }
  return { thread: isDiscussion ? null : (data ?? null), error: null }
}
