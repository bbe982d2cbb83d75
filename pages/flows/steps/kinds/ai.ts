/*
 * Describes the agent step and what later steps can read from it: the user's own schema when the
 * output is structured, else an object with a text `response`. Older configs are brought to
 * `output_kind` first, which outputSchema goes by.
 */
import { Bot } from 'lucide-react'
import type { FlowNode } from '@/core/flow-graph'
import { schemaProperties } from '../../graph/schema-fields'
import type { StepKind } from '../step-kind'

const TEXT_OUTPUT = { type: 'object', properties: { response: { type: 'string' } } }

/** Older steps say in another way what they hand on. */
function withOutputKind(node: FlowNode): FlowNode {
  const { output_kind, output_mode, output_schema } = node.config ?? {}
  if (output_kind) return node
  // "auto" counts as structured even without a schema, "manual" only when the schema has
  // properties; otherwise it becomes "text".
  const isStructured =
    output_mode === 'auto' || (output_mode === 'manual' && schemaProperties(output_schema).length > 0)
  return { ...node, config: { ...node.config, output_kind: isStructured ? 'structured' : 'text' } }
}

export const aiStep: StepKind = {
  type: 'AI',
  name: 'Run Agent',
  look: { icon: Bot, accent: 'bg-hue-violet/12 text-hue-violet', label: 'AI' },
  card: { kind: 'aiNode' },
  offer: {
    id: 'ai',
    category: 'ai',
    isHighlight: true,
    config: () => ({ prompt: '', input_mode: 'auto', output_kind: 'text' }),
  },
  outputSchema: ({ output_kind, output_schema }) =>
    output_kind === 'structured' ? output_schema : TEXT_OUTPUT,
  renewed: { node: withOutputKind },
}
