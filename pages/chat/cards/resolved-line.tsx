/*
 * Names the person who decided about a call, and draws the line that tells how the call ended. The
 * wording comes ready from the caller; `end` picks just the glyph and the colours.
 */
import { Check, CircleAlert, X } from 'lucide-react'
import { useOrgUsers } from '@/core/data/shared-lists'
import { cn } from '@/ui/cn'
import type { ToolCallPolicy } from '../engine/message/chat-message'
import { longTextClass } from './ask-card-shell'

/** None where nobody is named. */
export function useDecider({ decision_by_user_id: id }: ToolCallPolicy): string | undefined {
  const { users: orgUsers } = useOrgUsers()
  // The decision may carry either of the two ids that a user has.
  const user = orgUsers.find((one) => one.id === id || one.zitadel_user_id === id)
  // Somebody with a blank name, or who is not in the list, is shown by id: a name of two spaces
  // and the id "u1" give "u1".
  return user?.name?.trim() || id || undefined
}

interface ResolvedLineProps {
  what?: string | null | undefined
  outcome: string
  end: 'done' | 'refused' | 'failed'
}

const GLYPHS = { done: Check, refused: X, failed: CircleAlert }

/** What somebody has decided about, and what came of it. */
export function ResolvedLine({ what, outcome, end }: ResolvedLineProps) {
  const Glyph = GLYPHS[end]
  return (
    <div className={cn('py-0.5 text-sm wrap-anywhere', end === 'refused' && 'text-muted-foreground')}>
      {what && <p className={cn('whitespace-pre-line', longTextClass)}>{what}</p>}
      <p
        className={cn('flex items-start gap-1.5', end === 'failed' ? 'text-danger' : 'text-muted-foreground')}
      >
        <Glyph aria-hidden className={cn('mt-0.75 size-3.5', end === 'done' && 'text-success')} />
        {outcome}
      </p>
    </div>
  )
}
