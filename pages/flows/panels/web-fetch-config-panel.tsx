/*
 * Draws the form of a step that fetches one page: a note on billing and templates above a single
 * text field bound to the node's `url`.
 */
import { Code, PanelNote, type StepPanelProps, TemplateField } from './panel-parts'

export const WebFetchConfigPanel = ({ node }: StepPanelProps) => (
  <>
    <PanelNote>
      Fetch a page as markdown via Exa. Billed per call like the agent webfetch tool. Use{' '}
      <Code>{'{{ steps… }}'}</Code> for prior outputs (e.g. a search result URL).
    </PanelNote>
    <TemplateField
      node={node}
      name="url"
      label="URL"
      placeholder="https://example.com/article or {{ steps.search.output.results.0.url }}"
    />
  </>
)
