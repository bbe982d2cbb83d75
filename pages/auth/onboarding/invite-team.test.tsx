// @vitest-environment happy-dom
import { cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { AuthContext, type AuthContextValue } from '@/core/accounts/auth-provider'
import { ThemeModeProvider } from '@/core/theme/theme-mode'
import { playBackend, refuse, showPage } from '@/workspace/testing'
import { InviteTeam } from './invite-team'

afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it('invites nobody twice when an earlier attempt broke off in the middle', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  let isAway = true
  const { written } = playBackend({
    'POST /orgs/invites': () =>
      written().length > 1 && isAway
        ? refuse(503, {})()
        : { invite: { id: `${written().length}`, email: 'somebody' }, invite_url: 'https://x.example/1' },
  })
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
  fireEvent.change(screen.getByLabelText('Email address 1'), {
    target: { value: 'one@x.example, two@x.example' },
  })
  const send = () => fireEvent.click(screen.getByRole('button', { name: 'Send Invites' }))
  send()
  await screen.findByText('Failed to create invites. Please try again.')
  isAway = false
  send()
  await screen.findByText('Invites sent!')
  expect(written()).toEqual(
    ['one', 'two', 'two'].map((name) => `POST /orgs/invites {"email":"${name}@x.example"}`),
  )
})
