/*
 * Runs the name functions against the real catalogue table, not against made-up rows, so a changed
 * row can fail a test here. The second test registers a server name halfway through, and its
 * expectations hold only in the order they are written.
 */
import { expect, it } from 'vitest'
import type { McpServerConfig } from '@/core/records'
import { findMcpServer, mcpCatalog } from './mcp-catalog'
import {
  findMcpServerByPrefix,
  matchMcpCatalogEntry,
  mcpInstanceName,
  mcpInstanceSuffix,
  mcpProviderDisplayName,
  mcpServerDisplayName,
  mcpToolDisplayLabel,
  parseMcpToolName,
  registerMcpServerNames,
} from './mcp-names'

const server = (name: string, url = ''): Pick<McpServerConfig, 'name' | 'config'> => ({
  name,
  config: { transport: 'remote', url },
})

it('has every row once, in its order', () => {
  const ids = mcpCatalog.map(({ id }) => id)
  // Places 84 and 85 pin a seam: the ids run up to `workable` and then start again at
  // `mcp_302ai…`, so a table sorted as a whole would fail.
  expect([ids[0], ids[84], ids[85], ids.at(-1)]).toEqual([
    'attio',
    'workable',
    'mcp_302ai_browseruse_mcp_server',
    'zread',
  ])
  expect(new Set(ids).size).toBe(458)
  expect([findMcpServer('GitHub'), findMcpServer(''), findMcpServer(undefined)]).toEqual([
    undefined,
    undefined,
    undefined,
  ])
})

it('reads the server and the tool from a name', () => {
  expect(parseMcpToolName(' mcp_github_create_issue ')).toEqual({ server: 'github', tool: 'create_issue' })
  // Ids may hold underscores themselves, so the server can't simply end at the first one.
  expect(parseMcpToolName('mcp_wordpress_remote_list_posts')?.server).toBe('wordpress_remote')
  expect(parseMcpToolName('mcp_github')).toEqual({ tool: 'github' })
  expect(['MCP_github_x', 'github_x', undefined].map(parseMcpToolName)).toEqual([null, null, null])
  expect(mcpToolDisplayLabel('mcp_github_')).toBe('GitHub: Tool')
  expect(mcpToolDisplayLabel('mcp_somesrv_do_it')).toBe('MCP: Somesrv do it')
  expect(parseMcpToolName('mcp_github_work_list_prs')?.server).toBe('github')
  // Until this call the name above splits after `github`; from here on `github_work` is a server
  // of its own and the tool is `list_prs`.
  registerMcpServerNames(['github_work'])
  expect(mcpToolDisplayLabel('mcp_github_work_list_prs')).toBe('GitHub (work): List prs')
})

it('tells which row a configured server came from', () => {
  const { url } = findMcpServer('linear')!
  expect(matchMcpCatalogEntry(server('crm', url))?.id).toBe('linear')
  expect(findMcpServerByPrefix('wordpress_remote_blog')?.id).toBe('wordpress_remote')
  // `crm` is matched by its address alone and has no `linear_` to cut off, so its whole name tells
  // it apart.
  expect(
    [server('github'), server('github_work'), server('crm', url), server('acme_crm')].map(mcpInstanceSuffix),
  ).toEqual(['default', 'work', 'crm', undefined])
  expect(mcpServerDisplayName('acme_crm')).toBe('Acme crm')
  expect([mcpProviderDisplayName('mcp_github'), mcpProviderDisplayName('github')]).toEqual([
    'GitHub',
    undefined,
  ])
})

it.each([
  [' Work Account! ', 'github_work_account'],
  ['Büro', 'github_b_ro'],
  ['!!!', undefined],
])('names a further connection by its label %j', (label, name) => {
  expect(mcpInstanceName('github', label)).toBe(name)
})
