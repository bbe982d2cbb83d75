import { PanelNote, type StepPanelProps, TemplateField, ValueChip } from './panel-parts'

export const LoopConfigPanel = ({ node }: StepPanelProps) => (
  <>
    <PanelNote>
      The steps on the Body branch run once for each item of a list, and then those on Done. In the body, type
      @ for the <ValueChip path="item" /> of each time.
    </PanelNote>
    <TemplateField
      node={node}
      name="items"
      label="Items"
      placeholder="Type @ for a list of an earlier step"
    />
  </>
)
