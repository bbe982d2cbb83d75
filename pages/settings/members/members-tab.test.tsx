// @vitest-environment happy-dom
import { cleanup, fireEvent, screen, waitFor, within } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { usersApi } from '@/core/endpoints/users'
import { refuse } from '@/workspace/testing'
import { deletionText } from './group-dialogs'
import { inviteExpiryLabel } from './pending-invitations'
import { showSettings } from '../testing'

// Unmounting keeps one test's page out of the next one's queries; restoring undoes the spy on
// `usersApi`, which would otherwise answer for later tests too.
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

/**
 * The name is what matters: the code tells this group by 'Everyone', not by its id.
 */
const everyone = { id: 'E', name: 'Everyone' }
const shop = { id: 'S', name: 'Shop', description: 'Sells' }
/**
 * The id also serves as name and as the start of the email. `fields` is spread last, so it can
 * replace the groups or add `deactivated`.
 */
const person = (id: string, role: string, fields = {}) => ({
  id,
  name: id,
  email: `${id}@x.example`,
  role,
  groups: [everyone],
  created_at: '2025-01-05T12:00:00Z',
  ...fields,
})
/**
 * Each one covers a case: the viewer who owns the workspace, an active admin who is also in Shop,
 * a deactivated admin, and a plain member.
 */
const users = [
  person('me', 'owner'),
  person('Ann', 'admin', { groups: [everyone, shop] }),
  person('Bo', 'admin', { deactivated: true }),
  person('Cy', 'member'),
]
/**
 * Answers by method and path. Tests spread this and replace single entries, with a function where
 * the answer has to change between requests.
 */
const directory = { 'GET /users': users, 'GET /users/groups': [everyone, shop] }

const press = (name: string | RegExp) => fireEvent.click(screen.getByRole('button', { name }))
/**
 * Restricted to input elements, so a text area or another element under the same label is not
 * picked up.
 */
const type = (label: string, value: string) =>
  fireEvent.change(screen.getByLabelText(label, { selector: 'input' }), { target: { value } })
const choose = (name: string) => fireEvent.click(screen.getByRole('menuitem', { name }))

/** What each person's menu offers. */
async function readMenus() {
  // Waits for the list, because the query for the buttons below does not wait and would find none
  // on an unloaded page.
  await screen.findByText('4 members')
  const menus: Record<string, string[]> = {}
  for (const button of screen.queryAllByRole('button', { name: /^More actions/ })) {
    fireEvent.keyDown(button, { key: 'Enter' })
    // Keyed by the name that follows the prefix: 'More actions for Ann' becomes 'Ann'.
    menus[button.getAttribute('aria-label')!.slice('More actions for '.length)] = screen
      .getAllByRole('menuitem')
      .map((item) => item.textContent)
    // Closed before the next one opens, so that the menu items found belong to a single person.
    fireEvent.keyDown(screen.getByRole('menu'), { key: 'Escape' })
  }
  return menus
}

it('offers to each viewer what that viewer may do', async () => {
  const asMember = await showSettings('/settings/team-members', { role: 'member' }, directory)
  // The viewer has no entry at all: with nothing to offer, no menu button is drawn.
  expect(await readMenus()).toEqual({ Ann: ['Invite again'], Bo: ['Invite again'], Cy: ['Invite again'] })
  expect(screen.queryByRole('combobox')).toBeNull()
  // The list of invitations is not even requested for a plain member.
  expect(asMember.sent).not.toContain('GET /orgs/invites')
  // The first page has to go before the second is shown, or the queries would match both.
  cleanup()

  await showSettings('/settings/team-members', { role: 'owner' }, directory)
  // Ownership is offered for Ann alone: Bo is an admin too, but deactivated, and Cy is no admin.
  expect(await readMenus()).toEqual({
    me: ['Edit member'],
    Ann: ['Edit member', 'Invite again', 'Transfer ownership…'],
    Bo: ['Edit member', 'Invite again'],
    Cy: ['Edit member', 'Invite again'],
  })
  expect(screen.getAllByRole('combobox').map((role) => role.getAttribute('aria-label'))).toEqual(
    ['Ann', 'Bo', 'Cy'].map((name) => `Role for ${name}`),
  )
  // Spaces and upper case are ignored, and the '@' shows that emails are searched as well. The two
  // rows are the heading and Cy, while the total above stays at 4.
  type('Search members', ' CY@ ')
  expect(screen.getAllByRole('row')).toHaveLength(2)
  expect(screen.getByText('4 members')).toBeTruthy()
})

// Two addresses are sent, the second is refused, and the retry must send only that one.
it('invites nobody twice when an earlier attempt broke off in the middle', async () => {
  let isAway = true
  // `written()` already includes the request being answered. The first POST sees a length of 1 and
  // succeeds; the second sees 2 and is refused while `isAway` holds. The list of invitations is
  // empty before any POST and holds the first address afterwards.
  const { written } = await showSettings(
    '/settings/team-members',
    { role: 'admin' },
    {
      ...directory,
      'GET /orgs/invites': () =>
        written()
          .slice(0, 1)
          .map(() => ({ id: '1', email: 'one@x.example' })),
      'POST /orgs/invites': () =>
        written().length > 1 && isAway
          ? refuse(503, {})()
          : { invite: { id: `${written().length}`, email: 'somebody' }, invite_url: 'https://x.example/1' },
    },
  )
  await screen.findByText('4 members')
  press('Invite people')
  // Without an '@' this is turned down in the form, so it leaves no trace in the requests compared
  // at the end.
  type('Email address 1', 'nobody')
  press('Send invites')
  await screen.findByText('Please enter at least one valid email address')
  type('Email address 1', ' one@x.example ')
  press('Add another email')
  fireEvent.change(screen.getByLabelText('Email address 2'), { target: { value: 'two@x.example' } })
  press('Send invites')
  await screen.findByText('Failed to create invites. Please try again.')
  // The text can only come from the list of invitations, as typed values are not text content. It
  // shows that the list was reloaded after the failure.
  await screen.findByText('one@x.example')
  isAway = false
  press('Send invites')
  await screen.findByText('Invites sent!')
  // 'one' appears once and 'two' twice, refused and then repeated.
  expect(written()).toEqual(
    ['one', 'two', 'two'].map((name) => `POST /orgs/invites {"email":"${name}@x.example"}`),
  )
})

it('invites everybody of a pasted list', async () => {
  // The result list uses the invite id as its key, so each answer gets a different one.
  const invite = () => ({
    invite: { id: crypto.randomUUID(), email: 'somebody' },
    invite_url: 'https://x.example/1',
  })
  const answers = { ...directory, 'POST /orgs/invites': invite }
  const { written } = await showSettings('/settings/team-members', { role: 'admin' }, answers)
  await screen.findByText('4 members')
  press('Invite people')
  // Mixes the forms a mail program may give: a name with the address in angle brackets, a
  // semicolon, a line break and a bare address.
  const clipboardData = { getData: () => 'Ann <one@x.example>;\ntwo@x.example' }
  fireEvent.paste(screen.getByLabelText('Email address 1'), { clipboardData })
  press('Send invites')
  await screen.findByText('Invites sent!')
  expect(written()).toEqual(['one', 'two'].map((name) => `POST /orgs/invites {"email":"${name}@x.example"}`))
})

// The days are rounded to the nearest: 11 hours are 0.46 of a day and give today, 12 are 0.5 and
// give 1, 36 are 1.5 and give 2. Anything past is expired.
it.each([
  [-1, 'Expired'],
  [11, 'Expires today'],
  [12, 'Expires in 1 day'],
  [36, 'Expires in 2 days'],
])('an invitation with %s hours left reads: %s', (hours, label) => {
  // A fixed moment is passed in, so the result does not depend on the clock.
  const now = Date.parse('2026-05-01T00:00:00Z')
  expect(inviteExpiryLabel(new Date(now + hours * 3_600_000).toISOString(), now).label).toBe(label)
})

it('shows what failed in place of the list until that is dismissed', async () => {
  const { written, refreshed } = await showSettings(
    '/settings/team-members',
    { role: 'admin' },
    { ...directory, 'POST /users/Cy/reinvite': refuse(403, { error: 'Only for admins' }) },
  )
  await screen.findByText('4 members')
  fireEvent.keyDown(screen.getByRole('button', { name: 'More actions for Cy' }), { key: 'Enter' })
  choose('Invite again')
  await screen.findByText('Only for admins')
  // The message takes the place of the table, which comes back only after dismissal and without a
  // second request.
  expect(screen.queryByRole('table')).toBeNull()
  press('Dismiss')
  expect(screen.getByRole('table')).toBeTruthy()
  expect(written()).toEqual(['POST /users/Cy/reinvite'])
  // The viewer may have been an admin until a moment ago.
  expect(refreshed).toContain('user')
})

it('keeps the dialog of a member open until the member is deactivated', async () => {
  // Replaced as soon as the promise below is built, since its executor runs at once; calling it
  // later lets the request finish.
  let answer = () => {}
  await showSettings('/settings/team-members', { role: 'owner' }, directory)
  await screen.findByText('4 members')
  fireEvent.keyDown(screen.getByRole('button', { name: 'More actions for Cy' }), { key: 'Enter' })
  choose('Edit member')
  vi.spyOn(usersApi, 'setDeactivated').mockReturnValue(
    new Promise((resolve) => (answer = () => resolve(undefined))),
  )
  press('Deactivate')
  // Escape is pressed while the request is still open, and the dialog must ignore it.
  fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape' })
  expect(screen.getByRole('dialog')).toBeTruthy()
  answer()
  // Nothing closes the dialog but the end of the request.
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
})

// The request answers 500, yet the users read after it show Cy as deactivated, as if the change
// had gone through and only the reply was lost. The button can change its label only if a failure
// also leads to a new reading.
it('shows a member as deactivated also where the answer to that was lost', async () => {
  const { written } = await showSettings(
    '/settings/team-members',
    { role: 'owner' },
    {
      ...directory,
      'GET /users': () => [
        ...users.slice(0, 3),
        person('Cy', 'member', { deactivated: written().length > 0 }),
      ],
      'PUT /users/Cy/status': refuse(500, {}),
    },
  )
  await screen.findByText('4 members')
  fireEvent.keyDown(screen.getByRole('button', { name: 'More actions for Cy' }), { key: 'Enter' })
  choose('Edit member')
  press('Deactivate')
  expect(await screen.findByRole('button', { name: 'Reactivate' })).toBeTruthy()
})

it('keeps groups that were chosen and not saved when the member is deactivated', async () => {
  const { written } = await showSettings('/settings/team-members', { role: 'owner' }, directory)
  await screen.findByText('4 members')
  fireEvent.keyDown(screen.getByRole('button', { name: 'More actions for Cy' }), { key: 'Enter' })
  choose('Edit member')
  // Ticked but not saved, which is what has to keep the dialog open after the status has changed.
  fireEvent.click(screen.getByRole('switch', { name: /^Shop/ }))
  press('Deactivate')
  // Saving is disabled while the status is being sent, so the test waits for the busy mark to go.
  // The directory still answers with an active Cy, hence the unchanged label.
  await waitFor(() =>
    expect(screen.getByRole('button', { name: 'Deactivate' }).getAttribute('aria-busy')).toBeNull(),
  )
  press('Save changes')
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  expect(written()).toEqual([
    'PUT /users/Cy/status {"deactivated":true}',
    'PUT /users/Cy/groups {"group_ids":["E","S"]}',
  ])
})

it('leaves a member in the groups into which others have put them meanwhile, and everybody in Everyone', async () => {
  const support = { id: 'U', name: 'Support' }
  // Read by the answer at each request, so assigning to it later acts like a change made by
  // somebody else.
  let people = users
  const { written } = await showSettings(
    '/settings/team-members',
    { role: 'owner' },
    { 'GET /users': () => people, 'GET /users/groups': [everyone, shop, support] },
  )
  await screen.findByText('4 members')
  fireEvent.keyDown(screen.getByRole('button', { name: 'More actions for Cy' }), { key: 'Enter' })
  choose('Edit member')
  // Set after the dialog has opened: the switches do not know of Support, and only the reading
  // made on saving can find it.
  people = users.map((user) => (user.id === 'Cy' ? { ...user, groups: [everyone, support] } : user))
  expect(screen.getByRole<HTMLButtonElement>('switch', { name: 'Everyone' }).disabled).toBe(true)
  fireEvent.click(screen.getByRole('switch', { name: /^Shop/ }))
  press('Save changes')
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  // The latest groups come first and the one ticked here is appended. Without the new reading, U
  // would be missing.
  expect(written()).toEqual(['PUT /users/Cy/groups {"group_ids":["E","U","S"]}'])
})

/**
 * Opens a group's menu and picks an action. It waits for '2 groups', so answers that replace the
 * list must keep two. A plain member is enough as viewer here.
 */
async function openGroup(name: string, action: string, answers = {}) {
  const backend = await showSettings('/settings/groups', { role: 'member' }, { ...directory, ...answers })
  await screen.findByText('2 groups')
  fireEvent.keyDown(screen.getByRole('button', { name: `More actions for ${name}` }), { key: 'Enter' })
  choose(action)
  return backend
}

// Ann is in Shop, so choosing her takes her out, while choosing Cy puts him in. The first save
// fails on adding and the second has to do both.
it('changes of a group only what was edited', async () => {
  let isAway = true
  const { written } = await openGroup('Shop', 'Edit group', {
    'POST /users/groups/S/members': () => (isAway ? refuse(400, { error: 'Away' })() : {}),
  })
  fireEvent.click(screen.getByRole('option', { name: /^A.*Ann/ }))
  fireEvent.click(screen.getByRole('option', { name: /^C.*Cy/ }))
  press('Save changes')
  await within(screen.getByRole('dialog')).findByText('Away')
  isAway = false
  press('Save changes')
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  // The slice leaves out the refused first POST. No PUT appears, because the name and description
  // were not touched.
  expect(written().slice(1)).toEqual([
    'POST /users/groups/S/members {"user_ids":["Cy"]}',
    'DELETE /users/groups/S/members {"user_ids":["Ann"]}',
  ])
})

it('removes the description of a group, and asks where somebody else has written another', async () => {
  let groups: object[] = [everyone, shop]
  const { written } = await openGroup('Shop', 'Edit group', { 'GET /users/groups': () => groups })
  fireEvent.change(screen.getByLabelText('Description'), { target: { value: '' } })
  // Somebody else changes both fields, but only the description was edited here as well. So only
  // that one is a conflict, and the new name is taken over.
  groups = [everyone, { ...shop, name: 'Store', description: 'Sells and repairs' }]
  press('Save changes')
  await screen.findByText(/^Somebody else has changed the description/)
  // Nothing may be sent before the viewer has decided.
  expect(written()).toEqual([])
  press('Keep mine')
  press('Save changes')
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  // The kept description is the emptied one, sent as '' to remove the old text, next to the other
  // person's name.
  expect(written()).toEqual(['PUT /users/groups/S {"name":"Store","description":""}'])
})

it('gives the focus back to the button whose menu led to a dialog', async () => {
  await openGroup('Shop', 'Edit group')
  fireEvent.keyDown(await screen.findByRole('dialog'), { key: 'Escape' })
  const opener = await screen.findByRole('button', { name: 'More actions for Shop' })
  // Polled, since the focus may come back a moment after the dialog has gone.
  await waitFor(() => expect(document.activeElement).toBe(opener))
})

it('leaves everyone in the group of everyone', async () => {
  await openGroup('Everyone', 'Edit group')
  expect(screen.getByLabelText<HTMLInputElement>('Name').disabled).toBe(true)
  // No options means that there is no field for choosing people; the members appear as plain names
  // instead.
  expect(screen.queryByRole('option')).toBeNull()
  expect(within(screen.getByRole('dialog')).getByText('Cy')).toBeTruthy()
})

it('keeps a new group whose first members could not be added, and says so', async () => {
  // The group is created and answers with its id, then adding members to that id fails.
  const { written } = await showSettings(
    '/settings/groups',
    { role: 'member' },
    { ...directory, 'POST /users/groups': { id: 'N' }, 'POST /users/groups/N/members': refuse(500, {}) },
  )
  await screen.findByText('2 groups')
  press('New group')
  type('Name', ' Support ')
  fireEvent.click(screen.getByRole('option', { name: /Cy/ }))
  press('Create group')
  // The dialog closes despite the failure, so that pressing again cannot create the group twice.
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  expect(written()).toEqual([
    'POST /users/groups {"name":"Support"}',
    'POST /users/groups/N/members {"user_ids":["Cy"]}',
  ])
  // With the dialog gone, the message has to stand on the page.
  expect(screen.getByRole('alert').textContent).not.toBe('')
})

it('tells what is lost with a group', async () => {
  // The null stands for a list the server leaves empty; it has to be counted as 0.
  const usage = { projects: [{ name: 'A' }], topics: [{ title: 'b' }, { title: 'c' }], integrations: null }
  const { written } = await openGroup('Shop', 'Delete group', { 'GET /users/groups/S/usage': usage })
  await screen.findByText(
    "Deleting it will remove the group from 1 project, 2 channels, and 0 integrations. This can't be undone.",
  )
  // A kind with no entries gets no heading, though the sentence above still counts it.
  expect(screen.queryByText('Integrations')).toBeNull()
  press('Delete')
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  expect(written()).toEqual(['DELETE /users/groups/S'])
  // Without any known use, the text turns to the members, here in the singular.
  expect(deletionText(undefined, false, 1)).toMatch(/^This group has 1 member\./)
})
