/*
 * Lets the user write the script of a code step and say what it returns. The script is kept as
 * `code` in the step's config; each edit in the editor goes straight back there through `change`.
 * The output section is given a note and the schema of a free result as its content.
 */
import { writeText } from '../inputs/json-text'
import { SchemaFieldsView } from '../inputs/schema-fields-view'
import { FREE_OUTPUT } from '../steps/kinds/code'
import { FlowCodeEditor } from './flow-code-editor'
import { OutputSection } from './output-section'
import { Code, PanelNote, type StepPanelProps, useStepConfig } from './panel-parts'

export function CodeConfigPanel({ node }: StepPanelProps) {
  // `change` is handed only the key that was edited. `writeText` turns the stored script into text
  // first, as the editor takes nothing but a string.
  const [config, change] = useStepConfig(node)
  return (
    <>
      <PanelNote>
        Run sandboxed JavaScript. Upstream output is available as <Code>input</Code>; all prior steps as{' '}
        <Code>steps</Code>; workspace secrets as <Code>secrets.KEY</Code>. Return an object for downstream
        nodes.
      </PanelNote>
      <div className="flex min-w-0 flex-col gap-1.5">
        <p className="text-sm font-medium">JavaScript</p>
        <FlowCodeEditor
          nodeId={node.id}
          value={writeText(config.code)}
          onChange={(code) => change({ code })}
        />
        <PanelNote>
          Prefer <Code>{'function code(input) { ... }'}</Code>. No network, filesystem, or{' '}
          <Code>require</Code>.
        </PanelNote>
      </div>
      <OutputSection node={node} freeLabel="Free object" structureLabel="Output structure">
        <PanelNote>
          Any object returned by the script is passed downstream. Use Structured mode to validate a fixed
          shape at run time.
        </PanelNote>
        <SchemaFieldsView schema={FREE_OUTPUT} />
      </OutputSection>
    </>
  )
}
