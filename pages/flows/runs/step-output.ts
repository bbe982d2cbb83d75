/** What steps hand on, as far as the screens know its shapes. */
import { isFilledText, isRecord, type JsonRecord } from '@/core/json-record'

const PRIMARY_TEXT_FIELDS = ['message', 'content', 'text', 'response', 'result', 'output', 'answer', 'reply']

/** What the output says, among all that it holds. */
export const primaryTextField = (output: JsonRecord): string | undefined =>
  PRIMARY_TEXT_FIELDS.filter((name) => Object.hasOwn(output, name))
    .map((name) => output[name])
    .find(isFilledText)

export interface HttpResponse {
  status_code: number
  headers: Readonly<Record<string, string | string[]>> | null
  body: unknown
  response_time_ms?: number | null
}

export const isHttpResponse = (output: unknown): output is HttpResponse =>
  isRecord(output) && ['status_code', 'headers', 'body'].every((name) => Object.hasOwn(output, name))

const AGENT_FIELDS = new Set([
  'live_log',
  'partial',
  'response',
  'session_id',
  'agent_status',
  'error',
  'status',
])

interface AgentStepOutput {
  log?: string | undefined
  sessionId?: string | undefined
  agentStatus?: string | undefined
  /** The log says all that there is. */
  isLogOnly: boolean
}

export function agentStepOutput(output: unknown): AgentStepOutput {
  if (!isRecord(output)) return { isLogOnly: false }
  const textOf = (name: string) => {
    const value = Object.hasOwn(output, name) ? output[name] : undefined
    return isFilledText(value) ? value : undefined
  }
  const log = textOf('live_log') ?? textOf('partial') ?? textOf('response')
  return {
    log,
    sessionId: textOf('session_id'),
    agentStatus: textOf('agent_status'),
    isLogOnly: log !== undefined && Object.keys(output).every((name) => AGENT_FIELDS.has(name)),
  }
}

/** A fence that no line of the text can close. */
export function jsonBlock(value: unknown): string {
  const text = JSON.stringify(value, null, 2) ?? String(value)
  const longest = Math.max(2, ...Array.from(text.matchAll(/`+/g), ([ticks]) => ticks.length))
  const fence = '`'.repeat(longest + 1)
  return `${fence}json\n${text}\n${fence}`
}
