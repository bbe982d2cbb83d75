/**
 * Turns what people enter into the configuration of a tool server. Keys never enter it: it names workspace secrets as
 * "${NAME}", and the backend puts their values in when it connects.
 */
import type { McpServerConfig } from '@/core/records'
import type { McpCatalogEntry, McpSetupField } from '../mcp-catalog'

type Config = McpServerConfig['config']
type Values = Readonly<Record<string, string>>

export const SECRET_NAME_PATTERN = /^[A-Za-z_]\w*$/
export const HTTPS_URL_PATTERN = /^https:\/\/\S+$/
/** The only values that may be stored without a secret. */
const NUMERIC_LITERAL_PATTERN = /^\d{1,32}$/
const SECRET_REFERENCE_PATTERN = /^(Bearer |Token token=|Token |ApiKey |Apikey )?\$\{([A-Za-z_]\w*)\}$/

const secretReference = (name: string): string => `\${${name}}`

function valueOf(field: McpSetupField, entered: string): string {
  if (field.type === 'secret') {
    if (!SECRET_NAME_PATTERN.test(entered)) throw new Error(`Choose a secret for ${field.label}.`)
    return secretReference(entered)
  }
  if (field.type === 'select') {
    if (!field.options.some(({ value }) => value === entered)) throw new Error(`Choose a ${field.label}.`)
    return entered
  }
  if (!entered || field.pattern?.test(entered) === false) throw new Error(`Enter a valid ${field.label}.`)
  return entered.replace(/\/+$/, '')
}

const filledIn = (templates: Values, fill: (template: string) => string): Values =>
  Object.fromEntries(Object.entries(templates).map(([name, template]) => [name, fill(template)]))

const isEmpty = (values: Values): boolean => Object.keys(values).length === 0

/** `values` holds the name of a secret for each field that is one. Its errors are sentences for the user. */
export function buildMcpServerConfig({ name, url, auth, setup }: McpCatalogEntry, values: Values): Config {
  if (!setup && auth === 'none') return { transport: 'remote', url }
  if (setup?.kind !== 'fields' && setup?.kind !== 'stdio') throw new Error(`${name} has no setup fields.`)
  const fill = (template: string): string =>
    template.replaceAll(/\{(\w+)\}/g, (_, key: string) => {
      const field = setup.fields.find((one) => one.key === key)
      if (!field) throw new Error(`Unknown setup field ${key}.`)
      return valueOf(field, (Object.hasOwn(values, key) ? values[key]! : '').trim())
    })
  if (setup.kind === 'stdio') {
    const env = filledIn(setup.env, fill)
    const { command, args } = setup
    return { transport: 'stdio', command, args: [...args], ...(!isEmpty(env) && { env }) }
  }
  const address = fill(setup.url ?? url)
  if (!HTTPS_URL_PATTERN.test(address) || !URL.canParse(address))
    throw new Error('The MCP URL must be an HTTPS URL.')
  const headers = filledIn(setup.headers ?? {}, fill)
  return {
    transport: 'remote',
    url: address,
    ...(!isEmpty(headers) && { headers }),
    ...(setup.oauth && { auth: 'oauth' }),
  }
}

const LABEL_ACRONYMS = new Set([
  'api',
  'url',
  'id',
  'dsn',
  'pat',
  'jwt',
  'ssl',
  'tls',
  'sql',
  'nwc',
  'mcp',
  'aws',
  'oauth',
])

const isVariableName = (label: string): boolean => /^[A-Z][A-Z\d_]*$/.test(label)

const commonBeginning = (texts: readonly string[]): string => {
  const [first = '', ...others] = texts
  let length = others.length > 0 ? first.length : 0
  while (length > 0 && !others.every((text) => text.startsWith(first.slice(0, length)))) length -= 1
  return first.slice(0, length)
}

/** "BRAVE_API_KEY" reads "Brave API key"; what all labels of a form begin with is left out. */
export function humanizeEnvLabel(label: string, all: readonly string[]): string {
  if (!isVariableName(label)) return label
  const shared = commonBeginning(all.filter(isVariableName))
  const words = label
    .slice(shared.lastIndexOf('_') + 1)
    .toLowerCase()
    .split('_')
    .filter((word) => word !== '')
    .map((word) => (LABEL_ACRONYMS.has(word) ? word.toUpperCase() : word))
    .join(' ')
  return words ? words.charAt(0).toUpperCase() + words.slice(1) : label
}

/** A header, or an environment variable, as its editor shows it. */
export interface McpVariableRow {
  key: string
  /** The name of the secret; empty while none is chosen. */
  secret: string
  /** Stands before the value, such as "Bearer ". */
  prefix: string
  /** In place of a secret: a plain number. */
  literal?: string
}

export const isAuthorizationHeader = (name: string): boolean => name.trim().toLowerCase() === 'authorization'

const BEARER = 'Bearer '

export const newAuthorizationRow = (): McpVariableRow => ({
  key: 'Authorization',
  secret: '',
  prefix: BEARER,
})

export function renameHeaderRow(row: McpVariableRow, key: string): McpVariableRow {
  const [was, is] = [isAuthorizationHeader(row.key), isAuthorizationHeader(key)]
  if (is && !was && row.prefix === '') return { ...row, key, prefix: BEARER }
  if (was && !is && row.prefix === BEARER) return { ...row, key, prefix: '' }
  return { ...row, key }
}

/** A value that names no secret isn't carried into the editor: somebody may have typed a key there. */
export const headerRowsFromHeaders = (headers: Values | null | undefined): McpVariableRow[] =>
  Object.entries(headers ?? {}).map(([key, value]) => {
    const reference = SECRET_REFERENCE_PATTERN.exec(value)
    if (reference) return { key, secret: reference[2]!, prefix: reference[1] ?? '' }
    const row = { key, secret: '', prefix: '' }
    return NUMERIC_LITERAL_PATTERN.test(value) ? { ...row, literal: value } : row
  })

export function headersFromRows(rows: readonly McpVariableRow[]): Record<string, string> {
  const entries = new Map<string, string>()
  for (const { key: typed, secret, prefix, literal } of rows) {
    const key = typed.trim()
    if (!key) continue
    if (literal !== undefined) {
      if (!NUMERIC_LITERAL_PATTERN.test(literal.trim())) throw new Error(`${key} must be a number.`)
      entries.set(key, literal.trim())
    } else {
      if (!SECRET_NAME_PATTERN.test(secret)) throw new Error(`Choose a secret for ${key}.`)
      entries.set(key, prefix + secretReference(secret))
    }
  }
  return Object.fromEntries(entries)
}
