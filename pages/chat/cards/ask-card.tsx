/** What an agent asks of a person, with the card that fits it. */
import { lazy, Suspense, useMemo } from 'react'
import { mayDecide } from '../engine/message/policy'
import { type AskCardProps, AskQuestionCard } from './ask-question-card'
import { parseConnectorSuggestion, parseProposal, parseSecretRequest } from './ask-payloads'
import { CardPlace } from './card-place'

export type { AskCardProps }

const ProposalCard = lazy(async () => ({ default: (await import('./proposal-card')).ProposalCard }))
const SecretRequestCard = lazy(async () => ({
  default: (await import('./secret-request-card')).SecretRequestCard,
}))
const ConnectorSuggestCard = lazy(async () => ({
  default: (await import('./connector-suggest-card')).ConnectorSuggestCard,
}))

/** Special cards stand only while they can be answered; what came of them is told like any answer. */
export function AskCard(props: AskCardProps) {
  return (
    <CardPlace name={props.policy.tool_call_id} embedded={props.embedded}>
      <Suspense>
        <FittingCard {...props} />
      </Suspense>
    </CardPlace>
  )
}

function FittingCard(props: AskCardProps) {
  const { policy, onToolCallUpdated, onDecisionSubmitted } = props
  const { arguments_canonical: argumentsText } = policy
  const { proposal, request, suggestion } = useMemo(
    () => ({
      proposal: parseProposal(argumentsText),
      request: parseSecretRequest(argumentsText),
      suggestion: parseConnectorSuggestion(argumentsText),
    }),
    [argumentsText],
  )
  const special = { policy, onToolCallUpdated, onDecisionSubmitted }
  if (mayDecide(policy, 'respond')) {
    if (proposal) return <ProposalCard {...special} proposal={proposal} />
    if (request) return <SecretRequestCard {...special} request={request} />
    if (suggestion) return <ConnectorSuggestCard {...special} suggestion={suggestion} />
  }
  return <AskQuestionCard {...props} />
}
