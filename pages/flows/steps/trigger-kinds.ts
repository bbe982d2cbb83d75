/** What starts a flow. Each kind is one record: how it is named, looks, is chosen, checked and switched on. */
import { CalendarClock, type LucideIcon, Play, Puzzle, Webhook, Zap } from 'lucide-react'
import { flowApi, type FlowTriggerProvider } from '@/core/endpoints/flows'
import type { FlowTriggerConfig, FlowTriggerType } from '@/core/flow-graph'
import { isFilledText, isRecord, textValue } from '@/core/json-record'
import { lookUp } from '@/core/look-up'
import { humanizeIdentifier } from './humanize-identifier'
import { isMcpProvider } from './mcp-provider'
import { inputUsesVariables, isBlank } from './step-kind'

/** The kind of all events of apps. */
export const EVENT_TRIGGER = 'integration'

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

interface TriggerLabels {
  providerLabel?: string | undefined
  eventLabel?: string | undefined
}

/** What the backend knows of the switches that let a flow start by itself. */
interface FlowSwitches {
  webhookEnabled?: boolean | null | undefined
  triggerSubscriptionEnabled?: boolean | null | undefined
  /** Whether a schedule runs the flow, where that is known. */
  scheduled?: boolean | undefined
}

/** The switch of what waits for somebody outside. */
interface TriggerSwitch {
  isArmed: (flow: FlowSwitches) => boolean
  /** Whether there is something behind it. */
  isArmable: (config: FlowTriggerConfig) => boolean
  /** The service must have made an address first. */
  needsAddress?: true
  arm: (flowId: string, enabled: boolean) => Promise<unknown>
  /** What is to be done before it can be switched on, in the builder and in the list of flows. */
  hint: Record<'inBuilder' | 'inList', string>
}

type TriggerSettings = { [Member in keyof FlowTriggerConfig]: FlowTriggerConfig[Member] | undefined }

interface TriggerKind {
  /** Also the name of a trigger step that nobody has named. */
  title: string
  icon: LucideIcon
  accent: string
  /** What the trigger picker says of it. Events of apps are offered by their apps. */
  offer?: string
  subtitle: (config: FlowTriggerConfig, labels: TriggerLabels) => string
  /** The settings that only this kind has, once it is picked. */
  settings?: (choice: TriggerChoice, current: FlowTriggerConfig | undefined) => TriggerSettings
  /** A sentence for each thing that is missing before it can start the flow. */
  check?: (config: FlowTriggerConfig) => string[]
  /** Kinds without one are on while a schedule runs the flow. */
  switch?: TriggerSwitch
  /** The service makes that schedule from the trigger: to switch the flow is to switch it. */
  ownsSchedule?: true
}

/** In the order in which the trigger picker offers them. */
const TRIGGER_KINDS: Readonly<Record<FlowTriggerType, TriggerKind>> = {
  manual: {
    title: 'Manual trigger',
    icon: Play,
    accent: 'bg-success/12 text-success',
    offer: 'Run from the builder or via API.',
    subtitle: () => 'Run from the builder',
  },
  recurring: {
    title: 'On a schedule',
    icon: CalendarClock,
    accent: 'bg-primary-soft text-primary',
    offer: 'Run this flow every day, week or month.',
    subtitle({ schedule }) {
      const cron = textValue(schedule?.cron)
      return cron ? `${cron} · ${textValue(schedule?.timezone) ?? 'no timezone'}` : 'Not set'
    },
    settings: (_choice, current) => ({ schedule: current?.schedule ?? {} }),
    check: ({ schedule: { cron, timezone, project_id } = {} }) => [
      ...(isBlank(cron) ? ['Schedule is required'] : []),
      ...(isBlank(timezone) ? ['Timezone is required'] : []),
      ...(isBlank(project_id) ? ['Project is required'] : []),
    ],
    ownsSchedule: true,
  },
  webhook: {
    title: 'Webhook',
    icon: Webhook,
    accent: 'bg-hue-violet/12 text-hue-violet',
    offer: 'Start this flow with an HTTP POST.',
    subtitle: () => 'HTTP POST',
    switch: {
      isArmed: ({ webhookEnabled }) => webhookEnabled === true,
      isArmable: () => true,
      needsAddress: true,
      arm: flowApi.setWebhookEnabled,
      hint: {
        inBuilder: 'Generate a webhook secret first',
        inList: 'Generate a webhook secret in the flow builder first',
      },
    },
  },
  integration: {
    title: 'Integration event',
    icon: Zap,
    accent: 'bg-primary-soft text-primary',
    subtitle: ({ trigger_ref }, { providerLabel }) => providerLabel || trigger_ref?.provider || 'Integration',
    settings({ provider = '', name = '', inputSchema, outputSchema, connectionId }, current) {
      const isSameApp = current?.type === EVENT_TRIGGER && current.trigger_ref?.provider === provider
      return {
        trigger_ref: { provider, name },
        output_schema: outputSchema,
        input_schema: inputSchema,
        connection_id: connectionId ?? (isSameApp ? (current.connection_id ?? null) : null),
        filters: {},
      }
    },
    check({ trigger_ref, connection_id, filters }) {
      const { provider, name } = trigger_ref ?? {}
      if (isBlank(provider) || isBlank(name))
        return ['No integration trigger selected — pick a provider and event in the step settings']
      if (!isMcpProvider(provider)) return []
      if (isBlank(connection_id)) return ['Choose a connection — pick this tool again from the connected app']
      return inputUsesVariables(filters)
        ? ['Tool inputs must be fixed values, since a trigger has no earlier step to read from']
        : []
    },
    switch: {
      isArmed: ({ triggerSubscriptionEnabled }) => triggerSubscriptionEnabled === true,
      isArmable: ({ trigger_ref }) => Boolean(trigger_ref?.provider && trigger_ref.name),
      arm: flowApi.setTriggerSubscriptionEnabled,
      hint: {
        inBuilder: 'Pick an integration event first',
        inList: 'Pick an integration event on this flow first',
      },
    },
  },
}

/** A newer service may know others. They show and stay as they are, until somebody replaces them. */
const unknownTrigger = (type: string): TriggerKind => ({
  title: humanizeIdentifier(type),
  icon: Puzzle,
  accent: 'bg-hue-slate/12 text-foreground',
  subtitle: () => 'This version can’t change it',
})

/** Flows of the past say "cron": what ran them then is a schedule of the workspace now. */
export const triggerType = (stored: unknown): string =>
  isFilledText(stored) && stored !== 'cron' ? stored : 'manual'

export const triggerKind = (type: unknown): TriggerKind =>
  lookUp(TRIGGER_KINDS, triggerType(type)) ?? unknownTrigger(triggerType(type))

export const BUILTIN_TRIGGERS = Object.entries(TRIGGER_KINDS).flatMap(([kind, { title, offer }]) =>
  offer ? { kind: kind as FlowTriggerType, label: title, description: offer } : [],
)

export type BuiltinTrigger = (typeof BUILTIN_TRIGGERS)[number]

type Config = FlowTriggerConfig | undefined

interface TriggerDescription {
  type: string
  title: string
  subtitle: string
  /** All of it in one. */
  line: string
}

export function describeTrigger(config: Config, labels: TriggerLabels = {}): TriggerDescription {
  const kind = triggerKind(config?.type)
  const { name } = config?.trigger_ref ?? {}
  const isEvent = config?.type === EVENT_TRIGGER
  const title = (isEvent && (labels.eventLabel || (name && humanizeIdentifier(name)))) || kind.title
  const subtitle = kind.subtitle(config ?? {}, labels)
  const line = isEvent ? `${subtitle} · ${name ? title : 'No event picked'}` : title
  return { type: triggerType(config?.type), title, subtitle, line }
}

type Apps = readonly FlowTriggerProvider[] | undefined

/** The same in the words of the connected apps, with the logo of the one that it belongs to. */
export function describeAppTrigger(config: Config, apps: Apps) {
  const { provider, name } = config?.trigger_ref ?? {}
  const app = apps?.find((one) => one.provider === provider)
  const labels = {
    providerLabel: textValue(app?.provider_label),
    eventLabel: integrationTriggerLabel(apps, provider, name),
  }
  return { ...describeTrigger(config, labels), logoUrl: app?.logo_url || undefined }
}

const STOCK_NAMES = new Set(['', 'trigger', ...BUILTIN_TRIGGERS.map(({ label }) => label.toLowerCase())])

/** Whether nobody has given the trigger a name of its own. */
export const isDefaultTriggerName = (name: string): boolean => STOCK_NAMES.has(name.trim().toLowerCase())

/** None without an event. */
export function integrationTriggerLabel(
  apps: Apps,
  provider: string | undefined,
  eventId: string | undefined,
): string | undefined {
  if (!eventId) return undefined
  const app = apps?.find((one) => one.provider === provider)
  return app?.triggers?.find(({ id }) => id === eventId)?.name || humanizeIdentifier(eventId)
}

/** What doesn't belong to the new kind is taken away: `updateNodeConfig` removes members without a value. */
export function applyTriggerChoice(
  current: Config,
  choice: TriggerChoice,
): { name: string; config: TriggerSettings } {
  const { title, settings } = triggerKind(choice.kind)
  return {
    name: choice.label || (choice.name ? humanizeIdentifier(choice.name) : title),
    config: {
      type: choice.kind,
      input_schema: current?.type === EVENT_TRIGGER ? undefined : current?.input_schema,
      schedule: undefined,
      trigger_ref: undefined,
      output_schema: undefined,
      connection_id: undefined,
      filters: undefined,
      ...settings?.(choice, current),
    },
  }
}

/** Whether there is a switch for it, and something behind the switch. */
export const isTriggerArmable = (config: Config): boolean =>
  triggerKind(config?.type).switch?.isArmable(config ?? {}) ?? false

export const isTriggerArmed = ({ cfg, ...flow }: FlowSwitches & { cfg: Config }): boolean | undefined =>
  triggerKind(cfg?.type).switch?.isArmed(flow) ?? flow.scheduled

/** The JSON schema of what a run is given. */
export const triggerInputSchema = (config: Config): unknown =>
  (config?.type === EVENT_TRIGGER ? config.output_schema : undefined) ?? config?.input_schema

/** Members that are records, with those of their own members that are texts. */
const RECORDS: Readonly<Record<string, readonly string[]>> = {
  schedule: ['cron', 'timezone', 'project_id'],
  trigger_ref: ['provider', 'name'],
  filters: [],
}

const isTextOrNone = (value: unknown): boolean =>
  value === undefined || value === null || typeof value === 'string'

function isSoundMember([name, value]: [name: string, value: unknown]): boolean {
  if (name === 'cron') return false
  if (name === 'connection_id') return isTextOrNone(value)
  const texts = lookUp(RECORDS, name)
  return !texts || (isRecord(value) && texts.every((text) => isTextOrNone(value[text])))
}

/** Without the time table that once stood there, and without what has another form than the settings read. */
export const soundTriggerConfig = (stored: Readonly<Record<string, unknown>>): Record<string, unknown> => ({
  ...Object.fromEntries(Object.entries(stored).filter(isSoundMember)),
  type: triggerType(stored.type),
})
