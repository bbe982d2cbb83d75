/** What agents may use in a project, and what of it runs without asking. */
import type { ProjectMode, ProjectToolsProfile } from '@/core/endpoints/project-tools'

import { del, get, post, put, Refusal, text } from '../http/call'
import type { CallContext } from '../http/call'
import { actionsOf, relationshipOf, usableConnections } from '../integrations/integrations'
import { mcpServersOf } from '../integrations/mcp-servers'
import { requireProject } from '../people/people'
import { toolSettings } from '../integrations/tool-settings'

/** Two abilities that need no connection, and whether a project has them from the start. */
const BUILT_IN = { browser_use: true, computer_use: false }

/**
 * Every route goes through here, so requireProject runs before any setting is read or written. The
 * routes below change the returned object in place, which means it has to be the stored one and
 * not a copy.
 */
const settingsOf = (context: CallContext) => toolSettings(context.world, requireProject(context).id)

function profileOf(context: CallContext): ProjectToolsProfile {
  // These are live collections of the project, so nothing here may change them.
  const { mode, allowed, enabled, computerApps } = settingsOf(context)
  const connections = usableConnections(context)
  // A stored false survives, because ?? falls back to the default only when nothing was stored.
  const isEnabled = (id: string, byDefault = true) => enabled.get(id) ?? byDefault
  // Providers are made unique first, since two connections to one provider would otherwise list
  // its actions twice. An action counts as disabled only when each connection of its provider
  // disables it: with two connections and one of them disabling it, disabled stays false.
  const pool = [...new Set(connections.map(({ provider }) => provider))].flatMap((provider) =>
    (actionsOf(provider) ?? []).map(({ id, ...action }) => ({
      integration_action_id: id,
      ...action,
      provider,
      pre_approved: allowed.has(id),
      disabled: connections.every((one) => one.provider !== provider || one.disabled.has(id)),
      user_accessible: true,
    })),
  )
  return {
    mode,
    pool,
    integrations: [
      ...Object.entries(BUILT_IN).map(([id, byDefault]) => ({
        id,
        provider: id,
        enabled: isEnabled(id, byDefault),
        relationship: 'builtin',
      })),
      ...connections.map((one) => ({
        id: one.id,
        provider: one.provider,
        label: one.label ?? null,
        enabled: isEnabled(one.id),
        relationship: relationshipOf(context, one),
      })),
    ],
    mcp_servers: mcpServersOf(context)
      .filter((server) => server.enabled)
      .map(({ id, name }) => ({ id: `mcp:${id}`, name, enabled: isEnabled(`mcp:${id}`) })),
    computer_apps: [...computerApps].map(([bundle_id, app_name]) => ({ bundle_id, app_name })),
  }
}

export const projectTools = [
  get<{ mode: ProjectMode }>('/projects/:projectId/mode', (context) => ({ mode: settingsOf(context).mode })),
  put<{ mode: ProjectMode }>('/projects/:projectId/mode', (context) => {
    // Searching the literal tuple both checks the value and narrows its type. The match is exact,
    // so "Safe" is refused, and that happens before the project is looked up.
    const mode = (['safe', 'auto', 'full'] as const).find((one) => one === context.body.mode)
    if (!mode) throw new Refusal(400, `There is no mode ${text(context.body.mode)}.`)
    settingsOf(context).mode = mode
    return { mode }
  }),
  get<ProjectToolsProfile>('/projects/:projectId/tools-profile', profileOf),
  post('/projects/:projectId/tools/:toolId/allow-always', (context) => {
    settingsOf(context).allowed.add(context.params.toolId ?? '')
  }),
  del('/projects/:projectId/tools/:toolId/allow-always', (context) => {
    settingsOf(context).allowed.delete(context.params.toolId ?? '')
  }),
  del('/projects/:projectId/computer-apps/:bundleId/allow-always', (context) => {
    settingsOf(context).computerApps.delete(context.params.bundleId ?? '')
  }),
  put('/projects/:projectId/integrations/:integrationId/enabled', (context) => {
    // Built-in abilities, connections and MCP servers share this map, the last under ids starting
    // with "mcp:", as profileOf reads them. Only a literal true enables; the string "true" is
    // stored as false.
    settingsOf(context).enabled.set(context.params.integrationId ?? '', context.body.enabled === true)
  }),
]
