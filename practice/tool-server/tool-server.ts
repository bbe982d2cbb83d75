/**
 * Stands in for the tool servers of the outside world, whatever their address: it speaks the Model Context Protocol and
 * asks people to sign in. Guests may read; whoever has signed in, or brings a key, may write too.
 */
import { createSignIn } from './sign-in'

interface Item {
  id: number
  title: string
}

const SAMPLES = [
  'Checkout is slow on phones',
  'Returns have no printed label',
  'Write to the winter customers',
]

/**
 * The schema of a tool that takes a single text, which is required unless the caller overrides
 * `required`, as the search does.
 */
const textInput = (name: string, description: string) => ({
  type: 'object' as const,
  properties: { [name]: { type: 'string', description } },
  required: [name],
})

/**
 * `readOnlyHint` is more than a hint here: `speak` offers a guest only the tools where it is true,
 * so a new tool that changes something must set it to false.
 */
const TOOLS = [
  {
    name: 'search_items',
    title: 'Search items',
    description: 'Finds items by their words. Without any it lists them all.',
    inputSchema: { ...textInput('query', 'The words to look for.'), required: [] },
    outputSchema: {
      type: 'object' as const,
      properties: {
        items: {
          type: 'array',
          items: { type: 'object', properties: { id: { type: 'integer' }, title: { type: 'string' } } },
        },
      },
      required: ['items'],
    },
    annotations: { readOnlyHint: true },
  },
  {
    name: 'create_item',
    title: 'Create item',
    description: 'Adds an item with this title.',
    inputSchema: textInput('title', 'What it is about.'),
    annotations: { readOnlyHint: false },
  },
]

const SKILL = {
  uri: 'skill://triage/SKILL.md',
  name: 'Triage',
  description: 'How new items are sorted here: by who is waiting for them.',
}

/** What a caller shows of itself, in whichever header: a token of the sign-in, or a key. */
const credentialOf = ({ headers }: Request): string => {
  // `Headers` yields its names in lower case and sorted, so the pattern needs no flag, and
  // `authorization` wins over `x-api-key` when both are sent. Without a match the credential is
  // empty, which means a guest.
  const [, value = ''] = [...headers].find(([name]) => /authorization|key|token/.test(name)) ?? []
  // Cuts everything up to the last space or equals sign: "Bearer abc" and "key=abc" both become
  // "abc".
  return value.replace(/^.*[ =]/, '')
}

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')

/**
 * A credential that isn't a token of the sign-in passes as a key from this length on: seven
 * characters are refused, eight may write.
 */
const SHORTEST_KEY = 8

export function createToolServers() {
  const signIn = createSignIn()
  // Each host has a list of its own, so one instance can play many servers.
  const itemsByHost = new Map<string, Item[]>()

  const itemsOf = (host: string): Item[] => {
    // The first call for a host makes fresh objects from the samples, with ids from 1. They are
    // stored right away, so that later additions land in the list that the next request reads.
    const items = itemsByHost.get(host) ?? SAMPLES.map((title, place) => ({ id: place + 1, title }))
    itemsByHost.set(host, items)
    return items
  }

  function callTool(host: string, name: string, input: Record<string, unknown>) {
    const items = itemsOf(host)
    if (name === 'search_items') {
      // A query that is missing or not a text becomes empty, and every title includes the empty
      // string, so all items are found.
      const query = textOf(input.query).toLowerCase()
      const found = items.filter(({ title }) => title.toLowerCase().includes(query))
      const lines = found.map(({ id, title }) => `${id}. ${title}`)
      return { text: lines.join('\n') || 'Nothing was found.', structuredContent: { items: found } }
    }
    const title = textOf(input.title).trim()
    if (name !== 'create_item' || !title) throw new Error('There is no such tool, or its title is missing.')
    // Nothing removes items, so the length gives the next free id: after the three samples comes
    // 4, which is also the length that the answer below reports.
    items.push({ id: items.length + 1, title })
    return { text: `Created ${items.length}. ${title}` }
  }

  // Builds a server and a transport for every request, with the host and the right to write bound
  // into the handlers. Only the items outlive it.
  async function speak(request: Request, host: string, mayWrite: boolean): Promise<Response> {
    const [
      { Server },
      { WebStandardStreamableHTTPServerTransport },
      { CallToolRequestSchema, ListResourcesRequestSchema, ListToolsRequestSchema },
    ] = await Promise.all([
      import('@modelcontextprotocol/sdk/server/index.js'),
      import('@modelcontextprotocol/sdk/server/webStandardStreamableHttp.js'),
      import('@modelcontextprotocol/sdk/types.js'),
    ])
    const server = new Server(
      { name: host, version: '1.0.0' },
      { capabilities: { tools: {}, resources: {} } },
    )
    const tools = TOOLS.filter(({ annotations }) => mayWrite || annotations.readOnlyHint)
    server.setRequestHandler(ListToolsRequestSchema, () => ({ tools }))
    server.setRequestHandler(ListResourcesRequestSchema, () => ({ resources: [SKILL] }))
    server.setRequestHandler(CallToolRequestSchema, ({ params }) => {
      // Checks the filtered list again, because a client can call a tool by name without having
      // been offered it.
      if (!tools.some(({ name }) => name === params.name)) throw new Error('Sign in to use this tool.')
      const { text, ...rest } = callTool(host, params.name, params.arguments ?? {})
      return { content: [{ type: 'text', text }], ...rest }
    })
    // Without a session id generator the transport keeps no session, which suits a server that
    // lives for one request. The answer comes as plain JSON, not as an event stream.
    const transport = new WebStandardStreamableHTTPServerTransport({ enableJsonResponse: true })
    await server.connect(transport)
    return transport.handleRequest(request)
  }

  return async function answer(request: Request): Promise<Response> {
    const url = new URL(request.url)
    const page = signIn.answer(request, url)
    if (page) return page
    // It has nothing to tell by itself.
    if (request.method !== 'POST') return new Response(null, { status: 405 })
    const credential = credentialOf(request)
    // No credential at all is not refused: it goes on as a guest.
    const isRefused = credential !== '' && !signIn.isSignedIn(credential) && credential.length < SHORTEST_KEY
    if (isRefused)
      return new Response('This key is not valid.', {
        status: 401,
        headers: {
          'WWW-Authenticate': `Bearer resource_metadata="${url.origin}/.well-known/oauth-protected-resource"`,
        },
      })
    // Whatever would be refused has returned by now, so a credential that isn't empty is enough to
    // write.
    return speak(request, url.host, credential !== '')
  }
}
