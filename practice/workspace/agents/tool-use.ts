/** What an agent does with a tool server that somebody has connected: it really asks it. */
import type { Client } from '@modelcontextprotocol/sdk/client/index.js'

import { asksFor, say, tool } from './agent-showcases'
import type { Move } from './agent-script'
import type { Caller } from '../http/call'
import { askServer, usableServers } from '../integrations/mcp-servers'
import type { McpServer } from '../integrations/mcp-servers'
import { callTool, listTools } from '../integrations/tool-client'

/**
 * Only the first letter is raised and underscores become spaces, so a server named `order_desk` is
 * spoken of as "Order desk".
 */
const wordsOf = ({ name }: McpServer): string =>
  name.charAt(0).toUpperCase() + name.slice(1).replaceAll('_', ' ')

/** As whole words. */
const names = (message: string, server: McpServer): boolean => asksFor(` ${message} `, ` ${server.name} `)

/** None when the message names no server that the person's agents can reach. */
export function toolServerMoves(caller: Caller, message: string): Promise<Move[]> | undefined {
  const server = usableServers(caller).find((one) => names(message, one))
  // Without a matching server this gives undefined at once, not a promise, so the caller can try
  // something else. A rejection turns into one spoken move, and the turn still has an answer.
  return (
    server &&
    askServer(caller, server, (client) => useTool(client, server, message)).catch((failure: Error) => [
      say(`I could not reach ${wordsOf(server)}: ${failure.message}`),
    ])
  )
}

async function useTool(client: Client, server: McpServer, message: string): Promise<Move[]> {
  const { tools } = await listTools(client)
  const isWriting = /\b(add|create|write)\b/i.test(message)
  // "Add a task" looks for a tool whose `read_only` is false, other messages for one where it is
  // true. With none of that kind, the first listed tool is taken, whichever kind it is.
  const chosen = tools.find(({ read_only }) => read_only === !isWriting) ?? tools[0]
  if (!chosen) return [say(`${wordsOf(server)} has no tools for me.`)]
  // `Add "Buy milk"` gives the title Buy milk; without quotes the whole message becomes the title.
  const input = isWriting ? { title: /["“](.+)["”]/.exec(message)?.[1] ?? message } : { query: '' }
  const { text: result } = await callTool(client, chosen.name, input)
  const lines = result.split('\n').map((line) => `- ${line.replace(/^\d+\. /, '')}`)
  return [
    tool(`mcp_${server.name}_${chosen.name}`, input, result),
    say(`This is what ${wordsOf(server)} says:\n\n${lines.join('\n')}`),
  ]
}
