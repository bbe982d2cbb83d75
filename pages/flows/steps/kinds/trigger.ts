import { Webhook } from 'lucide-react'
import type { StepKind } from '../step-kind'
import { soundTriggerConfig, triggerInputSchema, triggerKind } from '../trigger-kinds'

/** What it does depends on what starts the flow: that is in `trigger-kinds.ts`. */
export const triggerStep: StepKind = {
  type: 'TRIGGER',
  name: 'Trigger',
  look: { icon: Webhook, accent: 'bg-hue-green/12 text-hue-green', label: 'Trigger' },
  card: { kind: 'triggerNode' },
  check: ({ config }) => triggerKind(config.type).check?.(config) ?? [],
  outputSchema: triggerInputSchema,
  sound: soundTriggerConfig,
}
