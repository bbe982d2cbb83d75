/*
 * Edits how long a delay step waits, as an amount and a unit. The amount has two forms: a template
 * gets a text input, anything else a number input. Both write through one `change`, which knows
 * where the config keeps the pair.
 */
import { numericValue } from '@/core/json-record'
import { Field } from '@/ui/field'
import { NumberInput } from '@/ui/number-input'
import { Select, SelectItems } from '@/ui/select'
import { writeText } from '../inputs/json-text'
import { TemplateInput } from '../inputs/template-input'
import { delayOf } from '../steps/kinds/delay'
import { isTemplate } from '../variables/template-text'
import { PanelNote, useStepConfig, type StepPanelProps } from './panel-parts'

const DELAY_UNITS = [
  ['seconds', 'Seconds'],
  ['minutes', 'Minutes'],
  ['hours', 'Hours'],
] as const

export function DelayConfigPanel({ node }: StepPanelProps) {
  const [config, changeConfig] = useStepConfig(node)
  // Either the config itself or settings nested under `input`; the identity check below tells
  // which. A nested patch must carry its siblings along: with `{ amount: 5, unit: 'minutes' }`,
  // changing the amount to 10 writes `{ input: { amount: 10, unit: 'minutes' } }`.
  const delay = delayOf(config)
  const change = (patch: Record<string, unknown>) =>
    changeConfig(delay === config ? patch : { input: { ...delay, ...patch } })
  return (
    <>
      <PanelNote>Pause the flow for a duration. The wait is durable — it survives worker restarts.</PanelNote>
      <div className="grid grid-cols-2 gap-3">
        <Field label="Amount">
          {isTemplate(delay.amount) ? (
            <TemplateInput nodeId={node.id} value={delay.amount} onChange={(amount) => change({ amount })} />
          ) : (
            <NumberInput
              min={0}
              step="any"
              value={numericValue(delay.amount) ?? 5}
              onValueChange={(typed) => change({ amount: typed || 0 })}
            />
          )}
        </Field>
        <Field label="Unit">
          <Select value={writeText(delay.unit) || 'seconds'} onValueChange={(unit) => change({ unit })}>
            <SelectItems of={DELAY_UNITS} />
          </Select>
        </Field>
      </div>
    </>
  )
}
