/*
 * Draws one agent thread as a `ThreadRow`, joining the thread's record with live state from hooks:
 * its marks, its unread count, its draft and whether a host for local agents is online. Opening,
 * renaming, forking and archiving go to the shell's actions, while pinning and prefetching call
 * their own helpers. The component is memoized, so it redraws when a prop changes or one of its
 * hooks reports something new.
 */
import { memo, type ReactNode } from 'react'
import type { AgentThread } from '@/core/records'
import { isPlaceholderThreadTitle, threadDisplayTitle } from '@/core/threads'
import { AgentStatusGlyph } from '@/projects/agent-status-glyph'
import { prefetchAgentChat } from '@/conversations/prefetch'
import { togglePin } from '@/workspace/lists/pinned-threads'
import { useThreadMarks } from '@/workspace/lists/thread-marks'
import { threadDraftName, useDraftKey } from '@/workspace/draft-key'
import { useUnreadOf } from '@/workspace/lists/unread'
import { useShell } from './actions/use-shell-actions'
import { useLocalAgentHostOnline } from './active-agent-hosts'
import { ThreadAge } from './thread-age'
import { ThreadRow } from './thread-row'

interface AgentRowProps {
  thread: AgentThread
  isActive: boolean
  isPinned?: boolean
  /** For a row outside its project. */
  projectName?: string
  /** Has a second line that says what the agent does. */
  roomy?: boolean
  menuExtras?: ReactNode
}

/** An agent thread, wherever it is listed. */
export const AgentRow = memo(function AgentRow({
  thread,
  isActive,
  isPinned,
  projectName,
  roomy = false,
  menuExtras,
}: AgentRowProps) {
  const { openThread, onRenameThread, onForkThread, onArchiveThread } = useShell()
  const localAgentHostOnline = useLocalAgentHostOnline()
  // Only threads of type `local` depend on a host. Since the hook says online until the server has
  // answered, rows don't start out as offline.
  const isOffline = thread.agent_type === 'local' && !localAgentHostOnline
  const { id: threadId, project_id: projectId, title } = thread
  // Names the thread for pinning, renaming, forking and archiving alike.
  const ref = { threadId, threadType: 'agent' as const, projectId }
  const marks = useThreadMarks(threadId)

  // Gives the second line, and is called for roomy rows only. The order decides: a running thread
  // that waits for approval reads "Needs review", either mark wins over "Offline", and the
  // description is left for a thread to which none of these applies.
  const doing = () => {
    if (marks.isPendingApproval) return <span className="text-warning">Needs review</span>
    if (marks.isRunning) return <span className="text-success">Running</span>
    return isOffline ? 'Offline' : thread.description?.trim()
  }
  return (
    <ThreadRow
      roomy={roomy}
      title={threadDisplayTitle(title)}
      titleClassName={isPlaceholderThreadTitle(title) ? 'text-muted-foreground italic' : undefined}
      subtitle={roomy && doing()}
      leadingIcon={<AgentStatusGlyph thread={thread} {...marks} isOffline={isOffline} />}
      trailing={
        <>
          {projectName !== undefined && (
            <span className="max-w-20 min-w-0 shrink-9999 truncate text-right">{projectName}</span>
          )}
          <ThreadAge time={thread.last_message_at ?? thread.updated_at} />
        </>
      }
      isActive={isActive}
      isPinned={isPinned}
      unreadCount={useUnreadOf(threadId)}
      draftKey={useDraftKey(threadDraftName(projectId, threadId))}
      onClick={() => openThread(projectId, threadId)}
      onPrefetch={() => prefetchAgentChat(projectId, threadId)}
      onTogglePin={() => togglePin(ref)}
      onRename={(title) => onRenameThread(ref, title)}
      onFork={() => void onForkThread(ref)}
      onArchive={() => onArchiveThread(ref)}
      menuExtras={menuExtras}
    />
  )
})
