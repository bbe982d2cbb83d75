import type { FlowTriggerConfig } from '@/core/flow-graph'
import { textValue } from '@/core/json-record'
import { Button } from '@/ui/button'
import { useFlowBuilderStore } from '../builder/flow-store'
import { TriggerKindIcon } from '../canvas/card-parts'
import { OutputStructureEditor } from '../inputs/output-structure-editor'
import { useConnectedTriggers } from '../steps/connected-apps'
import type { StepPanelProps } from '../steps/step-kind'
import { describeTrigger, integrationTriggerLabel } from '../triggers/trigger-kinds'
import { schemaFieldList, schemaFromFieldList } from '../variables/schema-fields'
import { IntegrationTriggerConfig } from './integration-trigger'
import { Code, PanelForm, PanelNote, PanelSection, useStepConfig } from './panel-parts'
import { RecurringTriggerConfig } from './recurring-trigger'
import { WebhookTrigger } from './webhook-trigger'

/** What starts the flow, and what its runs are given. */
export function TriggerConfigPanel({ node }: StepPanelProps) {
  const [stored, changeConfig] = useStepConfig(node)
  const config = stored as FlowTriggerConfig
  const replace = useFlowBuilderStore((state) => state.openTriggerPicker)
  const { type } = describeTrigger(config)
  // Takes away the time table that once stood beside the schedule.
  const change = (changes: Partial<FlowTriggerConfig>) => changeConfig({ ...changes, cron: undefined })
  return (
    <PanelForm>
      <PanelNote>
        Choose how this flow starts. Payload fields are available as <Code>{'{{ trigger.input.* }}'}</Code>.
      </PanelNote>
      <TriggerHeader config={config} replace={replace} />
      {type === 'webhook' && <WebhookTrigger />}
      {type === 'recurring' && <RecurringTriggerConfig config={config} change={change} />}
      {type === 'integration' ? (
        <IntegrationTriggerConfig nodeId={node.id} config={config} change={change} replace={replace} />
      ) : (
        <PanelSection title="Input data">
          <OutputStructureEditor
            fields={schemaFieldList(config.input_schema)}
            onChange={(fields) => change({ input_schema: schemaFromFieldList(fields) })}
          />
        </PanelSection>
      )}
    </PanelForm>
  )
}

function TriggerHeader({ config, replace }: { config: FlowTriggerConfig; replace: () => void }) {
  const { provider, name } = config.trigger_ref ?? {}
  const { data: apps } = useConnectedTriggers(config.type === 'integration')
  const app = apps?.find((one) => one.provider === provider)
  const { type, title, subtitle } = describeTrigger(config, {
    providerLabel: textValue(app?.provider_label),
    eventLabel: integrationTriggerLabel(apps, provider, name),
  })
  return (
    <div className="flex flex-wrap items-center gap-3 rounded-lg border border-border p-2.5">
      <TriggerKindIcon type={type} logoUrl={app?.logo_url || undefined} />
      <div className="min-w-0 flex-auto">
        <p className="font-medium wrap-break-word">{title}</p>
        <p className="text-sm text-muted-foreground">{subtitle}</p>
      </div>
      <Button onClick={replace}>Replace trigger</Button>
    </div>
  )
}
