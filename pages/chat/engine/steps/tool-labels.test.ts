/*
 * Checks the one-line names that tool calls get on screen, and the helpers that read names and
 * arguments for them. A table runs pairs of tool name and arguments through toolStepLabel; the
 * tests below it cover what a table can't: broken JSON, a filled cache, titles, search chips and
 * whole traces. Calls go in as JSON text, the form in which the code receives them. The tests
 * share queryClient, whose content decides whether a run_tool label names its service, so it is
 * reset after each one.
 */
import { afterEach, expect, it } from 'vitest'
import { BROWSER_AGENT_TOOLS } from '@host/browser/agent/catalog'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { fillCache } from '@/core/query/testing'
import type { AgentTraceStep } from '../message/chat-message'
import { BROWSER_TOOL_NAMES } from './browser-labels'
import { searchStepModel } from './search-labels'
import { canonicalToolArguments, runToolMatchKey } from './tool-arguments'
import { thinkingStepTexts, toolStepLabel, toolStepTitle, usedToolsSummary } from './tool-labels'
import { fileToolPaths } from './tool-names'

// Without this, a catalog that one test puts into the shared cache would still be there for the
// next, and a run_tool label would begin with "GitHub: " depending on the order of the tests.
afterEach(() => queryClient.resetQueries())

/**
 * Its 70 characters lie between LABEL_LIMIT (60) and TITLE_LIMIT (200), so a label has to cut it
 * while a title shows it whole.
 */
const longText = 'x'.repeat(70)

/**
 * The ellipsis comes on top of the limit: "$ " and 58 letters make 60, then "…" follows; "My Tool
 * " and 52 letters do the same. A run_tool label isn't cut at all. "constructor" stands in the
 * table twice because every plain object inherits a member of that name, which a careless look-up
 * in a label table would find. "Flows" with a capital misses the exact names and ends at the
 * generic label, so its action goes unread.
 */
const cases: [name: string, call: unknown, label: string][] = [
  ['run_tool', { provider: 'github', name: 'list_open-issues' }, 'List Open Issues'],
  ['run_tool', { provider: 'github' }, 'Run Tool'],
  ['run_tool', { provider: 'github', name: `a_${longText}` }, `A X${longText.slice(1)}`],
  ['read', { path: 'src\\app\\main.ts' }, 'Read main.ts'],
  [' Read_File ', { path: 'a/b.txt', paths: ['a/b.txt', ' c.txt '] }, 'Read b.txt +1'],
  ['edit', {}, 'Edit'],
  ['filesystem_write', { file: '///' }, 'Write ///'],
  ['bash', { cmd: 'ls -l' }, '$ ls -l'],
  ['bash', { command: longText }, `$ ${longText.slice(0, 58)}…`],
  ['bash', [], 'bash'],
  ['dispatch_subagents', {}, 'Subagents'],
  ['flows', { action: ' LIST ' }, 'List flows'],
  ['get_flow', { action: 'test_trigger' }, 'Get flow'],
  ['Flows', { action: 'list' }, 'Flows'],
  ['workspace', { action: 'request_secret' }, 'Request secret'],
  ['delete_schedule', null, 'Delete schedule'],
  ['git_project', { action: 'PRS.FILES', number: '42' }, 'PR #42 files'],
  ['git_project', { action: 'prs.files' }, 'PR files'],
  ['git_project', { action: 'prs.get', number: 7 }, 'PR #7'],
  ['git_project', { action: 'prs.list', number: 7 }, 'List pull requests'],
  ['git_project', { action: 'commits.compare', base: 'main', head: 'fix' }, 'Compare main → fix'],
  ['git_project', { action: 'commits.compare', base: 'main' }, 'Compare'],
  ['git_project', { action: 'constructor', number: true }, 'Git project'],
  ['grep', { pattern: 'todo', path: 'pages/chat', include: '*.ts' }, 'Grep “todo” chat *.ts'],
  ['websearch', {}, 'Search'],
  ['webfetch', { url: 'https://www.example.com/?q=1' }, 'Fetch example.com'],
  ['mcp_github_create_issue', {}, 'GitHub: Create issue'],
  ['mcp_somesrv_do_it', {}, 'MCP: Somesrv do it'],
  ['my-custom_tool', { title: 'b', query: 3 }, 'My Custom Tool 3'],
  ['my_tool', { prompt: longText }, `My Tool ${longText.slice(0, 52)}…`],
  ['constructor', { path: false }, 'Constructor false'],
  ['  ', {}, 'Tool call'],

  ['browser', { actions: [{ action: 'navigate' }, { action: 'click_element' }] }, 'Navigate + click'],
  ['browser', { actions: Array.from({ length: 30 }, () => ({ action: 'hover' })) }, 'Browser ×30'],
  ['browser', { actions: ['?', 1] }, 'Browser ×2'],
  ['browser', { action: 'dance' }, 'Browser'],
  [
    'chrome',
    { action: 'chrome_navigate', args: { url: 'https://www.example.com/a?b' } },
    'Navigate to example.com/a',
  ],
  ['navigate', { url: 'https://example.com', refresh: true }, 'Refresh page'],
  ['navigate', { url: `no address ${longText}` }, `Navigate to no address ${longText.slice(0, 29)}…`],
  ['wait', { time: 2.5 }, 'Wait 2.5s'],
  ['chrome_wait', { timeMs: 250 }, 'Wait 250ms'],
  ['wait', {}, 'Wait for load'],
  ['keyboard', { keys: 'Control+Shift+ArrowLeft' }, 'Press Control+Shift+ArrowLeft'],
  ['keyboard', { keys: 'seventeen letters' }, 'Type text'],
  ['handle_dialog', {}, 'Dismiss dialog'],
  ['get_windows_and_tabs', {}, 'List browser tabs'],

  ['computer', { action: 'click', args: { x: 10.4, y: 20.6 } }, 'Click (10, 21)'],
  ['computer_click', { element_index: 3, x: 1, y: 1 }, 'Click element #3'],
  ['computer', { actions: [{ action: 'open_the_door' }] }, 'Open the door'],
  ['computer_hotkey', { keys: ['cmd', 'c'] }, 'Hotkey cmd+c'],
  ['computer_launch_app', { bundle_id: 'com.example.Notes' }, 'Launch Notes'],
  ['computer_set_value', {}, 'Set Value'],
  ['computer', {}, 'Computer'],
]

// A null call becomes the text "null", which is valid JSON but no record, so "delete_schedule" has
// to be told by the verb in its name.
it.each(cases)('names %s with %j: %s', (name, call, label) => {
  expect(toolStepLabel(name, JSON.stringify(call))).toBe(label)
})

// Arguments that can't be parsed count as none: the file tool keeps its verb without a path, and
// an unknown tool gets its own name in title case.
it('names a call whose arguments are broken by its tool', () => {
  expect(toolStepLabel('read', '{"path": "a.t')).toBe('Read')
  expect(toolStepLabel('unheard_of', undefined)).toBe('Unheard Of')
})

// The first expectation must come before fillCache, as it shows the label while the catalog is
// still unknown. The call writes "GitHub" and the catalog entry "github", so this also covers the
// difference in case.
it('puts the name of the service before its action once the page knows it', () => {
  const call = JSON.stringify({ provider: 'GitHub', name: 'create_issue' })
  expect(toolStepLabel('run_tool', call)).toBe('Create Issue')
  fillCache(queryKeys.integrations.catalog(), [
    { unique_key: 'github', provider: 'github', display_name: 'GitHub', logo: '' },
  ])
  expect(toolStepLabel('run_tool', call)).toBe('GitHub: Create Issue')
})

// Only the argument "path" is shown whole. A file named by "file" falls back to the label, which
// keeps the last segment, hence "Read c.txt".
it('tells more in titles', () => {
  expect(toolStepTitle('bash', JSON.stringify({ command: longText }))).toBe(`$ ${longText}`)
  expect(toolStepTitle('read', JSON.stringify({ path: 'a/b/c.txt' }))).toBe('Read a/b/c.txt')
  expect(toolStepTitle('read', JSON.stringify({ file: 'a/b/c.txt' }))).toBe('Read c.txt')
  expect(toolStepTitle('custom', JSON.stringify({ query: longText }))).toBe(`Custom ${longText}`)
})

// The pattern has 36 characters and its chip keeps 28, with the ellipsis inside the quotes, while
// the chip's title holds all of it. The full title names pattern and path but leaves out the
// include filter.
it('shows what a search looks for as chips that hold the whole value', () => {
  const pattern = 'a pattern that is longer than a chip'
  expect(searchStepModel('grep', JSON.stringify({ pattern, path: 'a/b', include: '*.md' }))).toEqual({
    kind: 'grep',
    action: 'Grep',
    chips: [
      { text: `“${pattern.slice(0, 28)}…”`, title: pattern, mono: true },
      { text: 'b', title: 'a/b', mono: true },
      { text: '*.md', title: '*.md', mono: true },
    ],
    fullTitle: `Grep ${pattern} a/b`,
  })
  expect(searchStepModel('list_dir', '{}')?.fullTitle).toBe('List directory')
  expect(searchStepModel('read', '{}')).toBeUndefined()
})

// With no "path", "file_path" comes first; then "paths" adds "b", while the second "a", the empty
// text, the number 4 and the second "b" drop out.
it('reads each file of a call once', () => {
  const call = JSON.stringify({ file_path: 'a', paths: ['b', 'a', '', 4, 'b'] })
  expect(fileToolPaths('read', call)).toEqual(['a', 'b'])
  expect(fileToolPaths('grep', call)).toEqual([])
})

// Members are sorted as text, so "10" precedes "9", though a JavaScript object would list such
// keys by number. Arrays keep their order, since [2,1] and [1,2] are different arguments.
it('knows the same arguments however they are written', () => {
  const canonical = '{"10":[2,1],"9":{"a":null,"b":"x"}}'
  expect(canonicalToolArguments('{ "9": {"b":"x", "a":null}, "10": [2, 1] }')).toBe(canonical)
  expect(canonicalToolArguments(' {broken ')).toBe('{broken')
  expect(canonicalToolArguments(null)).toBe('')
  expect(runToolMatchKey(' GitHub', 'Create_Issue ')).toBe(runToolMatchKey('github', 'create issue'))
})

// The blank message yields no line at all, and only the running call ends with an ellipsis.
it('writes a trace as lines, and marks what still runs', () => {
  const trace: AgentTraceStep[] = [
    { id: '1', type: 'thought', content: ' Hm. ' },
    { id: '2', type: 'message', content: '  ' },
    { id: '3', type: 'tool_call', name: 'bash', arguments: '{"command":"ls"}', status: 'running' },
    { id: '4', type: 'tool_call', name: 'workspace', status: 'completed' },
  ]
  expect(thinkingStepTexts(trace)).toEqual(['Hm.', '$ ls…', 'Workspace'])
})

// A call of run_tool is told by its action with spaces for underscores, another tool by its name
// as it stands. Two equal calls still count as two.
it('sums up the tools that a row stands for', () => {
  const issue = { name: 'run_tool', runTool: { provider: 'github', actionName: 'create_issue' } }
  expect(usedToolsSummary([issue])).toBe('Used tools: create issue')
  expect(usedToolsSummary([{ name: 'read_file' }])).toBe('Used tools: read_file')
  expect(usedToolsSummary([issue, issue])).toBe('Used tools: 2 tools')
})

// Comparing the leftovers with an empty list, rather than counting them, makes a failure print the
// tools that BROWSER_TOOL_NAMES lacks. A tool added to the catalog needs an entry there too.
it('names each tool of the in-app browser in words of its own', () => {
  expect(BROWSER_AGENT_TOOLS.filter(({ name }) => !BROWSER_TOOL_NAMES.has(name))).toEqual([])
})
