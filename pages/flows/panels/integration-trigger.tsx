/*
 * Configures a trigger that starts the flow on an event of a connected app. The reference in the
 * config is looked up among the connected apps, and the outcome decides what is shown: the state
 * of the list when there are no apps, a prompt to pick another trigger when app or event is not
 * found, the polling form for MCP providers, or else connection and filters. The order of these
 * checks matters, as each one relies on those before it. Edits go back to the step's config
 * through `change`.
 */
import { Plug } from 'lucide-react'
import { Link } from 'react-router'
import type { FlowTriggerConfig } from '@/core/flow-graph'
import { textValue } from '@/core/json-record'
import { ROUTES } from '@/core/paths'
import { IntegrationLogo } from '@/integrations/integration-logo'
import { Button, buttonClass } from '@/ui/button'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { LoadedList } from '@/ui/loaded-list'
import { Select, SelectItem, SelectItems } from '@/ui/select'
import { EmptyState, LoadingNote } from '@/ui/states'
import { useFlowBuilderStore } from '../builder/flow-store'
import { describedProperties } from '../graph/schema-fields'
import { writeText } from '../inputs/json-text'
import { SchemaFieldsView } from '../inputs/schema-fields-view'
import { useConnectedTriggers } from '../steps/connected-apps'
import { isMcpProvider } from '../steps/mcp-provider'
import { McpPollTriggerConfig } from './mcp-poll-trigger'
import { FoldedSection, PanelNote, type StepPanelProps, useStepConfig } from './panel-parts'
import { TriggerPollError } from './trigger-poll-error'

/**
 * Stands in for "no connection chosen", as the select needs a value for each item. It is never
 * stored: picking it writes null, and a null or missing connection shows as this item.
 */
const ANY_CONNECTION = 'any'

export function IntegrationTriggerConfig({ node }: StepPanelProps) {
  const [config, change] = useStepConfig<FlowTriggerConfig>(node)
  const replace = useFlowBuilderStore((state) => state.openTriggerPicker)
  const query = useConnectedTriggers()
  const apps = query.data ?? []
  const { trigger_ref, connection_id, filters = {} } = config
  // Both lookups may fail, for instance when the trigger has no reference yet or its app is not
  // among the connected ones. The event is searched for only within the app found.
  const app = apps.find(({ provider }) => provider === trigger_ref?.provider)
  const event = app?.triggers?.find(({ id }) => id === trigger_ref?.name)

  // Has to come before the check for app and event. While the list is loading there are no apps
  // either, and the user would be told to pick an event that may be set already.
  if (apps.length === 0) {
    return (
      <LoadedList
        query={query}
        name="integration triggers"
        failure="Failed to load integration triggers."
        items={apps}
        loading={<LoadingNote>Loading integration triggers…</LoadingNote>}
        empty={
          <EmptyState
            icon={<Plug />}
            title="No connected providers"
            description="Connect this provider in Integrations, then pick an event here."
            action={
              <Link to={ROUTES.INTEGRATIONS} className={buttonClass()}>
                Connect this provider in Integrations
              </Link>
            }
          />
        }
      />
    )
  }
  if (!app || !event) {
    return (
      <EmptyState
        icon={<Plug />}
        title="Pick an integration event"
        description="Choose a connected provider event to start this flow."
        action={<Button onClick={replace}>Replace trigger</Button>}
      />
    )
  }
  // The key makes React mount the form afresh when the provider or event changes. Otherwise the
  // sample and analysis of the previous tool, which live in refs and state there, would be carried
  // over to the new one.
  if (isMcpProvider(app.provider))
    return (
      <McpPollTriggerConfig
        key={`${app.provider}/${event.id}`}
        node={node}
        inputSchema={event.input_schema}
      />
    )

  // An emptied filter is removed and not stored as an empty text to match. With `{ a: 'x', b: 'y'
  // }`, blanking `a` leaves `{ b: 'y' }`. Text that is not blank is stored as typed, outer spaces
  // included, and the whole record is written each time.
  const changeFilter = (name: string, text: string) => {
    const { [name]: _, ...others } = filters
    change({ filters: text.trim() ? { ...filters, [name]: text } : others })
  }
  // One optional input for each property of the event's input schema. Their values are read with
  // `Object.hasOwn`, so a property called `constructor` shows as empty and not as the function
  // each object inherits.
  const filterFields = describedProperties(event.input_schema)
  return (
    <section className="flex flex-col gap-4 rounded-lg border border-border p-3">
      <div className="flex items-start gap-3">
        <IntegrationLogo src={app.logo_url} size="sm" fallback={<Plug />} />
        <div className="min-w-0">
          <h3 className="font-medium">{textValue(app.provider_label) ?? app.provider}</h3>
          <PanelNote>
            Starts this flow when the connected provider emits a matching event. Manual Run still works with a
            sample payload.
          </PanelNote>
        </div>
      </div>
      <Field label="Connection">
        <Select
          value={connection_id ?? ANY_CONNECTION}
          onValueChange={(id) => change({ connection_id: id === ANY_CONNECTION ? null : id })}
        >
          <SelectItem value={ANY_CONNECTION}>Any active connection</SelectItem>
          <SelectItems
            of={(app.connections ?? []).map(({ connection_id: id, label }) => [id, textValue(label) ?? id])}
          />
        </Select>
      </Field>
      {filterFields.length > 0 && (
        <div className="flex flex-col gap-3">
          <h3 className="text-sm font-medium">Filters (optional, exact match)</h3>
          {filterFields.map(({ name, description }) => (
            <Field key={name} label={name}>
              <Input
                value={Object.hasOwn(filters, name) ? writeText(filters[name]) : ''}
                onChange={({ target }) => changeFilter(name, target.value)}
                placeholder={description ?? `Optional ${name}`}
              />
            </Field>
          ))}
        </div>
      )}
      <TriggerPollError />
      {event.output_schema !== undefined && event.output_schema !== null && (
        <FoldedSection title="Event payload (available as trigger.input)">
          <SchemaFieldsView schema={event.output_schema} empty="No payload fields." />
        </FoldedSection>
      )}
    </section>
  )
}
