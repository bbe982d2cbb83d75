import { trackEvent } from '@/core/analytics'
import { topicsApi } from '@/core/endpoints/topics'
import { messageOf } from '@/core/message-of'
import { outdate } from '@/core/query/other-windows'
import { queryKeys } from '@/core/query/query-keys'
import { leaveWith, openAwaited } from '@/core/waiting-keys'
import { useChannelSectionStore } from '@/workspace/layout-store'
import { listTopic } from '@/workspace/lists/cached-lists'
import { shownWorkspaceId } from '@/workspace/lists/load-target'
import { collapseSidebar } from '../sidebar-width'
import { actionState } from '../action-state'
import type { ShellNow } from './shell-now'

/** Making a channel in the field that the sidebar shows for its name. */
export function topicActions(shell: ShellNow) {
  const showField = (isCreating: boolean, error: string | null = null) =>
    actionState.setState({ newTopicField: { isCreating, error } })

  const create = async (title: string) => {
    const created = await topicsApi.create({ title })
    // It exists, whether or not it can be read back.
    return topicsApi.get(created.id).catch(() => created)
  }

  async function createTopic(title: string): Promise<void> {
    const companyId = shownWorkspaceId()
    const { path } = shell()
    const hasLeft = () => shownWorkspaceId() !== companyId
    showField(true)
    try {
      const topic = await leaveWith(create(title), ({ id }) => `/topics/${id}`)
      if (hasLeft()) return
      const member_count = topic.member_count ?? 1
      listTopic({ ...topic, member_count })
      trackEvent('topic_created', { member_count })
      actionState.setState({ newTopicField: null })
      if (shell().path === path) openAwaited(() => void shell().navigate(`/topics/${topic.id}`))
    } catch (error) {
      if (hasLeft()) return
      console.error('Failed to create topic:', error)
      // It may exist, though the answer got lost.
      void outdate(queryKeys.discuss.topics(companyId))
      showField(false, messageOf(error, 'Failed to create channel. Try again.'))
    }
  }

  return {
    openNewTopic: (): void => {
      if (!shell().canSendMessages) return
      collapseSidebar(false)
      useChannelSectionStore.setState({ open: true })
      showField(false)
    },
    createTopic,
    cancelNewTopic: () => actionState.setState({ newTopicField: null }),
  }
}
