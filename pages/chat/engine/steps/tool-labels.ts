/** How a tool call is named on screen: one line, told by the tool's name and its arguments. */
import { capitalize } from '@/core/capitalize'
import { cutText } from '@/core/cut-text'
import { numberValue, numericValue, parseJsonRecord, textValue } from '@/core/json-record'
import { lookUp } from '@/core/look-up'
import { mcpToolDisplayLabel } from '@/core/integrations/mcp-names'
import { integrationProviderDisplayName } from '@/core/integrations/provider-names'
import type { AgentTraceStep, RunToolCall, ToolDetail } from '../message/chat-message'
import { browserStepLabel } from './browser-labels'
import { computerStepLabel } from './computer-labels'
import { searchStepLabel } from './search-labels'
import { actionOf, LABEL_LIMIT, pathsLabel, TITLE_LIMIT, titleWords } from './step-text'
import { parseRunToolArguments } from './tool-arguments'
import { fileToolKind, fileToolPaths, isFileTool, isRunTool, normalizeToolName } from './tool-names'

/**
 * Tool names and argument texts may both be missing, so the functions here accept that and answer
 * with undefined or a fallback.
 */
type Text = string | null | undefined

/**
 * The service is left out while no display name is known for it, so the same call can read "Create
 * Issue" first and "GitHub: Create Issue" later. The text isn't cut here, nor by toolStepLabel.
 */
export const runToolLabel = ({ provider, actionName }: RunToolCall): string => {
  const service = integrationProviderDisplayName(provider)
  const action = titleWords(actionName)
  return service ? `${service}: ${action}` : action
}

/**
 * Undefined also for a run_tool call that lacks its provider or action; toolStepLabel then goes on
 * down its chain and ends at "Run Tool".
 */
const runToolCallLabel = (name: Text, argumentsText: Text): string | undefined => {
  const call = isRunTool(name) ? parseRunToolArguments(argumentsText) : undefined
  return call && runToolLabel(call)
}

/**
 * A file tool gets at least its verb, even with broken arguments, so the later steps of
 * toolStepLabel never see one. Two paths "a/b.txt" and "c.txt" give "Read b.txt +1".
 */
const fileStepLabel = (name: Text, argumentsText: Text): string | undefined => {
  if (!isFileTool(name)) return undefined
  const paths = pathsLabel(fileToolPaths(name, argumentsText))
  const verb = capitalize(fileToolKind(name))
  return paths === undefined ? verb : `${verb} ${paths}`
}

/** The whole path in place of its last part. */
const fileStepTitle = (name: Text, argumentsText: Text): string | undefined => {
  // Looks at "path" alone. A call that names its files by "file_path", "file" or "paths" gets the
  // label instead, with last segments only.
  const path = isFileTool(name) && textValue(parseJsonRecord(argumentsText)?.path)
  return path ? `${capitalize(fileToolKind(name))} ${path}` : fileStepLabel(name, argumentsText)
}

/**
 * "command" wins where a call has both spellings.
 */
export const bashCommandOf = (argumentsText: Text): string | undefined => {
  const call = parseJsonRecord(argumentsText)
  return textValue(call?.command) ?? textValue(call?.cmd)
}

const isBash = (name: Text): boolean => normalizeToolName(name) === 'bash'

/**
 * The limit covers the whole label, so 2 characters go to "$ " and a limit of 60 leaves 58 for the
 * command. Math.max keeps at least one character when a caller passes a tiny limit. A call without
 * a command is still named, as "bash".
 */
const bashStepLabel = (name: Text, argumentsText: Text, limit = LABEL_LIMIT): string | undefined => {
  if (!isBash(name)) return undefined
  const command = bashCommandOf(argumentsText)
  return command ? `$ ${cutText(command, Math.max(1, limit - 2))}` : 'bash'
}

/**
 * An infinite limit stays infinite after the subtraction, so the command is never cut, not even at
 * TITLE_LIMIT.
 */
export const bashStepTitle = (name: Text, argumentsText: Text): string | undefined =>
  bashStepLabel(name, argumentsText, Infinity)

/**
 * Keys are in lower case because actionOf lowers the action before the look-up. Titles that begin
 * with "PR " are the ones that can take a number, so rewording one of them changes what
 * gitProjectStepLabel can do with it.
 */
const GIT_PROJECT_ACTION_TITLES: Readonly<Record<string, string>> = {
  'projects.list': 'List git projects',
  'repo.info': 'Repo info',
  'branches.list': 'Branches',
  'prs.list': 'List pull requests',
  'prs.get': 'Pull request',
  'prs.files': 'PR files',
  'prs.commits': 'PR commits',
  'prs.checks': 'PR checks',
  'prs.reviews': 'PR reviews',
  'prs.comments': 'PR comments',
  'commits.compare': 'Compare',
}

/** None for the tools of other families. */
export const gitProjectStepLabel = (name: Text, argumentsText: Text): string | undefined => {
  if (normalizeToolName(name) !== 'git_project') return undefined
  const call = parseJsonRecord(argumentsText) ?? {}
  const action = actionOf(call) ?? ''
  const title = lookUp(GIT_PROJECT_ACTION_TITLES, action) ?? 'Git project'
  // A comparison needs its head: with base "main" and head "fix" it reads "Compare main → fix",
  // with the head alone "Compare → fix", and with the base alone just "Compare".
  if (action === 'commits.compare') {
    const [base, head] = [textValue(call.base), textValue(call.head)]
    if (!head) return title
    return base ? `${title} ${base} → ${head}` : `${title} → ${head}`
  }
  // Takes the number as a number or as text such as "42". It is ignored for actions outside the
  // "prs." group, where it wouldn't mean a pull request.
  const number = numericValue(call.number)
  if (number === undefined || !action.startsWith('prs.')) return title
  // Needs its own case, since the title "Pull request" doesn't begin with the "PR " that the
  // replacement below looks for.
  if (action === 'prs.get') return `PR #${number}`
  // "PR files" with 42 becomes "PR #42 files"; "List pull requests" has no such beginning and
  // stays as it is.
  return title.replace(/^PR /, `PR #${number} `)
}

/**
 * The keys serve twice in labelByAction: as values of the argument "action", and as the first word
 * of names such as "create_flow".
 */
const FLOW_LABELS = { create: 'Create flow', update: 'Update flow', get: 'Get flow', list: 'List flows' }

const SCHEDULE_LABELS = {
  create: 'Create schedule',
  list: 'List schedules',
  update: 'Update schedule',
  delete: 'Delete schedule',
}

const WORKSPACE_LABELS = {
  me: 'Look up user',
  members: 'List members',
  secrets: 'List secrets',
  request_secret: 'Request secret',
  flows: 'List flows',
  flow: 'Get flow',
  schedules: 'List schedules',
}

/** What the call does is said by its argument "action", else by the verb that the tool's name begins with. */
const labelByAction = (
  labels: Readonly<Record<string, string>>,
  name: string,
  argumentsText: Text,
): string | undefined =>
  lookUp(labels, actionOf(parseJsonRecord(argumentsText)) ?? '') ?? lookUp(labels, name.split('_')[0]!)

/**
 * The bare name "flows" holds no verb from the table, so without a known action it ends as "Flow".
 * For "get_flow" an unknown action still gives "Get flow".
 */
const flowStepLabel = (name: string, argumentsText: Text): string =>
  labelByAction(FLOW_LABELS, name, argumentsText) ?? 'Flow'

const scheduleStepLabel = (name: string, argumentsText: Text): string =>
  labelByAction(SCHEDULE_LABELS, name, argumentsText) ?? 'Schedule'

/**
 * The empty name offers no verb, so only the action can pick a label here.
 */
const workspaceStepLabel = (argumentsText: Text): string =>
  labelByAction(WORKSPACE_LABELS, '', argumentsText) ?? 'Workspace'

/** Tools whose labels go by the very name that they were given. */
const EXACT_LABELS: ReadonlyMap<Text, (name: string, argumentsText: Text) => string> = new Map([
  ['dispatch_subagents', () => 'Subagents'],
  ['workspace', (_name: string, argumentsText: Text) => workspaceStepLabel(argumentsText)],
  ...['flows', 'create_flow', 'update_flow', 'get_flow', 'list_flows'].map(
    (name) => [name, flowStepLabel] as const,
  ),
  ...['schedules', 'create_schedule', 'list_schedules', 'update_schedule', 'delete_schedule'].map(
    (name) => [name, scheduleStepLabel] as const,
  ),
])

/**
 * The order is the priority: the first of these that has a value is shown, wherever it stands in
 * the call. With title "b" and query 3, the label ends in 3.
 */
const TELLING_ARGUMENTS = ['prompt', 'query', 'path', 'url', 'name', 'command', 'pattern', 'title']

/**
 * Lists and records yield undefined, so the search for a telling argument moves on to the next
 * key. A boolean counts as a value, so false is written out.
 */
const writtenOut = (value: unknown): string | undefined =>
  typeof value === 'boolean' ? String(value) : (textValue(value) ?? numberValue(value)?.toString())

/**
 * "Tool" stands in for a name made of separators only, such as "__", from which titleWords gets no
 * words.
 */
const genericStepLabel = (name: Text, argumentsText: Text): string => {
  const title = titleWords(normalizeToolName(name)) || 'Tool'
  const call = parseJsonRecord(argumentsText) ?? {}
  const value = TELLING_ARGUMENTS.map((key) => writtenOut(call[key])).find((text) => text !== undefined)
  return value === undefined ? title : `${title} ${value}`
}

/**
 * Passes a missing label on as undefined, which lets the "??" chain in toolStepLabel continue; an
 * empty label is treated alike.
 */
const cutLabel = (label: string | null | undefined, limit: number): string | undefined =>
  label ? cutText(label, limit) : undefined

/**
 * The first step that gives a text wins, so the order matters: specific families come before the
 * generic label, which accepts any name that isn't blank. EXACT_LABELS is asked with the name as
 * given, while most other steps normalize it. The "!" after name holds because that map has only
 * strings as keys, so a missing name finds no entry.
 */
export const toolStepLabel = (name: Text, argumentsText: Text, limit = LABEL_LIMIT): string =>
  runToolCallLabel(name, argumentsText) ??
  cutLabel(fileStepLabel(name, argumentsText), limit) ??
  browserStepLabel(name, argumentsText, limit) ??
  computerStepLabel(name, argumentsText, limit) ??
  bashStepLabel(name, argumentsText, limit) ??
  EXACT_LABELS.get(name)?.(name!, argumentsText) ??
  cutLabel(gitProjectStepLabel(name, argumentsText), limit) ??
  searchStepLabel(name, argumentsText, limit) ??
  cutLabel(mcpToolDisplayLabel(normalizeToolName(name)), limit) ??
  (name?.trim() ? cutText(genericStepLabel(name, argumentsText), limit) : 'Tool call')

/** More of the same, for tooltips and the titles of open rows. */
export const toolStepTitle = (name: Text, argumentsText: Text): string =>
  bashStepTitle(name, argumentsText) ??
  fileStepTitle(name, argumentsText) ??
  toolStepLabel(name, argumentsText, TITLE_LIMIT)

/**
 * An empty list gives "0 tools", as only a list of exactly one is told by name.
 */
export const toolsSummary = (details: readonly ToolDetail[]): string => {
  const [only, ...others] = details
  if (!only || others.length > 0) return `${details.length} tools`
  return only.runTool?.actionName.replaceAll('_', ' ') ?? only.name
}

/** The text of a row that stands for tool calls only. */
export const usedToolsSummary = (details: readonly ToolDetail[]): string =>
  `Used tools: ${toolsSummary(details)}`

/**
 * Steps other than tool calls and results speak by their content; one without content gives an
 * empty text, which thinkingStepTexts drops. The ellipsis is added after the cut, so a running
 * step can exceed the label limit.
 */
const stepText = ({ type, name, arguments: argumentsText, content, status }: AgentTraceStep): string => {
  if (type !== 'tool_call' && type !== 'tool_result') return content?.trim() ?? ''
  return `${toolStepLabel(name, argumentsText)}${status === 'running' ? '…' : ''}`
}

/** One line for each step that says something. */
export const thinkingStepTexts = (trace: readonly AgentTraceStep[]): string[] =>
  trace.map(stepText).filter((text) => text !== '')
