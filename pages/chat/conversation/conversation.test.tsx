// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen, waitFor, within } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { chatFilesApi } from '@/core/endpoints/chat-files'
import { messagesApi } from '@/core/endpoints/messages'
import { piiApi } from '@/core/endpoints/pii'
import { socketRegistry } from '@/core/realtime/realtime-socket'
import { conversationDraftKey } from '@/core/stores/drafts'
import { ThemeModeProvider } from '@/core/theme/theme-mode'
import { showPage } from '@/workspace/testing'
import { ChatEngine } from '../engine/chat-engine'
import type { ChatMessage } from '../engine/message/chat-message'
import { uuid } from '../engine/message/testing'
import { engineOptions, PlayedBackend } from '../engine/testing'
import { Conversation } from './conversation'
import { MessageCorrection } from './message-correction'
import { sendConversationMessage } from './send-message'
import { useConversation } from './use-conversation'

// Unmounting comes first, so that what a component still writes while it goes is cleared as well.
// Drafts and corrections live in the storage and would otherwise turn up in the next test.
afterEach(() => {
  cleanup()
  localStorage.clear()
  sessionStorage.clear()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/**
 * Lets one frame pass with its updates applied. The tests use it before they claim that something
 * has not happened, as such a claim would hold trivially if made too early.
 */
const nextFrame = () => act(() => new Promise(requestAnimationFrame))

/**
 * Ends in a space, which belongs to the prefix: what is sent must be exactly this followed by the
 * typed words.
 */
const ABOUT = '<<flow:f1>> '

/**
 * The conversation as a panel beside a page has it, wired to the real hook and the real sending.
 * Its placeholder is also the name by which the tests find the field once it is connected.
 */
function Panel() {
  const conversation = useConversation({
    threadId: 'T',
    sessionId: 'session',
    cacheName: 'thread/T',
    workerId: 'flow-ai',
    requireSessionReadyToSend: true,
    hiddenPrefix: ABOUT,
  })
  return (
    <div data-chat-composer-root>
      <Conversation
        conversation={conversation}
        isPanel
        draftName="T"
        emptyState={<p>What should it do?</p>}
        composer={{ placeholder: 'Describe a change…' }}
        onSend={(text, files) => sendConversationMessage(conversation, { text, files, invokesAgent: true })}
      />
    </div>
  )
}

/**
 * Sets the spies before it renders, since the history is read as soon as the panel shows. Each
 * read resolves to the very array that was passed in, so a test can change a stored object
 * afterwards and the next read will show it. With `connects` false the test chooses the moment of
 * connecting itself.
 */
const showPanel = (stored: object[], connects = true) => {
  const backend = new PlayedBackend()
  vi.spyOn(socketRegistry, 'reset').mockReturnValue()
  vi.spyOn(messagesApi, 'listThreadToolCalls').mockResolvedValue([])
  vi.spyOn(messagesApi, 'listByThread').mockResolvedValue({ messages: stored } as never)
  showPage(() => null, {
    screen: (
      <ThemeModeProvider>
        <Panel />
      </ThemeModeProvider>
    ),
  })
  if (connects) act(() => backend.connect())
  return backend
}

/**
 * Replaces the whole text of the field, as the field is an editable element and has no `value`.
 * The input event is what tells the composer about it.
 */
const writerIn = (field: HTMLElement) => (text: string) =>
  act(async () => {
    field.textContent = text
    fireEvent.input(field)
  })

test('tells the agent what a message is about, and no reader', async () => {
  // Three shapes of the prefix: as it was sent, with its brackets escaped as HTML entities, and
  // alone without its closing space. None of them may reach the reader.
  const stored = [`${ABOUT}Add a step`, '&lt;&lt;flow:f1&gt;&gt; Make it daily', ABOUT.trim()]
  const backend = showPanel(
    stored.map((content, at) => ({ id: uuid(at), role: 'user', content, timestamp: at, status: 'done' })),
  )
  expect(await screen.findByText('Add a step')).toBeTruthy()
  expect(screen.getByText('Make it daily')).toBeTruthy()

  const field = screen.getByRole('textbox', { name: /^Describe/ })
  await act(async () => {
    field.textContent = 'And another'
    fireEvent.input(field)
  })
  await act(async () => fireEvent.keyDown(field, { key: 'Enter' }))
  // A function, not a value, so that `waitFor` looks at the received frames afresh each time.
  const sent = () => backend.received.filter(({ type }) => type === 'message')
  await waitFor(() => expect(sent()).toHaveLength(1))
  // The same message is checked from both sides: the backend gets the prefix, while nowhere in the
  // page may `flow:` be read.
  expect(JSON.stringify(sent())).toContain(`${ABOUT}And another`)
  expect(screen.getByText('And another')).toBeTruthy()
  expect(document.body.textContent).not.toContain('flow:')
  act(() => backend.lose())
})

test('what is sent before the session is there goes out with it, once', async () => {
  const backend = showPanel([], false)
  const field = await screen.findByRole('textbox')
  // Without a connection the field bears this name in place of its placeholder, which is why it
  // was looked up by its role alone.
  await waitFor(() => expect(field.getAttribute('aria-label')).toBe('Reconnecting…'))
  await writerIn(field)('Add a step')
  await act(async () => fireEvent.keyDown(field, { key: 'Enter' }))
  expect(field.textContent).toBe('')
  // Typed but not sent. Connecting must send the first text only and leave this one in the field.
  await writerIn(field)('and another')
  act(() => backend.connect())
  const messages = () => backend.received.filter(({ type }) => type === 'message')
  // An array of one also fixes the number of messages, so a second sending would fail here.
  await waitFor(() => expect(messages()).toMatchObject([{ content: `${ABOUT}Add a step` }]))
  expect(field.textContent).toBe('and another')
  act(() => backend.lose())
})

test('says that the latest messages could not be read, and takes none for read until they have been', async () => {
  const message = (at: number) => ({ id: uuid(at), role: 'user', content: `No. ${at}`, timestamp: at })
  // Only listens: a spy without an implementation of its own still calls the real method.
  const told = vi.spyOn(socketRegistry, 'sendRaw')
  const backend = showPanel([message(1)])
  await screen.findByText('No. 1')
  // Gives the id in the latest `mark_read` frame, or undefined when none has gone out yet.
  const lastRead = () => {
    const frames = told.mock.calls.map(([frame]) => frame as { type?: string; last_read_message_id?: string })
    return frames.findLast(({ type }) => type === 'mark_read')?.last_read_message_id
  }
  await waitFor(() => expect(lastRead()).toBe(uuid(1)))

  // From here on reading fails, and losing the connection and regaining it makes the engine read
  // again.
  vi.mocked(messagesApi.listByThread).mockRejectedValue(new Error('Busy'))
  act(() => backend.lose())
  act(() => backend.connect())
  await screen.findByText(/^The latest messages couldn't be loaded/)
  // The socket brings No. 3 while No. 2 is still unknown. Marking 3 as read would also cover the
  // one that nobody has seen, so the mark has to stay at 1.
  act(() => backend.tell({ type: 'message', data: message(3) }))
  await screen.findByText('No. 3')
  expect(lastRead()).toBe(uuid(1))

  // Now reading works again, and the `online` event sets off the retry. With No. 2 in place the
  // warning goes and the mark moves from 1 straight to 3.
  vi.mocked(messagesApi.listByThread).mockResolvedValue({ messages: [1, 2, 3].map(message) })
  await act(async () => window.dispatchEvent(new Event('online')))
  await screen.findByText('No. 2')
  expect(screen.queryByText(/^The latest messages/)).toBeNull()
  await waitFor(() => expect(lastRead()).toBe(uuid(3)))
  act(() => backend.lose())
})

/**
 * Puts a correction into the storage as an earlier visit would have left it. The key must be built
 * just as the application builds it, from the draft key of the conversation and the message id; it
 * is returned for tests that need to name it.
 */
function keepCorrection(correction: { messageId: string; before: string; written: string }): string {
  const key = `${conversationDraftKey('me', 'W', 'T')}:correction:${correction.messageId}`
  localStorage.setItem(key, JSON.stringify(correction))
  return key
}

test('leaves a correction to the window that is still writing it', async () => {
  const key = keepCorrection({ messageId: uuid(1), before: 'Helo', written: 'Hello' })
  // Answers that a lock with the name of this correction is held, which is how another window
  // shows that it is still writing.
  const query = vi.fn(async () => ({ held: [{ name: `orvel.writing ${key}` }] }))
  const locks = { query, request: async () => {} }
  // An object that inherits from the real navigator and replaces `locks` alone, so everything else
  // that is read from it keeps working.
  vi.stubGlobal('navigator', Object.create(navigator, { locks: { value: locks } }))
  const backend = showPanel([{ id: uuid(1), role: 'user', content: 'Helo', timestamp: 1, status: 'done' }])
  await screen.findByText('Helo')
  // Waits until the locks have been asked for. Without this the missing heading would prove
  // nothing, as the correction might not have been looked at yet.
  await waitFor(() => expect(query).toHaveBeenCalled())
  await nextFrame()
  expect(screen.queryByText('Editing message')).toBeNull()
  act(() => backend.lose())
})

test('claims a correction only until its end', async () => {
  const engine = new ChatEngine(engineOptions(new PlayedBackend()))
  const open = () => {
    const correction = new MessageCorrection(engine)
    correction.keepBeside(conversationDraftKey('me', 'W', 'T'), true)
    return correction
  }
  const held = new Set<string>()
  // Behaves like the browser's locks in the one respect that counts here: the name is held until
  // the promise of `hold` settles.
  const request = async (name: string, _mode: object, hold: () => Promise<void>) => {
    held.add(name)
    await hold()
    held.delete(name)
  }
  const locks = { request, query: async () => ({ held: [...held].map((name) => ({ name })) }) }
  vi.stubGlobal('navigator', Object.create(navigator, { locks: { value: locks } }))
  const before = open()
  before.begin('sent', { id: uuid(1), message: 'Helo' } as ChatMessage)
  // Takes the name of the lock from the set while it is held, so the test needn't spell it. After
  // `end` the set must become empty.
  const [lock] = held
  before.end()
  await waitFor(() => expect([...held]).toEqual([]))

  keepCorrection({ messageId: uuid(1), before: 'Helo', written: 'Hello' })
  // The same name is held again, this time on behalf of another window. An engine that opens now
  // must leave the stored correction alone.
  held.add(lock!)
  const whileOther = open()
  await nextFrame()
  expect(whileOther.get()).toBeNull()
  // With the lock gone, the next one to open finds the correction and takes it over with its
  // written text.
  held.clear()
  const afterOther = open()
  await waitFor(() => expect(afterOther.get()?.written).toBe('Hello'))
  afterOther.end()
})

test('ends a correction that another window has ended, unless it has gone on here', async () => {
  const stored = { id: uuid(1), role: 'user', content: 'Helo', timestamp: 1, status: 'done' }
  const key = keepCorrection({ messageId: uuid(1), before: 'Helo', written: 'Hell' })
  const backend = showPanel([stored])
  await screen.findByText('Editing message')
  const field = screen.getByRole('textbox', { name: /^Describe/ })
  const write = writerIn(field)
  // Sent by hand, because a browser tells of a change in the storage only to the other windows.
  // The removal itself is therefore a separate step.
  const endElsewhere = () =>
    act(async () => window.dispatchEvent(new StorageEvent('storage', { key, newValue: null })))
  // The text has moved on from the stored `Hell` to `Hello`, so the end told from elsewhere is not
  // followed. The correction goes on and is stored anew, although its key had just been removed.
  await write('Hello')
  localStorage.removeItem(key)
  await endElsewhere()
  expect(screen.queryByText('Editing message')).toBeTruthy()
  expect(localStorage.getItem(key)).toContain('"written":"Hello"')
  // Back at `Hell`, the text holds nothing that was added here. Now the same event ends the
  // correction and empties the field.
  await write('Hell')
  await endElsewhere()
  expect([screen.queryByText('Editing message'), field.textContent]).toEqual([null, ''])
  act(() => backend.lose())
})

test('keeps what is typed into a correction while the words before are being saved', async () => {
  const stored = { id: uuid(1), role: 'user', content: 'Helo', timestamp: 1, status: 'done' }
  const correction = { messageId: uuid(1), before: 'Helo', written: 'Hello' }
  keepCorrection(correction)
  // Each save waits here until the test answers it, in the order in which they were made.
  const answers: (() => void)[] = []
  const edit = vi
    .spyOn(messagesApi, 'edit')
    .mockImplementation(() => new Promise((resolve) => answers.push(() => resolve(null))))
  const backend = showPanel([stored])
  await screen.findByText('Editing message')
  const field = screen.getByRole('textbox', { name: /^Describe/ })
  const write = writerIn(field)
  const save = () => act(async () => fireEvent.keyDown(field, { key: 'Enter' }))
  // The first save carries `Hello`. While it is under way the text becomes `Hello, world`, and the
  // answer to the first must neither empty the field nor end the correction. Only the second save,
  // whose text is still the one in the field, ends it.
  await save()
  await write('Hello, world')
  await act(async () => answers[0]!())
  expect(field.textContent).toBe('Hello, world')
  await save()
  await act(async () => answers[1]!())
  expect(edit.mock.calls.map(([, content]) => content)).toEqual([`${ABOUT}Hello`, `${ABOUT}Hello, world`])
  expect(screen.queryByText('Editing message')).toBeNull()
  act(() => backend.lose())
})

test('takes no correction of its own for that of another window, however late the answers are', async () => {
  const stored = { id: uuid(1), role: 'user', content: 'Helo', timestamp: 1, status: 'done' }
  keepCorrection({ messageId: uuid(1), before: 'Helo', written: 'Hello' })
  // Writes the saved text into the stored message, prefix included, so that later reads return it
  // as a backend would.
  const edit = vi.spyOn(messagesApi, 'edit').mockImplementation(async (_id, content) => {
    stored.content = content
    return null
  })
  const backend = showPanel([stored])
  await screen.findByText('Editing message')
  const field = screen.getByRole('textbox', { name: /^Describe/ })
  const save = () => act(async () => fireEvent.keyDown(field, { key: 'Enter' }))
  const answers: (() => void)[] = []
  // Set only after the panel has loaded, so the first read went through at once and those that
  // follow wait for the loop below.
  vi.mocked(messagesApi.listByThread).mockImplementation(
    () => new Promise((resolve) => answers.push(() => resolve({ messages: [stored] }))),
  )
  await save()
  await writerIn(field)('Hello, world')
  await save()
  // An answer can set off another read, so this goes on until none is left waiting, one at a time
  // and each with its updates applied.
  while (answers.length > 0) await act(async () => answers.shift()!())
  // The stored text has changed from `Helo` to `Hello`, but by the first save made here. An alert
  // would mean that it was taken for the work of another window.
  expect(screen.queryByRole('alert')).toBeNull()
  expect(edit.mock.lastCall?.[1]).toBe(`${ABOUT}Hello, world`)
  act(() => backend.lose())
})

// Sent and queued messages are saved by different calls, and both must obey the same rule. The
// third column names the method that is spied on.
test.each([
  ['sent', 'done', 'edit', uuid(1)],
  ['queued', 'queued', 'updateQueued', uuid(2)],
] as const)(
  'replaces what another window has made of a %s message only once that was told',
  async (kind, status, operation, messageId) => {
    const stored = {
      id: messageId,
      role: 'user',
      content: 'Helo',
      timestamp: 1,
      status,
      sender_user_id: 'me',
    }
    const correction = { kind, messageId, before: 'Helo', written: 'Hello' }
    keepCorrection(correction)
    const save = vi.spyOn(messagesApi, operation).mockResolvedValue(null)
    const backend = showPanel([stored])
    await screen.findByText(/^Editing/)
    const field = screen.getByRole('textbox', { name: /^Describe/ })
    // Changes the object that the mocked history returns, without any event. The composer can
    // learn of it only by reading again before it saves.
    stored.content = 'Hello from elsewhere'
    const press = () => act(async () => fireEvent.keyDown(field, { key: 'Enter' }))
    // The first Enter saves nothing and only warns, with the written text left in the field. The
    // second is taken as consent and replaces the other text: the calls go from 0 to 1.
    await press()
    expect(screen.getByRole('alert').textContent).toContain('Changed in another window')
    expect([save.mock.calls.length, field.textContent]).toEqual([0, 'Hello'])
    await press()
    expect(save.mock.calls.map(([, content]) => content)).toEqual([`${ABOUT}Hello`])
    expect(screen.queryByText(/^Editing/)).toBeNull()
    act(() => backend.lose())
  },
)

// The last column is the heading that is expected above the field. In both cases the written words
// return, but with `processing` there is no heading, as the message can no longer be corrected and
// the words stand as a new one.
test.each([
  ['goes on with it', 'queued', 'Editing queued message'],
  ['makes it a new message when the agent has begun', 'processing', null],
])('whoever left while correcting a waiting message %s', async (_what, status, heading) => {
  const waiting = { role: 'user', content: 'The cart', timestamp: 1, status, sender_user_id: 'me' }
  const correction = { kind: 'queued', messageId: uuid(7), before: 'The cart', written: 'The whole cart' }
  keepCorrection(correction)
  const backend = showPanel([{ ...waiting, id: uuid(7) }])
  const field = await screen.findByRole('textbox', { name: /^Describe/ })
  await waitFor(() => expect(field.textContent).toBe('The whole cart'))
  expect(screen.queryByText(/^Editing/)?.textContent ?? null).toBe(heading)
  fireEvent.keyDown(field, { key: 'Escape' })
  act(() => backend.lose())
})

test('gives back once what is being saved in a waiting message that is removed meanwhile', async () => {
  const waiting = { role: 'user', content: 'The cart', timestamp: 1, status: 'queued', sender_user_id: 'me' }
  // The saving is bound to fail, since the message will be gone by the time it is tried.
  const update = vi.spyOn(messagesApi, 'updateQueued').mockRejectedValue(new Error('It has gone.'))
  const backend = showPanel([{ ...waiting, id: uuid(7) }])
  fireEvent.click(await screen.findByRole('button', { name: 'Edit' }))
  const field = screen.getByRole('textbox', { name: /^Describe/ })
  await writerIn(field)('The whole cart')
  let answer = () => {}
  // Holds back the read that comes before the saving, which leaves room to remove the message in
  // between.
  vi.mocked(messagesApi.listByThread).mockReturnValue(
    new Promise((resolve) => (answer = () => resolve({ messages: [] }))),
  )
  // The order matters: Enter starts the read, the removal is told while it is still open, and only
  // then does it answer with an empty list.
  await act(async () => fireEvent.keyDown(field, { key: 'Enter' }))
  await act(async () => backend.tell({ type: 'queue_message_deleted', message_id: uuid(7) }))
  await act(async () => answer())
  await waitFor(() => expect(update).toHaveBeenCalled())
  await nextFrame()
  // Compared as a whole, because both the removal and the failed saving could give the text back,
  // and doing so twice would double it.
  expect(field.textContent).toBe('The whole cart')
  act(() => backend.lose())
})

test('gives back a refused correction beside a new message that holds the same letters', async () => {
  const waiting = { role: 'user', content: 'Yes', timestamp: 1, status: 'queued', sender_user_id: 'me' }
  let refuse = () => {}
  // The function given to a promise runs at once, so `refuse` already rejects this promise when
  // the next line is reached.
  const answer = new Promise<never>((_resolve, reject) => (refuse = () => reject(new Error('It has begun.'))))
  const update = vi.spyOn(messagesApi, 'updateQueued').mockReturnValue(answer)
  const backend = showPanel([{ ...waiting, id: uuid(7) }])
  fireEvent.click(await screen.findByRole('button', { name: 'Edit' }))
  const field = screen.getByRole('textbox', { name: /^Describe/ })
  await writerIn(field)('no')
  await act(async () => fireEvent.keyDown(field, { key: 'Enter' }))
  await waitFor(() => expect(update).toHaveBeenCalled())
  await writerIn(field)('I know')
  await act(async () => refuse())
  // Both texts must be there, the new one first, with whatever white space lies between them.
  await waitFor(() => expect(field.textContent).toMatch(/^I know\s*no$/))
  act(() => backend.lose())
})

// The second column is the key pressed while the file is still being stored, the third the files
// of each save. `[['k']]` means one save with the file `k`, and `[]` means none.
test.each([
  ['is saved once with its new file, however often one presses Enter', 'Enter', [['k']]],
  ['stays as it was for whoever thinks better of it while its file is being stored', 'Escape', []],
])('a waiting message %s', async (_what, key, saved) => {
  const waiting = { role: 'user', content: 'The cart', timestamp: 1, status: 'queued', sender_user_id: 'me' }
  let store = (_answer: { keys: string[] }) => {}
  // The upload stays open until the test calls `store`, which keeps the composer in its saving
  // state for the second key.
  vi.spyOn(chatFilesApi, 'uploadChatFiles').mockReturnValue(new Promise((resolve) => (store = resolve)))
  const update = vi.spyOn(messagesApi, 'updateQueued').mockResolvedValue(null)
  const backend = showPanel([{ ...waiting, id: uuid(7) }])
  fireEvent.click(await screen.findByRole('button', { name: 'Edit' }))
  const field = screen.getByRole('textbox', { name: /^Describe/ })
  const dataTransfer = { types: ['Files'], files: [new File(['1'], 'notes.txt')], items: [] }
  fireEvent.dragOver(field, { dataTransfer })
  fireEvent.drop(field, { dataTransfer })
  await screen.findByText('notes.txt')
  // This Enter begins the upload. The next key arrives while it is still running: another Enter
  // must not lead to a second save, and Escape must prevent the first.
  await act(async () => fireEvent.keyDown(field, { key: 'Enter' }))
  expect(screen.getByText('Saving…')).toBeTruthy()
  await act(async () => fireEvent.keyDown(field, { key }))
  await act(async () => store({ keys: ['k'] }))
  await waitFor(() => expect(screen.queryByText(/^Editing/)).toBeNull())
  // A save that came late would show up only after the heading has gone, so one more frame passes
  // before the calls are counted.
  await nextFrame()
  expect(update.mock.calls.map(([, , media]) => media)).toEqual(saved)
  // Whoever thinks better of it has the file still before them.
  for (const button of screen.queryAllByRole('button', { name: /^Remove/ })) fireEvent.click(button)
  act(() => backend.lose())
})

test('a correction that waits for the stored messages is dropped with Escape', async () => {
  const stored = { id: uuid(1), role: 'user', content: 'Helo', timestamp: 1, status: 'done' }
  keepCorrection({ messageId: uuid(1), before: 'Helo', written: 'Hello' })
  const edit = vi.spyOn(messagesApi, 'edit').mockResolvedValue(null)
  const backend = showPanel([stored])
  await screen.findByText('Editing message')
  const field = screen.getByRole('textbox', { name: /^Describe/ })
  // Enter first reads the stored messages, and this read stays open until `answer` is called.
  // Escape falls into that gap, so the answer finds no correction left and nothing may be saved.
  let answer = () => {}
  vi.mocked(messagesApi.listByThread).mockReturnValue(
    new Promise((resolve) => (answer = () => resolve({ messages: [stored] }))),
  )
  await act(async () => fireEvent.keyDown(field, { key: 'Enter' }))
  await act(async () => fireEvent.keyDown(field, { key: 'Escape' }))
  await act(async () => answer())
  await nextFrame()
  expect(edit).not.toHaveBeenCalled()
  act(() => backend.lose())
})

test('a waiting message is edited with the personal data that the backend hides in it', async () => {
  const waiting = { role: 'user', timestamp: 1, status: 'queued', sender_user_id: 'me' }
  // The stored text holds only a placeholder, and this call gives the value that belongs to it.
  // Both the queue and the field must show the value.
  vi.spyOn(piiApi, 'reveal').mockResolvedValue({ pii: { '<<email::1>>': 'ann@x.example' } })
  const backend = showPanel([{ ...waiting, id: uuid(7), content: 'Write to <<email::1>>' }])
  // Searches within the queue, so that the text and the button are surely those of the waiting
  // message.
  const queue = await screen.findByRole('region', { name: 'Queued messages' })
  await within(queue).findByText('Write to ann@x.example')
  fireEvent.click(within(queue).getByRole('button', { name: 'Edit' }))
  expect(screen.getByRole('textbox', { name: /^Describe/ }).textContent).toBe('Write to ann@x.example')
  act(() => backend.lose())
})

// The conflict hangs on the metadata of the answer before, while its notice is expected at the
// queue.
test('a message for an agent that waits stands once, with what holds it up', async () => {
  const conflict = { path: 'a.ts', conflict_path: 'a (1).ts' }
  const answer = { id: uuid(2), role: 'assistant', content: 'Written.', timestamp: 2, status: 'done' }
  const backend = showPanel([
    { ...answer, metadata: { file_conflicts: [conflict] } },
    { id: uuid(3), role: 'user', content: 'Go on', timestamp: 3, status: 'queued', sender_user_id: 'me' },
  ])
  const queue = await screen.findByRole('region', { name: 'Queued messages' })
  // Fails if the message stood in the list as well as in the queue, since the list leaves out what
  // is queued.
  expect(screen.getAllByText('Go on')).toHaveLength(1)
  expect(queue.textContent).toContain('1 Queued until the file conflict above is settled')
  act(() => backend.lose())
})

test('begins with what its place says', async () => {
  const backend = showPanel([])
  expect(await screen.findByText('What should it do?')).toBeTruthy()
  act(() => backend.lose())
})

// Two panels in turn: the first opens while another input has the focus and must not take it, the
// second opens with no such input and must take it.
test('has the keys once it shows, unless somebody writes elsewhere', async () => {
  const search = document.body.appendChild(document.createElement('input'))
  search.focus()
  showPanel([])
  await nextFrame()
  expect(document.activeElement).toBe(search)
  // Removed by hand, because `cleanup` takes away only what was rendered through the testing
  // library.
  search.remove()
  cleanup()
  showPanel([])
  await nextFrame()
  expect(document.activeElement).toBe(screen.getByRole('textbox', { name: /^Describe/ }))
})

// The drag goes over a message, not over the field, so it is the conversation as a whole that has
// to accept it and pass the file on.
test('takes files for its composer, wherever they are let go over the conversation', async () => {
  const asked = { id: uuid(1), role: 'user', content: 'Look at this', timestamp: 1, status: 'done' }
  const backend = showPanel([asked])
  const message = await screen.findByText('Look at this')
  const dataTransfer = { types: ['Files'], files: [new File(['1'], 'notes.txt')], items: [] }
  fireEvent.dragOver(message, { dataTransfer })
  expect(await screen.findByText('Drop files here')).toBeTruthy()
  fireEvent.drop(message, { dataTransfer })
  expect(await screen.findByText('notes.txt')).toBeTruthy()
  act(() => backend.lose())
})

// Both clipboards hold the same picture beside their HTML and plain text, so the HTML has to make
// the difference. With a table the text `1`, tab, `2` is written and the picture is left out; with
// a lone image the file is attached and its address isn't written.
test.each([
  ['cells of a spreadsheet as text', '<table><tr><td>1</td><td>2</td></tr></table>', '1\t2', '1\t2'],
  ['a picture of a web page as a file', '<img src="https://x.example/1.png">', 'https://x.example/1.png', ''],
])('pastes %s', async (_what, html, plain, written) => {
  const backend = showPanel([])
  const field = await screen.findByRole('textbox', { name: /^Describe/ })
  const data: Record<string, string> = { 'text/html': html, 'text/plain': plain }
  const clipboardData = {
    files: [new File(['1'], 'image.png')],
    items: [],
    // Answers '' for a type that isn't there, as a real clipboard does.
    getData: (type: string) => data[type] ?? '',
  }
  await act(async () => fireEvent.paste(field, { clipboardData }))
  expect(field.textContent).toBe(written)
  // Exactly one of the two comes through: a written text means no file, and an empty field means
  // one.
  expect(screen.queryAllByText('image.png')).toHaveLength(written ? 0 : 1)
  act(() => backend.lose())
})
