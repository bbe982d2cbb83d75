// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { useTopics } from '@/core/data/shared-lists'
import { topicsApi } from '@/core/endpoints/topics'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { fillCache } from '@/core/query/testing'
import type { Topic } from '@/core/records'
import { playBackend, refuse, showPage } from '@/workspace/testing'
import { ChannelDescriptionField } from './channel-description-field'

afterEach(() => {
  // Unmounting can itself send an unsaved text, as a test below shows, so it comes before the
  // mocks are taken away.
  cleanup()
  vi.restoreAllMocks()
  // The cache is shared by all the tests here; without this the topic of one test could show up in
  // the next.
  queryClient.removeQueries()
})

/**
 * Takes the topic from the cached list and not from a fixed prop, so that a change to the list
 * reaches the field as a new saved text. The list must hold at least one topic.
 */
const Channel = () => <ChannelDescriptionField topic={useTopics().topics[0]!} />

const field = () => screen.getByLabelText<HTMLTextAreaElement>('Description')
const write = (value: string) => fireEvent.change(field(), { target: { value } })
/**
 * Leaving the field starts asynchronous work, and the async act lets the steps that are ready run
 * before the test goes on.
 */
const leave = () => act(async () => fireEvent.blur(field()))

/**
 * Plays a change that comes from elsewhere by writing the list into the cache, with no request.
 * The key has to be the one under which the page reads its topics.
 */
const arrive = (description: string) =>
  act(async () => fillCache(queryKeys.discuss.topics('W'), [{ id: 'T', description }]))

it('keeps what is typed when another description arrives, and shows that one otherwise', async () => {
  playBackend()
  showPage(() => null, { topics: [{ id: 'T', description: 'Plans' }], screen: <Channel /> })
  // Nothing has been typed yet, so the field follows the saved text.
  await arrive('Plans for May')
  expect(field().value).toBe('Plans for May')
  write('Plans for June')
  await arrive('Plans for spring')
  // Takes back a word that an input method proposes, not the text.
  fireEvent.keyDown(field(), { key: 'Escape', isComposing: true })
  expect(field().value).toBe('Plans for June')
  // Drops the draft. The field then shows the newest saved text, not the one that typing began
  // with.
  fireEvent.keyDown(field(), { key: 'Escape' })
  expect(field().value).toBe('Plans for spring')
})

it('has nothing to save or to ask for whoever takes back what was typed', async () => {
  const { written } = playBackend({ 'GET /topics/T': { id: 'T', description: 'Plans for May' } })
  showPage(() => null, { topics: [{ id: 'T', description: 'Plans' }], screen: <Channel /> })
  write('Plans f')
  await arrive('Plans for May')
  // This is the text that the edit began with, so no edit is left, although the saved text has
  // moved on to "Plans for May" meanwhile.
  write('Plans')
  await leave()
  // The field follows the saved text again, no question is asked and no request writes anything.
  expect([field().value, screen.queryByRole('alert'), written()]).toEqual(['Plans for May', null, []])
})

// In neither case does the test leave the field first: the save has to come from the end of the
// page or from the unmounting of the component.
it.each([
  ['the page closes', () => void window.dispatchEvent(new Event('pagehide'))],
  ['the user goes to another page by key', cleanup],
])('saves what was typed when %s', async (_end, end) => {
  const { written } = playBackend({ 'GET /topics/T': { id: 'T', description: 'Plans' } })
  showPage(() => null, { topics: [{ id: 'T', description: 'Plans' }], screen: <Channel /> })
  field().focus()
  write('Plans for June')
  act(end)
  await waitFor(() => expect(written()).toEqual(['PUT /topics/T {"description":"Plans for June"}']))
})

// The text goes back to "Plans", which is also what the cache holds. It must be sent all the same,
// because the server may have stored "Plans for June" by now.
it.each([
  ['is still being saved', false],
  ['may be there, though its answer got lost', true],
])('takes a text back that %s', async (_state, isLost) => {
  // Each PUT puts its own resolver here, so the test decides when the latest request gets its
  // answer.
  let answer = () => {}
  const { written } = playBackend({
    'GET /topics/T': { id: 'T', description: 'Plans' },
    'PUT /topics/T': () => {
      // The current request is already counted when this runs, so a length of 1 means the first
      // PUT. Only that one is refused, and only in the case of the lost answer.
      const isFirst = written().length === 1
      return new Promise((resolve) => (answer = () => resolve(isFirst && isLost ? refuse(502, {})() : {})))
    },
  })
  showPage(() => null, { topics: [{ id: 'T', description: 'Plans' }], screen: <Channel /> })
  write('Plans for June')
  await leave()
  await waitFor(() => expect(written()).toHaveLength(1))
  if (isLost) {
    answer()
    // The failure has to be on the page before the text is taken back, as this case is about
    // typing after a failed save.
    await screen.findByRole('alert')
  }
  write('Plans')
  await leave()
  // In the other case the first save is still open when the field is left for the second time, so
  // the second PUT has to wait for this answer.
  if (!isLost) answer()
  await waitFor(() => expect(written()[1]).toBe('PUT /topics/T {"description":"Plans"}'))
  // One that is never answered would hold up the next save of this channel.
  await act(async () => answer())
})

it('saves one text after the other, and keeps what is typed meanwhile or was refused', async () => {
  let stored = 'Old'
  const read = async () => ({ id: 't', description: stored }) as Topic
  vi.spyOn(topicsApi, 'get').mockImplementation(read)
  vi.spyOn(topicsApi, 'list').mockImplementation(async () => [await read()])
  // Holds one function for each update, in the order of the calls. Calling it without an argument
  // accepts the text, and calling it with an error refuses it.
  const ends: ((failure?: Error) => void)[] = []
  const update = vi.spyOn(topicsApi, 'update').mockImplementation(
    (_id, { description = '' }) =>
      new Promise((resolve, reject) =>
        ends.push((failure) => {
          if (failure) return reject(failure)
          // Changes only when an update is accepted, so the read before the next save finds the
          // last text that got through.
          stored = description
          return resolve({} as Topic)
        }),
      ),
  )
  showPage(() => null, { topics: [{ id: 't', description: 'Old' }], screen: <Channel /> })
  write(' First ')
  await leave()
  // Typed while "First" is still being saved; the end of that save must not replace it.
  write('Second')
  await act(async () => ends[0]!())
  expect(field().value).toBe('Second')
  await leave()
  write('Third')
  await leave()
  // "Third" has been left too, but it waits until the save of "Second" ends. The spaces around
  // "First" were cut off before it was sent.
  expect(update.mock.calls.map(([, change]) => change.description)).toEqual(['First', 'Second'])
  await act(async () => ends[1]!())
  await act(async () => ends[2]!(new Error('Too long')))
  expect(screen.getByRole('alert').textContent).toBe('Too long')
  expect(field().value).toBe('Third')
  // Leaving the field again tries the refused text once more: First, Second, Third and Third again
  // make four calls.
  await leave()
  expect(update).toHaveBeenCalledTimes(4)
  await act(async () => ends[3]!(new Error('Too long')))
  fireEvent.keyDown(field(), { key: 'Escape' })
  // "Second" is the last text that was accepted, so that is what the field goes back to, and the
  // error goes with the draft.
  expect(field().value).toBe('Second')
  expect(screen.queryByRole('alert')).toBeNull()
})

it.each([
  ['Keep mine', 'Plans for June'],
  ['Take theirs', 'Plans for May'],
])('asks before it replaces what somebody else has written meanwhile: %s', async (decision, kept) => {
  // What the backend holds. The reads are functions, so each one gives the value of that moment.
  let description = 'Plans'
  const { written } = playBackend({
    'GET /topics': () => [{ id: 'T', description }],
    'GET /topics/T': () => ({ id: 'T', description }),
    'PUT /topics/T': () => {
      description = 'Plans for June'
      return {}
    },
  })
  showPage(() => null, { topics: [{ id: 'T', description }], screen: <Channel /> })
  write('Plans for June')
  // Changes on the backend alone. The field began with "Plans" and only finds out through the read
  // that comes before its save.
  description = 'Plans for May'
  await leave()
  await screen.findByText(/^Somebody else has changed the description/)
  // Whoever closes the page has decided nothing.
  await act(async () => void window.dispatchEvent(new Event('pagehide')))
  // Neither leaving the field nor closing the page has sent anything, and the typed text is still
  // there.
  expect([written(), field().value]).toEqual([[], 'Plans for June'])
  fireEvent.click(screen.getByRole('button', { name: decision }))
  // Keeping mine sends one PUT over the other text; taking theirs sends none, as the server has
  // that text already.
  const saved = decision === 'Keep mine' ? ['PUT /topics/T {"description":"Plans for June"}'] : []
  await waitFor(() => expect([field().value, written()]).toEqual([kept, saved]))
})

it('keeps the text when an input method gives up one of its words', () => {
  playBackend()
  showPage(() => null, { topics: [{ id: 'T', description: 'Plans' }], screen: <Channel /> })
  write('Plans for M')
  fireEvent.keyDown(field(), { key: 'Escape', isComposing: true })
  expect(field().value).toBe('Plans for M')
  fireEvent.keyDown(field(), { key: 'Escape' })
  expect(field().value).toBe('Plans')
})
