import { Bot } from 'lucide-react'
import { type StepKind, stepPanel } from '../step-kind'

const TEXT_OUTPUT = { type: 'object', properties: { response: { type: 'string' } } }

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
  Panel: stepPanel(async () => (await import('../../panels/ai-config-panel')).AiConfigPanel),
}
