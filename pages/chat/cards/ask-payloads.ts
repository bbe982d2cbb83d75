/** What an agent asks, as the arguments of its call say it. They may hold anything: what can't be read is nothing. */
import {
  isFilledText,
  isRecord,
  type JsonRecord,
  parseJsonList,
  parseJsonRecord,
  textValue,
} from '@/core/json-record'
import type { ToolCallPolicy } from '../engine/message/chat-message'

/**
 * Reads the argument text of a tool call into typed questions or special requests, and turns what
 * a viewer chose or typed into an answer. The parsers give null when a needed part is missing, and
 * parseSpecialRequest relies on that to try three of them in a fixed order. parseAskPayload stands
 * apart: the kind of each question it gives later steers validateAskAnswer. Once an answer is
 * stored, parseAskResultSummary pairs its text with those same questions.
 */
type Text = string | null | undefined

const QUESTION_KINDS = ['single_select', 'multi_select', 'text'] as const

export interface AskQuestion {
  /** May hold mentions. */
  question: string
  kind: (typeof QUESTION_KINDS)[number]
  options: string[]
  /** Words of one's own are an answer too. */
  allow_custom: boolean
}

const normalizeAskQuestion = (value: unknown): AskQuestion | null => {
  // Anything but a record is taken apart as an empty one, so the check below turns it away.
  const { question, kind: told, options, allow_custom } = isRecord(value) ? value : {}
  const kind = QUESTION_KINDS.find((known) => known === told)
  if (typeof question !== 'string' || !kind) return null
  // Options that aren't text are dropped without failing the question: ['A', 3, 'B'] becomes ['A',
  // 'B'].
  const texts = Array.isArray(options) ? options.filter((option) => typeof option === 'string') : []
  return { question, kind, options: texts, allow_custom: Boolean(allow_custom) }
}

export const parseAskPayload = ({
  arguments_canonical: argumentsText,
}: Pick<ToolCallPolicy, 'arguments_canonical'>): AskQuestion[] | null => {
  const payload = parseJsonRecord(argumentsText)
  if (!payload) return null
  const { questions } = payload
  // Without a filled list, the payload itself is read as the one question, so told is never empty.
  const told: unknown[] = Array.isArray(questions) && questions.length > 0 ? questions : [payload]
  const read = told.map(normalizeAskQuestion).filter((question) => question !== null)
  // All or nothing: if one of three can't be read, the result is null, not the other two. The
  // places in the list stay those of the agent's own.
  return read.length === told.length ? read : null
}

/** Special requests give their reason as the first question. */
const reasonOf = ({ questions }: JsonRecord): string => {
  const first: unknown = Array.isArray(questions) ? questions[0] : undefined
  return isRecord(first) && typeof first.question === 'string' ? first.question : ''
}

export interface ConnectorSuggestion {
  /** "integration:<provider>" or "mcp:<server name>". */
  connectorIds: string[]
  reason: string
  projectId: string
}

export const parseConnectorSuggestion = (argumentsText: Text): ConnectorSuggestion | null => {
  const payload = parseJsonRecord(argumentsText)
  const ids = payload?.connector_ids
  // A missing or empty list is no suggestion, which lets parseSpecialRequest end in null.
  if (!payload || !Array.isArray(ids) || ids.length === 0) return null
  return {
    connectorIds: ids.filter((id) => typeof id === 'string'),
    reason: reasonOf(payload),
    projectId: typeof payload.project_id === 'string' ? payload.project_id : '',
  }
}

export interface SecretRequest {
  name: string
  reason: string
}

export const parseSecretRequest = (argumentsText: Text): SecretRequest | null => {
  const payload = parseJsonRecord(argumentsText)
  const name = textValue(payload?.secret_name)
  return payload && name ? { name, reason: reasonOf(payload) } : null
}

export type AgentProposal =
  | { kind: 'channel_create'; title: string; description: string; userIds: string[] }
  | { kind: 'channel_members'; channelId: string; userIds: string[] }
  | {
      kind: 'project_thread'
      title: string
      task: string
      /** Chosen on the card. */
      projectId: string
    }
  | { kind: 'project_members'; projectId: string; userIds: string[] }
  | { kind: 'skill'; name: string; description: string; content: string }
  | { kind: 'project_instructions'; content: string; projectId: string }

export const parseProposal = (argumentsText: Text): AgentProposal | null => {
  const payload = parseJsonRecord(argumentsText)
  if (!payload || !isRecord(payload.proposal)) return null
  const { proposal } = payload
  const name = textValue(proposal.name) ?? ''
  const description = textValue(proposal.description) ?? ''
  const content = textValue(proposal.content) ?? ''
  const projectId = textValue(payload.project_id) ?? ''
  // Some kinds carry user ids in content, parted by white space. "u1 u2\nu1" gives ['u1', 'u2']:
  // the set drops repeats and keeps the first order, and the filter drops the empty piece that
  // splitting an empty text leaves.
  const userIds = [...new Set(content.split(/\s+/).filter(Boolean))]
  // Stands before the check of content, since a channel may be made with nobody in it yet; userIds
  // is then empty.
  if (proposal.kind === 'channel_create')
    return name ? { kind: 'channel_create', title: name, description, userIds } : null
  if (!content) return null
  switch (proposal.kind) {
    case 'channel_members':
      // For this kind the name field carries the id of the channel.
      return name ? { kind: 'channel_members', channelId: name, userIds } : null
    case 'project_thread':
      // A project_id in the payload is passed over here, because the project is picked later.
      return name ? { kind: 'project_thread', title: name, task: content, projectId: '' } : null
    case 'project_members':
      return projectId ? { kind: 'project_members', projectId, userIds } : null
    case 'skill':
      return name ? { kind: 'skill', name, description, content } : null
    case 'project_instructions':
      return projectId ? { kind: 'project_instructions', content, projectId } : null
    default:
      return null
  }
}

/** What has a card of its own, with the reason that the agent gives. */
export type SpecialRequest = { reason: string } & (
  | { card: 'proposal'; proposal: AgentProposal }
  | { card: 'secret'; request: SecretRequest }
  | { card: 'connectors'; suggestion: ConnectorSuggestion }
)

export const parseSpecialRequest = (argumentsText: Text): SpecialRequest | null => {
  // The order settles arguments that fit more than one shape: with both a proposal and a
  // secret_name, the proposal wins. One that can't be read falls through to the next parser.
  const proposal = parseProposal(argumentsText)
  if (proposal) return { card: 'proposal', reason: '', proposal }
  const request = parseSecretRequest(argumentsText)
  if (request) return { card: 'secret', reason: request.reason.trim(), request }
  const suggestion = parseConnectorSuggestion(argumentsText)
  return suggestion && { card: 'connectors', reason: suggestion.reason.trim(), suggestion }
}

/** What the viewer has answered to one question so far. */
export interface AskAnswerState {
  /** In the order in which they were chosen. */
  selected: string[]
  customText: string
  textAnswer: string
}

/**
 * One object shared by all unanswered questions, so it must never be changed in place; copy it
 * with a spread.
 */
export const NO_ANSWER: AskAnswerState = { selected: [], customText: '', textAnswer: '' }

/**
 * A list for multi_select, a single text for the other kinds.
 */
export type AskAnswer = string | string[]

export const validateAskAnswer = (
  { kind, allow_custom }: AskQuestion,
  { selected, customText, textAnswer }: AskAnswerState,
): { ok: true; answer: AskAnswer } | { ok: false; error: string } => {
  // Words typed into a question that doesn't allow them count as nothing.
  const custom = allow_custom ? customText.trim() : ''
  if (kind === 'multi_select') {
    // Own words join the choices at the end: ['A'] with " B " gives ['A', 'B'].
    const answer = custom ? [...selected, custom] : selected
    return answer.length > 0 ? { ok: true, answer } : { ok: false, error: 'Pick at least one option.' }
  }
  // For a single choice, own words win over a chosen option, even while both are in the state.
  // With neither, selected[0] is undefined and the check below fails.
  const answer = kind === 'text' ? textAnswer.trim() : custom || selected[0]
  if (answer) return { ok: true, answer }
  return { ok: false, error: kind === 'text' ? 'Type an answer.' : 'Pick an option.' }
}

interface AskResultPair {
  /** Empty when it isn't known which question this answers. */
  question: string
  answer: string
}

const isTextList = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every((entry) => typeof entry === 'string')

const formatAskAnswer = (answer: unknown): string | undefined => {
  if (typeof answer === 'string') return answer
  return isTextList(answer) ? answer.join(', ') : undefined
}

const isAnsweredQuestion = (entry: unknown): entry is { question: string; answer?: unknown } =>
  isRecord(entry) && typeof entry.question === 'string'

export const parseAskResultSummary = (
  summary: Text,
  questions: readonly AskQuestion[],
): AskResultPair[] | null => {
  if (!isFilledText(summary)) return null
  // Only a lone question can be matched with an answer that doesn't name what it answers.
  const only = questions.length === 1 ? questions[0]!.question : undefined
  // Somebody may have answered in words of their own.
  const entries = parseJsonList(summary)
  // every() holds for an empty list, so without the length check a summary with no entries would
  // give no pairs instead of its own text.
  if (entries.length > 0 && entries.every(isAnsweredQuestion)) {
    return entries.flatMap(({ question, answer }) => {
      const text = formatAskAnswer(answer)
      // An answer that is neither text nor a list of texts leaves its question out of the result.
      return text === undefined ? [] : { question, answer: text }
    })
  }
  // A bare list such as ["A", "B"] becomes "A, B" for a lone question; with several questions the
  // summary is shown as it came.
  if (entries.length > 0 && isTextList(entries) && only !== undefined)
    return [{ question: only, answer: entries.join(', ') }]
  return [{ question: only ?? '', answer: summary }]
}
