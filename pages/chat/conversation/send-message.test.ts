/*
 * Sends through a real `ChatEngine` to a played backend, with the upload and edit endpoints
 * mocked, and looks at both ends: what the backend has received and which rows the engine holds.
 * One case keeps an upload open while later texts are written, the other has the edit of a waiting
 * message refused.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { chatFilesApi } from '@/core/endpoints/chat-files'
import { messagesApi } from '@/core/endpoints/messages'
import { ChatEngine } from '../engine/chat-engine'
import { engineOptions, PlayedBackend } from '../engine/testing'
import { ME, uuid } from '../engine/message/testing'
import { sendConversationMessage, updateQueuedMessage } from './send-message'
import type { OpenConversation } from './use-conversation'

afterEach(() => void vi.restoreAllMocks())

const conversationOf = (engine: ChatEngine): OpenConversation => ({
  engine,
  workerId: 'main',
  currentUserId: ME,
  currentUserName: 'Yara',
  orgUsers: [],
  threadId: 'T',
  projectId: null,
  sessionId: 'session',
  waitsForSession: false,
  isNew: false,
  hiddenPrefix: '',
})

test.each([
  ['stored', ['With a file', 'go on', 'go on']],
  ['refused', ['go on', 'go on']],
])(
  'what is written while files are on their way goes out behind them, once they are %s',
  async (end, sent) => {
    // A promise runs its executor at once, so the real function is in place as soon as the mock is
    // set up, before an upload begins.
    let settle = () => {}
    vi.spyOn(chatFilesApi, 'uploadChatFiles').mockReturnValue(
      new Promise((resolve, reject) => {
        settle = () => (end === 'stored' ? resolve({ keys: ['k'] }) : reject(new Error('Too large')))
      }),
    )
    vi.spyOn(messagesApi, 'listThreadToolCalls').mockResolvedValue([])
    const backend = new PlayedBackend()
    const engine = new ChatEngine(engineOptions(backend))
    engine.start()
    onTestFinished(() => {
      engine.end()
      backend.lose()
    })
    backend.connect()
    backend.onMessage = ({ content }) => {
      const id = uuid(backend.received.length)
      backend.tell({ type: 'message', data: { id, role: 'user', content, sender_user_id: ME } })
    }
    const write = (text: string, files: File[] = []) =>
      sendConversationMessage(conversationOf(engine), { text, files, invokesAgent: true })
    // Not awaited yet, as it ends only after `settle`. `showAhead` has taken its place in the
    // order before the upload starts.
    const first = write('With a file', [new File(['1'], 'notes.txt')])
    await vi.waitFor(() => expect(engine.getSnapshot().isSessionReady).toBe(true))
    // Both calls resolve though nothing has gone out. Each has a local id of its own, so equal
    // texts stay two messages.
    await Promise.all([write('go on'), write('go on')])
    expect(backend.received).toEqual([])
    settle()
    await first
    // `giveWay` runs in a `finally`, so a refused upload also lets the two waiting texts go,
    // without the one that had the file.
    await vi.waitFor(() => expect(backend.received.map(({ content }) => content)).toEqual(sent))
  },
)

test('a text that comes too late for a waiting message is given back', async () => {
  vi.spyOn(messagesApi, 'updateQueued').mockRejectedValue(new Error('The agent has begun with it.'))
  const engine = new ChatEngine(engineOptions(new PlayedBackend()))
  const waiting = { id: uuid(1), message: 'The cart', timestamp: new Date(), isUser: true }
  engine.operations.setMessages(() => [waiting])
  // Without an edited message in the snapshot, `updateQueuedMessage` answers false before it calls
  // either callback.
  engine.operations.startEditingQueued(waiting)
  const [onUpdate, onRefusal] = [vi.fn(), vi.fn()]
  const change = { text: 'The cart, and why', files: [], mayReplace: async () => true, onUpdate, onRefusal }
  expect(await updateQueuedMessage(conversationOf(engine), change)).toBe(false)
  // The rejected request has to come back from the engine as false: if it were thrown, `onRefusal`
  // would not run and a row about a failed upload would be added.
  expect(onUpdate).toHaveBeenCalledBefore(onRefusal)
  expect(engine.getSnapshot().messages).toEqual([waiting])
})
