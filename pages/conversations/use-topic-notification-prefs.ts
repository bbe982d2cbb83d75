/*
 * Reads the user's notification prefs for the workspace and lets a component look up or change the
 * level of one channel. A change is patched into the query cache first and then handed to that
 * channel's saver, so components reading the cache show it before the backend has answered. The
 * savers live in a module-wide map and outlast the components that use them. When a save ends, the
 * cache is settled by its outcome, unless a later choice for the same channel is still waiting.
 */
import { useMemo } from 'react'
import { useNow } from '@/core/clock'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { topicsApi } from '@/core/endpoints/topics'
import { outdate } from '@/core/query/other-windows'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import type { TopicNotificationPref } from '@/core/records'
import { createEditSaver, type EditSaver } from '@/core/saved-edit'
import { type NotificationLevel, topicNotificationState } from './topic-notifications'

/**
 * One constant array, so that `prefs` keeps its identity while nothing is loaded and the map below
 * is not rebuilt at each render.
 */
const NO_PREFS: readonly TopicNotificationPref[] = []

const fetchPrefs = async () => (await topicsApi.listNotificationPrefs()).prefs

/** By channel. All places that offer the choice save one after the other. */
const savers = new Map<string, EditSaver<TopicNotificationPref>>()

/**
 * Creates the saver at the first change of a channel. Later calls must get the same one, since it
 * holds the draft that waits behind a running request.
 */
function saverOf(topicId: string): EditSaver<TopicNotificationPref> {
  const saver =
    savers.get(topicId) ??
    createEditSaver({
      save: (pref: TopicNotificationPref) => topicsApi.setNotificationPrefs(topicId, pref),
      unexplained: '',
      forgetsRefused: true,
    })
  savers.set(topicId, saver)
  return saver
}

/** The user's own choice for every channel of the workspace. */
export function useTopicNotificationPrefs() {
  const {
    data: prefs = NO_PREFS,
    isSuccess: loaded,
    companyId,
  } = useWorkspaceQuery({ queryKey: queryKeys.discuss.topicNotificationPrefs, queryFn: fetchPrefs })
  const hasPause = prefs.some(({ paused_until }) => paused_until)
  const now = useNow(30_000, hasPause)
  const prefOf = useMemo(() => new Map(prefs.map((pref) => [pref.topic_id, pref])), [prefs])

  /** Shows at once. Rejects, and shows what holds, when the backend refuses it. */
  const save = async (topicId: string, level: NotificationLevel, pausedUntil: Date | null) => {
    const queryKey = queryKeys.discuss.topicNotificationPrefs(companyId)
    const pref = { topic_id: topicId, level, paused_until: pausedUntil?.toISOString() ?? null }
    // Has to be read before show(pref), or it would be the new choice itself. It is undefined for
    // a channel without a pref, and show(undefined) then removes the entry again.
    const former = queryClient.getQueryData(queryKey)?.find(({ topic_id }) => topic_id === topicId)
    // Takes the channel's entry out before adding one, so that a channel has no second entry.
    const show = (shown: TopicNotificationPref | undefined) =>
      queryClient.patch(queryKey, (prefs) => [
        ...prefs.filter(({ topic_id }) => topic_id !== topicId),
        ...(shown ? [shown] : []),
      ])
    const saver = saverOf(topicId)
    show(pref)
    saver.edit(pref)
    const isSaved = await saver.flush()
    const { draft: later, failure } = saver.getState()
    // A newer choice has been made meanwhile, and its own call settles what shows. If mentions
    // fails while none is waiting, the call for mentions ends here without rejecting.
    if (later) return
    // Nothing can be read anew while there is no network.
    show(isSaved ? pref : former)
    if (isSaved) {
      void outdate(queryKey)
      return
    }
    // `former` is what this page knew before the change; the new reading tells what the backend
    // really holds.
    void queryClient.invalidateQueries({ queryKey })
    throw new Error(failure)
  }
  return { loaded, prefFor: (topicId: string) => topicNotificationState(prefOf.get(topicId), now), save }
}
