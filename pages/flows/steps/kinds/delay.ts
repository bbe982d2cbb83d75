import { Timer } from 'lucide-react'
import { isRecord, type JsonRecord, numberValue, textValue } from '@/core/json-record'
import { isBlank, outputObject, type StepKind } from '../step-kind'

/** Where the amount and its unit stand: some flows hold them one level deeper, as the inputs of an action. */
export const delayOf = (config: JsonRecord): JsonRecord => (isRecord(config.input) ? config.input : config)

/** A text that is no number is a template: only a run knows what it gives. */
function isPositive(amount: unknown): boolean {
  if (isBlank(amount)) return false
  if (typeof amount !== 'number' && typeof amount !== 'string') return true
  const number = Number(amount)
  return typeof amount === 'string' && !Number.isFinite(number) ? true : number > 0
}

export const delayStep: StepKind = {
  type: 'DELAY',
  name: 'Delay',
  look: { icon: Timer, accent: 'bg-hue-amber/12 text-hue-amber', label: 'Delay' },
  card: {
    kind: 'utilityNode',
    subtitle: (config) => {
      const { amount, unit } = delayOf(config)
      return `${textValue(amount) ?? numberValue(amount) ?? 0} ${textValue(unit) ?? 'seconds'}`
    },
  },
  offer: {
    id: 'delay',
    description: 'Wait for a duration before continuing',
    category: 'utility',
    config: () => ({ amount: 5, unit: 'seconds' }),
  },
  check: ({ config }) =>
    isPositive(delayOf(config).amount)
      ? []
      : ['Delay amount is required — set a positive amount in the step settings'],
  outputSchema: outputObject({
    status: { type: 'string', description: 'Delay completion status.' },
    duration: { type: 'string', description: 'How long the flow waited.' },
  }),
}
