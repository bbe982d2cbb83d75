/** What events and actions change in the cached lists of the active workspace. */
import { authState } from '@/core/accounts/auth-state'
import { addEntry, changeEntry, removeEntry } from '@/core/query/list-changes'
import { outdate } from '@/core/query/other-windows'
import { queryClient } from '@/core/query/query-cache'
import type { DataChange, KeyOf } from '@/core/query/query-engine'
import { queryKeys } from '@/core/query/query-keys'
import type { DmConversation, Project, Topic } from '@/core/records'
import { sortThreadsByActivity, touchThread } from '@/core/threads'
import { updateThreadTitle } from './project-threads'
import { clearUnread } from './unread'

const changeList =
  <Item>(keyOf: (companyId: string | null) => KeyOf<Item[]>) =>
  (change: DataChange<Item[]>): void =>
    queryClient.patch(keyOf(authState.getState().activeWorkspaceId), change)

export const changeProjects = changeList(queryKeys.projects.all)
export const changeTopics = changeList(queryKeys.discuss.topics)
export const changeDms = changeList(queryKeys.discuss.dms)

export const cachedItem = <Item extends { id: string }>(key: KeyOf<Item[]>, id: string): Item | undefined =>
  queryClient.getQueryData(key)?.find((item) => item.id === id)

export const cachedProject = (projectId: string): Project | undefined =>
  cachedItem(queryKeys.projects.all(authState.getState().activeWorkspaceId), projectId)

/** A worktree of the project has got a pull request, or is gone. */
export function outdateGitSessions(projectId: string): void {
  void outdate(queryKeys.projects.gitSessions(authState.getState().activeWorkspaceId, projectId))
}

/** The channel or thread has another name, in the lists and on its page. */
export function showTitle(id: string, title: string): void {
  updateThreadTitle(id, title)
  changeTopics(changeEntry<Topic>(id, { title }))
  const { activeWorkspaceId } = authState.getState()
  for (const keyOf of [queryKeys.discuss.topic, queryKeys.projects.thread])
    queryClient.patch<{ title: string }>(keyOf(activeWorkspaceId, id), (record) => ({ ...record, title }))
}

/** Keeps the entry of one that is listed already. Who comes back to an old channel finds it in its old place. */
export const listTopic = (topic: Topic): void => {
  const created_at = topic.created_at ?? new Date().toISOString()
  changeTopics((topics) => {
    const listed = addEntry<Topic>({ ...topic, created_at })(topics)
    return listed === topics ? topics : sortThreadsByActivity(listed)
  })
}

/** Something was said in the channel, which moves it up. */
export const touchTopic =
  (id: string, time: string): DataChange<Topic[]> =>
  (topics) =>
    topics.some((topic) => topic.id === id) ? touchThread(topics, id, time) : topics

/** Something was said in the conversation, which brings it to the front. */
export const touchDm =
  (id: string, time: string): DataChange<DmConversation[]> =>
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
