/*
 * Shows pinned channels and pinned agent threads in one mixed list under a heading that folds.
 * Pins arrive already resolved to their records, and the presence of a topic field decides which
 * kind of row an item gets. The address of the page tells which row is active, and the section
 * leaves the sidebar altogether when it has nothing to show.
 */
import { useState } from 'react'
import { useLocation } from 'react-router'
import { useTopicNotificationPrefs } from '@/conversations/use-topic-notification-prefs'
import { useTopics } from '@/core/data/shared-lists'
import { openConversation } from '@/workspace/open-conversation'
import { usePinnedThreadIds, useResolvedPinnedThreads } from '@/workspace/lists/pinned-threads'
import { MovingRows } from '@/ui/moving-rows'
import { RowList } from '@/ui/row-list'
import { useSteadyPlaces } from '@/ui/steady-area'
import { AgentRow } from '../agent-row'
import { useActiveTopicJams } from './active-jams'
import { SidebarSection } from './sidebar-section'
import { TopicRow } from './topic-row'

/** The channels and agent threads that the user keeps at hand. */
export function PinnedSection() {
  const [open, setOpen] = useState(true)
  const pinned = useResolvedPinnedThreads()
  // Counts the pinned ids, whether or not their records could be resolved yet.
  const hasPins = usePinnedThreadIds().size > 0
  const isLoading = useTopics().isPending
  const { prefFor } = useTopicNotificationPrefs()
  const activeJams = useActiveTopicJams()
  const { topicId, threadId } = openConversation(useLocation().pathname)
  // With three pinned ids and the topics still pending, pinned may be empty, yet the section
  // stands and shows that it is loading. Once the topics are there, only resolved rows count, so
  // ids that lead to nothing don't hold an empty section open.
  const hasRows = pinned.length > 0 || (hasPins && isLoading)
  // Has to run before the early return below, because React needs the same hooks in the same order
  // on every render.
  const hadRows = useSteadyPlaces(hasRows)
  if (!hasRows && !hadRows) return null
  return (
    <SidebarSection title="Pinned" open={open} onToggle={() => setOpen(!open)} isLoading={isLoading}>
      <RowList aria-label="All pinned" className="flex flex-col gap-px">
        <MovingRows items={pinned.map((item) => ({ ...item, id: item.entry.threadId }))}>
          {(item) =>
            'topic' in item ? (
              <TopicRow
                topic={item.topic}
                isActive={item.topic.id === topicId}
                isPinned
                muted={prefFor(item.topic.id).silenced}
                participantCount={activeJams.get(item.topic.id)}
              />
            ) : (
              <AgentRow
                isPinned
                thread={item.thread}
                projectName={item.projectName}
                isActive={item.thread.id === threadId}
              />
            )
          }
        </MovingRows>
      </RowList>
    </SidebarSection>
  )
}
