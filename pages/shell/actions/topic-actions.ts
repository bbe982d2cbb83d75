/*
 * Creates a channel from the name typed into a sidebar field. Opening puts a fresh field state
 * into `actionState`; submitting swaps in a busy copy, asks the backend and, on success, lists the
 * topic, closes the field and moves to the topic's page. An error goes back into the field if that
 * same field is still shown, and otherwise into a separate notice. Once another workspace is
 * shown, the outcome of the request changes nothing on screen.
 */
import { flushSync } from 'react-dom'
import { trackEvent } from '@/core/analytics'
import { topicsApi } from '@/core/endpoints/topics'
import { messageOf } from '@/core/message-of'
import { outdate } from '@/core/query/other-windows'
import { queryKeys } from '@/core/query/query-keys'
import { awaitPage } from '@/core/waiting-keys'
import { tellFailure } from '@/ui/tell-failure'
import { useChannelSectionStore } from '@/workspace/layout-store'
import { listTopic } from '@/workspace/lists/cached-lists'
import { shownWorkspaceId } from '@/workspace/lists/load-target'
import { collapseSidebar } from '../sidebar-width'
import { actionState } from '../action-state'
import type { ShellNow } from './shell-now'

/** Making a channel in the field that the sidebar shows for its name. */
export function topicActions(shell: ShellNow) {
  const openField = () => ({ key: crypto.randomUUID(), isCreating: false, error: null })

  const create = async (title: string) => {
    const created = await topicsApi.create({ title })
    // It exists, whether or not it can be read back.
    return topicsApi.get(created.id).catch(() => created)
  }

  async function createTopic(title: string): Promise<void> {
    const companyId = shownWorkspaceId()
    const { path: from } = shell()
    const hasLeft = () => shownWorkspaceId() !== companyId
    const field = { ...(actionState.getState().newTopicField ?? openField()), isCreating: true, error: null }
    // Compares by identity. Cancelling stores null and reopening stores a new object, so both make
    // this false, and a late answer then leaves the newer field alone.
    const isShown = () => actionState.getState().newTopicField === field
    // At once: the field must know why the focus leaves it.
    flushSync(() => actionState.setState({ newTopicField: field }))
    const creating = create(title).then((topic) => {
      if (!hasLeft()) {
        const member_count = topic.member_count ?? 1
        listTopic({ ...topic, member_count })
        trackEvent('topic_created', { member_count })
        if (isShown()) actionState.setState({ newTopicField: null })
      }
      return `/topics/${topic.id}`
    })
    try {
      // Moves to the new page only from the path and workspace where the request began. Someone
      // who opened another page meanwhile stays there and finds the channel in the list.
      await awaitPage(creating, (path) => shell().path === from && !hasLeft() && shell().navigate(path))
    } catch (error) {
      if (hasLeft()) return
      console.error('Failed to create topic:', error)
      // It may exist, though the answer got lost.
      void outdate(queryKeys.discuss.topics(companyId))
      const reason = messageOf(error, 'Failed to create channel. Try again.')
      if (isShown()) actionState.setState({ newTopicField: { ...field, isCreating: false, error: reason } })
      else tellFailure(`Couldn't create the channel “${title}”`, error)
    }
  }

  return {
    openNewTopic: (): void => {
      if (!shell().canSendMessages) return
      collapseSidebar(false)
      useChannelSectionStore.setState({ open: true })
      actionState.setState({ newTopicField: openField() })
    },
    createTopic,
    cancelNewTopic: () => actionState.setState({ newTopicField: null }),
  }
}
