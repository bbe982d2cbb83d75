import { Segments } from '@/ui/segments'
import { schemaFieldList, schemaFromFieldList } from '../graph/schema-fields'
import { textOf } from '../inputs/json-text'
import { OutputStructureEditor } from '../inputs/output-structure-editor'
import { SchemaFieldsView } from '../inputs/schema-fields-view'
import { FREE_OUTPUT } from '../steps/kinds/code'
import { FlowCodeEditor } from './flow-code-editor'
import { Code, PanelForm, PanelNote, PanelSection, useStepConfig, type StepPanelProps } from './panel-parts'

const OUTPUT_KINDS = [
  { value: 'text', label: 'Free object' },
  { value: 'structured', label: 'Structured' },
] as const

export function CodeConfigPanel({ node }: StepPanelProps) {
  const [config, change] = useStepConfig(node)
  const outputKind = config.output_kind === 'structured' ? 'structured' : 'text'
  return (
    <PanelForm>
      <PanelNote>
        Run sandboxed JavaScript. Upstream output is available as <Code>input</Code>; all prior steps as{' '}
        <Code>steps</Code>; workspace secrets as <Code>secrets.KEY</Code>. Return an object for downstream
        nodes.
      </PanelNote>
      <div className="flex min-w-0 flex-col gap-1.5">
        <p className="text-sm font-medium">JavaScript</p>
        <FlowCodeEditor nodeId={node.id} value={textOf(config.code)} onChange={(code) => change({ code })} />
        <PanelNote>
          Prefer <Code>{'function code(input) { ... }'}</Code>. No network, filesystem, or{' '}
          <Code>require</Code>.
        </PanelNote>
      </div>
      <PanelSection
        title="Output"
        aside={
          <Segments
            label="Output"
            value={outputKind}
            onValueChange={(output_kind) => change({ output_kind })}
            options={OUTPUT_KINDS}
          />
        }
      >
        {outputKind === 'structured' ? (
          <OutputStructureEditor
            label="Output structure"
            fields={schemaFieldList(config.output_schema)}
            onChange={(fields) => change({ output_schema: schemaFromFieldList(fields) })}
          />
        ) : (
          <>
            <PanelNote>
              Any object returned by the script is passed downstream. Use Structured mode to validate a fixed
              shape at run time.
            </PanelNote>
            <SchemaFieldsView schema={FREE_OUTPUT} />
          </>
        )}
      </PanelSection>
    </PanelForm>
  )
}
