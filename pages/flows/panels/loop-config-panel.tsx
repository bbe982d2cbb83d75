import { Field } from '@/ui/field'
import { writeText } from '../inputs/json-text'
import { TemplateInput } from '../inputs/template-input'
import { Code, PanelForm, PanelNote, StepOutputs, useStepConfig, type StepPanelProps } from './panel-parts'

export function LoopConfigPanel({ node }: StepPanelProps) {
  const [config, change] = useStepConfig(node)
  return (
    <PanelForm>
      <PanelNote>
        Iterate over an array. Connect the Body branch to steps that run per item, and Done to continue after.
        Inside the body use <Code>{'{{ item }}'}</Code>, <Code>{'{{ index }}'}</Code>,{' '}
        <Code>{'{{ items_count }}'}</Code>.
      </PanelNote>
      <Field label="Items">
        <TemplateInput
          nodeId={node.id}
          value={writeText(config.items)}
          onChange={(items) => change({ items })}
          placeholder="{{ steps.list.output.items }}"
        />
      </Field>
      <StepOutputs node={node} />
    </PanelForm>
  )
}
