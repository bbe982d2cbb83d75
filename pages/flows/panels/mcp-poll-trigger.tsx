/*
 * Sets up a trigger that polls a tool: the arguments to call it with, and which fields tell its
 * records apart. A live test calls the tool and keeps its output as a sample; later choices are
 * then judged against that sample without another call. Each request goes through `ask`, which
 * marks it as the latest, and only the latest answer may change the analysis or the config. The
 * choices on screen come from the pending request while there is one, and from the stored filters
 * otherwise.
 */
import { RefreshCw } from 'lucide-react'
import { useRef, useState } from 'react'
import {
  flowApi,
  type TestStepResult,
  type TestStepRequest,
  type TriggerTestAnalysis,
} from '@/core/endpoints/flows'
import type { FlowTriggerConfig } from '@/core/flow-graph'
import { isRecord } from '@/core/json-record'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import { Button } from '@/ui/button'
import { Checkbox } from '@/ui/choice'
import { Field } from '@/ui/field'
import { Select, SelectItem, SelectItems } from '@/ui/select'
import { FailureLine } from '@/ui/states'
import { useFlowBuilderStore } from '../builder/flow-store'
import { findNode } from '../graph/read-graph'
import { SchemaFieldsView } from '../inputs/schema-fields-view'
import { SchemaInputForm } from '../inputs/schema-input-form'
import {
  type McpPollSettings,
  mcpPollTriggerHint,
  splitMcpPollSettings,
  withMcpPollSettings,
} from './mcp-poll-settings'
import { FoldedSection, PanelNote, type StepPanelProps, useStepConfig } from './panel-parts'
import { TestFailure } from './test-failure'
import { TriggerPollError } from './trigger-poll-error'

interface McpPollTriggerProps extends StepPanelProps {
  /** Of the tool that is asked. */
  inputSchema: unknown
}

/**
 * One request. Its identity matters as much as its content: answers are matched with the latest
 * request by reference, so a new object is needed each time.
 */
interface Look {
  poll: McpPollSettings
  /** What the tool is asked with. */
  args: Record<string, unknown>
  /** Asks the tool anew, in place of looking again at its last answer. */
  live?: { confirmed: boolean }
}

/**
 * Value of the select for "no list chosen", which the settings keep as an empty text.
 */
const AUTOMATIC = 'automatic'

/** A tool that is asked every few minutes: with which values, and what in its answer is news. */
export function McpPollTriggerConfig({ node, inputSchema }: McpPollTriggerProps) {
  const [config, change] = useStepConfig<FlowTriggerConfig>(node)
  const flowId = useFlowBuilderStore((state) => state.flowId)
  const { trigger_ref = {}, connection_id, filters, output_schema } = config
  // The filters hold the tool's arguments and the poll settings side by side. They are split here
  // and must be joined again on each write, or one half would be lost.
  const { args, poll } = splitMcpPollSettings(filters)
  // Output of the last live test, undefined until there is one. A ref will do, as nothing on
  // screen is drawn from it.
  const sample = useRef<unknown>(undefined)
  const latest = useRef<Look>(undefined)
  /** The latest, until it is answered. */
  const [pending, setPending] = useState<Look>()
  // Not stored with the flow, so the choice of records appears only after a test in this panel.
  const [analysis, setAnalysis] = useState<TriggerTestAnalysis>()

  const look = useCachedMutation<TestStepResult | undefined, Look>({
    mutationFn({ poll, args, live }) {
      const { records, id } = poll
      // A live request sends the arguments and leaves `confirmed_read` out of the poll settings,
      // since `live` brings its own `confirmed`. The other kind sends the sample in place of
      // arguments.
      const test: Omit<TestStepRequest, 'provider' | 'name' | 'connection_id'> = live
        ? { input: args, poll: { records, id }, ...live }
        : { sample: sample.current, poll: { ...poll } }
      const { provider = '', name = '' } = trigger_ref
      // `flowId` is set by now: the test button is disabled without it, and looking again needs a
      // sample from an earlier test.
      return flowApi.testStep(flowId!, { provider, name, connection_id: connection_id ?? '', ...test })
    },
    onSuccess(answer, answered) {
      const { poll: sent, args: asked } = answered
      const data = isRecord(answer?.output) ? answer.output.data : undefined
      // Done before the check for the latest request, so that even an overtaken answer leaves its
      // sample. An answer without data keeps the previous one.
      sample.current = data ?? sample.current
      // A later request is under way, and its answer will decide. Writing this one would bring
      // back choices the user has since changed.
      if (latest.current !== answered) return
      const found = answer?.trigger
      setAnalysis(found ?? undefined)
      // Read anew from the store, because the config of the render may be out of date once the
      // answer arrives.
      const now = currentConfig(flowId, node.id)
      // With a problem, or after a switch to another flow, tool or connection, the analysis is
      // shown but nothing is stored.
      if (!found || found.problem || !now || !isSameTool(now, config)) return
      // Somebody may have typed while the tool was at work. What it was confirmed for then no longer holds.
      const { args: argsNow, poll: pollNow } = splitMcpPollSettings(now.filters)
      // If `{ q: 'a' }` was asked and the form now says `{ q: 'ab' }`, the confirmation is dropped
      // and the typed `ab` is kept.
      const isAsked = JSON.stringify(argsNow) === JSON.stringify(asked)
      const confirmed = isAsked ? (found.confirmed_read ?? pollNow.confirmed_read) : undefined
      // The confirmation that was sent along is taken out, so that only the one worked out above
      // can be stored.
      const { confirmed_read: _, ...settings } = sent
      // The arguments are those of now, the choices those that were sent. A list chosen by the
      // user wins over the detected one; with neither, an empty text is stored.
      change({
        filters: withMcpPollSettings(argsNow, {
          ...settings,
          records: sent.records || (found.detected_records ?? ''),
          ...(confirmed !== undefined && confirmed !== null && { confirmed_read: confirmed }),
        }),
        output_schema: found.record_schema,
      })
    },
  })

  const ask = (next: Look) => {
    latest.current = next
    setPending(next)
    // Runs on success and on failure alike. After a failure the choices on screen fall back to the
    // stored ones. A request that has been overtaken must not clear its successor.
    look.mutate(next, { onSettled: () => latest.current === next && setPending(undefined) })
  }
  // The test button sends false. The button handed to the failure message sends true, by which the
  // user vouches that the tool only reads.
  const test = (confirmed: boolean) => ask({ poll, args, live: { confirmed } })
  const chosen = pending?.poll ?? poll
  /** Asks what the change would mean, for the answer that is there already. */
  const lookAgain = (changes: McpPollSettings) => {
    // Does nothing without a sample or while a live test is running. Changes build on the pending
    // choices, so ticking `a` and then `b` before the first answer asks for both and not for `b`
    // alone.
    if (sample.current !== undefined && !pending?.live) ask({ poll: { ...chosen, ...changes }, args })
  }

  return (
    <section className="flex flex-col gap-4 rounded-lg border border-border p-3">
      <div>
        <h3 className="font-medium">Checks this tool every 5 minutes</h3>
        <PanelNote>
          Records that already exist when you turn this on do not start the flow. Only the first page of
          results is checked.
        </PanelNote>
      </div>
      <SchemaInputForm
        schema={inputSchema}
        value={args}
        nodeId={node.id}
        onChange={(next) => {
          // The confirmation was given for the former arguments, so any edit of them withdraws it.
          // The choice of records and fields stays.
          const { confirmed_read: _, ...settings } = poll
          change({ filters: withMcpPollSettings(next, settings) })
        }}
      />
      <Button
        icon={<RefreshCw />}
        busy={look.isPending}
        disabled={flowId === null || !connection_id}
        onClick={() => test(false)}
        className="self-start"
      >
        {look.isPending ? 'Testing…' : 'Test trigger'}
      </Button>
      <TestFailure error={look.error}>
        <Button onClick={() => test(true)}>It only reads</Button>
      </TestFailure>
      {analysis && <RecordChoices analysis={analysis} poll={chosen} onChange={lookAgain} />}
      <TriggerPollError />
      {output_schema !== undefined && output_schema !== null && (
        <FoldedSection title="Record (available as trigger.input)">
          <SchemaFieldsView schema={output_schema} empty="Test this trigger to see its fields." />
        </FoldedSection>
      )}
    </section>
  )
}

/** The settings as they are now; none when another flow has come meanwhile. */
function currentConfig(flowId: string | null, nodeId: string): FlowTriggerConfig | undefined {
  const state = useFlowBuilderStore.getState()
  return state.flowId === flowId ? findNode(state.graph, nodeId)?.config : undefined
}

/**
 * Compared as JSON text, as the references may be different objects with the same content. Within
 * the array an undefined connection is written as null, so the two count as equal.
 */
const isSameTool = (one: FlowTriggerConfig, other: FlowTriggerConfig): boolean =>
  JSON.stringify([one.trigger_ref, one.connection_id]) ===
  JSON.stringify([other.trigger_ref, other.connection_id])

interface RecordChoicesProps {
  analysis: TriggerTestAnalysis
  poll: McpPollSettings
  onChange: (changes: McpPollSettings) => void
}

/** What in the answer is a record, and what tells one from another. */
function RecordChoices({ analysis, poll, onChange }: RecordChoicesProps) {
  // For an answer of plain text neither list nor fields are offered. The suggested fields show up
  // only as long as none is picked, and they are taken over together with one click.
  const { text_only, fields, suggested_id, problem, volatile } = analysis
  // Empty paths are dropped, because an empty text already means automatic detection and could not
  // be told from it.
  const lists = (analysis.lists ?? []).filter(Boolean)
  // Ticking adds a field at the end, so the order is that of picking and not that of the list.
  const id = poll.id ?? []
  return (
    <>
      {!text_only && lists.length > 0 && (
        <Field label="List of records">
          <Select
            value={poll.records || AUTOMATIC}
            onValueChange={(path) => onChange({ records: path === AUTOMATIC ? '' : path })}
          >
            <SelectItem value={AUTOMATIC}>Detect automatically</SelectItem>
            <SelectItems of={lists} />
          </Select>
        </Field>
      )}
      {!text_only && Boolean(fields?.length) && (
        <fieldset className="flex flex-col gap-2">
          <legend className="mb-1.5 text-sm font-medium">Fields that identify a record</legend>
          {fields!.map((field) => (
            <Checkbox
              key={field}
              checked={id.includes(field)}
              onCheckedChange={(isChosen) =>
                onChange({ id: isChosen ? [...id, field] : id.filter((one) => one !== field) })
              }
            >
              <span className="font-mono text-sm wrap-anywhere">{field}</span>
            </Checkbox>
          ))}
          {Boolean(suggested_id?.length) && id.length === 0 && (
            <Button size="sm" onClick={() => onChange({ id: suggested_id! })} className="self-start">
              Use {suggested_id!.join(', ')}
            </Button>
          )}
        </fieldset>
      )}
      {problem ? (
        <FailureLine>{problem}</FailureLine>
      ) : (
        <PanelNote>{mcpPollTriggerHint(poll, analysis)}</PanelNote>
      )}
      {Boolean(volatile) && (
        <p className="text-sm text-warning">
          Two calls in a row returned different output, so this would fire on every check. Pick a field that
          identifies a record.
        </p>
      )}
    </>
  )
}
