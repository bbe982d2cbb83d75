/** A tool server while it is edited by hand. */
import type { McpServerConfig } from '@/core/records'
import { headerRowsFromHeaders, headersFromRows, type McpVariableRow } from './mcp-config'

export interface McpServerDraft {
  /** Absent for a new server. */
  id?: string
  name: string
  transport: 'remote' | 'stdio'
  url: string
  command: string
  /** One in each line. */
  args: string
  /** The headers of a remote server, the environment of a local one. */
  variables: readonly McpVariableRow[]
  auth: 'oauth' | 'headers' | 'none'
  clientId: string
  /** The name of the secret that holds it. */
  clientSecret: string
  enabled: boolean
}

export const EMPTY_MCP_DRAFT: McpServerDraft = {
  name: '',
  transport: 'remote',
  url: '',
  command: '',
  args: '',
  variables: [],
  auth: 'oauth',
  clientId: '',
  clientSecret: '',
  enabled: false,
}

export const MCP_NAME_PATTERN = /^[A-Za-z]\w{0,63}$/

/** Only the machine on which the agent runs can reach it. */
export const LOCAL_MCP_URL_PATTERN = /^https?:\/\/(localhost|127\.0\.0\.1|\[::1\])([:/]|$)/i

const stripSecretReference = (text: string | null | undefined): string =>
  text?.replace(/^\$\{(.+)\}$/, '$1') ?? ''

export function mcpServerToDraft({ id, name, enabled, config }: McpServerConfig): McpServerDraft {
  const draft = { ...EMPTY_MCP_DRAFT, id, name, enabled, transport: config.transport }
  if (config.transport === 'stdio') {
    const { command, args, env } = config
    return { ...draft, command, args: (args ?? []).join('\n'), variables: headerRowsFromHeaders(env) }
  }
  const variables = headerRowsFromHeaders(config.headers)
  return {
    ...draft,
    url: config.url,
    variables,
    auth: config.auth === 'oauth' ? 'oauth' : variables.length > 0 ? 'headers' : 'none',
    clientId: config.oauth_client_id ?? '',
    clientSecret: stripSecretReference(config.oauth_client_secret),
  }
}

/** Its errors are sentences for the user. */
export function draftToMcpConfig(draft: McpServerDraft): McpServerConfig['config'] {
  const { transport, url, command, args, variables, auth, clientSecret } = draft
  if (transport === 'stdio') {
    const lines = args.split('\n').map((line) => line.trim())
    return {
      transport,
      command: command.trim(),
      args: lines.filter((line) => line !== ''),
      env: headersFromRows(variables),
    }
  }
  const config = {
    transport,
    url: url.trim(),
    headers: auth === 'none' ? {} : headersFromRows(variables),
  }
  if (auth !== 'oauth') return config
  const clientId = draft.clientId.trim()
  return {
    ...config,
    auth,
    ...(clientId && { oauth_client_id: clientId }),
    ...(clientId && clientSecret && { oauth_client_secret: `\${${clientSecret}}` }),
  }
}
