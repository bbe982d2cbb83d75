/** What an agent said in a turn, and what people decided in between. */
import type { AgentTraceStep, ToolDetail } from '../engine/message/chat-message'
import { isHiddenMetaTool } from '../engine/steps/tool-names'

type Steps = readonly AgentTraceStep[]

export type TurnSegment =
  | { kind: 'narration'; id: string; text: string }
  | { kind: 'decisions'; id: string; details: ToolDetail[] }

const isVisibleTraceStep = ({ type, content, name }: AgentTraceStep): boolean => {
  if (type === 'thought' || type === 'message') return Boolean(content?.trim())
  return (type === 'tool_call' || type === 'tool_result') && name?.trim() !== 'load_skill'
}

/** A step that carries a record is at work, or waits for a person, in these states alone. */
const ACTIVE_STATUSES = new Set(['paused', 'waiting_approval', 'executing'])

export const splitActiveTraceStep = (
  steps: Steps,
  { isActive = true }: { isActive?: boolean } = {},
): { completed: AgentTraceStep[]; active: AgentTraceStep | undefined } => {
  const visible = steps.filter(isVisibleTraceStep)
  const last = visible.at(-1)
  const status = last?.policy?.status
  if (!isActive || !last || (status && !ACTIVE_STATUSES.has(status)))
    return { completed: visible, active: undefined }
  return { completed: visible.slice(0, -1), active: last }
}

/** Agents repeat what they have said when they go on with it. */
const newPart = (text: string, said: string): string => {
  if (text === '' || said === '') return text
  if (said.endsWith(text)) return ''
  return text.startsWith(said) ? text.slice(said.length).trimStart() : text
}

const joined = (said: string, part: string): string => (said ? `${said}\n\n${part}` : part)

/** What the body of the message begins with is no narration beside it. */
const isInBody = (part: string, body: string): boolean =>
  body !== '' && (part === body || body.startsWith(`${part}\n`))

/** Where the words end in the body, in lines of their own; 0 where it doesn't hold them. */
function endOf(words: string, body: string): number {
  const start = `\n${body}\n`.indexOf(`\n${words}\n`)
  return start < 0 ? 0 : start + words.length
}

const callIdOf = ({ policy, toolCallId, id }: AgentTraceStep): string =>
  policy?.tool_call_id ?? toolCallId ?? id

interface Turn {
  trace?: Steps | undefined
  /** Of the message: what is being said, or all that stays of the turn. */
  text: string
  /** It goes on. What was said on the way shows until it has ended. */
  isActive: boolean
  decided?: readonly ToolDetail[]
}

/**
 * A decision stands below the words that led to it, and above what followed. Those of which nobody can tell stand
 * first. `tail` is the text behind them all.
 */
export function segmentTurnTrace({ trace = [], text, isActive, decided = [] }: Turn): {
  segments: TurnSegment[]
  tail: string
} {
  /** What of it doesn't stand in the segments. */
  let body = text.trim().replaceAll('\r\n', '\n')
  const visible = trace.filter((step) => isVisibleTraceStep(step) && !isHiddenMetaTool(step.name))
  const end = body === '' ? visible.length : visible.findLastIndex(({ type }) => type !== 'message') + 1
  const open = new Map(decided.map((detail) => [detail.policy!.tool_call_id, detail]))
  const segments: TurnSegment[] = []
  let said = ''
  let [words, wordsId] = ['', '']
  let isApart = true
  let isCut = false
  for (const step of visible.slice(0, end)) {
    if (step.type === 'message') {
      const part = newPart(step.content?.trim() ?? '', said)
      if (part === '') continue
      said = joined(said, part)
      ;[words, wordsId] = [part, step.id]
      if (!isActive || isInBody(part, body)) continue
      const last = segments.at(-1)
      if (last?.kind === 'narration' && !isApart) last.text = joined(last.text, part)
      else segments.push({ kind: 'narration', id: step.id, text: part })
      isApart = false
      continue
    }
    isApart = true
    const detail = open.get(callIdOf(step))
    if (!detail) continue
    open.delete(callIdOf(step))
    const wordsEnd = words && endOf(words, body)
    if (wordsEnd) {
      segments.push({ kind: 'narration', id: wordsId, text: body.slice(0, wordsEnd) })
      body = body.slice(wordsEnd).trimStart()
      isCut = true
    }
    words = ''
    const last = segments.at(-1)
    if (last?.kind === 'decisions') last.details.push(detail)
    else segments.push({ kind: 'decisions', id: step.id, details: [detail] })
  }
  if (open.size > 0) segments.unshift({ kind: 'decisions', id: 'others', details: [...open.values()] })
  return { segments, tail: isCut ? body : text }
}
