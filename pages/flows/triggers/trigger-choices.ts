/** What the trigger picker offers. */
import type { FlowTriggerProvider } from '@/core/endpoints/flows'
import { textValue } from '@/core/json-record'
import { humanizeIdentifier } from '../steps/humanize-identifier'
import { isMcpProvider } from '../steps/mcp-provider'
import { BUILTIN_TRIGGERS, EVENT_TRIGGER, type TriggerChoice } from '../steps/trigger-kinds'

export interface AppEvent {
  key: string
  label: string
  description: string | undefined
  logoUrl: string | undefined
  providerLabel: string
  pick: TriggerChoice
}

/**
 * Has the `key`, `label` and `logoUrl` that `ConnectedAppBrowser` asks of an app, so a list of
 * these can be given to it as it is.
 */
export interface AppEvents {
  key: string
  label: string
  logoUrl: string | undefined
  events: AppEvent[]
}

export function integrationTriggerGroup(app: FlowTriggerProvider): AppEvents {
  const { provider, triggers, connections } = app
  const isTool = isMcpProvider(provider)
  const providerLabel = textValue(app.provider_label) ?? provider
  // An empty string becomes undefined, as with the description below, so readers have one kind of
  // absence to check for.
  const logoUrl = app.logo_url || undefined
  const events = (triggers ?? []).map(({ id, name, description, input_schema, output_schema }): AppEvent => {
    // An empty name falls back to the id. Only this label is reworded for tools; `pick.name` keeps
    // the id, which is what tells the event from others.
    const label = isTool ? humanizeIdentifier(name || id) : name || id
    // The provider in the key keeps equal ids of two apps apart once `findTriggers` puts them in
    // one list. Only a tool's pick has a `connectionId`, that of its first connection.
    return {
      key: `int:${provider}:${id}`,
      label,
      description: description || undefined,
      logoUrl,
      providerLabel,
      pick: {
        kind: EVENT_TRIGGER,
        provider,
        providerLabel,
        name: id,
        label,
        inputSchema: input_schema,
        outputSchema: output_schema,
        ...(isTool && { connectionId: connections?.[0]?.connection_id }),
      },
    }
  })
  return { key: provider, label: providerLabel, logoUrl, events }
}

/**
 * The query must be in lower case already, as only the searched text is lowered here. A missing
 * text never fits.
 */
const holds = (query: string) => (text: string | undefined) => text?.toLowerCase().includes(query) ?? false

/**
 * A blank search keeps every event, since it is trimmed to '' and any label includes that. The id
 * in `pick.name` is searched too, so an event can be found by it after its label was reworded.
 */
export function findTriggers(apps: readonly AppEvents[], search: string) {
  const fits = holds(search.trim().toLowerCase())
  return {
    builtins: BUILTIN_TRIGGERS.filter(({ label, description }) => fits(label) || fits(description)),
    events: apps.flatMap(({ events }) =>
      events.filter(({ label, pick, providerLabel, description }) =>
        [label, pick.name, providerLabel, description].some(fits),
      ),
    ),
  }
}
