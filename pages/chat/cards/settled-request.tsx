import type { ToolCallPolicy } from '../engine/message/chat-message'
import { parseAskResultSummary, type SpecialRequest } from './ask-payloads'
import { useAnswersForgotten } from './kept-answers'
import { proposalCopy, useProposedChannel } from './proposal-copy'
import { ResolvedLine, useDecider } from './resolved-line'

/** What the cards answer where the user doesn't want it. */
const REFUSALS = new Set(['Skip', 'Not now'])

interface SettledRequestProps {
  policy: ToolCallPolicy
  special: SpecialRequest
}

/** What a card of its own has asked for, and who agreed to it. The answers themselves are meant for the agent. */
export function SettledRequest({ policy, special }: SettledRequestProps) {
  useAnswersForgotten(policy)
  const proposal = special.card === 'proposal' ? special.proposal : undefined
  const channel = useProposedChannel(proposal)
  const [told] = parseAskResultSummary(policy.result_summary, []) ?? []
  const isRefused = policy.status === 'denied' || REFUSALS.has(told?.answer ?? '')
  const agreed = special.card === 'secret' ? 'Saved' : 'Approved'
  const decider = useDecider(policy)
  return (
    <ResolvedLine
      what={
        proposal
          ? proposalCopy(proposal, String, channel).title.replace(/\?$/, '')
          : special.reason || policy.summary
      }
      outcome={[isRefused ? 'Dismissed' : agreed, decider && `by ${decider}`].filter(Boolean).join(' ')}
      end={isRefused ? 'refused' : 'done'}
    />
  )
}
