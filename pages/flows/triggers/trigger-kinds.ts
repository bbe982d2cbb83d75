/** What starts a flow: how each kind is named, chosen and switched on. */
import type { TriggerTestAnalysis, FlowTriggerProvider } from '@/core/endpoints/flows'
import type { FlowTriggerConfig, FlowTriggerType } from '@/core/flow-graph'
import { isRecord, type JsonRecord, textValue } from '@/core/json-record'
import { isFlowTriggerType } from '../graph/stored-graph'
import { humanizeIdentifier } from '../steps/humanize-identifier'

/** What somebody has picked to start the flow. */
export interface TriggerChoice {
  kind: FlowTriggerType
  /** The rest belongs to an event of an app. */
  provider?: string
  providerLabel?: string
  name?: string
  label?: string
  inputSchema?: unknown
  outputSchema?: unknown
  connectionId?: string | null | undefined
}

interface TriggerDescription {
  type: FlowTriggerType
  title: string
  subtitle: string
  provider?: string | undefined
  eventName?: string | undefined
}

interface TriggerLabels {
  providerLabel?: string | null | undefined
  eventLabel?: string | null | undefined
}

const kindOf = (config: FlowTriggerConfig | null | undefined): FlowTriggerType =>
  isFlowTriggerType(config?.type) ? config.type : 'manual'

export function describeTrigger(
  config: FlowTriggerConfig | null | undefined,
  { providerLabel, eventLabel }: TriggerLabels = {},
): TriggerDescription {
  const type = kindOf(config)
  switch (type) {
    case 'webhook':
      return { type, title: 'Webhook', subtitle: 'HTTP POST' }
    case 'integration': {
      const { provider, name } = config?.trigger_ref ?? {}
      return {
        type,
        title: eventLabel || (name ? humanizeIdentifier(name) : 'Integration event'),
        subtitle: providerLabel || provider || 'Integration',
        provider,
        eventName: name,
      }
    }
    case 'recurring': {
      const cron = textValue(config?.schedule?.cron)
      const zone = textValue(config?.schedule?.timezone) ?? 'no timezone'
      return { type, title: 'On a schedule', subtitle: cron ? `${cron} · ${zone}` : 'Not set' }
    }
    default:
      return { type, title: 'Manual trigger', subtitle: 'Run from the builder' }
  }
}

const STOCK_NAMES = new Set(['', 'trigger', 'manual trigger', 'webhook', 'on a schedule'])

/** Whether nobody has given the trigger a name of its own. */
export const isDefaultTriggerName = (name: string): boolean => STOCK_NAMES.has(name.trim().toLowerCase())

/** None without an event. */
export function integrationTriggerLabel(
  apps: readonly FlowTriggerProvider[] | null | undefined,
  provider: string | null | undefined,
  eventId: string | null | undefined,
): string | undefined {
  if (!eventId) return undefined
  const app = apps?.find((one) => one.provider === provider)
  return app?.triggers?.find(({ id }) => id === eventId)?.name || humanizeIdentifier(eventId)
}

/** What doesn't belong to the new kind is taken away: `updateNodeConfig` removes members without a value. */
export function applyTriggerChoice(
  current: FlowTriggerConfig | null | undefined,
  choice: TriggerChoice,
): { name: string; config: { [Member in keyof FlowTriggerConfig]: FlowTriggerConfig[Member] | undefined } } {
  const { kind, provider = '', name = '' } = choice
  if (kind === 'integration') {
    const isSameApp = current?.type === 'integration' && current.trigger_ref?.provider === provider
    return {
      name: choice.label || humanizeIdentifier(name),
      config: {
        type: kind,
        schedule: undefined,
        trigger_ref: { provider, name },
        output_schema: choice.outputSchema,
        input_schema: choice.inputSchema,
        connection_id: choice.connectionId ?? (isSameApp ? (current.connection_id ?? null) : null),
        filters: {},
      },
    }
  }
  return {
    name: { manual: 'Manual trigger', recurring: 'On a schedule', webhook: 'Webhook' }[kind],
    config: {
      type: kind,
      input_schema: current?.type === 'integration' ? undefined : current?.input_schema,
      schedule: kind === 'recurring' ? (current?.schedule ?? {}) : undefined,
      trigger_ref: undefined,
      output_schema: undefined,
      connection_id: undefined,
      filters: undefined,
    },
  }
}

/** Whether there is a switch for it, and something behind the switch. */
export function isTriggerArmable(config: FlowTriggerConfig | null | undefined): boolean {
  const { provider, name } = config?.trigger_ref ?? {}
  return config?.type === 'webhook' || (config?.type === 'integration' && Boolean(provider && name))
}

export function isTriggerArmed(flow: {
  cfg: FlowTriggerConfig | null | undefined
  webhookEnabled?: boolean | null | undefined
  triggerSubscriptionEnabled?: boolean | null | undefined
  /** Whether a schedule runs the flow. */
  scheduled?: boolean | null | undefined
}): boolean {
  if (flow.cfg?.type === 'webhook') return flow.webhookEnabled === true
  if (flow.cfg?.type === 'integration') return flow.triggerSubscriptionEnabled === true
  return flow.scheduled === true
}

/** The JSON schema of what a run is given. */
export const triggerInputSchema = (config: FlowTriggerConfig | null | undefined): unknown =>
  (config?.type === 'integration' ? config.output_schema : undefined) ?? config?.input_schema

/** How a tool is asked for news. */
export interface McpPollSettings {
  /** Where its answer keeps the list of records. */
  records?: string
  /** The fields that tell a record from others. */
  id?: string[]
  /** The user has said that the tool changes nothing. */
  confirmed_read?: boolean
}

const POLL_SETTINGS = '__mcp_poll'

export function splitMcpPollSettings(filters: JsonRecord | null | undefined): {
  args: Record<string, unknown>
  poll: McpPollSettings
} {
  const { [POLL_SETTINGS]: poll, ...args } = filters ?? {}
  return { args, poll: isRecord(poll) ? poll : {} }
}

export const withMcpPollSettings = (args: JsonRecord, poll: McpPollSettings): Record<string, unknown> => ({
  ...args,
  [POLL_SETTINGS]: poll,
})

export function mcpPollTriggerHint(
  poll: McpPollSettings,
  analysis: Pick<TriggerTestAnalysis, 'text_only'> | null | undefined,
): string {
  if (analysis?.text_only) return 'Fires when the text this tool returns changes.'
  return poll.id?.length
    ? 'Fires once for each new record.'
    : 'No ID picked, so this fires for each new or changed record.'
}
