/*
 * Describes the step that runs another flow: its card, its entry in the step picker, its check and
 * the schema of its outputs. Both the card's subtitle and the check read `flow_id` from the step's
 * settings.
 */
import { Route } from 'lucide-react'
import { textValue } from '@/core/json-record'
import { isBlank, outputObject, type StepKind } from '../step-kind'

export const subFlowStep: StepKind = {
  type: 'SUB_FLOW',
  name: 'Run Sub-flow',
  look: { icon: Route, accent: 'bg-hue-green/12 text-hue-green', label: 'Sub-flow' },
  card: {
    kind: 'utilityNode',
    // A name wins over the id. Without one, id `a1b2c3d4e5` reads `Flow a1b2c3d4…`, and blank
    // settings ask for a flow.
    subtitle({ flow_id, flow_name }) {
      const id = textValue(flow_id)
      return textValue(flow_name) ?? (id ? `Flow ${id.slice(0, 8)}…` : 'Pick a flow')
    },
  },
  offer: {
    id: 'sub_flow',
    description: 'Run another published flow and use its outputs',
    category: 'utility',
    // A shared object would let steps write into each other's `input`.
    config: () => ({ flow_id: '', input: {}, timeout_seconds: 600 }),
  },
  // Looks at `flow_id` alone: a stored `flow_name` doesn't make up for a missing id.
  check: ({ config }) =>
    isBlank(config.flow_id) ? ['No flow selected — pick a flow to run in the step settings'] : [],
  outputSchema: outputObject({
    run_id: { type: 'string', description: 'Child flow run id.' },
    flow_id: { type: 'string', description: 'Child flow id.' },
    success: { type: 'boolean', description: 'Whether the child run completed successfully.' },
    outputs: { type: 'object', description: 'Map of child node id to step output.', isOptional: true },
    results: { type: 'array', description: 'Ordered step results from the child run.', isOptional: true },
  }),
}
