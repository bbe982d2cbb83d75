/*
 * Tests a tool with the step's own input or with values typed for the test, and stores the output
 * shape that comes back as the step's action schema. Test runs and pasted samples share one
 * mutation, so both update the schema, the errors and the shown output in the same way. The first
 * run is sent unconfirmed. If it is refused with confirm_required, TestFailure shows the two ways
 * on: run it with confirmation, or give a sample of the output.
 */
import { useState } from 'react'
import { flowApi, type TestStepResult, type TestStepRequest } from '@/core/endpoints/flows'
import type { FlowActionSchema, FlowNode } from '@/core/flow-graph'
import { textValue } from '@/core/json-record'
import { lookUp } from '@/core/look-up'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { TextArea } from '@/ui/input'
import { FailureLine } from '@/ui/states'
import { useFlowBuilderStore } from '../builder/flow-store'
import { actionRefOf } from '../graph/read-graph'
import { inputUsesVariables } from '../steps/step-kind'
import { TestFailure } from './test-failure'

/**
 * Keyed by output_source; the panel shows the matching text under its heading.
 */
const OUTPUT_SOURCE_TEXTS = {
  declared: 'The tool publishes its output shape. Runs fail if it stops matching.',
  sampled: 'Output shape comes from a test. Runs fail if fields this flow reads go missing.',
  text: 'This tool returns plain text. Add an AI or Code step to pull out fields.',
}

interface TestStepPanelProps {
  node: FlowNode
  source?: FlowActionSchema['output_source'] | null
  inputSchema: unknown
  /**
   * Passed on into the stored schema when true, and left out of it otherwise.
   */
  opaque: boolean
}

/**
 * A run sends input and confirmed, a pasted sample sends just sample. What is the same for both is
 * added in the mutation.
 */
type Try = Pick<TestStepRequest, 'input' | 'confirmed' | 'sample'>

/**
 * The value is wrapped so that valid JSON such as null or false can be told from a failure: "null"
 * gives { value: null }, while "{" gives undefined.
 */
const parse = (text: string): { value: unknown } | undefined => {
  try {
    return { value: JSON.parse(text) }
  } catch {
    // The panel says what is wrong.
    return undefined
  }
}

/** Runs a tool once, to see what it answers and to learn which fields later steps can read. */
export function TestStepPanel({ node, source, inputSchema, opaque }: TestStepPanelProps) {
  const flowId = useFlowBuilderStore((state) => state.flowId)
  const [values, setValues] = useState('')
  const [sample, setSample] = useState('')
  const [mistake, setMistake] = useState<string>()
  const { action_ref, connection_id, input } = node.config
  const { provider = '', name = '' } = actionRefOf(node)
  // Without a connection this is empty, which turns the test button off.
  const connectionId = textValue(connection_id) ?? ''
  // Input with variables has no values outside a run, so somebody has to type them. Otherwise the
  // step's input is sent as it stands.
  const needsValues = inputUsesVariables(input)

  const test = useCachedMutation<TestStepResult | undefined, Try>({
    // The values here are what mutate was given, not the typed text of the same name above.
    mutationFn: (values) =>
      flowApi.testStep(flowId!, { provider, name, connection_id: connectionId, ...values }),
    onSuccess(answer) {
      // Meanwhile another flow may have come, or another action in this place.
      const { flowId: shownId, graph, setActionSchema } = useFlowBuilderStore.getState()
      // Undefined when the step has been deleted while the test ran.
      const now = graph.nodes.find(({ id }) => id === node.id)?.config.action_ref
      // Compared as text, since an equal reference may be another object by now. A late answer is
      // thus not stored for a step that has moved on.
      if (shownId !== flowId || JSON.stringify(now) !== JSON.stringify(action_ref)) return
      // The input schema is handed back unchanged, because the whole schema entry is passed here
      // and the test tells just about the output.
      setActionSchema(node.id, {
        action_ref: { provider, name },
        input_schema: inputSchema,
        output_schema: answer?.output_schema,
        output_source: answer?.output_source,
        ...(opaque && { opaque }),
      })
    },
  })
  // A test can succeed and still carry these: the tool answered, but its output doesn't fit the
  // declared schema. They are shown along with the output.
  const errors = test.data?.output_errors ?? []

  // Called with false by the test button and with true by the button that appears after a refusal,
  // so a tool that may change something needs a second click.
  const run = (confirmed: boolean) => {
    const given = needsValues ? parse(values) : { value: input }
    // Also clears the message of an earlier attempt once the text can be parsed.
    setMistake(given ? undefined : 'Test values must be valid JSON.')
    if (given) test.mutate({ input: given.value as Record<string, unknown>, confirmed })
  }
  // Goes through the same mutation with neither input nor confirmation, and its answer replaces
  // the refusal, so the warning with its buttons disappears.
  const takeSample = () => {
    const given = parse(sample)
    setMistake(given ? undefined : 'The sample must be valid JSON.')
    if (given) test.mutate({ sample: given.value })
  }

  return (
    <section className="flex flex-col gap-3">
      <div>
        <h3 className="font-medium">Test step</h3>
        {source && <p className="text-sm text-muted-foreground">{lookUp(OUTPUT_SOURCE_TEXTS, source)}</p>}
      </div>
      {needsValues && (
        <Field label="Test values (JSON)">
          <TextArea
            value={values}
            onChange={({ target }) => setValues(target.value)}
            placeholder={JSON.stringify(input ?? {}, null, 2)}
            spellCheck={false}
            className="min-h-23 font-mono text-sm"
          />
        </Field>
      )}
      <Button
        busy={test.isPending}
        disabled={flowId === null || !connectionId}
        onClick={() => run(false)}
        className="self-start"
      >
        {test.isPending ? 'Testing…' : 'Test step'}
      </Button>
      <TestFailure error={test.error}>
        <Button variant="danger" onClick={() => run(true)}>
          Run it anyway
        </Button>
        <Field label="Sample output (JSON)" className="w-full">
          <TextArea
            value={sample}
            onChange={({ target }) => setSample(target.value)}
            spellCheck={false}
            className="min-h-23 font-mono text-sm"
          />
        </Field>
        <Button disabled={!sample.trim()} onClick={takeSample}>
          Use this sample
        </Button>
      </TestFailure>
      <FailureLine>{mistake}</FailureLine>
      {errors.length > 0 && (
        <FailureLine>
          This output does not match the tool's own schema, so a run would fail: {errors.join('; ')}
        </FailureLine>
      )}
      {test.data?.output !== undefined && (
        <pre className="max-h-48 overflow-auto rounded-lg bg-surface-sunken p-2.5 font-mono text-xs whitespace-pre-wrap wrap-anywhere">
          {JSON.stringify(test.data.output, null, 2)}
        </pre>
      )}
    </section>
  )
}
