/*
 * Checks how the names of tool servers and their tools are split, labelled and built, against the
 * real catalogue. Registered names stay in the module's set, so what holds without them has to be
 * checked before they are added.
 */
import { expect, it } from 'vitest'
import {
  findMcpServerByPrefix,
  mcpInstanceName,
  mcpServerDisplayName,
  mcpToolDisplayLabel,
  parseMcpToolName,
  registerMcpServerNames,
} from './mcp-names'

it('reads the server and the tool from a name', () => {
  expect(parseMcpToolName(' mcp_github_create_issue ')).toEqual({ server: 'github', tool: 'create_issue' })
  expect(parseMcpToolName('mcp_wordpress_remote_list_posts')?.server).toBe('wordpress_remote')
  expect(parseMcpToolName('mcp_github')).toEqual({ tool: 'github' })
  expect(['MCP_github_x', 'github_x', undefined].map(parseMcpToolName)).toEqual([null, null, null])
  expect(mcpToolDisplayLabel('mcp_github_')).toBe('GitHub: Tool')
  expect(mcpToolDisplayLabel('mcp_somesrv_do_it')).toBe('MCP: Somesrv do it')
  // Until the longer name is registered, the catalogue's "github" is the longest match and
  // "work_list_prs" counts as the tool.
  expect(parseMcpToolName('mcp_github_work_list_prs')?.server).toBe('github')
  registerMcpServerNames(['github_work'])
  expect(mcpToolDisplayLabel('mcp_github_work_list_prs')).toBe('GitHub (work): List prs')
})

it('shows servers of the catalogue, further ones and custom ones by readable names', () => {
  expect(findMcpServerByPrefix('wordpress_remote_blog')?.id).toBe('wordpress_remote')
  expect(mcpServerDisplayName('acme_crm')).toBe('Acme crm')
})

// "ü" is neither a to z nor a digit and becomes "_". "!!!" shrinks to a single "_", which is then
// stripped, so no name is left.
it.each([
  [' Work Account! ', 'github_work_account'],
  ['Büro', 'github_b_ro'],
  ['!!!', undefined],
])('names a further connection by its label %j', (label, name) => {
  expect(mcpInstanceName('github', label)).toBe(name)
})
