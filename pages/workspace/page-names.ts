/*
 * Finds names for the things of the active workspace in the thread lists and the query cache, and
 * hands them as lookups to the function that turns a path into a label. The hook loads what a path
 * may need beyond the lists, a single thread or the skills, and works the label out again when the
 * lists change.
 */
import { useCallback, useSyncExternalStore } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { authState } from '@/core/accounts/auth-state'
import { atomRegistry } from '@/core/atom-registry'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { workspaceSkillsApi } from '@/core/endpoints/skills'
import { threadsApi } from '@/core/endpoints/threads'
import { ROUTES } from '@/core/paths'
import { queryCache, queryClient } from '@/core/query/query-cache'
import { stableKeyText } from '@/core/query/query-engine'
import { queryKeys } from '@/core/query/query-keys'
import type { AgentThread } from '@/core/records'
import { openConversation } from './open-conversation'
import { cachedItem } from './lists/cached-lists'
import { activeThreads } from './lists/project-threads'
import { type ShellNames, shellPageLabel } from './page-label'

const { projects, discuss, skills } = queryKeys

const listedThread = (id: string): AgentThread | undefined =>
  activeThreads.of(activeThreads.projectOf(id) ?? '').find((thread) => thread.id === id)

/** As far as the lists of the active workspace are loaded. */
export function shellNames(): ShellNames {
  const { activeWorkspaceId: companyId } = authState.getState()
  return {
    project: (id) => cachedItem(projects.all(companyId), id)?.name,
    // The listed thread goes first because a rename changes the list, while the answer cached for
    // the single thread may still have the old title.
    thread: (id) => (listedThread(id) ?? queryClient.getQueryData(projects.thread(companyId, id)))?.title,
    topic: (id) => cachedItem(discuss.topics(companyId), id)?.title,
    dm: (id) => cachedItem(discuss.dms(companyId), id)?.display_name,
    skill: (slug) =>
      queryClient.getQueryData(skills.list(companyId))?.items.find((skill) => skill.slug === slug)?.name,
  }
}

/** What the page is called now. A change of the lists that leaves the name as it is redraws nothing. */
export function usePageLabel(path: string): string {
  const { activeWorkspaceId: companyId } = useAuth()
  const { threadId } = openConversation(path)
  // Only a path under "/threads/" whose thread isn't listed asks for it. That condition also rules
  // out null, which the `!` below relies on.
  useWorkspaceQuery({
    queryKey: (companyId) => projects.thread(companyId, threadId),
    queryFn: () => threadsApi.get(threadId!),
    enabled: path.startsWith('/threads/') && threadId !== null && !listedThread(threadId),
    staleTime: Infinity,
    retry: false,
  })
  useWorkspaceQuery({
    queryKey: skills.list,
    queryFn: workspaceSkillsApi.list,
    enabled: path.startsWith(`${ROUTES.SKILLS}/`),
    staleTime: 300_000,
  })
  // Kept for as long as the workspace is the same: a new function on each drawing would make React
  // unsubscribe and subscribe again.
  const subscribe = useCallback(
    (listener: () => void) => {
      const keys = [projects.all(companyId), discuss.topics(companyId), discuss.dms(companyId)]
      const stops = keys.map((key) =>
        atomRegistry.subscribe(queryCache.stateAtom(stableKeyText(key)), listener),
      )
      stops.push(activeThreads.store.subscribeToAll(listener))
      return () => stops.forEach((stop) => stop())
    },
    [companyId],
  )
  // The snapshot has to be the plain label. React compares snapshots by identity, and the object
  // around the label is a new one on each call.
  return useSyncExternalStore(subscribe, () => shellPageLabel(path, shellNames()).label)
}
