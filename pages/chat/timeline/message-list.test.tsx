// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen, waitFor, within } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { piiApi } from '@/core/endpoints/pii'
import type { OrgUser } from '@/core/records'
import { createAtomStore } from '@/core/stores/atom-store'
import { ThemeModeProvider } from '@/core/theme/theme-mode'
import { showPage } from '@/workspace/testing'
import type { AgentTraceStep, ChatMessage, ToolCallPolicy } from '../engine/message/chat-message'
import { uuid } from '../engine/message/testing'
import { ArtifactPanelStore } from '../place/artifact-panel'
import { MessageList, type MessageListProps } from './message-list'

const ann = {
  id: 'ann',
  name: 'Ann',
  email: 'ann@w.example',
  zitadel_user_id: '',
  groups: [],
} as unknown as OrgUser

/**
 * The number gives both the id and the minute of the timestamp, so a higher number means a later
 * message. Fields come last and override the defaults, which make a finished answer of an agent.
 */
const message = (number: number, text: string, fields: Partial<ChatMessage> = {}): ChatMessage => ({
  id: uuid(number),
  message: text,
  timestamp: new Date(Date.UTC(2026, 4, 5, 12, number)),
  isUser: false,
  workerName: 'Orvel',
  status: 'done',
  ...fields,
})
/**
 * The sender matches the currentUserId that showList sets, which makes the message the reader's
 * own.
 */
const own = { isUser: true, workerName: 'Yara', senderUserId: 'me' }

/**
 * Props live in a store so that a test can change them while the list stays mounted. Drawing it
 * anew would lose the elements and the state that several tests compare before and after.
 */
const shown = createAtomStore<{ list: MessageListProps }>(() => ({ list: { messages: [] } }))
const Shown = () => (
  <ThemeModeProvider>
    <MessageList {...shown((state) => state.list)} />
  </ThemeModeProvider>
)

/**
 * Every change starts from the list given at first, not from the change before it. A test that
 * wants two changes together has to pass both at once.
 */
function showList(list: MessageListProps) {
  shown.setState({ list: { orgUsers: [ann], currentUserId: 'me', ...list } })
  const page = showPage(() => null, { screen: <Shown /> })
  return {
    change: (next: Partial<MessageListProps>) => act(() => shown.setState({ list: { ...list, ...next } })),
    ...page,
  }
}

// Spies on shared objects such as console and the clipboard would otherwise reach into the next
// test.
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

it('greets where nothing was said, unless an agent is at work', () => {
  const { change } = showList({ messages: [], emptyTitle: 'Ann', isDm: true })
  screen.getByText('This is the very beginning of your conversation with Ann.')
  change({ isProcessing: true })
  // The query matches an element's whole text, so it looks for the title and not for the sentence
  // that ends in the same name.
  expect(screen.queryByText('Ann')).toBeNull()
})

// The same answer comes in three forms: streaming under the id "live", finished under its lasting
// id with "live" as clientId, and loaded later without a clientId and with another timestamp. None
// of these may add a second tab.
it('has one tab for an artifact that came in live, also when the answer is read again later', () => {
  const answer = message(1, 'Read:\n\n<<artifact:plan title="Plan">>\nGo\n<</artifact>>')
  const live = { ...answer, clientId: 'live' }
  const { change, unmount } = showList({ messages: [{ ...live, id: 'live', isStreaming: true }] })
  change({ messages: [live] })
  // The artifacts are read from a store outside of the component, so they outlast this unmount,
  // and the second showList meets what the first one left.
  unmount()
  showList({ messages: [{ ...answer, timestamp: new Date(Date.UTC(2026, 4, 6)) }] })
  expect([...ArtifactPanelStore.getState().artifacts.values()].map(({ title }) => title)).toEqual(['Plan'])
})

it('says what was decided behind the words that led to it, while the agent goes on', () => {
  const policy = { tool_call_id: 'call', status: 'succeeded', revision: 2, result_summary: 'Three rows' }
  const agentTrace: AgentTraceStep[] = [
    { id: '1', type: 'message', content: 'I ask first.' },
    { id: '2', type: 'tool_call', name: 'run_tool', status: 'completed', policy: policy as ToolCallPolicy },
  ]
  const going = { isStreaming: true, status: 'processing', agentTrace } as const
  const { change } = showList({ messages: [message(1, 'Now the rest.', going)] })
  // The matches come in document order, so one comparison checks both which words are shown and
  // how they follow one another.
  const order = () => document.body.textContent.match(/I ask first|Approved|Now the rest/g)
  expect(order()).toEqual(['I ask first', 'Approved', 'Now the rest'])
  // Once the answer is complete, the agent's earlier words are gone from the text, while the
  // decision still stands before the answer.
  change({ messages: [message(1, 'Now the rest.', { agentTrace })] })
  expect(order()).toEqual(['Approved', 'Now the rest'])
})

it('keeps the elements of an answer, and what is selected in it, when the answer is complete', async () => {
  const text = 'First part.\n\nSecond part.'
  const { change } = showList({ messages: [message(1, text, { isStreaming: true, status: 'processing' })] })
  const part = await screen.findByText('First part.')
  // Selecting the element's contents ties the selection to this very node: if the node were
  // replaced, the selection would be lost with it. The event is sent by hand so that its listeners
  // surely hear of the selection.
  document.getSelection()!.selectAllChildren(part)
  document.dispatchEvent(new Event('selectionchange'))
  change({ messages: [message(1, `${text} And an end.`, { clientId: uuid(1) })] })
  await screen.findByText(/And an end/)
  // Compared by identity, as a new element with equal text would pass a comparison of words.
  expect(screen.getByText('First part.')).toBe(part)
  expect(document.getSelection()!.toString()).toBe('First part.')
})

it('leaves a file of an answer below its text when the answer is complete, and when it is loaded anew', async () => {
  const media = ['uploads/week.csv']
  const { change } = showList({ messages: [message(1, 'The report.', { isStreaming: true, media })] })
  const isBelow = async () => {
    const [text, file] = [await screen.findByText('The report.'), await screen.findByText('week.csv')]
    // The position comes as a set of bits, so the one for "following" is masked out. It is set
    // when the file comes after the text.
    return Boolean(text.compareDocumentPosition(file) & Node.DOCUMENT_POSITION_FOLLOWING)
  }
  expect(await isBelow()).toBe(true)
  change({ messages: [message(1, 'The report.', { media })] })
  expect(await isBelow()).toBe(true)
  // Loaded anew, the file arrives as a message of its own, with no text and with ":media" behind
  // the id of the answer it belongs to.
  const files = { ...message(1, '', { media }), id: `${uuid(1)}:media` }
  change({ messages: [message(1, 'The report.'), files] })
  expect(await isBelow()).toBe(true)
})

it('copies what the reader sees: names and hidden values, and the markdown as it is', async () => {
  // Stands in for the real clipboard and resolves, so the copying counts as done and the text can
  // be examined.
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  const piiValues = { '<<NAME::1>>': 'Mrs. Hill' }
  showList({
    messages: [message(1, '**Ask** <<user:ann>> about <<NAME::1>> <<', { piiValues })],
    onToggleReaction: () => {},
  })
  fireEvent.focus(screen.getByRole('toolbar', { name: 'Message actions' }))
  fireEvent.click(screen.getByRole('button', { name: 'Copy message' }))
  // The mention and the hidden value are replaced, the asterisks stay as source, and the lone <<
  // at the end, which opens no placeholder, is left as it is.
  expect(writeText).toHaveBeenCalledWith('**Ask** @Ann about Mrs. Hill <<')
  await waitFor(() => expect(screen.getByText('Mrs. Hill').className).toBe('pii'))
})

it('asks for the hidden values of a text whose brackets the service has escaped', async () => {
  const reveal = vi.spyOn(piiApi, 'reveal').mockResolvedValue({ pii: { '<<MAIL::1>>': 'hill@x.example' } })
  showList({ messages: [message(1, 'Write to &lt;&lt;MAIL::1&gt;&gt;')] })
  expect(await screen.findByText('hill@x.example')).toBeTruthy()
  // The service knows the value by its plain key, so the entities have to be turned back into
  // brackets before asking.
  expect(reveal).toHaveBeenCalledWith(['<<MAIL::1>>'])
})

it('reacts, edits and tells who reacted', () => {
  const onToggleReaction = vi.fn()
  const onStartEditMessage = vi.fn()
  const reactions = [{ emoji: '👀', count: 2, user_ids: ['me', 'ann'] }]
  const { change } = showList({
    messages: [message(1, 'Hi', { ...own, reactions })],
    isTopic: true,
    onToggleReaction,
    onStartEditMessage,
  })
  // The reader is "me", one of the two in user_ids, hence the button counts as pressed.
  expect(screen.getByRole('button', { name: '👀 2', pressed: true })).toBeTruthy()
  // Focus on the toolbar itself is handed on to its first button; from there the arrow key goes
  // one further and End goes to the last.
  act(() => screen.getByRole('toolbar', { name: 'Message actions' }).focus())
  expect(document.activeElement).toBe(screen.getByTitle('React with 🙌'))
  fireEvent.keyDown(document.activeElement!, { key: 'ArrowRight' })
  expect(document.activeElement).toBe(screen.getByTitle('React with ❤️'))
  fireEvent.keyDown(document.activeElement!, { key: 'End' })
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Edit message' }))
  const actions = within(screen.getByRole('toolbar', { name: 'Message actions' })).getAllByRole('button')
  // No button is a Tab stop, not even the focused one, so the keys tested above are the way
  // through them.
  expect(actions.map(({ tabIndex }) => tabIndex)).toEqual(actions.map(() => -1))
  fireEvent.click(screen.getByTitle('React with 🙌'))
  expect(onToggleReaction).toHaveBeenCalledWith(uuid(1), '🙌')
  fireEvent.click(screen.getByRole('button', { name: 'Edit message' }))
  expect(onStartEditMessage).toHaveBeenCalledWith(expect.objectContaining({ id: uuid(1), message: 'Hi' }))
  change({ editingMessageId: uuid(1) })
  // While a message is being edited, its edit button is gone.
  expect(screen.queryByRole('button', { name: 'Edit message' })).toBeNull()
})

it('shows all other messages when one can not be drawn, and that one as soon as it can', async () => {
  // React reports an error caught while drawing to the console, which would clutter the test's
  // output.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // A null among the conflicts makes drawing this message throw. The cast is needed because the
  // types forbid it.
  const broken = { fileConflicts: [null] } as unknown as Partial<ChatMessage>
  const others = [message(1, 'Before'), message(3, 'After')]
  const { change } = showList({ messages: [...others, message(2, 'Odd', broken)] })
  expect(await screen.findByText('Before')).toBeTruthy()
  expect(screen.getByText('After')).toBeTruthy()
  expect(screen.getByText(/couldn't be shown/)).toBeTruthy()
  // The message keeps its id and loses the bad field, so the notice that took its place must give
  // way to the text.
  change({ messages: [...others, message(2, 'Odd')] })
  expect(await screen.findByText('Odd')).toBeTruthy()
})

it('keeps the line above the news in its place while the agent writes on there, and moves it up to older news', () => {
  const answer = message(3, 'Shall I go on?')
  const read = message(1, 'Read')
  // The reading mark equals the time of the first message, so whatever is later counts as new and
  // the line belongs right below it.
  const { change } = showList({ messages: [read, answer], lastReadAt: read.timestamp.toISOString() })
  const line = screen.getByRole('separator', { name: 'New messages' })
  change({ messages: [read, { ...answer, isStreaming: true, message: 'Shall I go on? I do.' }] })
  // Text added to the answer must leave the very same element in place, not draw an equal one.
  expect(screen.getByRole('separator', { name: 'New messages' })).toBe(line)
  // This message falls between the read one and the answer by its minute, which makes it the first
  // of the news.
  change({ messages: [read, message(2, 'Older', { workerName: 'Ann' }), answer] })
  const [moved, ...others] = screen.getAllByRole('separator', { name: 'New messages' })
  // The old line must go when the new place is taken, or there would be two.
  expect(others).toEqual([])
  expect(
    moved!.compareDocumentPosition(screen.getByText('Older')) & Node.DOCUMENT_POSITION_FOLLOWING,
  ).toBeTruthy()
})
