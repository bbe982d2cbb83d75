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
import { IconButton } from '@/ui/icon-button'
import { ListRow } from '@/ui/list-row'
import { RowList } from '@/ui/row-list'
import { Popover } from '@/ui/popover'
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

const recentPageIcon = (path: string): LucideIcon =>
  path === '/' ? House : (ICONS.find(([start]) => path.startsWith(start))?.[1] ?? FolderKanban)

/** The pages that were visited last; visits are recorded here, under the name that the page has. */
export function RecentPagesMenu(props: { pageLabel: string; areListsLoaded: boolean }) {
  const [isOpen, setIsOpen] = useState(false)
  const { recentPages, isCurrentPage, openRecentPage } = useRecentPages(props.pageLabel, props.areListsLoaded)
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
      {recentPages.length === 0 && <p className="px-2 py-1.5 text-muted-foreground">No history yet</p>}
      {recentPages.length > 0 && (
        <RowList aria-label="Recent pages">
          {recentPages.map((page) => {
            const Icon = recentPageIcon(page.path)
            return (
              <ListRow
                key={`${page.sessionId} ${page.companyId} ${page.path}`}
                icon={<Icon />}
                selected={isCurrentPage(page)}
                onClick={() => {
                  setIsOpen(false)
                  openRecentPage(page)
                }}
              >
                {page.label}
              </ListRow>
            )
          })}
        </RowList>
      )}
    </Popover>
  )
}
