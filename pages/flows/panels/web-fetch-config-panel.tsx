import { Field } from '@/ui/field'
import { textOf } from '../inputs/json-text'
import { TemplateInput } from '../inputs/template-input'
import { Code, PanelForm, PanelNote, StepOutputs, useStepConfig, type StepPanelProps } from './panel-parts'

export function WebFetchConfigPanel({ node }: StepPanelProps) {
  const [config, change] = useStepConfig(node)
  return (
    <PanelForm>
      <PanelNote>
        Fetch a page as markdown via Exa. Billed per call like the agent webfetch tool. Use{' '}
        <Code>{'{{ steps… }}'}</Code> for prior outputs (e.g. a search result URL).
      </PanelNote>
      <Field label="URL">
        <TemplateInput
          nodeId={node.id}
          value={textOf(config.url)}
          onChange={(url) => change({ url })}
          placeholder="https://example.com/article or {{ steps.search.output.results.0.url }}"
        />
      </Field>
      <StepOutputs node={node} />
    </PanelForm>
  )
}
