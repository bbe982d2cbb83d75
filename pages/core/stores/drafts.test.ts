// @vitest-environment happy-dom
import { act, renderHook } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import { authState } from '../accounts/auth-state'
import { AtomRegistryProvider } from '../atom-registry'
import {
  conversationDraftKey,
  draftPresenceStore,
  discardDraft,
  draftScopeId,
  handOnDraft,
  keepUnsentText,
  newAgentDraftKey,
  useHasDraft,
  usePersistedDraft,
} from './drafts'

/**
 * The key is null when a part is missing; here all are given.
 */
const KEY = conversationDraftKey('U', 'W', 'dm:1')!
const OTHER = conversationDraftKey('U', 'W', 'thread:p:t')!

/**
 * The hook answers a list: the text, a function that changes it, one that ends the draft, and an
 * error or null. The key is a prop, so that a test can change it with `rerender`.
 */
const compose = (key: string | null) =>
  renderHook((props) => usePersistedDraft(props.key), {
    wrapper: AtomRegistryProvider,
    initialProps: { key },
  })

// Both outlive a single test, the marks as well as the texts.
beforeEach(() => {
  localStorage.clear()
  draftPresenceStore.getState().forget(() => true)
})

test('keys need all their parts', () => {
  expect(KEY).toBe('orvel:draft:conv:U:W:dm:1')
  // `newAgentDraftKey` is given no account and takes it from here, so this has to come first.
  authState.setState({ activeAccountSessionId: 'U' })
  expect(newAgentDraftKey('W', 'P')).toBe('orvel:draft:new-agent:W:P U')
  // An empty part counts as missing, just as an undefined one does: a shared key would mix up
  // drafts.
  expect([conversationDraftKey('U', '', 'dm:1'), newAgentDraftKey('W', undefined)]).toEqual([null, null])
  // The second id stands in where the first is null.
  expect([draftScopeId('W', 'F'), draftScopeId(null, 'F'), draftScopeId(null)]).toEqual(['W', 'F', null])
})

test('a text is kept from the first letter, marked, and gone when it is sent', () => {
  const { result, unmount } = compose(KEY)
  // A hook of its own, as in a list beside the composer: it has to learn of the draft without
  // being told.
  const mark = renderHook(() => useHasDraft(KEY), { wrapper: AtomRegistryProvider })
  act(() => result.current[1]('hel'))
  act(() => result.current[1]('hello'))
  expect([localStorage.getItem(KEY), mark.result.current]).toEqual(['hello', true])
  // A second composer under the same key starts with what was stored.
  expect(compose(KEY).result.current[0]).toBe('hello')

  act(() => result.current[2]())
  // Leaving the screen must not write the sent text back.
  unmount()
  expect([localStorage.getItem(KEY), mark.result.current]).toEqual([null, false])
})

test('a text that is discarded goes from where it is in sight', () => {
  const [{ result }, other] = [compose(KEY), compose(OTHER)]
  for (const composer of [result, other.result]) act(() => composer.current[1]('begun'))
  // Answers the text that it removed, so that a caller could restore it.
  act(() => expect(discardDraft(KEY)).toBe('begun'))
  expect([result.current[0], localStorage.getItem(KEY), other.result.current[0]]).toEqual(['', null, 'begun'])
})

test('a text for which there is no room says so until there is', () => {
  const { result } = compose(KEY)
  // A full storage: each write throws, and nothing can be read.
  vi.stubGlobal('localStorage', {
    getItem: () => null,
    setItem() {
      throw new DOMException('full', 'QuotaExceededError')
    },
  })
  act(() => result.current[1]('a long text'))
  // What was typed stays in the composer although it could not be stored, and the error says so.
  expect([result.current[0], result.current[3]?.message]).toEqual([
    'a long text',
    expect.stringContaining('no room'),
  ])
  vi.unstubAllGlobals()
  // The next change that can be stored also takes the error away.
  act(() => result.current[1]('a text'))
  expect([localStorage.getItem(KEY), result.current[3]]).toEqual(['a text', null])
})

test('a text on its way is no draft any more, but stored until it has arrived', async () => {
  const { result, unmount } = compose(KEY)
  act(() => result.current[1]('with a large file'))
  // Taken out of the promise, so that the test decides when the sending ends.
  let arrive = () => {}
  const sending = new Promise<void>((resolve) => {
    arrive = resolve
  })
  act(() => result.current[2](sending))
  // The composer is free at once, while the stored copy waits for the promise.
  expect([result.current[0], localStorage.getItem(KEY)]).toEqual(['', 'with a large file'])
  unmount()
  const back = compose(KEY)
  // A composer that is opened meanwhile doesn't show the text on its way, though it is still
  // stored.
  expect(back.result.current[0]).toBe('')
  act(() => back.result.current[1]('and another'))
  act(() => back.result.current[2](Promise.resolve()))
  act(() => back.result.current[1]('next'))
  // Gives the second sending, which has already succeeded, a turn to be cleared away.
  await Promise.resolve()
  // The first text is still on its way and stands above the one begun since; 'and another' has
  // arrived and is gone.
  expect(localStorage.getItem(KEY)).toBe('with a large file\n\nnext')
  arrive()
  await sending
  expect(localStorage.getItem(KEY)).toBe('next')
})

test('a text that could not be sent comes back above what was begun since, wherever that is in sight', () => {
  const { result } = compose(KEY)
  act(() => result.current[1]('next'))
  act(() => keepUnsentText(KEY, 'refused'))
  // The composer in sight and the storage have to agree, with the refused text first.
  expect([result.current[0], localStorage.getItem(KEY)]).toEqual(Array(2).fill('refused\n\nnext'))
})

test('a text begun without a key moves to the new one, but never from one conversation to another', () => {
  // Stored first, so that the count of one below shows that text without a key is not stored.
  localStorage.setItem(OTHER, 'for the other')
  const { result, rerender } = compose(null)
  act(() => result.current[1]('early'))
  expect(localStorage).toHaveLength(1)
  // From no key to a key the text moves along, and is stored there at once.
  rerender({ key: KEY })
  expect([result.current[0], localStorage.getItem(KEY)]).toEqual(['early', 'early'])
  // From one key to another it doesn't: the composer shows what the new one had, and 'early' waits
  // under its own.
  rerender({ key: OTHER })
  expect([result.current[0], localStorage.getItem(KEY)]).toEqual(['for the other', 'early'])
})

test('a text that was begun for a conversation before it stood goes on there, and is not begun anew', () => {
  const begun = newAgentDraftKey('W', 'P')!
  const { result, unmount } = compose(begun)
  // Happens while the composer still has the old key, so what is typed next has to follow to the
  // new one.
  handOnDraft(begun, KEY)
  act(() => result.current[1]('One more'))
  unmount()
  expect(compose(KEY).result.current[0]).toBe('One more')
  expect([localStorage.getItem(KEY), localStorage.getItem(begun)]).toEqual(['One more', null])
  // Nothing is left for the next new conversation.
  expect(compose(begun).result.current[0]).toBe('')
})

test('a text goes on where another window of the conversation has left it', () => {
  const { result } = compose(KEY)
  // Browsers send this event to the other windows, not to the one that wrote, so the test sends it
  // by hand.
  const elsewhere = (key: string, newValue: string | null) =>
    act(() => void window.dispatchEvent(new StorageEvent('storage', { key, newValue })))
  // It is told late: the other window has typed on.
  localStorage.setItem(KEY, 'A long thought, and')
  // The event carries an older text than the storage holds. The composer shows it but doesn't
  // write it back, or the other window would lose its last words.
  elsewhere(KEY, 'A long thought')
  elsewhere(OTHER, 'Something else')
  expect([result.current[0], localStorage.getItem(KEY)]).toEqual(['A long thought', 'A long thought, and'])
  // Typing here does write, and replaces what the other window left.
  act(() => result.current[1]('A long thought.'))
  expect(localStorage.getItem(KEY)).toBe('A long thought.')
  // A null value means that the draft was removed elsewhere, so the composer is emptied too.
  elsewhere(KEY, null)
  expect(result.current[0]).toBe('')
})
