// @vitest-environment happy-dom
import { cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import { toast } from 'sonner'
import { afterEach, expect, it, vi } from 'vitest'
import { refuse } from '@/workspace/testing'
import { showSettings } from './testing'

// Besides unmounting, this puts the real toast.error back after the test that spies on it. A test
// that has already unmounted its page may come through here too, since a second cleanup finds
// nothing to do.
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

/**
 * Both helpers query the document at each call, so they show its present state. getByRole throws
 * unless exactly one element matches, which also proves that the page has a single heading of
 * level 1.
 */
const title = () => screen.getByRole('heading', { level: 1 }).textContent
const save = () => screen.getByRole<HTMLButtonElement>('button', { name: 'Save changes' })

// The first row names a section that does not exist, so even an owner lands on Account. The two
// usage rows show that the same address depends on the role.
it.each([
  ['nope', 'owner', 'Account'],
  ['help', 'member', 'Help & Support'],
  ['team-members', 'member', 'Team Members'],
  ['groups', 'member', 'Groups'],
  ['secrets', 'member', 'Secrets'],
  ['memory-groups', 'member', 'Memory Systems'],
  ['usage', 'member', 'Account'],
  ['audit-logs', 'member', 'Account'],
  ['workspace-details', 'member', 'Account'],
  ['usage', 'admin', 'Usage'],
] as const)('/settings/%s shows a %s the section %s', async (section, role, shown) => {
  const { path, sent } = await showSettings(`/settings/${section}`, { role })
  // No row asks for the account section itself, so the heading Account always means a redirect
  // here: usage for a member ends at /settings/account, for an admin it stays at /settings/usage.
  const isRefused = shown === 'Account'
  expect([title(), path()]).toEqual([shown, `/settings/${isRefused ? 'account' : section}`])
  // A refused section must not have asked the backend for anything before the redirect. The other
  // rows compare an empty list with itself, because a section that is shown may load its data.
  expect(isRefused ? sent : []).toEqual([])
})

it('leaves a section at once when the right to it is lost', async () => {
  const { become, path } = await showSettings('/settings/workspace-details', { role: 'admin' })
  expect(title()).toBe('Details')
  // The router keeps its location through this rerender, so the path below can change only by the
  // redirect of the page itself.
  await become({ role: 'member' })
  expect([title(), path()]).toEqual(['Account', '/settings/account'])
})

it('over another page offers the sections by itself, and only those that the viewer may see', async () => {
  // This path falls to the catch-all route and does not begin with the settings address, so the
  // page keeps its section in state instead of in the address.
  const { become } = await showSettings('/p/1', { role: 'admin' })
  const tabs = () => screen.getAllByRole('tab').map((tab) => tab.textContent)
  expect(tabs()).toHaveLength(12)
  fireEvent.mouseDown(screen.getByRole('tab', { name: 'Details' }))
  expect(title()).toBe('Details')
  // The chosen tab is still Details in the state, but the viewer may no longer see it, so the page
  // falls back to Account and three tabs go.
  await become({ role: 'member' })
  expect(title()).toBe('Account')
  expect(tabs()).toHaveLength(9)
})

it('saves what differs, and keeps what was typed when that fails', async () => {
  let isRefused = true
  // The answer is a function that reads isRefused at each request, so flipping the variable later
  // lets the next save through without another backend.
  const answers = { 'PATCH /auth/me': () => (isRefused ? refuse(400, { error: 'Too long' })() : {}) }
  const { written, refreshed, become } = await showSettings('/settings/account', {}, answers)
  const name = screen.getByLabelText<HTMLInputElement>('Display name')
  // Trimmed, this equals the stored name Me, so nothing differs and there is nothing to save.
  fireEvent.change(name, { target: { value: ' Me ' } })
  expect(save().disabled).toBe(true)
  fireEvent.change(name, { target: { value: 'Ann ' } })
  fireEvent.click(save())
  await screen.findByText('Too long')
  expect(name.value).toBe('Ann ')

  isRefused = false
  fireEvent.click(save())
  await screen.findByRole('button', { name: 'Saved' })
  // Only the changed field is sent, and without the trailing space. The refused attempt was
  // written as well, hence the look at the last entry.
  expect(written().at(-1)).toBe('PATCH /auth/me {"name":"Ann"}')
  // One entry after two attempts: a refused save does not read the account again.
  expect(refreshed).toEqual(['user'])
  // Typing goes on before the saved name comes back with the account. The arrival of Ann must not
  // overwrite it, but once the account holds Ann B too, nothing is unsaved and a later change from
  // elsewhere may fill the field.
  fireEvent.change(name, { target: { value: 'Ann B' } })
  await become({ name: 'Ann' })
  expect(name.value).toBe('Ann B')
  await become({ name: 'Ann B' })
  await become({ name: 'Changed elsewhere' })
  expect(name.value).toBe('Changed elsewhere')
})

const type = (label: string, value: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value } })

// The last entry of a row does the sending. It is a function because its queries need the page,
// which is rendered only when the test runs.
it.each<[string, string, string, () => unknown]>([
  [
    'account',
    'PATCH /auth/me',
    'Failed to save changes',
    () => {
      type('Display name', 'Ann')
      fireEvent.click(save())
    },
  ],
  [
    'account',
    'POST /auth/me/profile-image',
    'Failed to upload profile image',
    () =>
      fireEvent.change(document.querySelector('input[type=file]')!, {
        target: { files: [new File(['x'], 'me.png', { type: 'image/png' })] },
      }),
  ],
  [
    'help',
    'POST /support/contact',
    'Failed to send message',
    () => {
      type('Subject', 'Help')
      type('Message', 'It broke.')
      fireEvent.click(screen.getByRole('button', { name: 'Send message' }))
    },
  ],
])('tells whoever has left /settings/%s that %s was refused: %s', async (section, call, failure, send) => {
  const tell = vi.spyOn(toast, 'error').mockReturnValue('')
  await showSettings(`/settings/${section}`, {}, { [call]: refuse(400, { error: 'Too long' }) })
  send()
  // The page goes in the same turn as the request was sent, before the refusal can arrive. No
  // component is left to show the error, so it has to reach the viewer as a toast.
  cleanup()
  await waitFor(() => expect(tell.mock.lastCall).toMatchObject([failure, { description: 'Too long' }]))
})

it('sends no picture that the service would refuse, and shows one at once', async () => {
  const { written, sent } = await showSettings(
    '/settings/account',
    {},
    { 'POST /auth/me/profile-image': { profile_image_url: 'me.webp' } },
  )
  const choose = (name: string, size: number, type: string) => {
    const file = new File([new Uint8Array(size)], name, { type })
    fireEvent.change(document.querySelector('input[type=file]')!, { target: { files: [file] } })
  }
  // At 6,291,456 bytes the picture is over the limit, while its type is fine. The text file after
  // it is small, so each of the two meets only one objection.
  choose('big.png', 6 * 1024 * 1024, 'image/png')
  expect(screen.getByRole('alert').textContent).toBe('Image must be 5MB or smaller')
  choose('notes.txt', 10, 'text/plain')
  expect(screen.getByRole('alert').textContent).toBe('Invalid image type. Use JPEG, PNG, GIF, or WEBP')
  expect(sent).toEqual([])
  // The type is left empty, as a browser does for a file it can't classify, and the picture is
  // still accepted.
  choose('me.webp', 10, '')
  await screen.findByRole('button', { name: 'Remove' })
  fireEvent.click(await screen.findByRole('button', { name: 'Remove' }))
  // The pattern would also match a label such as Removing, so the wait ends when the button is
  // gone and not when it is merely renamed.
  await waitFor(() => expect(screen.queryByRole('button', { name: /^Remov/ })).toBeNull())
  expect(written()).toEqual(['POST /auth/me/profile-image', 'DELETE /auth/me/profile-image'])
})

it('reads the account for a new picture of which the service tells no address', async () => {
  const { refreshed } = await showSettings(
    '/settings/account',
    {},
    { 'POST /auth/me/profile-image': () => null },
  )
  const files = [new File(['x'], 'me.png', { type: 'image/png' })]
  fireEvent.change(document.querySelector('input[type=file]')!, { target: { files } })
  await waitFor(() => expect(refreshed).toEqual(['user']))
})

it('applies the look at once', async () => {
  await showSettings('/settings/appearance')
  fireEvent.click(screen.getByRole('button', { name: 'Apply Blueprint theme' }))
  fireEvent.click(screen.getByRole('button', { name: 'Apply Compact spacing' }))
  fireEvent.mouseDown(screen.getByRole('tab', { name: 'Dark' }))
  // className is copied as a string at this moment, so it has to be read after the three choices.
  const { className, dataset } = document.documentElement
  expect([className, dataset.colorTheme, dataset.spacing]).toEqual(['dark', 'blueprint', 'compact'])
})
