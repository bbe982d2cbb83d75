/*
 * Shows the single setting of a loop step, the template for its `items`, below a note on the
 * branches and on the variables within the body.
 */
import { Code, PanelNote, type StepPanelProps, TemplateField } from './panel-parts'

export const LoopConfigPanel = ({ node }: StepPanelProps) => (
  <>
    <PanelNote>
      Iterate over an array. Connect the Body branch to steps that run per item, and Done to continue after.
      Inside the body use <Code>{'{{ item }}'}</Code>, <Code>{'{{ index }}'}</Code>,{' '}
      <Code>{'{{ items_count }}'}</Code>.
    </PanelNote>
    <TemplateField node={node} name="items" label="Items" placeholder="{{ steps.list.output.items }}" />
  </>
)
