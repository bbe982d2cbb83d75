/** What flows can call: the actions of connected apps, and the tools of the workspace's servers. */
import type { FlowAction } from '@/core/endpoints/flows'

import { record } from '../fields'
import { found } from '../http/call'
import type { Caller } from '../http/call'
import { askServer, mcpServersOf } from '../integrations/mcp-servers'
import type { McpServer } from '../integrations/mcp-servers'
import { callTool, listActions } from '../integrations/tool-client'
import { flowActionsOf } from '../seed/flow-apps'

export const providerOf = ({ name }: McpServer): string => `mcp-${name}`

/** Something of the shape that the schema tells of. */
export function sampleOf(schema: unknown, name = 'value'): unknown {
  const { type, properties, items } = record(schema)
  if (properties)
    return Object.fromEntries(
      Object.entries(record(properties)).map(([key, one]) => [key, sampleOf(one, key)]),
    )
  if (type === 'array') return [sampleOf(items)]
  if (type === 'integer' || type === 'number') return 42
  return type === 'boolean' ? true : `Sample ${name}`
}

/** One tool, and how to run it. Only servers are really asked: apps answer with a sample. */
export async function requireFlowTool(
  caller: Caller,
  provider: string,
  name: string,
): Promise<{ tool: FlowAction; run: (input: unknown) => Promise<unknown> }> {
  const server = mcpServersOf(caller).find((one) => providerOf(one) === provider)
  const tools = server ? await askServer(caller, server, listActions) : flowActionsOf(provider)
  const tool = found(
    tools.find((one) => one.name === name),
    `${provider} has no action “${name}”.`,
  )
  return {
    tool,
    async run(input) {
      if (!server) return { ...record(sampleOf(tool.output_schema)), asked: input }
      const { text, data } = await askServer(caller, server, (client) =>
        callTool(client, name, record(input)),
      )
      return data ?? text
    },
  }
}
