/** Everything an agent thought, said and did in a run, step by step. */
import { useContext, useMemo } from 'react'
import { traceStepTexts } from '@/core/markup/pii'
import type { PolicyCallbacks } from './policy-decisions'
import { isHiddenMetaTool } from '../engine/steps/tool-names'
import { useMentionDisplayLookups } from '../mentions/mention-lookups'
import type { AgentTraceStep } from '../engine/message/chat-message'
import { PiiValuesContext, usePiiReveal } from '../mentions/use-pii-reveal'
import { AgentTraceStepRow } from './agent-trace-step-row'

interface AgentStreamTreeProps extends PolicyCallbacks {
  trace: readonly AgentTraceStep[]
  subagentBackLabel?: string | undefined
  /** For a run that still goes on: what waits can be decided here. */
  interactivePolicy?: boolean
}

export function AgentStreamTree({ trace, interactivePolicy = false, ...props }: AgentStreamTreeProps) {
  const mentionLookups = useMentionDisplayLookups()
  const known = useContext(PiiValuesContext)
  const texts = useMemo(() => traceStepTexts(trace), [trace])
  const revealed = usePiiReveal(texts)
  const values = useMemo(() => ({ ...known, ...revealed }), [known, revealed])
  if (trace.length === 0) return null
  return (
    <PiiValuesContext value={values}>
      <div data-testid="agent-stream-tree" className="flex min-w-0 flex-col gap-0.5">
        {trace
          .filter(({ name }) => !isHiddenMetaTool(name))
          .map((step) => (
            <AgentTraceStepRow
              key={step.id}
              step={step}
              defaultOpen={false}
              interactivePolicy={interactivePolicy}
              mentionLookups={mentionLookups}
              {...props}
            />
          ))}
      </div>
    </PiiValuesContext>
  )
}
