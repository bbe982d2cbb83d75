/** What an agent is doing right now, as a phrase: "Listing issues from GitHub". */
import { lookUp } from '@/core/look-up'
import { titleCaseProvider } from '@/core/markup/mention-labels'
import { mcpServerDisplayName, parseMcpToolName } from '@/core/integrations/mcp-names'
import { integrationProviderDisplayName } from '@/core/integrations/provider-names'
import { isHiddenMetaTool, isRunTool } from './tool-names'

type Words = Readonly<Record<string, string>>

const verbs = (words: string, participle: string, preposition: string) =>
  words.split(' ').map((word) => [word, { participle, preposition }] as const)

const ACTIVITY_VERBS: ReadonlyMap<string, { participle: string; preposition: string }> = new Map([
  ...verbs('get fetch read retrieve view', 'Fetching', 'from'),
  ...verbs('list', 'Listing', 'from'),
  ...verbs('search find query', 'Searching', 'in'),
  ...verbs('create add post insert', 'Creating', 'in'),
  ...verbs('update edit patch', 'Updating', 'in'),
  ...verbs('delete remove', 'Deleting', 'from'),
  ...verbs('send', 'Sending', 'via'),
  ...verbs('upload', 'Uploading', 'to'),
  ...verbs('download', 'Downloading', 'from'),
])

const wordsOf = (action: string): string[] =>
  action
    .replaceAll(/([a-z])([A-Z])/g, '$1 $2')
    .split(/[\s._-]+/)
    .filter((word) => word !== '')
    .map((word) => word.toLowerCase())

/** An action is named by its verb, which stands first or last. */
const activityPhraseFor = (action: string, target: string): string => {
  const words = wordsOf(action)
  const place = ACTIVITY_VERBS.has(words[0] ?? '') ? 0 : words.length - 1
  const verb = ACTIVITY_VERBS.get(words[place] ?? '')
  if (!verb) return words.length > 0 ? `Running ${words.join(' ')} on ${target}` : `Using ${target}`
  const rest = words.toSpliced(place, 1).join(' ')
  return rest ? `${verb.participle} ${rest} ${verb.preposition} ${target}` : `${verb.participle} ${target}`
}

const GITHUB_PHRASES: Words = {
  'projects.list': 'Listing GitHub projects',
  'repo.info': 'Fetching repository from GitHub',
  'branches.list': 'Listing branches from GitHub',
  'prs.list': 'Listing pull requests from GitHub',
  'prs.get': 'Fetching pull request from GitHub',
  'prs.files': 'Fetching pull request files from GitHub',
  'prs.commits': 'Fetching pull request commits from GitHub',
  'prs.checks': 'Fetching pull request checks from GitHub',
  'prs.reviews': 'Fetching pull request reviews from GitHub',
  'prs.comments': 'Fetching pull request comments from GitHub',
  'commits.compare': 'Comparing commits on GitHub',
}

const FLOW_PHRASES: Words = {
  create: 'Creating flow',
  update: 'Updating flow',
  test_trigger: 'Testing flow trigger',
  catalog: 'Checking connected apps',
}

const WORKSPACE_PHRASES: Words = {
  me: 'Looking up your profile',
  members: 'Listing workspace members',
  secrets: 'Listing secrets',
  request_secret: 'Requesting a secret',
  flows: 'Listing flows',
  flow: 'Fetching flow',
  schedules: 'Listing schedules',
}

/** Tools of which only the action tells what they do. */
const ACTION_TOOLS: Readonly<Record<string, readonly [phrases: Words, otherwise: string]>> = {
  git_project: [GITHUB_PHRASES, 'Checking GitHub'],
  flows: [FLOW_PHRASES, 'Working on a flow'],
  workspace: [WORKSPACE_PHRASES, 'Checking the workspace'],
}

interface Noun {
  one: string
  many: string
  verbs: Words
}

const NOUN_TOOLS: Readonly<Record<string, Noun>> = {
  schedules: {
    one: 'schedule',
    many: 'schedules',
    verbs: { create: 'Creating', update: 'Updating', delete: 'Deleting' },
  },
  canvas: {
    one: 'canvas',
    many: 'canvases',
    verbs: { create: 'Creating', update: 'Updating', get: 'Opening', probe: 'Checking' },
  },
}

const OBJECT_TOOLS: Readonly<Record<string, readonly [participle: string, object: string]>> = {
  read: ['Reading', 'a file'],
  write: ['Writing', 'a file'],
  edit: ['Editing', 'a file'],
  list_dir: ['Browsing', 'files'],
}

const FIXED_PHRASES: Words = {
  grep: 'Searching files',
  find_files: 'Searching files',
  websearch: 'Searching the web',
  webfetch: 'Reading a web page',
  generate_image: 'Generating an image',
  search_memory: 'Searching memory',
  dispatch_subagents: 'Starting subagents',
  todo: 'Updating the plan',
  save_skill: 'Saving a skill',
  channels: 'Reading channels',
  chrome: 'Using Chrome',
}

const nounPhrase = ({ one, many, verbs }: Noun, action: string, target: string): string => {
  if (action === 'list') return `Listing ${many}`
  const verb = lookUp(verbs, action)
  if (!verb) return `Working on ${one}`
  return target ? `${verb} ${one} "${target}"` : `${verb} ${one}`
}

/** Without a known server, the tool's first word may be one. */
const mcpPhrase = ({ server, tool }: { server?: string; tool: string }): string => {
  if (server !== undefined) return activityPhraseFor(tool, mcpServerDisplayName(server))
  const [, likelyServer, rest] = /^([^_]+)_(.+)$/s.exec(tool) ?? []
  return likelyServer && rest
    ? activityPhraseFor(rest, mcpServerDisplayName(likelyServer))
    : activityPhraseFor(tool, 'MCP')
}

type Text = string | null | undefined

/** None for what isn't worth telling. Names are taken as they were given. */
export const toolActivityLabel = (
  toolName: Text,
  providerId?: Text,
  actionName?: Text,
  targetName?: Text,
): string | undefined => {
  const [tool, provider, action, target] = [toolName, providerId, actionName, targetName].map(
    (text) => text?.trim() ?? '',
  ) as [string, string, string, string]
  if (!tool || tool === 'bash' || tool === 'ask' || isHiddenMetaTool(tool)) return undefined
  if (isRunTool(tool)) {
    if (!provider) return undefined
    return activityPhraseFor(action, integrationProviderDisplayName(provider) ?? titleCaseProvider(provider))
  }
  const mcpTool = parseMcpToolName(tool)
  if (mcpTool) return mcpPhrase(mcpTool)
  const actionTool = lookUp(ACTION_TOOLS, tool)
  if (actionTool) return lookUp(actionTool[0], action) ?? actionTool[1]
  const noun = lookUp(NOUN_TOOLS, tool)
  if (noun) return nounPhrase(noun, action, target)
  const objectTool = lookUp(OBJECT_TOOLS, tool)
  if (objectTool) return `${objectTool[0]} ${target || objectTool[1]}`
  return lookUp(FIXED_PHRASES, tool) ?? `Using ${tool.replaceAll(/[_-]+/g, ' ')}`
}
