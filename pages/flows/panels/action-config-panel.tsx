/*
 * Shows the settings of a step that runs an action of a connected app: which action it is, a form
 * for its inputs, a test where the provider is an MCP one, and the fields that later steps can
 * use. Schemas come from the graph first and from the list of connected actions second, so the
 * form can show before that list is there. Changes to the inputs go back through useStepConfig.
 */
import { isRecord, textValue } from '@/core/json-record'
import { IntegrationLogo } from '@/integrations/integration-logo'
import { useFlowBuilderStore } from '../builder/flow-store'
import { actionRefOf, schemaOf } from '../graph/read-graph'
import { SchemaFieldsView } from '../inputs/schema-fields-view'
import { SchemaInputForm } from '../inputs/schema-input-form'
import { useConnectedActions } from '../steps/connected-apps'
import { isMcpProvider } from '../steps/mcp-provider'
import { FoldedSection, PanelSection, useStepConfig, type StepPanelProps } from './panel-parts'
import { TestStepPanel } from './test-step-panel'

/**
 * An object without properties, for when neither source knows the inputs. Kept outside the
 * component so that it is the same object at each render.
 */
const NO_INPUTS = { type: 'object', properties: {} }

export function ActionConfigPanel({ node }: StepPanelProps) {
  const [config, change] = useStepConfig(node)
  const { provider = '', name = '' } = actionRefOf(node)
  const { data: apps } = useConnectedActions()
  // Stays undefined while the list is loading or when it lacks the provider. The header then shows
  // the provider as the step names it.
  const app = apps?.find((one) => one.provider === provider)
  const action = app?.actions?.find((one) => one.name === name)
  const schema = useFlowBuilderStore((state) => schemaOf(state.graph, node.id))
  // Each value falls back on its own: a schema in the graph with inputs but no outputs still takes
  // its outputs from the action.
  const inputSchema = schema?.input_schema ?? action?.input_schema ?? NO_INPUTS
  return (
    <>
      <div className="flex items-center gap-3">
        <IntegrationLogo src={app?.logo_url} size="sm" />
        <div className="min-w-0">
          <p className="font-medium wrap-anywhere">{name}</p>
          <p className="truncate text-sm text-muted-foreground">
            {textValue(app?.provider_label) ?? provider}
          </p>
        </div>
      </div>
      <PanelSection title="Inputs">
        <SchemaInputForm
          schema={inputSchema}
          value={isRecord(config.input) ? config.input : {}}
          onChange={(input) => change({ input })}
          nodeId={node.id}
        />
      </PanelSection>
      {isMcpProvider(provider) && (
        <PanelSection>
          <TestStepPanel
            key={node.id}
            node={node}
            source={schema?.output_source ?? action?.output_source}
            inputSchema={inputSchema}
            opaque={schema?.opaque ?? action?.opaque ?? false}
          />
        </PanelSection>
      )}
      <FoldedSection title="Outputs available downstream">
        <SchemaFieldsView
          schema={schema?.output_schema ?? action?.output_schema}
          empty="No output fields for this action."
        />
      </FoldedSection>
    </>
  )
}
