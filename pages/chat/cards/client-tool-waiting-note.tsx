/*
 * Shows a spinner with what Chrome is being waited on for, and a hint for when nothing happens; it
 * offers no button.
 */
import { Spinner } from '@/ui/spinner'
import { cn } from '@/ui/cn'
import { policyStatusRank } from '../engine/message/policy'
import type { ToolCallPolicy } from '../engine/message/chat-message'

/** For a tool that the user's own Chrome runs: nothing can be decided here. */
export function ClientToolWaitingNote({
  policy,
  embedded = false,
}: {
  policy: ToolCallPolicy
  embedded?: boolean
}) {
  // Rank 3 takes the note off the page; with any other rank it stays.
  if (policyStatusRank(policy.status) === 3) return null
  // `||` rather than `??`, so that a summary of nothing but spaces also gives way to the action's
  // name.
  const label = policy.summary?.trim() || policy.integration_action_name
  return (
    <div
      data-testid="client-tool-waiting"
      className={cn('text-sm wrap-anywhere text-muted-foreground', !embedded && 'mt-2')}
    >
      <output className="flex items-start gap-2">
        <Spinner className="mt-0.75 size-3.5 text-primary" />
        {label ? `Waiting on Chrome… ${label}` : 'Waiting on Chrome…'}
      </output>
      <p className="pl-5.5 text-xs">
        If nothing happens, open the Orvel side panel — a site permission may be waiting.
      </p>
    </div>
  )
}
