/*
 * Offers the recently visited pages in a popover of the title bar. The hook that supplies them
 * runs in the menu, and its whole result goes to the list, which drops channels known to be gone,
 * picks an icon by path and opens the chosen page.
 */
import {
  Bell,
  Bot,
  Brain,
  CalendarDays,
  CircleCheck,
  CircleUserRound,
  Clock,
  FolderKanban,
  Hash,
  House,
  KeyRound,
  type LucideIcon,
  MessageCircle,
  Plug,
  Route,
  Settings,
  Users,
  Zap,
} from 'lucide-react'
import { useState } from 'react'
import { useTopics } from '@/core/data/shared-lists'
import { IconButton } from '@/ui/icon-button'
import { ListRow } from '@/ui/list-row'
import { RowList } from '@/ui/row-list'
import { Popover } from '@/ui/popover'
import { openConversation } from '@/workspace/open-conversation'
import { useRecentPages } from '../recent-pages'

/** By what the path begins with; the first that fits holds. */
const ICONS: readonly (readonly [start: string, icon: LucideIcon])[] = [
  ['/topics/', MessageCircle],
  ['/notifications', Bell],
  ['/schedules', CalendarDays],
  ['/app/integrations', Plug],
  ['/skills', Zap],
  ['/company-memory', Brain],
  ['/flows', Route],
  ['/approvals', CircleCheck],
  ['/settings/team-members', Users],
  ['/settings/groups', CircleUserRound],
  ['/settings/secrets', KeyRound],
  ['/settings', Settings],
  ['/p/', Bot],
  ['/threads/', Bot],
  ['/jam/', Hash],
]

/**
 * The root is compared whole, since every path begins with a slash. "/settings/groups/7" gets the
 * groups icon because its entry stands before "/settings"; a path that fits no entry gets the
 * folder.
 */
const recentPageIcon = (path: string): LucideIcon =>
  path === '/' ? House : (ICONS.find(([start]) => path.startsWith(start))?.[1] ?? FolderKanban)

/** The pages that were visited last; visits are recorded here, under the name that the page has. */
export function RecentPagesMenu(props: { pageLabel: string; areListsLoaded: boolean }) {
  // Held here so that choosing a page can close the popover.
  const [isOpen, setIsOpen] = useState(false)
  const recent = useRecentPages(props.pageLabel, props.areListsLoaded)
  return (
    <Popover
      label="Recent"
      open={isOpen}
      onOpenChange={setIsOpen}
      className="p-1"
      trigger={
        <IconButton label="History">
          <Clock />
        </IconButton>
      }
    >
      <h2 className="mb-1 border-b px-2 pt-1 pb-1.5 text-xs font-semibold text-faint-foreground">Recent</h2>
      <RecentPages {...recent} onChosen={() => setIsOpen(false)} />
    </Popover>
  )
}

/** Without channels that are gone. */
function RecentPages({
  recentPages,
  isCurrentPage,
  openRecentPage,
  onChosen,
}: ReturnType<typeof useRecentPages> & { onChosen: () => void }) {
  const { topics, isSuccess, companyId } = useTopics()
  // A page is dropped only when its channel is surely gone: the topics have loaded, they belong to
  // the page's company, and none has its id. While they load, or for another company's page, it
  // stays.
  const pages = recentPages.filter((page) => {
    // Cuts off the query and hash before the path is parsed: "/topics/7?a=1#b" becomes
    // "/topics/7".
    const { topicId } = openConversation(page.path.replace(/[?#].*/, ''))
    return !topicId || !isSuccess || page.companyId !== companyId || topics.some(({ id }) => id === topicId)
  })
  // Also shown when there were visits but the filter left none of them.
  if (pages.length === 0) return <p className="px-2 py-1.5 text-muted-foreground">No history yet</p>
  return (
    <RowList aria-label="Recent pages">
      {pages.map((page) => {
        // Capitalised because JSX takes a lowercase name for an HTML tag.
        const Icon = recentPageIcon(page.path)
        return (
          <ListRow
            key={`${page.sessionId} ${page.companyId} ${page.path}`}
            icon={<Icon />}
            selected={isCurrentPage(page)}
            onClick={() => {
              // Asks the popover to close before the page is opened.
              onChosen()
              openRecentPage(page)
            }}
          >
            {page.label}
          </ListRow>
        )
      })}
    </RowList>
  )
}
