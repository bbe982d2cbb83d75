// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { refuse } from '@/workspace/testing'
import { showSettings } from '../testing'

afterEach(cleanup)

/**
 * A name given as a string must match in full, so "Delete" finds the button of the dialog and not
 * "Delete MAIL" in a row.
 */
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))
/**
 * Returns all fields with the label, because the dialog for adding shows a name and a value for
 * each missing secret; `place` in `type` picks one.
 */
const fields = (label: string) => screen.getAllByLabelText<HTMLInputElement>(label, { selector: 'input' })
const type = (label: string, value: string, place = 0) =>
  fireEvent.change(fields(label)[place]!, { target: { value } })

/**
 * As the service lists them, without values. Those have addresses of their own, which makes each
 * reading of a value visible in `sent`.
 */
const secrets = [
  { id: '1', name: 'MAPS', created_at: '2025-01-05T12:00:00Z', last_used_at: null },
  { id: '2', name: 'MAIL', created_at: '2025-01-05T12:00:00Z' },
]
const answers = {
  'GET /keys': secrets,
  'GET /keys/1/value': { value: 'the maps value' },
  'GET /keys/2/value': { value: 'the mail value' },
}
const reads = (sent: string[]) => sent.filter((call) => call.endsWith('/value'))

it('shows one value at a time, and nothing of those that are hidden', async () => {
  const writeText = vi.fn<(text: string) => Promise<void>>().mockResolvedValue()
  vi.stubGlobal('navigator', { clipboard: { writeText } })
  const { sent } = await showSettings('/settings/secrets', {}, answers)
  // Counts the rows whose value is masked. The mask has sixteen dots whatever the length of the
  // value.
  const hidden = () => screen.queryAllByText('•'.repeat(16)).length
  fireEvent.click(await screen.findByRole('button', { name: 'Copy MAPS' }))
  await waitFor(() => expect(writeText).toHaveBeenCalledWith('the maps value'))
  await screen.findByRole('button', { name: 'Copied' })
  // Copying must not reveal anything: both rows are still masked.
  expect(hidden()).toBe(2)
  press('Show MAPS')
  await screen.findByText('the maps value')
  press('Show MAIL')
  await screen.findByText('the mail value')
  // Showing MAIL has hidden MAPS again, so one mask is left. MAPS was copied and then shown but
  // read once, as the value fetched for copying was kept.
  expect([hidden(), reads(sent)]).toEqual([1, ['GET /keys/1/value', 'GET /keys/2/value']])
  // Another window has replaced one.
  const newValue = JSON.stringify({ keys: [queryKeys.secrets.list('W')] })
  // Browsers send storage events to the other windows and not to the one that writes, so the
  // message of another window is dispatched by hand.
  act(() => void window.dispatchEvent(new StorageEvent('storage', { key: 'orvel:outdated', newValue })))
  expect(hidden()).toBe(2)
  // The role given here is the default one, which may neither edit nor delete.
  expect(screen.queryByRole('button', { name: /^(Edit|Delete)/ })).toBeNull()
})

it('stays until every secret that something waits for is there', async () => {
  // While this is set, the first secret is accepted and the second refused: the request being
  // answered is already counted in `written()`, which gives 1 for A and 2 for B.
  let isFull = true
  const refused = 'POST /keys'
  const { sent, written } = await showSettings(
    '/settings/secrets?keys=A, ,B',
    {},
    { ...answers, [refused]: () => (isFull && written().length > 1 ? refuse(507, { error: 'Full' })() : {}) },
  )
  await screen.findByText('A, B')
  // The blank between the commas of "A, ,B" has been dropped and gives no row.
  expect(fields('Name').map(({ value }) => value)).toEqual(['A', 'B'])
  // Blanks alone do not count as a value, and B has none at all, so nothing may be sent yet.
  type('Value', '  ')
  press('Add Secret')
  screen.getByText('Value is required for all secrets')
  type('Value', 'one')
  type('Value', 'two', 1)
  press('Add Secret')
  await screen.findByText('Full')
  // A is stored and has left the form. Sending again must carry B alone, with the value typed
  // before.
  expect(fields('Value').map(({ value }) => value)).toEqual(['two'])
  isFull = false
  press('Add Secret')
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  // Each text holds the inner part of a JSON body, from the name to the value. A went out once,
  // and B twice because of the refusal.
  expect(written()).toEqual(
    ['A","value":"one', 'B","value":"two', 'B","value":"two'].map((pair) => `POST /keys {"name":"${pair}"}`),
  )
  // Nothing was read between the first two, during which the page could have gone to another workspace.
  expect(sent.indexOf(written()[1]!) - sent.indexOf(written()[0]!)).toBe(1)
})

it('sends of an edited secret what has changed, and lets other screens know of its name', async () => {
  const { written } = await showSettings('/settings/secrets', { role: 'admin' }, answers)
  const names = queryKeys.secrets.list('W')
  // Stands for another screen that has already cached the names of the workspace.
  act(() => void queryClient.setQueryData(names, ['MAPS', 'MAIL']))
  fireEvent.click(await screen.findByRole('button', { name: 'Edit MAPS' }))
  press('Save Changes')
  screen.getByText('No changes to save')
  type('Name', 'ROUTES')
  press('Save Changes')
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  expect(written()).toEqual(['PUT /keys/1 {"name":"ROUTES"}'])
  // `fetchQuery` calls its function only if the cached entry is stale. The new list can therefore
  // arrive only because saving has marked the names as outdated.
  await queryClient.fetchQuery({ queryKey: names, queryFn: async () => ['ROUTES', 'MAIL'] })
  expect(queryClient.getQueryData(names)).toEqual(['ROUTES', 'MAIL'])

  // The first press opens the question, the second confirms it.
  press('Delete MAIL')
  press('Delete')
  await waitFor(() => expect(written()).toContain('DELETE /keys/2'))
})

it('no longer shows a secret that somebody else has deleted meanwhile', async () => {
  let held = secrets
  await showSettings(
    '/settings/secrets',
    { role: 'admin' },
    { 'GET /keys': () => held, 'DELETE /keys/2': refuse(404, { error: 'There is no such secret.' }) },
  )
  fireEvent.click(await screen.findByRole('button', { name: 'Delete MAIL' }))
  // Changed after the row was drawn and before the deletion is confirmed, so the page still offers
  // a secret that the service no longer has.
  held = secrets.slice(0, 1)
  press('Delete')
  await screen.findByText('There is no such secret.')
  // The row goes although the deletion was refused, because the list is read again after a failure
  // too.
  await waitFor(() => expect(screen.queryByText('MAIL')).toBeNull())
})

it('takes no value for the latest, and no secret for missing, where only an answer got lost', async () => {
  const held = [...secrets]
  let value = 'old'
  const { sent } = await showSettings(
    '/settings/secrets',
    { role: 'admin' },
    {
      'GET /keys': () => [...held],
      'GET /keys/1/value': () => ({ value }),
      'PUT /keys/1': () => {
        // The new value is stored before the error is thrown, as when the connection breaks after
        // the service has done its work.
        value = 'new'
        throw new TypeError('Failed to fetch')
      },
      'POST /keys': () => {
        // Likewise kept by the service although the page is told of a network error.
        held.push({ ...secrets[1]!, id: '3', name: 'BANK' })
        throw new TypeError('Failed to fetch')
      },
    },
  )
  fireEvent.click(await screen.findByRole('button', { name: 'Show MAPS' }))
  await screen.findByText('old')
  press('Edit MAPS')
  type('New Value (leave empty to keep current)', 'new')
  press('Save Changes')
  await screen.findByText(/Network error/)
  press('Cancel')
  // "old" was on show before the edit. It must be hidden even though the update seemed to fail, as
  // the service may have taken the new value.
  expect(screen.queryByText('old')).toBeNull()

  press('Add secret')
  type('Name', 'BANK')
  type('Value', 'mine')
  press('Add Secret')
  await screen.findByText(/Network error/)
  press('Cancel')
  // Appears without a further request to add it, so the list was read again after the failure.
  await screen.findByText('BANK')
  // One PUT and one POST: a write whose outcome is unknown is not repeated by itself.
  expect(sent.filter((call) => /^(PUT|POST)/.test(call))).toHaveLength(2)
})

it('takes a new name for saved that has arrived, though the answer to that got lost', async () => {
  let held = secrets
  const { written } = await showSettings(
    '/settings/secrets',
    { role: 'admin' },
    {
      'GET /keys': () => held,
      'PUT /keys/1': () => {
        // From here on the list tells of the new name, while the dialog has seen nothing but an
        // error.
        held = [{ ...secrets[0]!, name: 'ROUTES' }]
        throw new TypeError('Failed to fetch')
      },
    },
  )
  fireEvent.click(await screen.findByRole('button', { name: 'Edit MAPS' }))
  type('Name', 'ROUTES')
  press('Save Changes')
  await screen.findByText(/Network error/)
  // Waits until the list has been read again. Pressing sooner would find the old name saved and
  // send the change a second time.
  await screen.findByText('ROUTES')
  press('Save Changes')
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  // The second press closed the dialog without a request, because the name typed and the name
  // saved had become the same.
  expect(written()).toHaveLength(1)
})

it('shows the name that somebody else has given a secret to whoever takes theirs', async () => {
  let held = secrets
  await showSettings('/settings/secrets', { role: 'admin' }, { 'GET /keys': () => held })
  fireEvent.click(await screen.findByRole('button', { name: 'Edit MAPS' }))
  type('Name', 'MINE')
  // Set after the dialog opened with MAPS. On saving there are then three names: MAPS at the
  // start, MINE in the form and THEIRS at the service, and the user has to choose.
  held = secrets.map((secret) => (secret.name === 'MAPS' ? { ...secret, name: 'THEIRS' } : secret))
  press('Save Changes')
  fireEvent.click(await screen.findByRole('button', { name: 'Take theirs' }))
  expect(fields('Name')[0]?.value).toBe('THEIRS')
})
