/** What an agent does with a tool server that somebody has connected: it really asks it. */
import { asksFor, say, tool } from './agent-showcases'
import type { Move } from './agent-script'
import { filledConfig, signInFor, usableServers } from '../integrations/mcp-servers'
import type { McpServer } from '../integrations/mcp-servers'
import { callTool, listTools } from '../integrations/tool-client'
import type { World } from '../world'

const wordsOf = ({ name }: McpServer): string =>
  name.charAt(0).toUpperCase() + name.slice(1).replaceAll('_', ' ')

/** As whole words. */
const names = (message: string, server: McpServer): boolean => asksFor(` ${message} `, ` ${server.name} `)

/** None when the message names no server that the person's agents can reach. */
export function toolServerMoves(
  world: World,
  companyId: string,
  userId: string,
  message: string,
): Promise<Move[]> | undefined {
  const server = usableServers(world, companyId, userId).find((one) => names(message, one))
  return server && askServer(world, server, userId, message)
}

async function askServer(world: World, server: McpServer, userId: string, message: string): Promise<Move[]> {
  const { config, company_id, name } = server
  if (config.transport === 'stdio') return []
  const filled = filledConfig(world, company_id, config)
  const session = signInFor(world, server, userId)?.session
  try {
    const { tools } = await listTools(world, filled, session)
    const isWriting = /\b(add|create|write)\b/i.test(message)
    const chosen = tools.find(({ read_only }) => read_only === !isWriting) ?? tools[0]
    if (!chosen) return [say(`${wordsOf(server)} has no tools for me.`)]
    const input = isWriting ? { title: /["“](.+)["”]/.exec(message)?.[1] ?? message } : { query: '' }
    const { text: result } = await callTool(world, filled, session, chosen.name, input)
    const lines = result.split('\n').map((line) => `- ${line.replace(/^\d+\. /, '')}`)
    return [
      tool(`mcp_${name}_${chosen.name}`, input, result),
      say(`This is what ${wordsOf(server)} says:\n\n${lines.join('\n')}`),
    ]
  } catch (failure) {
    return [say(`I could not reach ${wordsOf(server)}: ${(failure as Error).message}`)]
  }
}
