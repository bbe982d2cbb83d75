/**
 * What events and actions change in the cached lists of the active workspace. A list that isn't loaded stays so:
 * one with a single entry would pass for the whole.
 */
import { authState } from '@/core/accounts/auth-state'
import { queryCache, queryClient } from '@/core/query/query-cache'
import { type QueryKey, stableKeyText } from '@/core/query/query-engine'
import { queryKeys } from '@/core/query/query-keys'
import type { DmConversation, Project, Topic } from '@/core/records'
import { sortThreadsByActivity } from '@/core/threads'
import { clearUnread } from './unread'

type Change<Item> = (list: Item[]) => Item[]

const changeList =
  <Item>(keyOf: (companyId: string | null) => QueryKey) =>
  (change: Change<Item>): void => {
    const queryKey = keyOf(authState.getState().activeWorkspaceId)
    const apply = () =>
      void queryClient.setQueryData<Item[]>(queryKey, (list) => {
        const changed = list && change(list)
        return changed === list ? undefined : changed
      })
    apply()
    // An answer that is on its way may not know of the change.
    queryCache.inflight.get(stableKeyText(queryKey))?.result.then(apply, () => {
      // The list stays as it was changed.
    })
  }

export const changeProjects = changeList<Project>(queryKeys.projects.all)
export const changeTopics = changeList<Topic>(queryKeys.discuss.topics)
export const changeDms = changeList<DmConversation>(queryKeys.discuss.dms)

export const cachedProject = (projectId: string): Project | undefined =>
  queryClient
    .getQueryData<Project[]>(queryKeys.projects.all(authState.getState().activeWorkspaceId))
    ?.find(({ id }) => id === projectId)

type Entry = { id: string }

/** A known entry stays as it is. */
export const addEntry =
  <Item extends Entry>(item: Item): Change<Item> =>
  (list) =>
    list.some(({ id }) => id === item.id) ? list : [item, ...list]

/** A known entry keeps its place and gets the members; an unknown one changes nothing. */
export const changeEntry =
  <Item extends Entry>(id: string, members: Partial<Item>): Change<Item> =>
  (list) => {
    const at = list.findIndex((item) => item.id === id)
    return at < 0 ? list : list.with(at, { ...list[at]!, ...members })
  }

/** A known entry is replaced, a new one comes first. */
export const putEntry =
  <Item extends Entry>(item: Item): Change<Item> =>
  (list) => {
    const at = list.findIndex(({ id }) => id === item.id)
    return at < 0 ? [item, ...list] : list.with(at, item)
  }

export const removeEntry =
  <Item extends Entry>(id: string): Change<Item> =>
  (list) =>
    list.filter((item) => item.id !== id)

/** Something was said in the channel, which moves it up. */
export const touchTopic =
  (id: string, time: string): Change<Topic> =>
  (topics) => {
    const touched = changeEntry<Topic>(id, { last_message_at: time, updated_at: time })(topics)
    return touched === topics ? topics : sortThreadsByActivity(touched)
  }

/** Something was said in the conversation, which brings it to the front. */
export const touchDm =
  (id: string, time: string): Change<DmConversation> =>
  (dms) => {
    const dm = dms.find((one) => one.id === id)
    if (!dm || (dm === dms[0] && dm.last_message_at === time)) return dms
    return [{ ...dm, last_message_at: time }, ...dms.filter((one) => one !== dm)]
  }

/** The channel is gone, and with it what was unread there. */
export function forgetTopic(topicId: string): void {
  changeTopics(removeEntry(topicId))
  clearUnread(topicId)
}
