/** How a tool is asked for news, as the filters of the trigger keep it. */
import type { TriggerTestAnalysis } from '@/core/endpoints/flows'
import { isRecord, type JsonRecord } from '@/core/json-record'

export interface McpPollSettings {
  /** Where its answer keeps the list of records. */
  records?: string
  /** The fields that tell a record from others. */
  id?: string[]
  /** The user has said that the tool changes nothing. */
  confirmed_read?: boolean
}

const POLL_SETTINGS = '__mcp_poll'

export function splitMcpPollSettings(filters: JsonRecord | undefined): {
  args: Record<string, unknown>
  poll: McpPollSettings
} {
  const { [POLL_SETTINGS]: poll, ...args } = filters ?? {}
  return { args, poll: isRecord(poll) ? poll : {} }
}

export const withMcpPollSettings = (args: JsonRecord, poll: McpPollSettings): Record<string, unknown> => ({
  ...args,
  [POLL_SETTINGS]: poll,
})

export function mcpPollTriggerHint(
  poll: McpPollSettings,
  analysis: Pick<TriggerTestAnalysis, 'text_only'> | undefined,
): string {
  if (analysis?.text_only) return 'Fires when the text this tool returns changes.'
  return poll.id?.length
    ? 'Fires once for each new record.'
    : 'No ID picked, so this fires for each new or changed record.'
}
