/*
 * Turns the realtime events of the workspace and of the user into changes of the cached lists, the
 * thread marks and the unread counts. Company events tell what happens in threads; user events
 * tell which projects, threads and topics open or close to the user. The handlers share who the
 * user is and which conversation the path shows, and from these decide whether an event counts as
 * unread, is marked read or is passed over. A handler whose event takes away the open page changes
 * the lists first and then calls leave, which navigates or only warns.
 */
import { type NavigateOptions, useLocation, useNavigate } from 'react-router'
import { toast } from 'sonner'
import { useAuth } from '@/core/accounts/auth-provider'
import { senderKeyOf, userKeyOf } from '@/core/accounts/user-key'
import { projectIdFromPath, projectThreadPath, ROUTES } from '@/core/paths'
import { putEntry, removeEntry } from '@/core/query/list-changes'
import { queryClient } from '@/core/query/query-cache'
import type { QueryKey } from '@/core/query/query-engine'
import { queryKeys } from '@/core/query/query-keys'
import { useCompanyEvents } from '@/core/realtime/company-events'
import { useUserEvents } from '@/core/realtime/user-events'
import type { AgentThread } from '@/core/records'
import { hasDraft } from '@/core/stores/drafts'
import { NEW_THREAD_ID } from '@/core/threads'
import { isPanelInUse } from '@/core/writing-place'
import { unsavedTextsOf } from '@/projects/unsaved-texts'
import { threadDraftName, useDraftKey } from '@/workspace/draft-key'
import { actionState } from '../action-state'
import {
  changeProjects,
  changeTopics,
  forgetTopic,
  listTopic,
  showTitle,
  touchTopic,
} from '@/workspace/lists/cached-lists'
import { openConversation } from '@/workspace/open-conversation'
import {
  activeThreads,
  listArchivedThread,
  listRestoredThread,
  listThread,
  touchThreadActivity,
} from '@/workspace/lists/project-threads'
import { setThreadPendingApproval } from '@/workspace/lists/thread-marks'
import { clearUnread, countUnread, isNews, markThreadRead } from '@/workspace/lists/unread'

/**
 * The project that comes beside the thread wins over the one the thread names. A thread that is no
 * topic and has no project is dropped.
 */
function addThread(thread: AgentThread | undefined, givenProjectId?: string): void {
  if (!thread?.id) return
  const projectId = givenProjectId || thread.project_id?.trim()
  // The thread is spread last, so a member count that it brings replaces the 1.
  if (thread.thread_type === 'topic') listTopic({ member_count: 1, ...thread })
  else if (projectId) listThread(projectId, thread)
}

/** The user may read more than before, or less: pages open or close to them, and so do links to their messages. */
function outdateAccess(companyId: string | null, topicId?: string): void {
  // Goes by the first or the last part of a key, whatever lies between them.
  const isOfAccess = (key: QueryKey) => key[0] === 'conversation-access' || key.at(-1) === 'preview'
  void queryClient.invalidateQueries({ predicate: ({ queryKey }) => isOfAccess(queryKey) })
  void queryClient.invalidateQueries({ queryKey: [...queryKeys.projects.all(companyId), 'thread'] })
  if (topicId) void queryClient.invalidateQueries({ queryKey: queryKeys.discuss.topic(companyId, topicId) })
}

/** Keeps the lists, the marks and the unread counts in step with what happens in the workspace. */
export function useThreadEvents(selectedProjectId: string | null): void {
  const { activeWorkspaceId: companyId, dbUser } = useAuth()
  const me = userKeyOf(dbUser)
  // A missing id is nobody's, so an event without a sender or creator is treated as somebody
  // else's.
  const isMe = (id: string | null | undefined) => Boolean(id) && senderKeyOf(id!.trim()) === me
  const navigate = useNavigate()
  const { pathname } = useLocation()
  const open = openConversation(pathname)
  // Compares with every kind of conversation the path can show, so callers needn't know whether a
  // key is that of a thread, a topic or a direct message.
  const isOpen = (threadKey: string) => Object.values(open).includes(threadKey)
  const projectId = projectIdFromPath(pathname)
  const draftKey = useDraftKey(
    projectId && open.threadId ? threadDraftName(projectId, open.threadId) : `topic:${open.topicId}`,
  )
  /**
   * Whoever is writing there, or in a panel beside it, stays, unless they have archived it themselves: the text would be
   * out of reach, and the rest of it go into the composer of the next page.
   */
  const leave = (what: string, path: string, options?: NavigateOptions, hasUnsaved = false) => {
    // Read from the store when the event arrives, not when the page was last drawn.
    const isWanted = isOpen(actionState.getState().archivingId ?? '')
    if (isWanted || !(hasDraft(draftKey) || hasUnsaved || isPanelInUse())) void navigate(path, options)
    else
      toast.warning(what, { description: 'What you have written is still here. Copy it before you leave.' })
  }

  useCompanyEvents({
    companyId,
    projectId: selectedProjectId,
    onThreadActivity: ({ thread_key, message_id, sender_user_id, last_message_at }) => {
      const threadKey = thread_key?.trim()
      if (!threadKey) return
      const messageId = message_id?.trim()
      // Without a message id, thread and time name the event: t1 at T becomes t1:T. Without a time
      // either, such events of one thread share the name t1: and can't be told apart.
      if (!isNews(messageId || `${threadKey}:${last_message_at ?? ''}`)) return
      // The user's own message neither counts as unread nor moves the thread in the lists here.
      if (isMe(sender_user_id)) return
      if (isOpen(threadKey)) {
        // Whoever has the conversation open is reading it, so it is marked as read instead of
        // counted, and its activity isn't touched either.
        markThreadRead(threadKey, messageId)
        return
      }
      countUnread(threadKey)
      const time = last_message_at ?? new Date().toISOString()
      // The key doesn't tell which list holds it. The project threads are tried first, and the
      // topics only when that answers no.
      if (!touchThreadActivity(threadKey, time)) changeTopics(touchTopic(threadKey, time))
    },
    onThreadRead: ({ thread_key, user_id, last_read_at }) => {
      // Somebody else's reading leaves the count alone. An empty time is passed on as a missing
      // one.
      if (thread_key && isMe(user_id)) clearUnread(thread_key, last_read_at || undefined)
    },
    onThreadRenamed: ({ thread_id, title }) => {
      // An empty title is passed on; only a missing one is skipped.
      if (thread_id && title !== undefined) showTitle(thread_id, title)
    },
    onThreadCreated: ({ thread }) => {
      if (!isMe(thread?.created_by)) addThread(thread)
    },
    onThreadArchived: ({ thread }) => {
      if (!thread?.id || !thread.project_id) return
      // The lists change even when unsaved writing then keeps the user on the page.
      listArchivedThread(thread)
      if (thread.id === open.threadId)
        leave('This agent was archived', projectThreadPath(thread.project_id, NEW_THREAD_ID))
    },
    onThreadRestored: ({ thread }) => {
      if (thread?.id && thread.project_id) listRestoredThread(thread)
    },
    onThreadPendingApproval: ({ thread_key, pending = false, tool_call_id }) => {
      if (!thread_key) return
      // Set before the checks below, so that the end of a wait also takes the mark away. An event
      // that doesn't say counts as no longer pending.
      setThreadPendingApproval(thread_key, pending)
      if (!pending || isOpen(thread_key)) return
      // A request without a tool call is named after its thread, so all of those in one thread
      // share a name.
      if (isNews(tool_call_id?.trim() || `approval:${thread_key}`)) countUnread(thread_key)
    },
  })

  useUserEvents({
    companyId,
    onProjectAdded: ({ project }) => {
      if (project?.id) changeProjects(putEntry(project))
      // Runs even when the event names no project, since what the user may read can have changed
      // all the same.
      outdateAccess(companyId)
    },
    onProjectRemoved: ({ project_id }) => {
      if (!project_id) return
      // With its project, the panel would go in which somebody writes.
      if (project_id !== projectId || !isPanelInUse()) changeProjects(removeEntry(project_id))
      // Unread counts are kept by thread, so they are cleared while the threads of the project are
      // still known: once it has left the list, useThreadLoads keeps only those of the others.
      for (const { id } of activeThreads.of(project_id)) clearUnread(id)
      outdateAccess(companyId)
      if (project_id === projectId) {
        // Texts in the project's own fields aren't covered by the draft key, which belongs to the
        // open conversation.
        const hasUnsaved = unsavedTextsOf(project_id).length > 0
        // Replaces the entry, so that going back doesn't lead to the closed project again.
        leave('This project is closed to you now', ROUTES.DASHBOARD, { replace: true }, hasUnsaved)
      }
    },
    onThreadAdded: ({ thread, project_id }) => {
      addThread(thread, project_id)
      outdateAccess(companyId)
    },
    onTopicAdded: ({ thread }) => {
      if (!thread?.id) return
      // A channel that is being made here takes the place of the field for its name once it is ready.
      const isMadeHere = isMe(thread.created_by) && actionState.getState().newTopicField?.isCreating
      // Only the listing is left out then; access is outdated in both cases.
      if (!isMadeHere) listTopic(thread)
      outdateAccess(companyId, thread.id)
    },
    onTopicRemoved: ({ topic_id }) => {
      if (!topic_id) return
      forgetTopic(topic_id)
      outdateAccess(companyId, topic_id)
      if (topic_id === open.topicId)
        leave('This channel is closed to you now', ROUTES.DASHBOARD, { replace: true })
    },
  })
}
