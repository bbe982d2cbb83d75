import { PanelNote, type StepPanelProps, TemplateField } from './panel-parts'

export const WebFetchConfigPanel = ({ node }: StepPanelProps) => (
  <>
    <PanelNote>Read the text of a page via Exa. Each page is billed like one that an agent reads.</PanelNote>
    <TemplateField
      node={node}
      name="url"
      label="URL"
      placeholder="https://example.com/article, or @ for an earlier result"
    />
  </>
)
