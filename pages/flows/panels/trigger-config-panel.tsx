/*
 * Shows which trigger starts the flow and the settings that belong to its type. The type in the
 * node's config picks a component from a table, and that component gets the node and edits its
 * config by itself. Replacing the trigger isn't done here: the header asks the builder's store to
 * open the picker.
 */
import { createElement, type ReactNode } from 'react'
import type { FlowTriggerConfig, FlowTriggerType } from '@/core/flow-graph'
import { lookUp } from '@/core/look-up'
import { Button } from '@/ui/button'
import { useFlowBuilderStore } from '../builder/flow-store'
import { useConnectedTriggers } from '../steps/connected-apps'
import { TriggerKindIcon } from '../steps/step-tile'
import { describeAppTrigger, triggerType } from '../steps/trigger-kinds'
import { IntegrationTriggerConfig } from './integration-trigger'
import { Code, PanelNote, PanelSection, type StepPanelProps, StructureField } from './panel-parts'
import { RecurringTriggerConfig } from './recurring-trigger'
import { WebhookTrigger } from './webhook-trigger'

/**
 * Edits the input_schema of the trigger, from which the recurring settings also build their
 * fields.
 */
const InputData = ({ node }: StepPanelProps) => (
  <PanelSection title="Input data">
    <StructureField node={node} name="input_schema" />
  </PanelSection>
)

/**
 * Typed by the full set of trigger types, so a new type without settings here fails to compile.
 */
const SETTINGS: Readonly<Record<FlowTriggerType, (props: StepPanelProps) => ReactNode>> = {
  manual: InputData,
  // Both parts work on the same node: a field added to the input data below appears in the
  // schedule's input form above.
  recurring: ({ node }) => (
    <>
      <RecurringTriggerConfig node={node} />
      <InputData node={node} />
    </>
  ),
  // The webhook part takes no node, unlike its neighbours.
  webhook: ({ node }) => (
    <>
      <WebhookTrigger />
      <InputData node={node} />
    </>
  ),
  integration: IntegrationTriggerConfig,
}

/** What starts the flow, and what its runs are given. */
export function TriggerConfigPanel({ node }: StepPanelProps) {
  // A type that isn't in the table gives no settings; the note and the header are still drawn, so
  // the trigger can be replaced.
  const settings = lookUp(SETTINGS, triggerType(node.config.type))
  return (
    <>
      <PanelNote>
        Choose how this flow starts. Payload fields are available as <Code>{'{{ trigger.input.* }}'}</Code>.
      </PanelNote>
      <TriggerHeader config={node.config} />
      {settings && createElement(settings, { node })}
    </>
  )
}

function TriggerHeader({ config }: { config: FlowTriggerConfig }) {
  const replace = useFlowBuilderStore((state) => state.openTriggerPicker)
  // The apps are undefined until they have been read, and the header is drawn without waiting for
  // them.
  const { data: apps } = useConnectedTriggers()
  const { type, title, subtitle, logoUrl } = describeAppTrigger(config, apps)
  return (
    <div className="flex flex-wrap items-center gap-3 rounded-lg border border-border p-2.5">
      <TriggerKindIcon type={type} logoUrl={logoUrl} />
      <div className="min-w-0 flex-auto">
        <p className="font-medium wrap-break-word">{title}</p>
        <p className="text-sm text-muted-foreground">{subtitle}</p>
      </div>
      <Button onClick={replace}>Replace trigger</Button>
    </div>
  )
}
