/*
 * Pins down the phrases that tell what an agent is doing right now. A single table feeds tool,
 * provider, action and target to `toolActivityLabel` and compares the result exactly, with
 * undefined where nothing is to be told. The rows follow the function's branches: integrations,
 * MCP names, tools with actions, nouns, objects, fixed phrases and the general fallback.
 */
import { expect, it } from 'vitest'
import { toolActivityLabel } from './activity-phrases'

// 'constructor' has to end in the general phrase, not in a member that plain objects inherit. '
// bash ' is silent only because names are trimmed before they are compared.
it.each<[tool: string, provider: string, action: string, target: string, phrase: string | undefined]>([
  ['run_tool', 'google-mail', 'list_issues', '', 'Listing issues from Google Mail'],
  ['run_tool', 'github', 'issues.create', '', 'Creating issues in Github'],
  ['run_tool', 'github', 'getUserProfile', '', 'Fetching user profile from Github'],
  ['run_tool', 'github', 'sync', '', 'Running sync on Github'],
  ['run_tool', 'github', 'search', '', 'Searching Github'],
  ['run_tool', 'github', '', '', 'Using Github'],
  ['run_tool', '', 'list_issues', '', undefined],
  ['mcp_github_list_issues', '', '', '', 'Listing issues from GitHub'],
  ['mcp_acme_get_order', '', '', '', 'Fetching order from Acme'],
  ['mcp_acme', '', '', '', 'Running acme on MCP'],
  ['git_project', '', 'prs.checks', '', 'Fetching pull request checks from GitHub'],
  ['git_project', '', 'constructor', '', 'Checking GitHub'],
  ['schedules', '', 'update', 'Daily digest', 'Updating schedule "Daily digest"'],
  ['schedules', '', 'update', '', 'Updating schedule'],
  ['schedules', '', 'pause', '', 'Working on schedule'],
  ['canvas', '', 'list', '', 'Listing canvases'],
  ['read', '', '', 'notes.md', 'Reading notes.md'],
  ['read', '', '', '', 'Reading a file'],
  ['websearch', '', '', '', 'Searching the web'],
  ['my-custom_tool', '', '', '', 'Using my custom tool'],
  [' bash ', '', '', '', undefined],
  ['tool_search', '', '', '', undefined],
])('%s %s %s %s: %s', (tool, provider, action, target, phrase) => {
  expect(toolActivityLabel(tool, provider, action, target)).toBe(phrase)
})
