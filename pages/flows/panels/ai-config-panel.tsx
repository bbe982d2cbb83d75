/*
 * Lays out the settings of an AI step: its prompt, hints on the input fields, the output section
 * and a timeout. The step's config lives in the flow builder store and is read and patched through
 * `useStepConfig`. In auto mode the hints are worked out on the fly: the graph is searched
 * backwards for a preceding action, and the property names of its output schema appear as badges.
 * These names are for reading only and are not written to the config.
 */
import { useMemo } from 'react'
import type { FlowGraph, FlowNode } from '@/core/flow-graph'
import { Badge } from '@/ui/badge'
import { SettingsSegmentedTabs } from '@/ui/settings-rows'
import { useFlowBuilderStore } from '../builder/flow-store'
import { actionRefOf, directPredecessorIds, findNode, schemaOf } from '../graph/read-graph'
import { schemaProperties } from '../graph/schema-fields'
import { writeReference } from '../variables/template-text'
import { OutputSection } from './output-section'
import {
  Code,
  PanelNote,
  PanelSection,
  type StepPanelProps,
  StructureField,
  TemplateField,
  TimeoutField,
  useStepConfig,
} from './panel-parts'

/**
 * `as const` keeps the values as the literals 'auto' and 'manual', so the change handler receives
 * one of these two and not just a string.
 */
const INPUT_MODES = [
  { value: 'auto', label: 'Auto' },
  { value: 'manual', label: 'Manual' },
] as const

export function AiConfigPanel({ node }: StepPanelProps) {
  const [config, change] = useStepConfig(node)
  // Anything but 'manual', a missing value included, counts as auto. The default is only shown;
  // nothing is stored until the user picks a tab.
  const inputMode = config.input_mode === 'manual' ? 'manual' : 'auto'
  return (
    <>
      <PanelNote>Prompt an agent and choose text or structured output.</PanelNote>
      <TemplateField
        node={node}
        name="prompt"
        label="Prompt"
        placeholder="Summarize this: {{ input }}"
        rows={4}
        hint={
          <>
            Use <Code>{'{{ input }}'}</Code> for the previous step's full output,{' '}
            <Code>{'{{ input.field }}'}</Code> for a field, or <Code>{'{{ steps.<id>.output.* }}'}</Code> for
            any earlier node. Connecting an edge does not inject data by itself.
          </>
        }
      />
      <PanelSection
        title="Input field hints"
        aside={
          <SettingsSegmentedTabs
            label="Input field hints"
            value={inputMode}
            onChange={(input_mode) => change({ input_mode })}
            options={INPUT_MODES}
          />
        }
      >
        <PanelNote>
          Schema hints only — data reaches the agent only if the prompt references{' '}
          <Code>{'{{ input }}'}</Code> or <Code>{'{{ steps.* }}'}</Code>.
        </PanelNote>
        {inputMode === 'auto' ? (
          <SuggestedFields node={node} />
        ) : (
          <StructureField
            node={node}
            name="input_fields"
            label="Documented input fields (not auto-injected)"
          />
        )}
      </PanelSection>
      <OutputSection node={node} freeLabel="Text" structureLabel="Output structure (enforced at run time)">
        <PanelNote>
          Free-form text. Downstream nodes can reference{' '}
          <Code>{writeReference(`steps.${node.id}.output.response`)}</Code>.
        </PanelNote>
      </OutputSection>
      <PanelSection>
        <TimeoutField node={node} usual={300} />
      </PanelSection>
    </>
  )
}

/** The first action of an app that leads to the step. */
const upstreamActionNode = (graph: FlowGraph, id: string): FlowNode | undefined =>
  directPredecessorIds(graph, id)
    .map((from) => findNode(graph, from))
    .find((node) => node && actionRefOf(node).name)

/**
 * The store is asked twice, first for the action and then for its schema, so both follow edits to
 * the graph. Without an action the schema is undefined too, and the last of the three texts is
 * shown.
 */
function SuggestedFields({ node }: StepPanelProps) {
  const action = useFlowBuilderStore((state) => upstreamActionNode(state.graph, node.id))
  const schema = useFlowBuilderStore((state) => action && schemaOf(state.graph, action.id)?.output_schema)
  // Runs before the check for an action, because hooks must be called in the same order on each
  // render. It therefore has to cope with an undefined schema.
  const names = useMemo(() => schemaProperties(schema).map(([name]) => name), [schema])
  return (
    <div className="flex flex-col gap-2 rounded-lg bg-surface-sunken px-3 py-2.5 text-sm text-muted-foreground">
      {action ? (
        <>
          <p>Suggested fields from {action.name} (insert via the prompt variable picker)</p>
          {names.length > 0 ? (
            <p className="flex flex-wrap gap-1">
              {names.slice(0, MOST_NAMES).map((name) => (
                <Badge key={name} className="font-mono">
                  {name}
                </Badge>
              ))}
              {names.length > MOST_NAMES && <span>and {names.length - MOST_NAMES} more</span>}
            </p>
          ) : (
            <p>Fields appear when the action has an output schema.</p>
          )}
        </>
      ) : (
        <p>Connect an upstream action to suggest fields, or insert variables in the prompt.</p>
      )}
    </div>
  )
}

/**
 * Keeps a wide schema from flooding the panel: of 75 names, 60 become badges, followed by "and 15
 * more". At exactly 60 there is no such remainder.
 */
const MOST_NAMES = 60
