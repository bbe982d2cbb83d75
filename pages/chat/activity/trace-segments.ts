/** Cuts the trace of a turn into what the agent said between its tool calls and what it did. */
import type { AgentTraceStep } from '../engine/message/chat-message'
import { isHiddenMetaTool } from '../engine/steps/tool-names'

type Steps = readonly AgentTraceStep[]

export type TurnSegment =
  | { kind: 'narration'; id: string; text: string }
  | { kind: 'activity'; id: string; steps: AgentTraceStep[] }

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

/** What the body of the message says already is no narration beside it. */
const isInBody = (part: string, body: string): boolean =>
  body !== '' && (part === body || body.startsWith(`${part}\n`) || body.startsWith(`${part}\r\n`))

export const segmentTurnTrace = (steps: Steps, bodyText = ''): TurnSegment[] => {
  const body = bodyText.trim()
  const visible = steps.filter((step) => isVisibleTraceStep(step) && !isHiddenMetaTool(step.name))
  const end = body === '' ? visible.length : visible.findLastIndex(({ type }) => type !== 'message') + 1
  const segments: TurnSegment[] = []
  let said = ''
  for (const step of visible.slice(0, end)) {
    const last = segments.at(-1)
    if (step.type !== 'message') {
      if (last?.kind === 'activity') last.steps.push(step)
      else segments.push({ kind: 'activity', id: step.id, steps: [step] })
      continue
    }
    const part = newPart(step.content?.trim() ?? '', said)
    if (part === '' || isInBody(part, body)) continue
    if (last?.kind === 'narration') last.text = joined(last.text, part)
    else segments.push({ kind: 'narration', id: step.id, text: part })
    said = joined(said, part)
  }
  return segments
}
