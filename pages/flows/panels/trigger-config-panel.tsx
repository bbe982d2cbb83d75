import type { ReactNode } from 'react'
import type { FlowTriggerConfig, FlowTriggerType } from '@/core/flow-graph'
import { lookUp } from '@/core/look-up'
import { Button } from '@/ui/button'
import { useFlowBuilderStore } from '../builder/flow-store'
import { schemaFieldList, schemaFromFieldList } from '../graph/schema-fields'
import { OutputStructureEditor } from '../inputs/output-structure-editor'
import { useConnectedTriggers } from '../steps/connected-apps'
import { TriggerKindIcon } from '../steps/step-tile'
import { describeAppTrigger, triggerType } from '../steps/trigger-kinds'
import { IntegrationTriggerConfig } from './integration-trigger'
import { Code, PanelForm, PanelNote, PanelSection, useStepConfig, type StepPanelProps } from './panel-parts'
import { RecurringTriggerConfig } from './recurring-trigger'
import { WebhookTrigger } from './webhook-trigger'

interface TriggerSettingsProps {
  nodeId: string
  config: FlowTriggerConfig
  change: (changes: Partial<FlowTriggerConfig>) => void
  replace: () => void
}

const InputData = ({ config, change }: TriggerSettingsProps) => (
  <PanelSection title="Input data">
    <OutputStructureEditor
      fields={schemaFieldList(config.input_schema)}
      onChange={(fields) => change({ input_schema: schemaFromFieldList(fields) })}
    />
  </PanelSection>
)

const SETTINGS: Readonly<Record<FlowTriggerType, (props: TriggerSettingsProps) => ReactNode>> = {
  manual: (props) => <InputData {...props} />,
  recurring: (props) => (
    <>
      <RecurringTriggerConfig {...props} />
      <InputData {...props} />
    </>
  ),
  webhook: (props) => (
    <>
      <WebhookTrigger />
      <InputData {...props} />
    </>
  ),
  integration: (props) => <IntegrationTriggerConfig {...props} />,
}

/** What starts the flow, and what its runs are given. */
export function TriggerConfigPanel({ node }: StepPanelProps) {
  const [stored, change] = useStepConfig(node)
  const config = stored as FlowTriggerConfig
  const replace = useFlowBuilderStore((state) => state.openTriggerPicker)
  return (
    <PanelForm>
      <PanelNote>
        Choose how this flow starts. Payload fields are available as <Code>{'{{ trigger.input.* }}'}</Code>.
      </PanelNote>
      <TriggerHeader config={config} replace={replace} />
      {lookUp(SETTINGS, triggerType(config.type))?.({ nodeId: node.id, config, change, replace })}
    </PanelForm>
  )
}

function TriggerHeader({ config, replace }: { config: FlowTriggerConfig; replace: () => void }) {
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
