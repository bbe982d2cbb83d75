/**
 * The tool servers of outside services that a workspace can connect with a few clicks: how each is reached, and what
 * people supply for it. Screens that only name a server read `mcp-directory.ts`, which is far smaller.
 */
import { lookUp } from '@/core/look-up'
import type { McpServerConfig } from '@/core/records'
import table from './mcp-catalog.txt?raw'
import { type McpListing, mcpDirectory } from '@/core/integrations/mcp-directory'
import { DEFAULT_MCP_INSTANCE, findMcpServerByPrefix } from '@/core/integrations/mcp-names'
import { SETUPS, unknownAddress } from './mcp-setups'

export const MCP_CATEGORIES = [
  'Developer tools',
  'Productivity',
  'AI & ML',
  'Analytics & data',
  'Search & web',
  'Databases',
  'Finance',
  'Cloud infrastructure',
  'Auth & security',
  'Communication',
  'Browser automation',
  'File systems',
  'Design',
  'Other',
] as const

/** What people supply for a server, one input each. Templates name it as "{key}". */
export type McpSetupField = { key: string; label: string; placeholder?: string } & (
  | {
      type: 'secret'
      /** Proposed for the workspace secret that will hold the value. */
      secretName: string
      /** Nothing that has to be hidden while it is typed. */
      plain?: true
    }
  | { type: 'text'; pattern?: RegExp }
  | { type: 'select'; options: readonly { label: string; value: string }[] }
)

interface Guidance {
  help: string
  /** Where the service hands out its keys. */
  consoleUrl?: string
}

/** The values of templates hold "{key}" of a field. */
type Templates = Readonly<Record<string, string>>

export type McpCatalogSetup = Guidance &
  (
    | { kind: 'url'; placeholder: string }
    | {
        kind: 'fields'
        fields: readonly McpSetupField[]
        /** The row's own address unless given. */
        url?: string
        headers?: Templates
        /** The fields only say where; people then sign in. */
        oauth?: true
      }
    | {
        kind: 'stdio'
        fields: readonly McpSetupField[]
        command: 'npx' | 'uvx'
        args: readonly string[]
        env: Templates
      }
  )

export interface McpCatalogEntry extends McpListing {
  category: string
  description: string
  /** Where the server answers; empty for a local one, and where the setup tells it. */
  url: string
  /** "none" where nobody signs in. */
  auth?: 'none'
  /** What the user has to supply first. A row without it, and without `auth`, is signed in to. */
  setup?: McpCatalogSetup
}

/** Words that say nothing of the service whose key it is. */
const GENERIC_WORDS =
  /^(access|api|apikey|app|appid|country|email|id|key|password|private|project|scenario|sdkappid|secret|secretkey|token)$/i

/** Two services never share a secret only because both call theirs "API_KEY". */
const secretNameFor = (id: string, variable: string): string =>
  /^\d/.test(variable) || variable.split('_').every((word) => GENERIC_WORDS.test(word))
    ? `${id.toUpperCase()}_${variable}`
    : variable

const localSetup = (
  { id, name }: McpListing,
  command: 'npx' | 'uvx',
  args: string[],
  values: string[],
): McpCatalogSetup => {
  const fields = values.map((value): McpSetupField => {
    const [key = '', placeholder] = value.split('=')
    return {
      key,
      label: key,
      type: 'secret',
      secretName: secretNameFor(id, key),
      ...(placeholder && { plain: true, placeholder }),
    }
  })
  const [only] = fields
  const help = !only
    ? `${name} needs no keys.`
    : fields.length === 1 && !only.placeholder
      ? `Create a key in your ${name} account and paste it here.`
      : `Values ${name} needs; each is saved as a workspace secret.`
  // A package that isn't known for certain is never asked for by a guessed name: anybody could have taken it.
  const source = args.length > 0 ? args : [`/opt/mcp-servers/${id}`]
  return {
    kind: 'stdio',
    help,
    command,
    args: command === 'npx' ? ['-y', ...source] : source,
    fields,
    env: Object.fromEntries(fields.map(({ key }) => [key, `{${key}}`])),
  }
}

/** "X-Api-Key: KEY", "Authorization: Word KEY", or "KEY" for a bearer token. */
const keySetup = (
  values: string[],
  help: string,
  consoleUrl: string | undefined,
  label = 'API key',
): McpCatalogSetup => {
  const headers = values.map((value, place) => {
    const [, header = 'Authorization', word, secretName = ''] =
      /^(?:([\w-]+): )?(?:(\w+) )?(\w+)$/.exec(value) ?? []
    const prefix = word ?? (value === secretName ? 'Bearer' : '')
    const key = place === 0 ? 'key' : secretName.toLowerCase()
    return { header, key, secretName, template: `${prefix} {${key}}`.trimStart() }
  })
  return {
    kind: 'fields',
    help,
    ...(consoleUrl && { consoleUrl }),
    fields: headers.map(({ key, secretName }, place) => ({
      key,
      label: place === 0 ? label : secretName,
      type: 'secret',
      secretName,
    })),
    headers: Object.fromEntries(headers.map(({ header, template }) => [header, template])),
  }
}

function entryOf(listing: McpListing, line: string): McpCatalogEntry {
  const [, category = '', description = '', way = '', entered = '', ...key] = line.split(' | ')
  const [kind, ...rest] = way.split(' ')
  const values = entered ? entered.split(', ') : []
  const row = { ...listing, category, description }
  const url = rest[0] ?? unknownAddress(listing.id)
  if (kind === 'open') return { ...row, url, auth: 'none' }
  if (kind === 'key') {
    const [help = `Create an API key in your ${listing.name} account and paste it here.`, page, label] = key
    return { ...row, url, setup: keySetup(values, help, page, label) }
  }
  if (kind === 'npx' || kind === 'uvx')
    return { ...row, url: '', setup: localSetup(listing, kind, rest, values) }
  return { ...row, url, ...lookUp(SETUPS, listing.id) }
}

const lines = new Map(
  table
    .split('\n')
    .filter((line) => line !== '' && !line.startsWith('#'))
    .map((line) => [line.slice(0, line.indexOf(' |')), line]),
)

export const mcpCatalog: readonly McpCatalogEntry[] = mcpDirectory.map((listing) =>
  entryOf(listing, lines.get(listing.id) ?? ''),
)

const entries = new Map(mcpCatalog.map((entry) => [entry.id, entry]))

export const findMcpServer = (id: string | null | undefined): McpCatalogEntry | undefined =>
  entries.get(id ?? '')

type ConfiguredServer = Pick<McpServerConfig, 'name' | 'config'>

/** The row that a configured server came from: by its name, else by its address, else by how its name begins. */
export const matchMcpCatalogEntry = ({ name, config }: ConfiguredServer): McpCatalogEntry | undefined => {
  const url = config.transport === 'remote' ? config.url : ''
  return (
    findMcpServer(name) ??
    (url ? mcpCatalog.find((entry) => entry.url === url) : undefined) ??
    findMcpServer(findMcpServerByPrefix(name)?.id)
  )
}

/** What tells connections of one row apart; nothing for a server of no row. */
export const mcpInstanceSuffix = (server: ConfiguredServer): string | undefined => {
  const id = matchMcpCatalogEntry(server)?.id
  if (id === undefined) return undefined
  if (server.name === id) return DEFAULT_MCP_INSTANCE
  return server.name.startsWith(`${id}_`) ? server.name.slice(id.length + 1) : server.name
}
