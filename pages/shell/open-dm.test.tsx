// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import { createRef, type ReactNode, useState } from 'react'
import { type NavigateFunction, useNavigate } from 'react-router'
import { toast } from 'sonner'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useProfilePopover } from '@/chat/place/profile-popover'
import { dmsApi } from '@/core/endpoints/dms'
import { searchApi } from '@/core/endpoints/search'
import { usersApi } from '@/core/endpoints/users'
import type { DmConversation, OrgUser } from '@/core/records'
import { showPage } from '@/workspace/testing'
import { GlobalSearchDialog } from './search/global-search-dialog'
import { UserProfilePanel } from './user-profile-panel'

/**
 * Holds only a few fields of a user, hence the cast through unknown.
 */
const ada = { id: 'ada', name: 'Ada', email: 'ada@x.example', groups: [] } as unknown as OrgUser

// Gives the search and the profile the same person, so that both ways to a conversation start from
// ada.
beforeEach(() => {
  vi.spyOn(usersApi, 'list').mockResolvedValue([ada])
  vi.spyOn(usersApi, 'listGroups').mockResolvedValue([])
  vi.spyOn(searchApi, 'global').mockResolvedValue({
    data: { users: [{ id: 'ada', source: { name: 'Ada' } }], total: 1 },
    degraded: false,
  })
})
// The popover's store outlives a test, so it is closed by hand. Unmounting goes first, so that
// closing it redraws nothing, and the spies stay until the end.
afterEach(() => {
  cleanup()
  useProfilePopover.getState().close()
  vi.restoreAllMocks()
})

/**
 * The dialog is told from outside whether it is open. Without state of its own here, Escape would
 * only ask to close and the dialog would stay.
 */
function Search() {
  const [open, setOpen] = useState(true)
  return <GlobalSearchDialog open={open} onOpenChange={setOpen} field={createRef()} />
}

/**
 * The option appears only after the search has answered, so it is waited for, while the field is
 * there at once.
 */
const fromSearch = async () => {
  fireEvent.change(screen.getByRole('combobox'), { target: { value: 'Ada' } })
  fireEvent.click(await screen.findByRole('option', { name: /Ada/ }))
}
const fromProfile = async () => fireEvent.click(await screen.findByRole('button', { name: 'Message' }))

const close = () => fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape' })

// Each row has what is drawn, how the conversation is chosen and how the user leaves before it
// opens: by closing the search, or by going to another page.
test.each<[string, ReactNode, () => Promise<unknown>, (go: NavigateFunction) => unknown]>([
  ['closes the search', <Search key="search" />, fromSearch, close],
  ['goes on beside a profile', <UserProfilePanel key="profile" />, fromProfile, (go) => go('/topics/c')],
])('whoever %s before a conversation opens stays where they are', async (_case, place, choose, leave) => {
  // The promise stays open until the test calls answer, which leaves time to go away between the
  // choice and the reply. Its executor runs at once, so answer is set before anything is clicked.
  let answer!: (dm: DmConversation) => void
  vi.spyOn(dmsApi, 'createOrOpen').mockReturnValue(new Promise((resolve) => (answer = resolve)))
  useProfilePopover.getState().openProfile('ada')
  const { value: navigate, path } = showPage(useNavigate, { path: '/topics/b', screen: place })
  await choose()
  await act(async () => leave(navigate()))
  // Taken after leaving and before the reply, so it is the place the user chose: /topics/c in the
  // row with the profile. A late navigation to conversation d would change it.
  const left = path()
  await act(async () => answer({ id: 'd', participant_user_ids: ['ada'] } as DmConversation))
  expect(path()).toBe(left)
})

test('a conversation that the search can’t open is no click without an answer', async () => {
  // Keeps what is logged about the failure out of the test's output.
  vi.spyOn(console, 'error').mockReturnValue()
  const tell = vi.spyOn(toast, 'error').mockReturnValue('')
  vi.spyOn(dmsApi, 'createOrOpen').mockRejectedValue(new Error('They have left'))
  showPage(() => null, { screen: <Search /> })
  await fromSearch()
  // The rejection is handled some time after the click, so the message can't be expected at once.
  await vi.waitFor(() => expect(tell).toHaveBeenCalled())
  // The reason in the error has to reach the user as the description, below a fixed title.
  expect(tell.mock.lastCall).toMatchObject([
    "Couldn't open the conversation",
    { description: 'They have left' },
  ])
})
