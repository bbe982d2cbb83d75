/*
 * Shows the reactions to a message as a wrapping row of pills, one for each emoji, with the people
 * behind it named in a tooltip. The component keeps no state: counts and user ids come in with the
 * reactions, and a click only reports the emoji to the owner. Whether the viewer took part is
 * worked out here from the ids, and it decides the look of the pill and its pressed state.
 */
import type { ComponentProps } from 'react'
import type { OrgUser } from '@/core/records'
import { cn } from '@/ui/cn'
import { findOrgUser, joinNamesWithAnd, NOBODY, orgUserDisplayName } from '@/ui/members'
import { RowList, rowMark, useRowButton } from '@/ui/row-list'
import { Tooltip } from '@/ui/tooltip'
import type { MessageReaction } from '../engine/message/chat-message'
import { keepFocus } from './keep-focus'

interface ReactionPillProps extends ComponentProps<'button'> {
  emoji: string
  /**
   * Shown as the reaction states it. The names in the tooltip come from user_ids, which isn't
   * compared with it.
   */
  count: number
  /** The viewer is among those who reacted so. */
  isOwn: boolean
}

/**
 * The order of the props matters: those of the caller go over the ones from useRowButton, while
 * onMouseDown and className come last and can't be replaced from outside.
 */
const ReactionPill = ({ emoji, count, isOwn, ...props }: ReactionPillProps) => (
  <button
    type="button"
    aria-pressed={isOwn}
    {...useRowButton()}
    {...props}
    onMouseDown={keepFocus}
    className={cn(
      'inline-flex h-6 items-center gap-1 rounded-full border px-2 text-sm tabular-nums',
      isOwn
        ? 'border-primary/50 bg-primary-soft text-primary'
        : 'border-border bg-surface-raised text-muted-foreground hover:border-border-strong',
    )}
  >
    <span>{emoji}</span>
    {count}
  </button>
)

interface MessageReactionsProps {
  reactions?: readonly MessageReaction[] | undefined
  currentUserId?: string | undefined
  orgUsers?: readonly OrgUser[]
  onToggleReaction: (emoji: string) => void
}

/** More than a tooltip shows whole. */
const MOST_NAMES = 20

export function MessageReactions({
  reactions = [],
  currentUserId,
  orgUsers = NOBODY,
  onToggleReaction,
}: MessageReactionsProps) {
  if (reactions.length === 0) return null
  // With user_ids ['u1', 'u2'] and currentUserId 'u2', the second name is "You" and the pill is
  // pressed. Without a currentUserId nobody is "You" and no pill is the viewer's own.
  const nameOf = (id: string) =>
    id === currentUserId ? 'You' : orgUserDisplayName(findOrgUser(orgUsers, id), id)
  return (
    <RowList aria-label="Reactions">
      <div {...rowMark} className="mt-1 flex flex-wrap gap-1">
        {reactions.map(({ emoji, count, user_ids }) => (
          <Tooltip
            key={emoji}
            side="top"
            sideOffset={8}
            arrow
            label={
              <span className="flex flex-col items-center text-center">
                <span>
                  <span className={user_ids.length > MOST_NAMES ? 'line-clamp-6' : undefined}>
                    {joinNamesWithAnd(user_ids.map(nameOf))}
                  </span>{' '}
                  reacted with
                </span>
                <span className="text-xl">{emoji}</span>
              </span>
            }
          >
            <ReactionPill
              emoji={emoji}
              count={count}
              isOwn={currentUserId !== undefined && user_ids.includes(currentUserId)}
              onClick={() => onToggleReaction(emoji)}
            />
          </Tooltip>
        ))}
      </div>
    </RowList>
  )
}
