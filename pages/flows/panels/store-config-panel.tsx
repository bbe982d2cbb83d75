import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { writeText } from '../inputs/json-text'
import { PanelNote, type StepPanelProps, TemplateField, useStepConfig } from './panel-parts'

export function StoreConfigPanel({ node }: StepPanelProps) {
  const [config, change] = useStepConfig(node)
  return (
    <>
      <PanelNote>Keeps a value under a name, for later steps of the same run.</PanelNote>
      <Field label="Key" hint="Letters, digits and underscores, as in ticket_id.">
        <Input
          value={writeText(config.key)}
          onChange={({ target }) => change({ key: target.value })}
          placeholder="my_key"
          spellCheck={false}
          className="font-mono text-sm"
        />
      </Field>
      <TemplateField node={node} name="value" label="Value" />
    </>
  )
}
