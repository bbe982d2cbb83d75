/** Everything an agent thought, said and did in a run, step by step. */
import { useContext, useMemo } from 'react'
import { traceStepTexts } from '@/core/markup/pii'
import { isHiddenMetaTool } from '../engine/steps/tool-names'
import { useMentionDisplayLookups } from '../mentions/mention-lookups'
import type { AgentTraceStep } from '../engine/message/chat-message'
import { PiiValuesContext, usePiiReveal } from '../mentions/use-pii-reveal'
import { AgentTraceStepRow } from './agent-trace-step-row'

/**
 * Gathers the texts of all steps for one reveal and hands the values down by context, where each
 * row picks them up.
 */
export function AgentStreamTree({ trace }: { trace: readonly AgentTraceStep[] }) {
  const mentionLookups = useMentionDisplayLookups()
  const known = useContext(PiiValuesContext)
  // Kept for as long as the trace is the same object, so that a mere redraw doesn't pass new texts
  // to the reveal.
  const texts = useMemo(() => traceStepTexts(trace), [trace])
  const revealed = usePiiReveal(texts)
  // On the same key the values of this trace win over those from further up.
  const values = useMemo(() => ({ ...known, ...revealed }), [known, revealed])
  // Has to stay below the hooks, which React needs in the same number on each render.
  if (trace.length === 0) return null
  return (
    <PiiValuesContext value={values}>
      <div data-testid="agent-stream-tree" className="flex min-w-0 flex-col gap-0.5">
        {trace
          .filter(({ name }) => !isHiddenMetaTool(name))
          .map((step) => (
            <AgentTraceStepRow key={step.id} step={step} mentionLookups={mentionLookups} />
          ))}
      </div>
    </PiiValuesContext>
  )
}
