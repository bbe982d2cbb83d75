/*
 * Draws the form of a web search step and writes what is chosen into the config of the node. The
 * query goes through a template field bound to the node, while the result count and category are
 * read from the config and sent back as small patches through `change`. Unset values show as 10
 * results and `general` without being written until somebody edits them.
 */
import { numericValue } from '@/core/json-record'
import { Field } from '@/ui/field'
import { NumberInput } from '@/ui/number-input'
import { Select, SelectItems } from '@/ui/select'
import { writeText } from '../inputs/json-text'
import { Code, PanelNote, type StepPanelProps, TemplateField, useStepConfig } from './panel-parts'

const WEB_SEARCH_CATEGORIES = [
  'general',
  'company',
  'research paper',
  'news',
  'personal site',
  'financial report',
  'people',
  'pdf',
  'tweet',
  'github',
  'linkedin',
]

const MOST_RESULTS = 20
const USUAL_RESULTS = 10

/**
 * NaN is caught first because `Math.min` and `Math.max` would pass it on. Other numbers are held
 * within 1 to 20: 0 gives 1 and 50 gives 20.
 */
const resultsOf = (typed: number): number =>
  Number.isNaN(typed) ? 1 : Math.min(Math.max(typed, 1), MOST_RESULTS)

export function WebSearchConfigPanel({ node }: StepPanelProps) {
  const [config, change] = useStepConfig(node)
  return (
    <>
      <PanelNote>
        Search the web via Exa. Billed per call like the agent websearch tool. Use{' '}
        <Code>{'{{ steps… }}'}</Code> for prior outputs.
      </PanelNote>
      <TemplateField
        node={node}
        name="query"
        label="Query"
        placeholder="e.g. quarterly results of our suppliers"
      />
      <div className="grid grid-cols-2 gap-3">
        <Field label="Results">
          <NumberInput
            min={1}
            max={MOST_RESULTS}
            value={numericValue(config.num_results) ?? USUAL_RESULTS}
            onValueChange={(typed) => change({ num_results: resultsOf(typed) })}
          />
        </Field>
        <Field label="Category">
          <Select
            value={writeText(config.category) || 'general'}
            onValueChange={(category) => change({ category })}
          >
            <SelectItems of={WEB_SEARCH_CATEGORIES} />
          </Select>
        </Field>
      </div>
    </>
  )
}
