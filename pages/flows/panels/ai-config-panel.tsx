import { useMemo } from 'react'
import type { FlowGraph, FlowNode } from '@/core/flow-graph'
import { Badge } from '@/ui/badge'
import { SettingsSegmentedTabs } from '@/ui/settings-rows'
import { useFlowBuilderStore } from '../builder/flow-store'
import { actionRefOf, directPredecessorIds, findNode, schemaOf } from '../graph/read-graph'
import { schemaProperties } from '../graph/schema-fields'
import { OutputSection } from './output-section'
import {
  FoldedSection,
  PanelNote,
  type StepPanelProps,
  StructureField,
  TemplateField,
  TimeoutField,
  useStepConfig,
  ValueChip,
} from './panel-parts'

const INPUT_MODES = [
  { value: 'auto', label: 'Auto' },
  { value: 'manual', label: 'Manual' },
] as const

export function AiConfigPanel({ node }: StepPanelProps) {
  const [config, change] = useStepConfig(node)
  const inputMode = config.input_mode === 'manual' ? 'manual' : 'auto'
  return (
    <>
      <PanelNote>Prompt an agent and choose text or structured output.</PanelNote>
      <TemplateField
        node={node}
        name="prompt"
        label="Prompt"
        placeholder="What should it do? Type @ for values of earlier steps."
        rows={4}
        hint="The agent knows of earlier steps only what stands here: type @ to put it in."
      />
      <OutputSection node={node} freeLabel="Text" structureLabel="What the answer holds">
        <PanelNote>
          Free-form text. Later steps can use it as <ValueChip path={`steps.${node.id}.output.response`} />.
        </PanelNote>
      </OutputSection>
      <FoldedSection title="More settings" isUsed={inputMode === 'manual'}>
        <div className="flex items-center justify-between gap-2">
          <h3 className="text-sm font-medium">Input field hints</h3>
          <SettingsSegmentedTabs
            label="Input field hints"
            value={inputMode}
            onChange={(input_mode) => change({ input_mode })}
            options={INPUT_MODES}
          />
        </div>
        {inputMode === 'auto' ? (
          <SuggestedFields node={node} />
        ) : (
          <StructureField node={node} name="input_fields" label="What the agent is told of its input" />
        )}
        <TimeoutField node={node} usual={300} />
      </FoldedSection>
    </>
  )
}

/** The first action of an app that leads to the step. */
const upstreamActionNode = (graph: FlowGraph, id: string): FlowNode | undefined =>
  directPredecessorIds(graph, id)
    .map((from) => findNode(graph, from))
    .find((node) => node && actionRefOf(node).name)

function SuggestedFields({ node }: StepPanelProps) {
  const action = useFlowBuilderStore((state) => upstreamActionNode(state.graph, node.id))
  const schema = useFlowBuilderStore((state) => action && schemaOf(state.graph, action.id)?.output_schema)
  const names = useMemo(() => schemaProperties(schema).map(([name]) => name), [schema])
  return (
    <div className="flex flex-col gap-2 rounded-lg bg-surface-sunken px-3 py-2.5 text-sm text-muted-foreground">
      {action ? (
        <>
          <p>Of “{action.name}”, the prompt can use:</p>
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
            <p>It doesn’t tell what it hands on.</p>
          )}
        </>
      ) : (
        <p>Put an action of an app before this step to see here what it hands on.</p>
      )}
    </div>
  )
}

const MOST_NAMES = 60
