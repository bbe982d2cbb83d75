/*
 * Checks the MCP catalogue as data: its order and size, what each row asks people to supply, the
 * packages it runs and the logos it points to. The last test covers the way back, from a
 * configured server to its row. Counts are exact, so adding or removing a row means changing them
 * here as well.
 */
import { existsSync } from 'node:fs'
import { expect, it } from 'vitest'
import type { McpServerConfig } from '@/core/records'
import {
  findMcpServer,
  matchMcpCatalogEntry,
  MCP_CATEGORIES,
  mcpCatalog,
  mcpInstanceSuffix,
} from './mcp-catalog'
import { SECRET_NAME_PATTERN } from './mcp/mcp-config'
import { LOGO_FILES } from '@/core/integrations/mcp-directory'

/**
 * Tallies the rows by whatever `keyOf` returns; a key seen for the first time starts from 0.
 */
const countBy = (keyOf: (entry: (typeof mcpCatalog)[number]) => string) => {
  const counts: Record<string, number> = {}
  for (const entry of mcpCatalog) counts[keyOf(entry)] = (counts[keyOf(entry)] ?? 0) + 1
  return counts
}

it('has every row once, in its order, and each in a category', () => {
  const ids = mcpCatalog.map(({ id }) => id)
  expect([ids[0], ids[84], ids[85], ids.at(-1)]).toEqual([
    'attio',
    'workable',
    'mcp_302ai_browseruse_mcp_server',
    'zread',
  ])
  expect(new Set(ids).size).toBe(458)
  expect(Object.keys(countBy(({ category }) => category)).sort()).toEqual([...MCP_CATEGORIES].sort())
  expect(mcpCatalog.filter(({ description }) => !description || description.length > 110)).toEqual([])
  expect(['GitHub', '', undefined].map((id) => findMcpServer(id))).toEqual([undefined, undefined, undefined])
})

it('says for each row what people supply, and asks for nothing that its templates leave out', () => {
  // The five counts add up to 458, so every row falls under one of these kinds.
  expect(countBy(({ setup, auth }) => setup?.kind ?? auth ?? 'sign-in')).toEqual({
    'sign-in': 138,
    none: 37,
    fields: 54,
    url: 1,
    stdio: 228,
  })
  const unused = mcpCatalog.filter(({ url, setup }) => {
    if (!setup || setup.kind === 'url') return setup ? url !== '' : !url.startsWith('https:')
    // The address joins the headers under an empty key, so placeholders in either are collected
    // together.
    const templates = setup.kind === 'stdio' ? setup.env : { ...setup.headers, '': setup.url ?? url }
    const used = new Set(
      Object.values(templates)
        .join(' ')
        .match(/(?<=\{)\w+(?=\})/g),
    )
    // Fields and placeholders must match both ways. '{TOKEN}' with a single field TOKEN passes; a
    // second field that no template uses makes the sizes differ, 1 against 2.
    return used.size !== setup.fields.length || setup.fields.some(({ key }) => !used.has(key))
  })
  expect(unused).toEqual([])
  const secrets = mcpCatalog.flatMap(({ setup }) =>
    setup && 'fields' in setup
      ? setup.fields.flatMap((one) => (one.type === 'secret' ? one.secretName : []))
      : [],
  )
  expect(secrets.filter((name) => !SECRET_NAME_PATTERN.test(name))).toEqual([])
})

it('runs no package that is not pinned', () => {
  const packages = mcpCatalog.flatMap(({ setup }) =>
    setup?.kind === 'stdio' ? setup.args.filter((arg) => arg !== '-y').slice(0, 1) : [],
  )
  expect(packages).toHaveLength(228)
  expect(packages.filter((name) => !/.@\d+\.\d+|^\/opt\/mcp-servers\/\w+$/.test(name))).toEqual([])
})

it('shows the mark of a service, or of the one that it belongs to', () => {
  // The path is relative, so the tests have to run from the folder that holds `public`.
  expect([...LOGO_FILES].filter((name) => !existsSync(`public/mcp-logos/${name}.svg`))).toEqual([])
  const logos = ['grafana_2', 'cloudflare_radar', 'stytch'].map((id) => findMcpServer(id)?.logo)
  expect(logos).toEqual(['/mcp-logos/grafana.svg', '/mcp-logos/cloudflare.svg', ''])
})

const server = (name: string, url = ''): Pick<McpServerConfig, 'name' | 'config'> => ({
  name,
  config: { transport: 'remote', url },
})

it('tells which row a configured server came from', () => {
  const { url } = findMcpServer('linear')!
  // The name 'crm' says nothing about Linear, so the match has to come from the address.
  expect(matchMcpCatalogEntry(server('crm', url))?.id).toBe('linear')
  expect(
    [server('github'), server('github_work'), server('crm', url), server('acme_crm')].map(mcpInstanceSuffix),
  ).toEqual(['default', 'work', 'crm', undefined])
})
