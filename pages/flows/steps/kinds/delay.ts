import { Timer } from 'lucide-react'
import { isRecord, type JsonRecord, numberValue, textValue } from '@/core/json-record'
import { isBlank, outputObject, type StepKind, stepPanel } from '../step-kind'

/** A text that is no number is a template: only a run knows what it gives. */
function isPositiveAmount({ amount, input }: JsonRecord): boolean {
  const given = isRecord(input) ? input.amount : amount
  if (isBlank(given)) return false
  if (typeof given !== 'number' && typeof given !== 'string') return true
  const number = Number(given)
  return typeof given === 'string' && !Number.isFinite(number) ? true : number > 0
}

export const delayStep: StepKind = {
  type: 'DELAY',
  name: 'Delay',
  look: { icon: Timer, accent: 'bg-hue-amber/12 text-hue-amber', label: 'Delay' },
  card: {
    kind: 'utilityNode',
    subtitle: ({ amount, unit }) =>
      `${textValue(amount) ?? numberValue(amount) ?? 0} ${textValue(unit) ?? 'seconds'}`,
  },
  offer: {
    id: 'delay',
    description: 'Wait for a duration before continuing',
    category: 'utility',
    config: () => ({ amount: 5, unit: 'seconds' }),
  },
  check: ({ config }) =>
    isPositiveAmount(config) ? [] : ['Delay amount is required — set a positive amount in the step settings'],
  outputSchema: outputObject({
    status: { type: 'string', description: 'Delay completion status.' },
    duration: { type: 'string', description: 'How long the flow waited.' },
  }),
  Panel: stepPanel(async () => (await import('../../panels/delay-config-panel')).DelayConfigPanel),
}
