/**
 * What an agent says between its tools. It streams into the message's text first and becomes a step of the trace when
 * the next tool begins. Backends may send it again, piece by piece or as the whole text so far, so each of these rules
 * tells what of a text is new.
 */
import { remember } from '@/core/remember'
import type { AgentTraceStep, ChatMessage } from '../message/chat-message'
import { nextTextStepId } from './trace-steps'

type Trace = readonly AgentTraceStep[]

const PARAGRAPH = '\n\n'

const lastMessageStep = (trace: Trace): AgentTraceStep | undefined => {
  const last = trace.at(-1)
  return last?.type === 'message' ? last : undefined
}

const textOf = (trace: Trace): string =>
  trace
    .map(({ type, content }) => (type === 'message' ? (content?.trim() ?? '') : ''))
    .filter(Boolean)
    .join(PARAGRAPH)

/** What was said before; the text that the trace ends with still grows. */
const narrationOf = remember((trace: Trace) => textOf(lastMessageStep(trace) ? trace.slice(0, -1) : trace))

/** A piece that continues a text is told again only as a whole paragraph: "a" ends many texts. */
const endsWithText = (narration: string, text: string, isPiece: boolean): boolean =>
  narration === text || narration.endsWith(isPiece ? PARAGRAPH + text : text)

/** What of the text the narration doesn't hold. */
function newNarrationSuffix(text: string, narration: string, isPiece = false): string {
  const trimmed = text.trim()
  if (!trimmed || !narration) return trimmed
  if (endsWithText(narration, trimmed, isPiece)) return ''
  return trimmed.startsWith(narration) ? trimmed.slice(narration.length).trimStart() : trimmed
}

/** With the blanks at its end, since more may follow. */
const newPartOf = (trace: Trace, text: string, isPiece: boolean): string => {
  const suffix = newNarrationSuffix(text, narrationOf(trace), isPiece)
  if (suffix === text.trim()) return text
  return suffix && suffix + text.slice(text.trimEnd().length)
}

export function narrationNotInTrace(trace: Trace, text: string): string {
  const trimmed = text.trim()
  if (!trimmed) return ''
  return lastMessageStep(trace)?.content?.trim() === trimmed ? text : newPartOf(trace, text, false)
}

export const narrationRemainder = (trace: Trace, text: string, isPiece = false): string =>
  text.trim() ? newPartOf(trace, text, isPiece) : ''

const messageStep = (content: string): AgentTraceStep => ({
  id: nextTextStepId('message'),
  type: 'message',
  content,
})

const replaceLast = (trace: Trace, content: string): AgentTraceStep[] =>
  trace.with(trace.length - 1, { ...trace.at(-1)!, content })

/** Puts a whole text behind the steps. */
export function appendNarrationStep(trace: AgentTraceStep[], text: string): AgentTraceStep[] {
  const trimmed = text.trim()
  if (!trimmed) return trace
  const last = lastMessageStep(trace)?.content?.trim()
  if (last) {
    if (last.endsWith(trimmed)) return trace
    if (trimmed.startsWith(last)) {
      const rest = trimmed.slice(last.length)
      return rest.startsWith('\n') ? [...trace, messageStep(rest.trimStart())] : replaceLast(trace, trimmed)
    }
  }
  const suffix = newNarrationSuffix(trimmed, narrationOf(trace))
  return suffix ? [...trace, messageStep(suffix)] : trace
}

/** All that a turn has said until now, as it stands before somebody who has to decide how it goes on. */
export function wordsSoFar({
  agentTrace = [],
  message,
  streamStatus = '',
}: Pick<ChatMessage, 'agentTrace' | 'message' | 'streamStatus'>): string {
  return textOf(appendNarrationStep(agentTrace, message.trim() ? message : streamStatus))
}

/** Lets the text that the trace ends with grow, or begins one. */
export function appendMessageText(
  trace: AgentTraceStep[],
  chunk: string,
  isDelta: boolean,
): AgentTraceStep[] {
  const last = lastMessageStep(trace)
  if (last && isDelta) return chunk ? replaceLast(trace, (last.content ?? '') + chunk) : trace
  if (!chunk.trim()) return trace
  const suffix = newNarrationSuffix(chunk, narrationOf(trace), isDelta)
  if (!suffix) return trace
  const isAllNew = suffix === chunk.trim()
  const text = isAllNew ? chunk : suffix
  const hasGrown = last && (isAllNew || suffix.startsWith(last.content?.trim() ?? ''))
  return hasGrown ? replaceLast(trace, text) : [...trace, messageStep(text)]
}
