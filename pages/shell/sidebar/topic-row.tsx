/*
 * Turns one channel into a sidebar row by filling in the props of a ThreadRow. The topic's id runs
 * through all of it: it finds the unread count and the stored draft, forms the path that opens,
 * and names the thread to pin, rename or archive. What TopicRow doesn't read itself, such as
 * isActive and muted, passes to the row as it came.
 */
import { memo } from 'react'
import { ChannelHashIcon } from '@/conversations/channel-hash-icon'
import { prefetchHistory } from '@/conversations/prefetch'
import type { Topic } from '@/core/records'
import { useShell } from '../actions/use-shell-actions'
import { useDraftKey } from '@/workspace/draft-key'
import { useUnreadOf } from '@/workspace/lists/unread'
import { togglePin } from '@/workspace/lists/pinned-threads'
import { ThreadRow } from '../thread-row'
import { JamLiveBadge } from './jam-live-badge'
import { TopicNotificationMenu } from './topic-notification-menu'

interface TopicRowProps {
  topic: Topic
  isActive: boolean
  isPinned?: boolean
  /** The channel doesn't notify now. */
  muted: boolean
  /** Of the channel's call; none without one. */
  participantCount: number | undefined
}

/** A channel. */
export const TopicRow = memo(function TopicRow({ topic, participantCount, ...state }: TopicRowProps) {
  const { openPath, onRenameThread, onArchiveThread } = useShell()
  // Pinning, renaming and archiving share this one reference. The const assertion keeps threadType
  // at the literal 'topic' instead of widening it to string.
  const thread = { threadId: topic.id, threadType: 'topic' as const }
  return (
    <ThreadRow
      {...state}
      title={topic.title}
      leadingIcon={<ChannelHashIcon />}
      trailing={participantCount !== undefined && <JamLiveBadge count={participantCount} />}
      unreadCount={useUnreadOf(topic.id)}
      draftKey={useDraftKey(`topic:${topic.id}`)}
      onClick={() => openPath(`/topics/${topic.id}`)}
      onPrefetch={() => prefetchHistory({ threadId: topic.id, isTopic: true })}
      onTogglePin={() => togglePin(thread)}
      onRename={(title) => onRenameThread(thread, title)}
      onArchive={() => onArchiveThread(thread)}
      showArchiveOnHover={false}
      menuExtras={<TopicNotificationMenu topicId={topic.id} />}
    />
  )
})
