/** Several actions that one look at the agent's access has held: decided together. */
import { Plug } from 'lucide-react'
import { useState } from 'react'
import { messagesApi } from '@/core/endpoints/messages'
import { Button } from '@/ui/button'
import { isPolicyLive } from '../engine/message/policy'
import { handOverRecord, type PolicyCallbacks } from './policy-decisions'
import { titleWords } from '../engine/steps/step-text'
import type { ToolDetail } from '../engine/message/chat-message'
import { AskCardShell } from './ask-card-shell'
import { CardPlace } from './card-place'
import { useFailure } from './use-failure'

/** One action alone is decided by itself, as is everything that isn't an action of a service. */
export function groupToolCallsByAccessRun(details: readonly ToolDetail[]): {
  groups: ToolDetail[][]
  rest: ToolDetail[]
} {
  const batches = new Map<string, ToolDetail[]>()
  const rest: ToolDetail[] = []
  for (const detail of details) {
    const { kind, tool_access_run_id: run } = detail.policy ?? {}
    if (!run || !isPolicyLive(detail.policy) || (kind && kind !== 'integration')) rest.push(detail)
    else if (batches.has(run)) batches.get(run)!.push(detail)
    else batches.set(run, [detail])
  }
  const groups = [...batches.values()]
  return {
    groups: groups.filter(({ length }) => length > 1),
    rest: [...rest, ...groups.filter(({ length }) => length === 1).flat()],
  }
}

const CALLS = { approve: messagesApi.approveToolCall, deny: messagesApi.denyToolCall }

interface BulkToolApprovalCardProps extends PolicyCallbacks {
  toolDetails: readonly ToolDetail[]
}

export function BulkToolApprovalCard({ toolDetails, ...callbacks }: BulkToolApprovalCardProps) {
  const [deciding, setDeciding] = useState<{ action: keyof typeof CALLS; count: number }>()
  const [error, setError] = useFailure()

  /** One after the other: a failure stops none of those behind it. */
  const decideAll = async (action: keyof typeof CALLS) => {
    setDeciding({ action, count: toolDetails.length })
    setError(null)
    const failed: string[] = []
    for (const { policy } of toolDetails) {
      if (!policy) continue
      try {
        // oxlint-disable-next-line no-await-in-loop -- in order, as the agent asked
        handOverRecord(await CALLS[action](policy.tool_call_id), callbacks)
      } catch {
        failed.push(policy.integration_action_name || policy.tool_call_id)
      }
    }
    setDeciding(undefined)
    if (failed.length > 0) setError(`Failed to ${action} ${failed.join(', ')}`)
    else callbacks.onDecisionSubmitted?.()
  }
  const buttonProps = (action: keyof typeof CALLS) => ({
    busy: deciding?.action === action,
    disabled: deciding !== undefined && deciding.action !== action,
    onClick: () => void decideAll(action),
  })
  return (
    <CardPlace>
      <AskCardShell
        icon={<Plug />}
        title={`${deciding?.count ?? toolDetails.length} actions need approval`}
        waiting
        error={error}
        note="Paused until you decide"
        actions={
          <>
            <Button variant="quiet" {...buttonProps('deny')}>
              Deny all
            </Button>
            <Button variant="primary" {...buttonProps('approve')}>
              Approve all
            </Button>
          </>
        }
      >
        <ul className="mt-3 max-h-40 overflow-y-auto rounded-lg bg-surface-sunken px-3 py-2 text-sm wrap-anywhere">
          {toolDetails.map(({ policy }) => (
            <li key={policy!.tool_call_id}>
              {policy!.summary || titleWords(policy!.integration_action_name ?? '')}
            </li>
          ))}
        </ul>
      </AskCardShell>
    </CardPlace>
  )
}
