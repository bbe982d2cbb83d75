import { useCallback, useEffect, useRef } from 'react'
import { mayPass } from '@/core/api/errors'
import { projectsApi } from '@/core/endpoints/projects'
import type { GitSession } from '@/core/records'
import { KeyedStore, useKey } from '@/core/stores/keyed-store'
import { useLatest } from '@/core/use-latest'
import { useRetry } from '@/core/use-retry'
import { onUserWrites } from '@/files/file-refresh'
import { isWorktreeNotFoundError } from '@/files/project-file-access'
import { useRunEnd } from '../../parts/use-run-end'
import type { ChatEngine } from '@/chat/engine/chat-engine'
import { refreshProjectFiles } from '@/chat/place/selected-project-files'
import { type GitSessionTarget, isWorkedIn, readGitStatus } from './git-session-target'
import { tellPush } from './pushed-branches'

interface GitSessionView {
  session: GitSession | null
  /** Files that aren't committed. */
  dirtyCount: number
  /** Commits that aren't pushed. */
  aheadCount: number
  statusError: string | null
  /** The service could not tell of it. */
  isAway: boolean
}

const NOTHING_KNOWN: GitSessionView = {
  session: null,
  dirtyCount: 0,
  aheadCount: 0,
  statusError: null,
  isAway: false,
}

/** By session id: a thread that is opened again shows at once what was known of its session. */
const views = new KeyedStore<GitSessionView>()

const change = (sessionId: string, members: Partial<GitSessionView>): void =>
  views.set(sessionId, { ...(views.get(sessionId) ?? NOTHING_KNOWN), ...members })

/** For a branch that the user has renamed: the page of its thread shows the name, and pushes to it. */
export function noteBranchName(sessionId: string, branch_name: string): void {
  const session = views.get(sessionId)?.session
  if (session) change(sessionId, { session: { ...session, branch_name } })
}

const SETTLE_MS = 400
/** After a run the worktree is looked at again: its last changes may come late. */
const LATER_LOOKS_MS = [1000, 2800]

interface GitSessionOptions {
  /** None while the thread has no git session. */
  target: GitSessionTarget | null
  engine: ChatEngine
}

/** Keeps what is known of a thread's git session, and up to date while its page stands. */
export function useGitSession({ target, engine }: GitSessionOptions) {
  const sessionId = target?.sessionId ?? null
  const known = useKey(views, sessionId)
  const view = known ?? NOTHING_KNOWN
  /** Only the newest look writes. */
  const newest = useRef(0)
  const isHere = useRef(true)
  const latestTarget = useLatest(target)

  const refresh = useCallback(async (): Promise<void> => {
    newest.current += 1
    const look = newest.current
    const target = latestTarget()
    if (!target) return
    const { projectId, sessionId } = target
    const isCurrent = () => look === newest.current
    try {
      const session = await projectsApi.getGitSession(projectId, sessionId)
      if (!isCurrent()) return
      change(sessionId, { session, isAway: false })
      if (!isWorkedIn(session)) {
        change(sessionId, { dirtyCount: 0, aheadCount: 0, statusError: null })
        return
      }
      const { success, dirty_count, ahead_count, error } = await readGitStatus(target, session)
      const isTold = success && ahead_count === 0 && (await tellPush(target).catch(() => false))
      const news = isTold ? { session: await projectsApi.getGitSession(projectId, sessionId) } : {}
      if (!isCurrent()) return
      // Before the agent's first run there is no worktree yet, and so nothing that has changed.
      const isUnmade = isWorktreeNotFoundError(error)
      if (!success && !isUnmade) change(sessionId, { statusError: error || 'Failed to check git status' })
      else
        change(sessionId, {
          ...news,
          dirtyCount: dirty_count ?? 0,
          aheadCount: ahead_count ?? 0,
          statusError: null,
        })
    } catch (error) {
      console.warn('[git] The session could not be read:', error)
      if (!isCurrent()) return
      const statusError = 'Failed to load git session'
      change(sessionId, { session: null, statusError, isAway: mayPass(error) })
    }
  }, [latestTarget])

  const settling = useRef<ReturnType<typeof setTimeout>>(undefined)
  /** Many files may change in a row. */
  const refreshSoon = () => {
    clearTimeout(settling.current)
    settling.current = setTimeout(() => isHere.current && void refresh(), SETTLE_MS)
  }

  const followWrites = useLatest(refreshSoon)
  useEffect(() => onUserWrites(() => followWrites()()), [followWrites])

  useEffect(() => {
    isHere.current = true
    return () => {
      isHere.current = false
      newest.current += 1
    }
  }, [])
  const identity = target && JSON.stringify(target)
  useEffect(() => {
    if (identity) void refresh()
  }, [identity, refresh])

  const refreshAll = () => {
    void refresh()
    refreshProjectFiles()
  }
  useRunEnd(engine, () => {
    refreshAll()
    const lookOnceMore = () => isHere.current && !engine.getSnapshot().isProcessing && refreshAll()
    for (const delay of LATER_LOOKS_MS) setTimeout(lookOnceMore, delay)
  })
  const lookAgain = useLatest(() => {
    const mayHaveNews = view.statusError !== null || (view.session && isWorkedIn(view.session))
    if (!document.hidden && mayHaveNews) refreshAll()
  })
  useRetry(view.isAway, refresh)
  useEffect(() => {
    const listening = new AbortController()
    document.addEventListener('visibilitychange', () => lookAgain()(), listening)
    window.addEventListener('online', () => lookAgain()(), listening)
    return () => listening.abort()
  }, [lookAgain])

  return {
    ...view,
    /** Nothing has been heard of the session yet. */
    isLoading: target !== null && !known,
    refresh,
    refreshSoon,
    noteDirtyFiles: (dirtyCount: number) => {
      if (sessionId) change(sessionId, { dirtyCount })
      refreshSoon()
      refreshProjectFiles()
    },
  }
}

export type GitSessionOfThread = ReturnType<typeof useGitSession>
