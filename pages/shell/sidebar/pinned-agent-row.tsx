/*
 * Draws one agent thread as a sidebar row and turns the row's gestures into calls that carry the
 * thread's ids. The record gives the title, icon and age, while marks, unread count and draft key
 * are looked up by id inside the row, so the parent needn't pass them. Opening, renaming, forking
 * and archiving go out through props; prefetching and pinning call imported functions directly.
 */
import { memo } from 'react'
import type { AgentThread } from '@/core/records'
import { isPlaceholderThreadTitle, threadDisplayTitle } from '@/core/threads'
import { AgentStatusGlyph } from '@/projects/agent-status-glyph'
import { prefetchAgentChat } from '@/projects/prefetch-agent-chat'
import type { ShellActions } from '../actions/use-shell-actions'
import { useThreadMarks } from '@/workspace/lists/thread-marks'
import { useUnreadCount } from '@/workspace/lists/unread'
import { togglePin } from '@/workspace/lists/pinned-threads'
import { ThreadAge } from '../thread-age'
import { ThreadRow } from '../thread-row'
import { useDraftKey } from './draft-key'
import type { RowNavigation } from './row-navigation'

/**
 * The component is wrapped in memo, which compares these props shallowly: the callbacks have to
 * keep their identity between renders, or an unchanged row is drawn again.
 */
interface PinnedAgentRowProps extends Pick<
  ShellActions,
  'onRenameThread' | 'onForkThread' | 'onArchiveThread'
> {
  thread: AgentThread
  projectName: string
  isActive: boolean
  /** The agent works on a desktop, and none is online. */
  isOffline: boolean
  openThread: RowNavigation['openThread']
}

/** An agent thread outside its project, so the row names the project too. */
export const PinnedAgentRow = memo(function PinnedAgentRow({
  thread,
  projectName,
  isActive,
  isOffline,
  openThread,
  onRenameThread,
  onForkThread,
  onArchiveThread,
}: PinnedAgentRowProps) {
  const { id: threadId, project_id: projectId, title } = thread
  // Names the thread for pinning, forking and archiving; renaming spreads it and adds the new
  // title. Without "as const" the threadType would widen to string.
  const ref = { threadId, threadType: 'agent' as const, projectId }
  // Spread into the glyph ahead of isOffline, so the prop wins should a mark ever have the same
  // name.
  const marks = useThreadMarks(threadId)
  return (
    <ThreadRow
      title={threadDisplayTitle(title)}
      titleClassName={isPlaceholderThreadTitle(title) ? 'text-muted-foreground italic' : undefined}
      leadingIcon={<AgentStatusGlyph thread={thread} {...marks} isOffline={isOffline} />}
      trailing={
        <>
          <span className="max-w-20 min-w-0 shrink-9999 truncate text-right">{projectName}</span>
          <ThreadAge time={thread.last_message_at ?? thread.updated_at} />
        </>
      }
      isActive={isActive}
      isPinned
      unreadCount={useUnreadCount(threadId)}
      draftKey={useDraftKey(`thread:${projectId}:${threadId}`)}
      onClick={() => openThread(projectId, threadId)}
      onPrefetch={() => prefetchAgentChat(projectId, threadId)}
      onTogglePin={() => togglePin(ref)}
      onRename={(title) => onRenameThread({ ...ref, title })}
      onFork={() => void onForkThread(ref)}
      onArchive={() => onArchiveThread(ref)}
    />
  )
})
