/*
 * Edits the key and value of a step that stores something for the length of a run. The key is
 * written to the config by this panel as plain text on each keystroke, without trimming or
 * checking it, while the template field for the value gets the node and a config name and does its
 * own writing.
 */
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { writeText } from '../inputs/json-text'
import { Code, PanelNote, type StepPanelProps, TemplateField, useStepConfig } from './panel-parts'

export function StoreConfigPanel({ node }: StepPanelProps) {
  const [config, change] = useStepConfig(node)
  return (
    <>
      <PanelNote>
        Save a value under a key for this run. Read it later with <Code>{'{{ store.KEY }}'}</Code>. Does not
        persist across runs.
      </PanelNote>
      <Field
        label="Key"
        hint={
          <>
            Prefer a literal like <Code>ticket_id</Code> so <Code>{'{{ store.ticket_id }}'}</Code> works
            downstream.
          </>
        }
      >
        <Input
          value={writeText(config.key)}
          onChange={({ target }) => change({ key: target.value })}
          placeholder="my_key"
          spellCheck={false}
          className="font-mono text-sm"
        />
      </Field>
      <TemplateField node={node} name="value" label="Value" placeholder="{{ steps.n1.output.id }}" />
    </>
  )
}
