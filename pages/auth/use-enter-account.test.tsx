// @vitest-environment happy-dom
import { act, cleanup, render } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { AuthContext, type AuthContextValue } from '@/core/accounts/auth-provider'
import type { SignInResult } from '@/core/accounts/sign-in'
import { useEnterAccount } from './use-enter-account'

afterEach(cleanup)

it.each([true, false])('signs nobody in who has left the page meanwhile: still there %s', async (isThere) => {
  // Stands in for the auth provider's own method, so the number of its calls shows whether the
  // sign-in went ahead.
  const completeMfaSignIn = vi.fn(async () => {})
  let enter!: ReturnType<typeof useEnterAccount>
  const Page = () => {
    enter = useEnterAccount()
    return null
  }
  const { unmount } = render(
    <MemoryRouter>
      <AuthContext value={{ completeMfaSignIn } as unknown as AuthContextValue}>
        <Page />
      </AuthContext>
    </MemoryRouter>,
  )
  // The function taken from the last render outlives the page, as it does when a request answers
  // after the user has gone.
  if (!isThere) unmount()
  // An empty result is enough: the counts that are read from it fall back to 0.
  await act(() => enter({} as SignInResult, 'password', 'me@x.example'))
  expect(completeMfaSignIn).toHaveBeenCalledTimes(Number(isThere))
})
