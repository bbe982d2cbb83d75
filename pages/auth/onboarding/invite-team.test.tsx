// @vitest-environment happy-dom
import { cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { AuthContext, type AuthContextValue } from '@/core/accounts/auth-provider'
import { ThemeModeProvider } from '@/core/theme/theme-mode'
import { playBackend, refuse, showPage } from '@/workspace/testing'
import { InviteTeam } from './invite-team'

// The spies and replaced globals outlive a test unless they are undone, and so does the rendered
// page.
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/**
 * The cast allows an account with just the two fields that rendering reads. Actions that call the
 * context's functions, such as skipping, would need them added.
 */
const showInviteTeam = () => {
  const account = { workspaces: [], dbUser: null } as unknown as AuthContextValue
  showPage(() => null, {
    screen: (
      <AuthContext value={account}>
        <ThemeModeProvider>
          <InviteTeam />
        </ThemeModeProvider>
      </AuthContext>
    ),
  })
}

it('invites nobody twice when an earlier attempt broke off in the middle', async () => {
  // The refused request is logged by the form; the mock keeps that expected error out of the test
  // output.
  vi.spyOn(console, 'error').mockReturnValue()
  let isAway = true
  // The first invite succeeds and the second is refused as long as `isAway` holds.
  const { written } = playBackend({
    'POST /orgs/invites': () =>
      written().length > 1 && isAway
        ? refuse(503, {})()
        : { invite: { id: `${written().length}`, email: 'somebody' }, invite_url: 'https://x.example/1' },
  })
  showInviteTeam()
  fireEvent.change(screen.getByLabelText('Email address 1'), {
    target: { value: 'one@x.example, two@x.example' },
  })
  const send = () => fireEvent.click(screen.getByRole('button', { name: 'Send Invites' }))
  send()
  await screen.findByText('Failed to create invites. Please try again.')
  isAway = false
  send()
  await screen.findByText('Invites sent!')
  // "two" appears twice because its first request was refused. "one" went through on the first
  // attempt and must not be sent again.
  expect(written()).toEqual(
    ['one', 'two', 'two'].map((name) => `POST /orgs/invites {"email":"${name}@x.example"}`),
  )
})

it('keeps what is no address of a pasted list, and says so before anybody is invited', async () => {
  // No routes are needed, since nothing may be written in this test.
  const { written } = playBackend({})
  showInviteTeam()
  // Mixes a name with an address in angle brackets, an entry without "@", and both a comma and a
  // line break as separators.
  const clipboardData = { getData: () => 'Ann Lee <ann@x.example>, bob.x.example\ncy@x.example' }
  fireEvent.paste(screen.getByLabelText('Email address 1'), { clipboardData })
  fireEvent.click(screen.getByRole('button', { name: 'Send Invites' }))
  await screen.findByText('This is no email address')
  const rows = screen.getAllByRole<HTMLInputElement>('textbox')
  // Each entry gets its own row in the pasted order. The name around Ann's address is gone, while
  // the faulty entry stays as typed for the user to correct.
  expect(rows.map(({ value }) => value)).toEqual(['ann@x.example', 'bob.x.example', 'cy@x.example'])
  // One bad row holds back the two good ones as well.
  expect(written()).toEqual([])
})
