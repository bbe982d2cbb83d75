// @vitest-environment happy-dom
import { act, cleanup, render, renderHook } from '@testing-library/react'
import { memo, StrictMode } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { authState } from '@/core/accounts/auth-state'
import { messagesApi } from '@/core/endpoints/messages'
import { clearUnread } from '@/workspace/lists/unread'
import type { ChatEngine } from '../engine/chat-engine'
import type { ChatMessage } from '../engine/message/chat-message'
import { engineOptions, PlayedBackend } from '../engine/testing'
import { uuid } from '../engine/message/testing'
import { useChatEngineState } from '../engine/use-engine'
import { useChatEngine, useConversationEngine } from './use-chat-engine'

let backend: PlayedBackend
/**
 * Advancing inside `act` applies the React updates that the timers cause, and the async form also
 * lets promises settle between them.
 */
const pass = (milliseconds: number) => act(() => vi.advanceTimersByTimeAsync(milliseconds))

beforeEach(() => {
  vi.useFakeTimers()
  backend = new PlayedBackend()
  backend.connect()
  vi.spyOn(messagesApi, 'listThreadToolCalls').mockResolvedValue([])
})
// The tree is unmounted and the backend lost while the timers are still fake, so what they clear
// is what they had set.
afterEach(() => {
  cleanup()
  backend.lose()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * Each piece has the same message id and is a delta, so pieces add up in one row: 'Hel' and then
 * 'lo' make 'Hello'.
 */
const tellPiece = (content: string) =>
  backend.tellAgent('agent_message', { message_id: uuid(9), content, delta: true })

test('an arriving piece of text redraws its row alone', async () => {
  backend.rows = [1, 2].map((id) => ({
    id: uuid(id),
    role: 'user',
    content: `${id}`,
    timestamp: id,
    status: 'done',
  }))
  const drawn: string[] = []
  // `memo` skips a row whose `message` is the same object as before. An entry in `drawn` therefore
  // means that the engine made a new record for that row.
  const Row = memo(({ message }: { message: ChatMessage }) => {
    drawn.push(message.message)
    return null
  })
  // The list itself has to redraw when `messages` changes, so it leaves no entry. Only what it
  // passes down is measured.
  const List = ({ engine }: { engine: ChatEngine }) =>
    useChatEngineState(engine, (state) => state.messages).map((message) => (
      <Row key={message.clientId ?? message.id} message={message} />
    ))
  // Selects nothing but the queue, which a piece of text doesn't touch. A redraw would show up as
  // 'composer 0'.
  const Composer = ({ engine }: { engine: ChatEngine }) => {
    drawn.push(`composer ${useChatEngineState(engine, (state) => state.queuedTurns).length}`)
    return null
  }
  const Page = () => {
    const engine = useConversationEngine(engineOptions(backend))
    drawn.push('page')
    return [<List key="list" engine={engine} />, <Composer key="composer" engine={engine} />]
  }
  render(<Page />)
  await pass(10)
  tellPiece('Hel')
  await pass(250)
  // Forgets the first drawing and that of 'Hel', so that what follows is caused by 'lo' alone.
  drawn.length = 0
  tellPiece('lo')
  await pass(250)
  // One entry rules out four things: a redraw of the page, of the composer, of the two stored
  // rows, and a second one of the growing row.
  expect(drawn).toEqual(['Hello'])
})

test('a screen may hand in new callbacks with every drawing, and gets the same operations', async () => {
  const heard: string[] = []
  // `StrictMode` runs effects twice on mounting, so a listener or connection left over from the
  // first run would show as a doubled title or message below.
  const { result, rerender } = renderHook(
    ({ name }) =>
      useChatEngine(
        engineOptions(backend, { onTitleEvent: (_thread, title) => heard.push(`${name} ${title}`) }),
      ),
    { initialProps: { name: 'first' }, wrapper: StrictMode },
  )
  await pass(10)
  const { sendMessage } = result.current
  rerender({ name: 'second' })
  act(() => backend.tell({ type: 'thread_title', thread_id: 'T', title: ' Taxes ' }))
  // The callback of the latest drawing is called, once, and with the blanks around the title
  // removed.
  expect(heard).toEqual(['second Taxes'])
  await act(() => result.current.sendMessage({ content: 'Hello', invokesAgent: true }))
  await pass(10)
  // The function taken before the redraw is still the current one, so components that depend on it
  // need not redraw or run effects again.
  expect(result.current.sendMessage).toBe(sendMessage)
  expect(backend.received).toHaveLength(1)
})

test('whoever looks at the window again sees at once what an agent has done meanwhile', async () => {
  const { result } = renderHook(() => useChatEngine(engineOptions(backend)))
  await pass(10)
  act(() => tellPiece('I'))
  await pass(250)
  expect(result.current.isStreaming).toBe(true)
  // The stored row changes without any event being told, so only a new look at the history can
  // find it. It has the id of the streamed piece, which makes it replace 'I' instead of standing
  // beside it.
  backend.rows = [{ id: uuid(9), role: 'assistant', content: 'I am done.', timestamp: 1, status: 'done' }]
  act(() => void document.dispatchEvent(new Event('visibilitychange')))
  await pass(1000)
  expect(result.current).toMatchObject({ isStreaming: false, messages: [{ message: 'I am done.' }] })
})

test('a message for a session that is still being made is shown, and drawn a few times at most', async () => {
  const drawn = vi.fn()
  const { result } = renderHook(() => {
    drawn()
    // Made anew in each drawing on purpose: a hook that took a new object for a new message would
    // send or draw again and again.
    const initialMessage = { content: 'Begin' }
    return useChatEngine(engineOptions(backend, { sessionId: null, initialMessage }))
  })
  await pass(100)
  expect(result.current.messages.map(({ message }) => message)).toEqual(['Begin', ''])
  // The bound leaves room for the few updates of a start but fails on a loop of redraws.
  expect(drawn.mock.calls.length).toBeLessThan(6)
})

test('the line above the news stands where the user had stopped reading, and stays', async () => {
  authState.setState({ activeWorkspaceId: 'W' })
  const message = (id: number) => ({
    id: uuid(id),
    role: 'user',
    content: `${id}`,
    timestamp: id * 1000,
    status: 'done',
    sender_user_id: 'other',
  })
  backend.rows = [message(1), message(2)]
  // The reading mark of 1500 ms lies between the two messages, at 1000 and 2000, so the second is
  // news and the first is not.
  clearUnread('T', new Date(1500).toISOString())
  const { result } = renderHook(() =>
    useChatEngine(engineOptions(backend, { readState: { threadKey: 'T' } })),
  )
  // There is no line in the first drawing, before the timers have run.
  expect(result.current.dividerLastReadAt).toBeNull()
  await pass(10)
  expect(result.current.dividerLastReadAt).toBe('1970-01-01T00:00:01.500Z')
  act(() => backend.tell({ type: 'message', data: message(3) }))
  // A message that arrives while the conversation is open doesn't move the line: it stays at 1.5
  // seconds, though the newest row is now at 3000 ms.
  expect(result.current.dividerLastReadAt).toBe('1970-01-01T00:00:01.500Z')
})
