/** How the service talks with tool servers: it signs people in, lists the tools and calls them. */
import type { OAuthClientProvider } from '@modelcontextprotocol/sdk/client/auth.js'
import type { Client } from '@modelcontextprotocol/sdk/client/index.js'
import type { OAuthClientInformationMixed, OAuthTokens } from '@modelcontextprotocol/sdk/shared/auth.js'
import type { FetchLike } from '@modelcontextprotocol/sdk/shared/transport.js'

import type { FlowAction } from '@/core/endpoints/flows'
import type { McpServerTools } from '@/core/endpoints/mcp-servers'
import type { McpServerConfig } from '@/core/records'
import { createToolServers } from '@practice/tool-server/tool-server'

import { Refusal } from '../http/call'
import { withSecretValues } from '../resources/keys'
import { worldPart } from '../world'
import type { World } from '../world'

type Config = McpServerConfig['config']
export type RemoteConfig = Extract<Config, { transport: 'remote' }>

/** What a person's sign-in to one server consists of. */
export interface ToolSession {
  /**
   * Filled in steps through providerOf: first the registered client, then the verifier as the
   * person is sent away, then the tokens once the code comes back. The same object must therefore
   * reach both beginToolSignIn and endToolSignIn.
   */
  client?: OAuthClientInformationMixed
  tokens?: OAuthTokens
  verifier?: string
}

export const answerOutside = worldPart(() => createToolServers())

const isNearby = ({ hostname }: URL): boolean => ['localhost', '127.0.0.1', '[::1]'].includes(hostname)

/** A server on this machine is asked for real. No other address is ever called: the stand-in answers for all. */
const reach =
  (world: World): FetchLike =>
  (address, init) =>
    isNearby(new URL(address)) ? fetch(address, init) : answerOutside(world)(new Request(address, init))

const PATIENCE = { timeout: 10_000 }

interface SignInStep {
  redirectUrl: string
  state?: string
  onRedirect?: (address: URL) => void
}

/**
 * Lets the SDK's auth code read and write the session: what it saves through these callbacks is
 * stored on the object that the caller passed in, so new tokens outlast the call.
 */
const providerOf = (
  session: ToolSession,
  { redirectUrl, state = '', onRedirect }: SignInStep,
): OAuthClientProvider => ({
  redirectUrl,
  clientMetadata: {
    client_name: 'Orvel',
    redirect_uris: [redirectUrl],
    grant_types: ['authorization_code', 'refresh_token'],
    response_types: ['code'],
    token_endpoint_auth_method: 'none',
  },
  state: () => state,
  clientInformation: () => session.client,
  saveClientInformation: (client) => void (session.client = client),
  tokens: () => session.tokens,
  saveTokens: (tokens) => void (session.tokens = tokens),
  codeVerifier: () => session.verifier ?? '',
  saveCodeVerifier: (verifier) => void (session.verifier = verifier),
  redirectToAuthorization(address) {
    // Without onRedirect nobody is there to be sent to a sign-in page, as in endToolSignIn and
    // withServer. The SDK's wish for a new sign-in then ends in this refusal, which sayWhy passes
    // on unchanged.
    if (!onRedirect) throw new Refusal(422, 'This sign-in has ended. Connect again.')
    onRedirect(address)
  },
})

/** In words that help whoever entered the address or the key. */
function sayWhy(failure: unknown, config: RemoteConfig): Refusal {
  if (failure instanceof Refusal) return failure
  const message = failure instanceof Error ? failure.message : String(failure)
  if (message.includes('dynamic client registration'))
    return new Refusal(
      422,
      "This service can't register Orvel automatically. Add an OAuth app under Advanced.",
    )
  // Goes by the wording, so a message with 401 in it counts as a refused key. What matches neither
  // test, a timeout included, falls to the last answer.
  if (/401|unauthorized|not valid/i.test(message)) {
    return new Refusal(
      422,
      `${new URL(config.url).host} refused the key. If it uses sign-in, set Authentication to OAuth.`,
    )
  }
  return new Refusal(422, `No tool server answers at ${config.url}.`)
}

/** Answers where the user has to go; the server's own page sends them back with the state. */
export async function beginToolSignIn(
  world: World,
  config: RemoteConfig,
  session: ToolSession,
  step: Required<Pick<SignInStep, 'redirectUrl' | 'state'>>,
  serviceOrigin: string,
): Promise<string> {
  let target: URL | undefined
  const provider = providerOf(session, { ...step, onRedirect: (address) => void (target = address) })
  try {
    const { auth } = await import('@modelcontextprotocol/sdk/client/auth.js')
    await auth(provider, { serverUrl: config.url, fetchFn: reach(world) })
  } catch (failure) {
    throw sayWhy(failure, config)
  }
  if (!target) throw new Refusal(422, 'The server asks for no sign-in.')
  // An address elsewhere is turned into a path on the service itself: host login.example with path
  // /authorize and query ?a=1 becomes /api/outside/login.example/authorize?a=1. So the browser,
  // too, doesn't leave for the real address.
  return isNearby(target)
    ? target.href
    : `${serviceOrigin}/api/outside/${target.host}${target.pathname}${target.search}`
}

/**
 * Trades the code for tokens, which end up in the session. The session must hold the verifier and
 * client that beginToolSignIn saved, and redirectUrl must be the one used there, since an OAuth
 * server checks that they belong together.
 */
export async function endToolSignIn(
  world: World,
  config: RemoteConfig,
  session: ToolSession,
  redirectUrl: string,
  code: string,
): Promise<void> {
  try {
    const { auth } = await import('@modelcontextprotocol/sdk/client/auth.js')
    await auth(providerOf(session, { redirectUrl }), {
      serverUrl: config.url,
      authorizationCode: code,
      fetchFn: reach(world),
    })
  } catch (failure) {
    throw sayWhy(failure, config)
  }
}

/**
 * Opens a client for one use and closes it afterwards, so the client must not be kept once the
 * callback has settled. Whatever the callback throws also passes through sayWhy and comes out as a
 * Refusal.
 */
export async function withServer<Answer>(
  world: World,
  companyId: string,
  config: RemoteConfig,
  session: ToolSession | undefined,
  use: (client: Client) => Promise<Answer>,
): Promise<Answer> {
  const [{ Client }, { StreamableHTTPClientTransport }] = await Promise.all([
    import('@modelcontextprotocol/sdk/client/index.js'),
    import('@modelcontextprotocol/sdk/client/streamableHttp.js'),
  ])
  const client = new Client({ name: 'Orvel', version: '1.0.0' })
  // With a session, the SDK sends its tokens and may refresh them. The redirectUrl is there
  // because the provider needs one; no redirect can follow from it, as no onRedirect is given.
  const transport = new StreamableHTTPClientTransport(new URL(config.url), {
    fetch: reach(world),
    requestInit: { headers: withSecretValues(world, companyId, config.headers ?? {}) },
    ...(session && { authProvider: providerOf(session, { redirectUrl: world.pagesUrl }) }),
  })
  try {
    await client.connect(transport, PATIENCE)
    // The await matters: without it the client would be closed while the callback is still
    // running, and its failures would pass the catch by.
    return await use(client)
  } catch (failure) {
    throw sayWhy(failure, config)
  } finally {
    await client.close()
  }
}

export async function listTools(client: Client): Promise<Required<Pick<McpServerTools, 'tools' | 'skills'>>> {
  const { tools } = await client.listTools({}, PATIENCE)
  const resources = client.getServerCapabilities()?.resources
    ? (await client.listResources({}, PATIENCE)).resources
    : []
  return {
    tools: tools.map(({ name, title, description, annotations }) => ({
      name,
      ...(title && { title }),
      ...(description && { description }),
      ...(annotations?.readOnlyHint !== undefined && { read_only: annotations.readOnlyHint }),
    })),
    skills: resources
      .filter(({ uri }) => uri.startsWith('skill://'))
      .map(({ uri, name, description }) => ({ uri, name, ...(description && { description }) })),
  }
}

/** The same tools, as steps of flows. */
export async function listActions(client: Client): Promise<FlowAction[]> {
  const { tools } = await client.listTools({}, PATIENCE)
  // A tool counts as opaque when it takes an input named command, code or script: inputs of
  // command and folder give true, query alone gives false. Without an output schema an empty
  // object schema takes its place and the source is text.
  return tools.map(({ name, description = '', inputSchema, outputSchema }) => ({
    name,
    description,
    input_schema: inputSchema,
    output_schema: outputSchema ?? { type: 'object', properties: {} },
    output_source: outputSchema ? 'declared' : 'text',
    opaque: ['command', 'code', 'script'].some((input) => input in (inputSchema.properties ?? {})),
  }))
}

/** `data` only of a tool that declares it. */
export async function callTool(
  client: Client,
  name: string,
  input: Readonly<Record<string, unknown>>,
): Promise<{ text: string; data?: unknown }> {
  const answer = await client.callTool({ name, arguments: input }, undefined, PATIENCE)
  const parts = Array.isArray(answer.content) ? (answer.content as { type: string; text?: string }[]) : []
  // Parts without text still take a line: text a, an image and text b give a, an empty line and b.
  const words = parts.map(({ text = '' }) => text).join('\n')
  if (answer.isError) throw new Refusal(422, words)
  return { text: words, data: answer.structuredContent }
}
