/*
 * Describes the step that saves a value under a key, for later steps of the same run to read.
 * storeKey tells the key a step writes.
 */
import { Database } from 'lucide-react'
import { textValue } from '@/core/json-record'
import { isBlank, outputObject, type StepKind } from '../step-kind'

export const storeStep: StepKind = {
  type: 'STORE',
  name: 'Store',
  look: { icon: Database, accent: 'bg-hue-teal/12 text-hue-teal', label: 'Store' },
  card: {
    kind: 'utilityNode',
    // The key "total" is shown as "store.total", the way a template names it.
    subtitle({ key }) {
      const name = textValue(key)
      return name ? `store.${name}` : 'Set a key'
    },
  },
  offer: {
    id: 'store',
    description: 'Save a value under a key for this run ({{ store.KEY }})',
    category: 'utility',
    config: () => ({ key: '', value: '' }),
  },
  // Key and value are checked apart, so both can be reported together.
  check: ({ config }) => [
    ...(isBlank(config.key) ? ['Key is required — enter a store key in the step settings'] : []),
    ...(isBlank(config.value) ? ['Value is required — enter a value in the step settings'] : []),
  ],
  // Gives the key as it stands, without the "store." that the card puts before it.
  storeKey: ({ key }) => textValue(key),
  outputSchema: outputObject({
    key: { type: 'string', description: 'The key that was written.' },
    value: { type: 'string', description: 'The value that was written.' },
  }),
}
