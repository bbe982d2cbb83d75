/*
 * Fills the sidebar's list of channels. The shared topics, less the pinned ones, go to
 * `ListSection`, which decides how many of them show and calls the row function for those. What
 * differs from row to row, such as being silenced or having a call, is looked up here, so that
 * `TopicRow` gets plain values. The field for a new channel is drawn from `actionState`, while
 * `useShell` gives the functions that open, submit and cancel it.
 */
import { useLocation } from 'react-router'
import { ChannelHashIcon } from '@/conversations/channel-hash-icon'
import { useTopicNotificationPrefs } from '@/conversations/use-topic-notification-prefs'
import { useTopics } from '@/core/data/shared-lists'
import { InlineNameInput } from '@/projects/inline-name-input'
import { useChannelSectionStore } from '@/workspace/layout-store'
import { openConversation } from '@/workspace/open-conversation'
import { usePinnedThreadIds } from '@/workspace/lists/pinned-threads'
import { actionState } from '../action-state'
import { useShell } from '../actions/use-shell-actions'
import { useActiveTopicJams } from './active-jams'
import { ListSection } from './list-section'
import { TopicRow } from './topic-row'

/** The channels that aren't pinned. */
export function ChannelsSection() {
  const { openNewTopic, createTopic, cancelNewTopic } = useShell()
  // While there is a field, it stands above the rows and the text for an empty list is left out.
  const newTopic = actionState(({ newTopicField }) => newTopicField)
  // `query` is the rest of the answer; `ListSection` reads from its status whether the list is
  // still loading.
  const { topics, ...query } = useTopics()
  const pinnedThreadIds = usePinnedThreadIds()
  const { prefFor } = useTopicNotificationPrefs()
  // A channel without a running call has no entry, so its row gets undefined and not 0.
  const activeJams = useActiveTopicJams()
  // Taken from the address, and handed to the list too, which keeps the open channel in view
  // beyond the first five.
  const { topicId } = openConversation(useLocation().pathname)
  return (
    <ListSection
      title="Channels"
      action={{ label: 'New channel', onClick: openNewTopic }}
      switches={[useChannelSectionStore(), useChannelSectionStore.setState]}
      items={topics.filter(({ id }) => !pinnedThreadIds.has(id))}
      query={query}
      name="channels"
      empty={newTopic ? null : 'No channels yet'}
      activeId={topicId}
      lead={
        newTopic && (
          <InlineNameInput
            key={newTopic.key}
            leading={<ChannelHashIcon className="mx-2" />}
            label="New channel name"
            placeholder="Channel name"
            isSubmitting={newTopic.isCreating}
            error={newTopic.error}
            onSubmit={createTopic}
            onCancel={cancelNewTopic}
          />
        )
      }
    >
      {(topic) => (
        <TopicRow
          topic={topic}
          isActive={topic.id === topicId}
          muted={prefFor(topic.id).silenced}
          participantCount={activeJams.get(topic.id)}
        />
      )}
    </ListSection>
  )
}
