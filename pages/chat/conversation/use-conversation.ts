import { useCallback } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { userKeyOf } from '@/core/accounts/user-key'
import { chatCacheKey } from '@/core/chat-snapshots'
import { useOrgUsers } from '@/core/data/shared-lists'
import type { OrgUser } from '@/core/records'
import { useLatest } from '@/core/use-latest'
import { findOrgUser } from '@/ui/members'
import type { ChatEngine } from '../engine/chat-engine'
import type { ChatEngineOptions, WorkerId } from '../engine/engine-contract'
import { loadThreadHistory, takePageAhead } from '../engine/thread-history'
import { useConversationEngine } from './use-chat-engine'

interface Writer {
  workerId: WorkerId
  currentUserId: string
  currentUserName: string
}

/** What the parts of a screen need of its conversation. */
export interface OpenConversation extends Writer {
  engine: ChatEngine
  orgUsers: readonly OrgUser[]
  threadId: string | null
  projectId: string | null
  sessionId: string | null
  /** Nobody can send before the session is there: a message waits in the composer. */
  waitsForSession: boolean
  isNew: boolean
  hiddenPrefix: string
}

interface ConversationOptions extends Omit<
  ChatEngineOptions,
  | 'workerName'
  | 'currentUserId'
  | 'currentUserName'
  | 'history'
  | 'readState'
  | 'resolveThreadId'
  | 'toolCallProjectId'
> {
  /** The thread, channel or direct message; none until its record is known. */
  threadId: string | null
  projectId?: string | null | undefined
  /** Under which its messages are kept from one visit to the next. */
  cacheName: string
  isTopic?: boolean
  /** Its first message makes the thread. */
  isNew?: boolean
  /** Tells the agent at the beginning of each message what it is about. No reader sees it. */
  hiddenPrefix?: string
}

/** Opens a conversation for as long as the screen stands. */
export function useConversation(options: ConversationOptions): OpenConversation {
  const {
    threadId,
    projectId = null,
    cacheName,
    isTopic = false,
    isNew = false,
    hiddenPrefix = '',
    ...engineOptions
  } = options
  const { dbUser, activeWorkspaceId: companyId, isSwitchingWorkspace } = useAuth()
  const currentUserId = userKeyOf(dbUser) ?? 'unknown-user'
  const currentUserName = dbUser?.name || dbUser?.email || currentUserId
  const { users: orgUsers } = useOrgUsers()
  const latestUsers = useLatest(orgUsers)
  const resolveUserId = useCallback(
    (userId: string) =>
      userId === currentUserId ? currentUserName : (findOrgUser(latestUsers(), userId)?.name?.trim() ?? ''),
    [latestUsers, currentUserId, currentUserName],
  )
  const engine = useConversationEngine({
    ...engineOptions,
    workerName: 'Orvel',
    currentUserId,
    currentUserName,
    history: {
      enabled: threadId !== null && companyId !== null && !isSwitchingWorkspace,
      loadKey: `${companyId}/${cacheName}`,
      cacheKey: chatCacheKey({ userId: dbUser?.id, companyId, threadKey: cacheName }),
      fetch: (page) => loadThreadHistory({ threadId: threadId!, projectId, isTopic, page }),
      takeAhead: (shownAt) => takePageAhead({ threadId: threadId!, projectId, isTopic }, shownAt),
      resolveUserId,
    },
    toolCallProjectId: projectId,
    resolveThreadId: () => threadId,
  })
  return {
    engine,
    workerId: options.workerId,
    currentUserId,
    currentUserName,
    orgUsers,
    threadId,
    projectId,
    sessionId: options.sessionId,
    waitsForSession: options.requireSessionReadyToSend ?? false,
    isNew,
    hiddenPrefix,
  }
}
