/** The steps that can be added: the actions of connected apps, and the steps that flows bring along. */
import type { LucideIcon } from 'lucide-react'
import type { FlowAction, FlowActionProvider } from '@/core/endpoints/flows'
import type { FlowActionSchema } from '@/core/flow-graph'
import type { NewStep } from '../builder/edit-graph'
import { humanizeIdentifier } from '../steps/humanize-identifier'
import { actionStep } from '../steps/kinds/action'
import type { StepKind } from '../steps/step-kind'
import { STEP_KINDS } from '../steps/step-kinds'

/**
 * The picker draws its tabs in this order. `as const` keeps the ids as literals, from which the
 * type of category ids is derived.
 */
export const STEP_CATEGORIES = [
  { id: 'explore', label: 'Explore' },
  { id: 'ai', label: 'AI & Agents' },
  { id: 'integrations', label: 'Integrations' },
  { id: 'utility', label: 'Utility' },
  { id: 'approval', label: 'Approval' },
] as const

export type StepCategoryId = (typeof STEP_CATEGORIES)[number]['id']
export const DEFAULT_STEP_CATEGORY: StepCategoryId = 'explore'

export interface StepTemplate {
  /**
   * Must tell templates apart: it is the React key in the grids and what search results are
   * deduplicated by. The `app:` and `tool:` prefixes keep the two sources from clashing.
   */
  key: string
  label: string
  /** The application that does it, if it isn't this one. */
  app?: string
  description?: string
  categories: readonly StepCategoryId[]
  icon?: LucideIcon
  logoUrl?: string
  popular?: boolean
  highlight?: boolean
  /** Gives a fresh step each time. */
  build: () => NewStep
}

/** A connected app, with what it can do. */
export interface StepTemplateGroup {
  key: string
  provider: string
  label: string
  logoUrl?: string
  actions: StepTemplate[]
  /** Why its actions can't be listed. */
  unavailable?: string
}

const appLabel = ({ provider_label, provider }: FlowActionProvider): string =>
  provider_label?.trim() || provider

/**
 * Stands in for a schema that the app doesn't give, so a step always has an object schema for
 * input and output.
 */
const noFields = () => ({ type: 'object', properties: {} })

/**
 * Optional values are spread in only when they are truthy, so an empty description or `opaque:
 * false` leaves no key at all.
 */
function actionTemplate(app: FlowActionProvider, action: FlowAction): StepTemplate {
  const { provider, connection_id, logo_url } = app
  const { name, description, input_schema, output_schema, output_source, opaque } = action
  const label = humanizeIdentifier(name)
  // Nothing is made until a step is picked; the closure keeps the app and action at hand until
  // then.
  const build = (): NewStep => {
    const actionSchema: FlowActionSchema = {
      action_ref: { provider, name },
      input_schema: input_schema ?? noFields(),
      output_schema: output_schema ?? noFields(),
      ...(output_source && { output_source }),
      ...(opaque && { opaque }),
    }
    const config = { action_ref: { provider, name }, input: {}, ...(connection_id && { connection_id }) }
    // The schemas come straight from the loaded app data. Without the deep copy, editing one step
    // would change that data and the other steps built from it.
    return structuredClone({ type: actionStep.type, name: label, config, actionSchema })
  }
  return {
    key: `app:${provider}:${name}`,
    label,
    app: appLabel(app),
    categories: ['integrations', 'explore'],
    ...(description && { description }),
    ...(logo_url && { logoUrl: logo_url }),
    build,
  }
}

/**
 * Keeps apps that have no actions, with an empty list, so that the pane can name them and say why
 * they are unavailable.
 */
export const integrationStepGroups = (apps: readonly FlowActionProvider[]): StepTemplateGroup[] =>
  apps.map((app) => ({
    key: `provider:${app.provider}`,
    provider: app.provider,
    label: appLabel(app),
    ...(app.logo_url && { logoUrl: app.logo_url }),
    actions: (app.actions ?? []).map((action) => actionTemplate(app, action)),
    ...(app.unavailable && { unavailable: app.unavailable }),
  }))

/**
 * Returns a list so that `flatMap` drops the kinds that have no `offer`; those can't be added from
 * the picker.
 */
function kindTemplate({ type, name, look, offer }: StepKind): StepTemplate[] {
  if (!offer) return []
  const { id, description, category, isHighlight = false, config } = offer
  return [
    {
      key: `tool:${id}`,
      label: name,
      ...(description && { description }),
      categories: [category, 'explore'],
      icon: look.icon,
      popular: true,
      highlight: isHighlight,
      // `config` is called for each build instead of once for the template. It has to return a new
      // object, as nothing is cloned here.
      build: () => ({ type, name, config: config() }),
    },
  ]
}

/**
 * Worked out once when the module loads, since these don't depend on the connected apps.
 */
const ownSteps = STEP_KINDS.flatMap(kindTemplate)

/** All of them: what connected apps can do comes first. */
export const builtinStepTemplates = (apps: readonly FlowActionProvider[]): StepTemplate[] => [
  ...integrationStepGroups(apps).flatMap(({ actions }) => actions),
  ...ownSteps,
]

/** Those whose name holds the words; each once. */
export function findSteps(templates: readonly StepTemplate[], search: string): StepTemplate[] {
  // ` WEB ` becomes `web` and matches inside a label, so both Search Web and Web Fetch are found.
  // An empty query matches everything.
  const query = search.trim().toLowerCase()
  const found = templates.filter(({ label }) => label.toLowerCase().includes(query))
  // A map keeps the place where a key was first set but the value set last. Run over the reversed
  // list, that gives the first copy's template at the last copy's place: A1, B, A2 becomes B, A1.
  // `toReversed` copies, so the given order is left alone.
  return [...new Map(found.toReversed().map((template) => [template.key, template])).values()].toReversed()
}
