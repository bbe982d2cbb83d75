/*
 * Draws the top bar of a channel or a thread, from the title at the left to the buttons at the
 * right. A channel also gets the controls of its call and the switch of its settings panel. When
 * the bar gets narrow the description goes first and the project's name next, while the title is
 * only cut short.
 */
import { Bot, Settings2, Users } from 'lucide-react'
import type { OrgUser, Project } from '@/core/records'
import type { ConversationJam } from '@/jam/use-jam'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { headerTitleClass } from '@/ui/text-styles'
import { Tooltip } from '@/ui/tooltip'
import { TopBar } from '@/workspace/layout-slots'
import { RightPanelToggleButton } from '../right-panel-toggle-button'
import { ChannelHashIcon } from '../channel-hash-icon'
import { CallControls } from '../parts/call-controls'
import type { ConversationRecord } from './use-conversation-record'

interface ConversationHeaderProps {
  record: ConversationRecord
  isTopic: boolean
  /**
   * With null the bar leaves the name out.
   */
  project: Project | null
  /**
   * Given for threads too, but only the controls of a channel use it.
   */
  jam: ConversationJam
  orgUsers: readonly OrgUser[]
  /** Null until it is known. */
  memberCount: number | null
  /**
   * The bar only reports the click; the page decides whether it opens or closes the dialog.
   */
  onMembers: () => void
}

export function ConversationHeader({
  record,
  isTopic,
  project,
  jam,
  orgUsers,
  memberCount,
  onMembers,
}: ConversationHeaderProps) {
  // Serves as the tooltip and as the button's accessible name. With three members a channel's
  // button is named "Channel participants: 3"; while the count is unknown, the label stands alone.
  const membersLabel = isTopic ? 'Channel participants' : 'Primary members'
  return (
    <TopBar>
      {isTopic ? <ChannelHashIcon /> : <Bot className="text-muted-foreground" />}
      <h1 className={cn('min-w-12 truncate', headerTitleClass)}>{record.title}</h1>
      {project && (
        <span className="truncate text-sm text-muted-foreground @max-lg:hidden">{project.name}</span>
      )}
      {record.description && (
        <span
          title={record.description}
          className="min-w-0 shrink-100 truncate text-sm text-muted-foreground @max-xl:hidden"
        >
          {record.description}
        </span>
      )}
      <div className="ml-auto flex shrink-0 items-center gap-1">
        {isTopic && <CallControls jam={jam} orgUsers={orgUsers} />}
        <Tooltip label={membersLabel}>
          <Button
            size="sm"
            variant="ghost"
            aria-label={memberCount === null ? membersLabel : `${membersLabel}: ${memberCount}`}
            onClick={onMembers}
          >
            <Users />
            {/* Its room is there before it is known. */}
            <span className="min-w-4">{memberCount}</span>
          </Button>
        </Tooltip>
        {isTopic && <RightPanelToggleButton icon={<Settings2 />} label="channel settings" />}
      </div>
    </TopBar>
  )
}
