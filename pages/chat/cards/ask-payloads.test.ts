/*
 * Checks how the JSON text of a tool call becomes questions or a special request, how the state of
 * a form becomes an answer, and how a stored summary is matched to its questions again. The
 * parsers take text written by an agent, so malformed input has to give null instead of throwing.
 * Validation gives either an answer or the message to show. The helpers build complete values from
 * a few fields, so each case names just what matters to it.
 */
import { expect, it } from 'vitest'
import {
  type AskAnswerState,
  type AskQuestion,
  parseAskPayload,
  parseAskResultSummary,
  parseConnectorSuggestion,
  parseProposal,
  parseSecretRequest,
  validateAskAnswer,
} from './ask-payloads'

/**
 * The defaults are also what the parser should make of the raw question in the test of both forms,
 * so changing them changes that expectation too.
 */
const question = (kind: AskQuestion['kind'], fields: Partial<AskQuestion> = {}): AskQuestion => ({
  question: 'Why?',
  kind,
  options: ['a', 'b'],
  allow_custom: true,
  ...fields,
})

// Each text goes through all four parsers: absent or broken JSON, JSON that isn't an object, an
// empty question and an unknown kind.
it.each([
  undefined,
  '',
  'null',
  '[]',
  '{',
  '"text"',
  '{"questions":[null]}',
  '{"question":"Why?","kind":"rating"}',
])('reads no request from %j', (arguments_canonical) => {
  expect(parseAskPayload({ arguments_canonical })).toBeNull()
  expect(parseConnectorSuggestion(arguments_canonical)).toBeNull()
  expect(parseSecretRequest(arguments_canonical)).toBeNull()
  expect(parseProposal(arguments_canonical)).toBeNull()
})

it('reads questions in both forms', () => {
  // The number among the options is dropped, which leaves ['a', 'b'], and the allow_custom of 1 is
  // read as true.
  const told = { question: 'Why?', kind: 'single_select', options: ['a', 1, 'b'], allow_custom: 1 }
  const read = [question('single_select')]
  expect(parseAskPayload({ arguments_canonical: JSON.stringify(told) })).toEqual(read)
  expect(parseAskPayload({ arguments_canonical: JSON.stringify({ questions: [told] }) })).toEqual(read)
  // One unreadable question discards the whole request, so nobody answers a part of it.
  expect(parseAskPayload({ arguments_canonical: JSON.stringify({ questions: [told, {}] }) })).toBeNull()
})

it('reads special requests', () => {
  const questions = [{ question: 'To read the issues' }]
  const read = <Request>(parse: (text: string) => Request, payload: object) => parse(JSON.stringify(payload))
  expect(read(parseConnectorSuggestion, { connector_ids: [] })).toBeNull()
  // An id that isn't text is dropped but the request still stands, with an empty list. A list that
  // was empty from the start gives null.
  expect(read(parseConnectorSuggestion, { connector_ids: [5], questions })).toEqual({
    connectorIds: [],
    reason: 'To read the issues',
    projectId: '',
  })
  expect(read(parseSecretRequest, { secret_name: '  ' })).toBeNull()
  expect(read(parseSecretRequest, { secret_name: ' KEY ' })).toEqual({ name: 'KEY', reason: '' })
})

const proposed = (kind: string, name: string, content: unknown, project_id?: string) =>
  parseProposal(JSON.stringify({ project_id, proposal: { kind, name, content } }))

it('reads proposals that have all they need', () => {
  expect(proposed('channel_create', 'launch', undefined)).toMatchObject({ title: 'launch', userIds: [] })
  // The ids are split at spaces and line breaks, and the repeated u1 counts once, at its first
  // place.
  expect(proposed('channel_members', 'c1', 'u1 u2 u1\nu3')).toMatchObject({ userIds: ['u1', 'u2', 'u3'] })
  expect(proposed('project_members', '', 'u1', 'p1')).toMatchObject({ projectId: 'p1', userIds: ['u1'] })
  // A thread does not take over the project named in the payload: 'p1' goes in and projectId comes
  // out empty.
  expect(proposed('project_thread', 'Sizes', 'Do it', 'p1')).toMatchObject({ task: 'Do it', projectId: '' })
  // In order: no content, no project for the instructions, no project for the members, and an
  // unknown kind that is refused although its other fields are filled.
  for (const incomplete of [
    proposed('skill', 'notes', ''),
    proposed('project_instructions', '', 'Be kind'),
    proposed('project_members', '', 'u1'),
    proposed('delete_everything', 'x', 'y', 'p1'),
  ])
    expect(incomplete).toBeNull()
})

const answered = (fields: Partial<AskAnswerState>): AskAnswerState => ({
  selected: [],
  customText: '',
  textAnswer: '',
  ...fields,
})

// Custom text beats the chosen option in a single_select unless it is blank, but is added after
// the options in a multi_select, which keep the order in which they were chosen.
it.each<[AskQuestion['kind'], Partial<AskAnswerState>, string | string[]]>([
  ['single_select', { selected: ['a'], customText: ' mine ' }, 'mine'],
  ['single_select', { selected: ['a'], customText: ' ' }, 'a'],
  ['multi_select', { selected: ['b', 'a'], customText: 'mine' }, ['b', 'a', 'mine']],
  ['text', { textAnswer: ' Because ' }, 'Because'],
])('takes for an answer to %s: %j', (kind, state, answer) => {
  expect(validateAskAnswer(question(kind), answered(state))).toEqual({ ok: true, answer })
})

it.each([
  ['single_select', 'Pick an option.'],
  ['multi_select', 'Pick at least one option.'],
  ['text', 'Type an answer.'],
] as const)('asks for an answer to %s', (kind, error) => {
  // The custom text must not count as an answer here, because the question doesn't allow it and a
  // text question reads textAnswer instead.
  const state = answered({ customText: 'mine' })
  expect(validateAskAnswer(question(kind, { allow_custom: false }), state)).toEqual({ ok: false, error })
})

it('tells which answer belongs to which question', () => {
  const [one, two] = [[question('text')], [question('text'), question('text')]]
  const both = '["red","blue"]'
  expect(parseAskResultSummary('', one)).toBeNull()
  expect(parseAskResultSummary(both, one)).toEqual([{ question: 'Why?', answer: 'red, blue' }])
  // With one question, a list is joined into its answer. With two, a bare list isn't divided among
  // them: the raw text is kept under an empty question.
  expect(parseAskResultSummary(both, two)).toEqual([{ question: '', answer: both }])
  // This begins like a list but isn't valid JSON, so it is taken as the plain words of the answer.
  expect(parseAskResultSummary('[so it is]', one)).toEqual([{ question: 'Why?', answer: '[so it is]' }])
  const summary = JSON.stringify([
    { question: 'Where?', answer: ['here', 'there'] },
    { question: 'When?', answer: 5 },
  ])
  // Pairs bring their own questions, which replace those passed in. The pair whose answer is the
  // number 5 is left out.
  expect(parseAskResultSummary(summary, two)).toEqual([{ question: 'Where?', answer: 'here, there' }])
})
