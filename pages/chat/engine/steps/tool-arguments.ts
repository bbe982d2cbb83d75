/** What the arguments of a tool call say. An agent wrote them, so their JSON may hold anything, or be broken. */
import { isRecord, parseJsonRecord, textValue } from '@/core/json-record'
import type { RunToolCall } from '../message/chat-message'

/** None unless both the service and its action are named. */
export const parseRunToolArguments = (text: string | null | undefined): RunToolCall | undefined => {
  const call = parseJsonRecord(text)
  const provider = textValue(call?.provider)
  const actionName = textValue(call?.name)
  if (!call || !provider || !actionName) return undefined
  return { provider, actionName, input: call.input, connectionId: textValue(call.connection_id) }
}

const canonical = (value: unknown): string => {
  if (Array.isArray(value)) return `[${value.map(canonical).join(',')}]`
  if (!isRecord(value)) return JSON.stringify(value)
  const members = Object.keys(value)
    .sort()
    .map((key) => `${JSON.stringify(key)}:${canonical(value[key])}`)
  return `{${members.join(',')}}`
}

/** The same text for arguments that differ only in spacing or in the order of their members. */
export const canonicalToolArguments = (text: string | null | undefined): string => {
  const trimmed = text?.trim() ?? ''
  if (!trimmed) return ''
  try {
    return canonical(JSON.parse(trimmed))
  } catch {
    // What isn't JSON can still be compared as it stands.
    return trimmed
  }
}

/** The same text for two ways to write an action of a service. */
export const runToolMatchKey = (
  provider: string | null | undefined,
  action: string | null | undefined,
): string =>
  `${(provider ?? '').trim().toLowerCase()}::${(action ?? '').replaceAll('_', ' ').trim().toLowerCase()}`
