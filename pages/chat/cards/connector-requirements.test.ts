/*
 * Checks which steps the resolver asks for, given an id and a made-up workspace. Small builders
 * each return a fragment of the context, which `context` lays over its defaults, so a case states
 * only what differs. Two tables then compare the kinds of the resulting rows, one for outside
 * services and one for tool servers. The last two tests look at the rows' names and at when the
 * conversation may go on by itself.
 */
import { expect, it } from 'vitest'
import type { IntegrationRecord } from '@/core/endpoints/integrations'
import type { ProjectToolsProfile } from '@/core/endpoints/project-tools'
import type { McpServerConfig, NangoCatalogEntry } from '@/core/records'
import {
  type ConnectorRequirementRow,
  hasUnavailableConnector,
  type RequirementContext,
  resolveConnectorRequirements,
  shouldAutoContinueConnectors,
} from './connector-requirements'

/**
 * By default the mail service is on offer but not connected, there are no tool servers and the
 * user may do everything. `fields` is spread last, so a case can override any of it.
 */
const context = (fields: Partial<RequirementContext> = {}): RequirementContext => ({
  profile: undefined,
  nangoCatalog: [{ unique_key: 'mail', display_name: 'Mail' } as NangoCatalogEntry],
  myIntegrations: [],
  mcpServers: [],
  canAddMcp: true,
  canEditMcp: () => true,
  ...fields,
})

/**
 * Leaves the profile undefined, as the user's own list counts only then.
 */
const mine = (relationship: IntegrationRecord['relationship']) => ({
  myIntegrations: [{ id: 'i', provider: 'mail', relationship }],
})

const profile = (fields: Partial<ProjectToolsProfile>) => ({
  profile: { mode: 'safe', pool: [], integrations: [], mcp_servers: [], computer_apps: [], ...fields },
})

/**
 * `relationship` matters for the value 'builtin' alone once a profile is there.
 */
const connection = (id: string, enabled: boolean, relationship = 'owner') => ({
  id,
  provider: 'mail',
  label: `Mail ${id}`,
  enabled,
  relationship,
})

/**
 * Without `oauth` the server counts as signed in, so `server({})` is ready to use.
 */
const server = (fields: Partial<McpServerConfig>) => ({
  mcpServers: [{ id: 's', name: 'github', enabled: true, trusted: true, ...fields } as McpServerConfig],
})

/**
 * Returns one kind per row: an empty list means that the id led nowhere, and two kinds mean two
 * rows.
 */
const kindsOf = (id: string, fields: Partial<RequirementContext> = {}) =>
  resolveConnectorRequirements([id], context(fields)).map(({ action }) => action.kind)

// The third case empties the catalog: with neither a connection nor an offer there is no row. In
// the fourth, 'b' being on hides 'a', which is off.
it.each<[string, Partial<RequirementContext>, string[]]>([
  ['an own connection', mine('owner'), ['active']],
  ["a colleague's connection", mine('admin'), ['nango']],
  ['a service nobody offers', { nangoCatalog: [] }, []],
  [
    'one of two that is on here',
    profile({ integrations: [connection('a', false), connection('b', true)] }),
    ['active'],
  ],
  [
    'two that are off here',
    profile({ integrations: [connection('a', false), connection('b', false)] }),
    ['activate', 'activate'],
  ],
  [
    'one that nobody has switched off',
    profile({ integrations: [{ id: 'a', provider: 'mail' }] }),
    ['active'],
  ],
  ['a built-in tool', profile({ integrations: [connection('a', true, 'builtin')] }), ['nango']],
])('says what an outside service needs: %s', (_name, fields, kinds) => {
  expect(kindsOf('integration:mail', fields)).toEqual(kinds)
})

// The cases follow the order of the checks in `mcpAction`. In "off for the project" the server
// itself is enabled and trusted, so only the project's switch can explain 'activate'.
it.each<[string, Partial<RequirementContext>, string]>([
  ['not set up', {}, 'mcp-setup'],
  ['not set up, by others', { canAddMcp: false }, 'blocked'],
  [
    'off for the project',
    { ...server({}), ...profile({ mcp_servers: [{ id: 's', name: 'github', enabled: false }] }) },
    'activate',
  ],
  ['off', server({ enabled: false }), 'mcp-enable'],
  ["off, and somebody else's", { ...server({ enabled: false }), canEditMcp: () => false }, 'blocked'],
  ['not trusted', server({ trusted: false }), 'mcp-trust'],
  ['signed out', server({ oauth: { connected: false } }), 'mcp-sign-in'],
  ['ready', server({ oauth: { connected: true } }), 'active'],
])('says what a tool server needs: %s', (_name, fields, kind) => {
  // Comparing with a list of one also proves that a tool server never splits into several rows
  // here.
  expect(kindsOf('mcp:github', fields)).toEqual([kind])
})

it('names connections only where there are several', () => {
  const rows = (...integrations: ReturnType<typeof connection>[]) =>
    resolveConnectorRequirements(['integration:mail'], context(profile({ integrations })))
  // Even a single connection that is off puts its id into the key.
  expect(rows(connection('a', false))[0]).toMatchObject({ key: 'integration:mail:a', name: 'Mail' })
  expect(rows(connection('a', false))[0]).not.toHaveProperty('detail')
  // The second row is looked at, since its detail must be the label of 'b' and not that of the
  // first.
  expect(rows(connection('a', false), connection('b', false))[1]).toMatchObject({ detail: 'Mail b' })
})

it('goes on only after the user has done something, and nothing is left to do', () => {
  // Only the kind is filled in, because the functions under test read nothing else of a row.
  const rows = (...kinds: string[]) => kinds.map((kind) => ({ action: { kind } }) as ConnectorRequirementRow)
  // Something blocked doesn't hold the conversation up, as long as something else is ready.
  expect(shouldAutoContinueConnectors(rows('active', 'blocked'), true)).toBe(true)
  expect(shouldAutoContinueConnectors(rows('active', 'blocked'), false)).toBe(false)
  expect(shouldAutoContinueConnectors(rows('active', 'nango'), true)).toBe(false)
  // Nothing is left to do here either, but nothing is ready, so going on would gain nothing.
  expect(shouldAutoContinueConnectors(rows('blocked'), true)).toBe(false)
  // 'integration:mail' gives a row to connect it; 'fax:1' has no known prefix, gives none and so
  // makes the answer true.
  expect(hasUnavailableConnector(['integration:mail', 'fax:1'], context())).toBe(true)
})
