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

/** Where the body of the message says it, in lines of its own; below 0 where it doesn't. */
const placeIn = (body: string, part: string, from: number): number =>
  `\n${body.replaceAll('\r', '\n')}\n`.indexOf(`\n${part}\n`, from)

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
export function segmentTurn({ trace = [], text, isActive, decided = [] }: Turn): {
  segments: TurnSegment[]
  tail: string
} {
  const body = text.trim()
  const visible = trace.filter((step) => isVisibleTraceStep(step) && !isHiddenMetaTool(step.name))
  const end = body === '' ? visible.length : visible.findLastIndex(({ type }) => type !== 'message') + 1
  const open = new Map(decided.map((detail) => [detail.policy!.tool_call_id, detail]))
  const segments: TurnSegment[] = []
  let said = ''
  /** How far the steps have come in the body, and how much of it stands in the segments. */
  let [read, cut] = [0, 0]
  /** Of the words in between. */
  let readId: string | undefined
  let isApart = true
  for (const step of visible.slice(0, end)) {
    const last = segments.at(-1)
    if (step.type !== 'message') {
      isApart = true
      const detail = open.get(callIdOf(step))
      if (!detail) continue
      open.delete(callIdOf(step))
      if (readId) segments.push({ kind: 'narration', id: readId, text: body.slice(cut, read).trim() })
      if (last?.kind === 'decisions' && !readId) last.details.push(detail)
      else segments.push({ kind: 'decisions', id: step.id, details: [detail] })
      cut = read
      readId = undefined
      continue
    }
    const part = newPart(step.content?.trim() ?? '', said)
    if (part === '') continue
    said = joined(said, part)
    const place = placeIn(body, part, read)
    if (place >= 0) {
      read = place + part.length
      readId ??= step.id
    } else if (isActive) {
      if (last?.kind === 'narration' && !isApart) last.text = joined(last.text, part)
      else segments.push({ kind: 'narration', id: step.id, text: part })
      isApart = false
    }
  }
  if (open.size > 0) segments.unshift({ kind: 'decisions', id: 'others', details: [...open.values()] })
  return { segments, tail: cut === 0 ? text : body.slice(cut).trimStart() }
}
