/*
 * Chooses another flow to run as a step and edits the JSON input it is given. The flows come from
 * a cached workspace read, and the choice goes into the step's config. The input is typed as text
 * but stored as an object, so half-written text is kept apart under its flow and step until it can
 * be parsed. That kept text is shown as long as the stored input is still the one it was typed
 * over.
 */
import { useSyncExternalStore } from 'react'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { hasInexactNumber, writeText } from '../inputs/json-text'
import { flowApi, type FlowRecord } from '@/core/endpoints/flows'
import { isRecord, parseJsonRecord, textValue } from '@/core/json-record'
import { queryKeys } from '@/core/query/query-keys'
import { KeptTexts } from '@/core/stores/kept-texts'
import { Field } from '@/ui/field'
import { TextArea } from '@/ui/input'
import { LoadedList } from '@/ui/loaded-list'
import { Select, SelectItems } from '@/ui/select'
import { useFlowBuilderStore } from '../builder/flow-store'
import { Code, PanelNote, type StepPanelProps, TimeoutField, useStepConfig } from './panel-parts'

/**
 * The id stands in when the flow has no version or its version has no usable display name.
 */
const labelOf = ({ id, version }: FlowRecord): string => textValue(version?.display_name) ?? id

export function SubFlowConfigPanel({ node }: StepPanelProps) {
  const [config, change] = useStepConfig(node)
  const flowId = useFlowBuilderStore((state) => state.flowId)
  const query = useWorkspaceQuery({
    queryKey: queryKeys.flows.all,
    queryFn: () => flowApi.list(),
    staleTime: 30_000,
  })
  // The flow being edited is left out, so it can't be chosen to run itself. The rest is sorted by
  // what is shown, which may be an id.
  const flows = (query.data ?? [])
    .filter(({ id }) => id !== flowId)
    .map((flow) => ({ id: flow.id, label: labelOf(flow) }))
    .toSorted((one, other) => one.label.localeCompare(other.label))
  const chosenId = writeText(config.flow_id)
  // True once loading is over and the chosen id isn't on offer, which includes a read that failed.
  // The select is then given no value and the hint names the id, so the stored choice stays
  // visible.
  const isMissing = !query.isLoading && chosenId !== '' && !flows.some(({ id }) => id === chosenId)
  return (
    <>
      <PanelNote>Execute another flow's current draft and continue with its outputs.</PanelNote>
      <Field
        label="Flow"
        hint={
          isMissing && (
            <>
              Selected flow id: <span className="font-mono">{chosenId}</span>
            </>
          )
        }
      >
        <LoadedList inline query={query} name="flows" items={flows} empty="No other flows found">
          <Select
            value={isMissing ? undefined : chosenId}
            placeholder="Select a flow"
            onValueChange={(flow_id) =>
              change({ flow_id, flow_name: flows.find(({ id }) => id === flow_id)?.label })
            }
          >
            <SelectItems of={flows.map(({ id, label }) => [id, label])} />
          </Select>
        </LoadedList>
      </Field>
      <SubFlowInput
        place={`${flowId} ${node.id}`}
        input={config.input}
        onChange={(input) => change({ input })}
      />
      <TimeoutField node={node} usual={600} most={86_400} />
    </>
  )
}

/**
 * An empty object, like anything that isn't an object, is written as empty text, so the field
 * shows its placeholder instead of "{}".
 */
const writeInput = (input: unknown): string =>
  isRecord(input) && Object.keys(input).length > 0 ? JSON.stringify(input, null, 2) : ''

/** What the text means, or what is wrong with it. */
function readInput(text: string): { input: Record<string, unknown> } | { error: string } {
  // The counterpart of writeInput: a field that was emptied means an input without keys, not a
  // mistake.
  if (text.trim() === '') return { input: {} }
  try {
    const input: unknown = JSON.parse(text)
    // JSON.parse rounds silently: 9007199254740993 becomes 9007199254740992. The check needs the
    // text, as the parsed value no longer shows the loss.
    if (hasInexactNumber(text)) return { error: 'Write very long numbers in quotes' }
    // Arrays, plain strings and numbers are valid JSON but can't be the input, which needs names
    // for its values.
    return isRecord(input) ? { input } : { error: 'Input must be a JSON object' }
  } catch {
    return { error: 'Invalid JSON' }
  }
}

/** What has been typed, by its place: half-written, nothing else has it. */
const typedInputs = new KeptTexts('flow-input')

interface SubFlowInputProps {
  /** Its flow and its step. */
  place: string
  input: unknown
  /**
   * Called just with text that could be read; a mistake never reaches the config.
   */
  onChange: (input: Record<string, unknown>) => void
}

function SubFlowInput({ place, input, onChange }: SubFlowInputProps) {
  // Together with the stored text that it was typed over: a change from elsewhere takes its place.
  const typed = parseJsonRecord(useSyncExternalStore(typedInputs.subscribe, () => typedInputs.get(place)))
  const stored = writeInput(input)
  // Compares texts, not objects, so a config that was rebuilt with the same input doesn't disturb
  // the typing.
  const text = typed?.stored === stored ? writeText(typed.text) : stored
  // Read again from the shown text, so a mistake is still reported when the panel is opened anew.
  // On blur, readable text is dropped and the field shows the stored input in its indented form;
  // text with a mistake stays.
  const read = readInput(text)
  return (
    <Field
      label="Input (JSON)"
      error={'error' in read && read.error}
      hint={
        <>
          Available in the child as <Code>{'{{ trigger.input.* }}'}</Code>. Templates from this flow are
          resolved first.
        </>
      }
    >
      <TextArea
        value={text}
        placeholder={'{\n  "ticket_id": "{{ trigger.input.id }}"\n}'}
        spellCheck={false}
        onChange={({ target }) => {
          const next = readInput(target.value)
          // Readable text will change the stored input, so it is kept beside the form the input
          // will then have: {"a":1} goes with its indented version. Unreadable text changes
          // nothing and stays tied to the present one.
          const over = 'input' in next ? writeInput(next.input) : stored
          // Kept before the config changes. The other way round, the new input would briefly have
          // no matching text, and the field could jump to the indented form while somebody types.
          typedInputs.set(place, JSON.stringify({ text: target.value, stored: over }))
          if ('input' in next) onChange(next.input)
        }}
        onBlur={() => 'input' in read && typedInputs.delete(place)}
        className="min-h-28 font-mono text-sm"
      />
    </Field>
  )
}
