import { useLocation } from 'react-router'
import { ChannelHashIcon } from '@/conversations/channel-hash-icon'
import { useTopicNotificationPrefs } from '@/conversations/use-topic-notification-prefs'
import { useTopics } from '@/core/data/shared-lists'
import { InlineNameInput } from '@/projects/inline-name-input'
import type { ShellActions } from '../actions/use-shell-actions'
import { useChannelSectionStore } from '@/workspace/layout-store'
import { openConversation } from '@/workspace/open-conversation'
import { usePinnedThreadIds } from '@/workspace/lists/pinned-threads'
import type { ActiveJams } from './active-jams'
import type { RowNavigation } from './row-navigation'
import { SectionRows } from './section-rows'
import { SidebarSection } from './sidebar-section'
import { TopicRow } from './topic-row'

interface ChannelsSectionProps {
  actions: ShellActions
  activeJams: ActiveJams
  openPath: RowNavigation['openPath']
}

/** The channels that aren't pinned. */
export function ChannelsSection({ actions, activeJams, openPath }: ChannelsSectionProps) {
  const { openNewTopic, newTopic, onRenameThread, onArchiveThread } = actions
  const { open, showAll } = useChannelSectionStore()
  const { topics, ...query } = useTopics()
  const pinnedThreadIds = usePinnedThreadIds()
  const { prefFor } = useTopicNotificationPrefs()
  const { topicId } = openConversation(useLocation().pathname)
  const candidates = topics.filter(({ id }) => !pinnedThreadIds.has(id))

  return (
    <SidebarSection
      title="Channels"
      open={open}
      onToggle={() => useChannelSectionStore.setState({ open: !open })}
      action={{ label: 'New channel', onClick: openNewTopic }}
      isLoading={query.isPending}
      showsAll={showAll}
    >
      {newTopic && (
        <InlineNameInput
          leading={<ChannelHashIcon className="mx-2" />}
          label="New channel name"
          placeholder="Channel name"
          isSubmitting={newTopic.isCreating}
          error={newTopic.error}
          errorIndent={50}
          onSubmit={newTopic.onSubmit}
          onCancel={newTopic.onCancel}
        />
      )}
      <SectionRows
        items={candidates}
        query={query}
        name="channels"
        none={newTopic ? null : 'No channels yet'}
        activeId={topicId}
        showAll={showAll}
        onToggleAll={() => useChannelSectionStore.setState({ showAll: !showAll })}
      >
        {(topic) => (
          <TopicRow
            topic={topic}
            isActive={topic.id === topicId}
            isPinned={false}
            muted={prefFor(topic.id).silenced}
            participantCount={activeJams.get(topic.id)}
            openPath={openPath}
            onRenameThread={onRenameThread}
            onArchiveThread={onArchiveThread}
          />
        )}
      </SectionRows>
    </SidebarSection>
  )
}
