/** What an agent asks of a person, with the card that fits it. */
import { CircleQuestionMark } from 'lucide-react'
import { Suspense, useMemo } from 'react'
import { later } from '@/ui/later'
import type { ToolCallPolicy } from '../engine/message/chat-message'
import { mayDecide, policyStatusRank } from '../engine/message/policy'
import { type AskQuestionCardProps, AskQuestionCard } from './ask-question-card'
import { parseSpecialRequest, type SpecialRequest } from './ask-payloads'
import { AskCardShell, AtWork } from './ask-card-shell'
import { CardPlace } from './card-place'
import { SettledRequest } from './settled-request'

const ProposalCard = later(() => import('./proposal-card'), 'ProposalCard')
const SecretRequestCard = later(() => import('./secret-request-card'), 'SecretRequestCard')
const ConnectorSuggestCard = later(() => import('./connector-suggest-card'), 'ConnectorSuggestCard')

interface AskCardProps extends AskQuestionCardProps {
  embedded?: boolean | undefined
}

/** Special cards stand only while they can be answered; what came of them is told like any answer. */
export function AskCard({ embedded, ...props }: AskCardProps) {
  return (
    <CardPlace name={props.policy.tool_call_id} embedded={embedded}>
      <Suspense>
        <FittingCard {...props} />
      </Suspense>
    </CardPlace>
  )
}

/** A special request while its answer is on the way, or for somebody who may not answer: it has no questions to show. */
const RequestAlone = ({
  policy,
  title,
  showStatusBadge = true,
}: AskQuestionCardProps & { title: string | undefined }) => (
  <AskCardShell
    tone="question"
    icon={<CircleQuestionMark />}
    title={title || 'The agent has a question'}
    note={policy.status === 'executing' && showStatusBadge && <AtWork>Submitting</AtWork>}
  />
)

function SpecialCard({ policy, special }: { policy: ToolCallPolicy; special: SpecialRequest }) {
  switch (special.card) {
    case 'proposal':
      return <ProposalCard policy={policy} proposal={special.proposal} />
    case 'secret':
      return <SecretRequestCard policy={policy} request={special.request} />
    case 'connectors':
      return <ConnectorSuggestCard policy={policy} suggestion={special.suggestion} />
  }
}

function FittingCard(props: AskQuestionCardProps) {
  const { policy } = props
  const { arguments_canonical: argumentsText, status } = policy
  const special = useMemo(() => parseSpecialRequest(argumentsText), [argumentsText])
  if (special) {
    if (mayDecide(policy, 'respond')) return <SpecialCard policy={policy} special={special} />
    if (policyStatusRank(status) < 3)
      return <RequestAlone {...props} title={special.reason || policy.summary?.trim()} />
    if (status === 'denied' || (status !== 'failed' && policy.result_summary))
      return <SettledRequest policy={policy} special={special} />
  }
  return <AskQuestionCard {...props} />
}
