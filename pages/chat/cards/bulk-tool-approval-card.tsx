/** Several actions that one look at the agent's access has held: decided together. */
import { Plug } from 'lucide-react'
import { useState } from 'react'
import { countText } from '@/core/count-text'
import { Button } from '@/ui/button'
import { isPolicyAwaitingApproval, isPolicyLive } from '../engine/message/policy'
import { handOverRecord, TOOL_CALL_DECISIONS, usePolicyCallbacks } from './policy-decisions'
import { titleWords } from '../engine/steps/step-text'
import type { ToolDetail } from '../engine/message/chat-message'
import { AskCardShell, AtWork } from './ask-card-shell'
import { CardPlace } from './card-place'
import { useFailure } from './use-failure'

/**
 * One action alone is decided by itself, as is everything that isn't an action of a service. What is left of a run that
 * has been decided stays where it is: other buttons would take the place of those that were just pressed.
 */
export function groupToolCallsByAccessRun(
  details: readonly ToolDetail[],
  decidedRun?: string,
): {
  groups: ToolDetail[][]
  rest: ToolDetail[]
} {
  // A Map keeps the order of insertion, so groups come in the order in which their runs first
  // appear.
  const batches = new Map<string, ToolDetail[]>()
  const rest: ToolDetail[] = []
  for (const detail of details) {
    const { kind, tool_access_run_id: run } = detail.policy ?? {}
    // No run, no longer live, or another kind: decided alone. A missing kind passes as an
    // integration.
    if (!run || !isPolicyLive(detail.policy) || (kind && kind !== 'integration')) rest.push(detail)
    else if (batches.has(run)) batches.get(run)!.push(detail)
    else batches.set(run, [detail])
  }
  const groups: ToolDetail[][] = []
  for (const [run, batch] of batches) {
    // With three calls in run A and one in run B, A becomes a group and B goes to the end of rest,
    // unless B is the decided run. So rest needn't follow the order of details.
    if (batch.length > 1 || run === decidedRun) groups.push(batch)
    else rest.push(...batch)
  }
  return { groups, rest }
}

type BulkAction = 'approve' | 'deny'

interface BulkToolApprovalCardProps {
  toolDetails: readonly ToolDetail[]
  onDecide?: () => void
}

export function BulkToolApprovalCard({ toolDetails, onDecide }: BulkToolApprovalCardProps) {
  const callbacks = usePolicyCallbacks()
  // Holds the count from the moment of the press. As decisions come in fewer policies are left
  // waiting, yet the title and the button labels keep the first number until the loop ends.
  const [deciding, setDeciding] = useState<{ action: BulkAction; count: number }>()
  const [error, setError] = useFailure()
  const policies = toolDetails.flatMap(({ policy }) => policy ?? [])
  const undecided = policies.filter(isPolicyAwaitingApproval)
  const count = deciding?.count ?? undecided.length
  const isWaiting = count > 0
  // Once nothing waits, the list shows all the actions again, not an empty box.
  const listed = isWaiting ? undecided : policies

  /** One after the other: a failure stops none of those behind it. */
  const decideAll = async (action: BulkAction) => {
    setDeciding({ action, count })
    setError(null)
    // Called before the first decision is sent, so a caller can note the run before its calls
    // begin to leave the group.
    onDecide?.()
    const failed: string[] = []
    // Goes over the list as it was when the button was rendered; later renders don't change which
    // actions are decided.
    for (const { tool_call_id: id, integration_action_name: name } of undecided) {
      try {
        // oxlint-disable-next-line no-await-in-loop -- in order, as the agent asked
        handOverRecord(await TOOL_CALL_DECISIONS[action](id), callbacks)
      } catch {
        // Falls back to the id when the action has no name, so that the message can still point to
        // the call.
        failed.push(name || id)
      }
    }
    // From here the count follows the undecided policies again, so those that failed and still
    // wait can be decided once more.
    setDeciding(undefined)
    // One failure among several is enough to hold back onDecisionSubmitted, even though the others
    // went through.
    if (failed.length > 0) setError(`Failed to ${action} ${failed.join(', ')}`)
    else callbacks.onDecisionSubmitted?.()
  }
  // The pressed button shows that it is busy, and only the other one is disabled.
  const buttonProps = (action: BulkAction) => ({
    busy: deciding?.action === action,
    disabled: deciding !== undefined && deciding.action !== action,
    onClick: () => void decideAll(action),
  })
  return (
    <CardPlace>
      <AskCardShell
        icon={<Plug />}
        title={
          isWaiting
            ? `${countText(count, 'action')} ${count === 1 ? 'needs' : 'need'} approval`
            : `${countText(policies.length, 'action')} approved`
        }
        waiting={isWaiting}
        error={error}
        note={isWaiting ? 'Paused until you decide' : <AtWork>Running tools…</AtWork>}
        actions={
          isWaiting && (
            <>
              <Button variant="quiet" {...buttonProps('deny')}>
                {count === 1 ? 'Deny' : 'Deny all'}
              </Button>
              <Button variant="primary" {...buttonProps('approve')}>
                {count === 1 ? 'Approve' : 'Approve all'}
              </Button>
            </>
          )
        }
      >
        <ul className="mt-3 max-h-40 overflow-y-auto rounded-lg bg-surface-sunken px-3 py-2 text-sm wrap-anywhere">
          {listed.map(({ tool_call_id, summary, integration_action_name }) => (
            <li key={tool_call_id}>{summary || titleWords(integration_action_name ?? '')}</li>
          ))}
        </ul>
      </AskCardShell>
    </CardPlace>
  )
}
