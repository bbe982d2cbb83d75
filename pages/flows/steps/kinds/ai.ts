import { Bot } from 'lucide-react'
import { type StepKind, stepPanel } from '../step-kind'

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
  Panel: stepPanel(async () => (await import('../../panels/ai-config-panel')).AiConfigPanel),
}
