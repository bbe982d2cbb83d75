// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { AuthContext, type AuthContextValue } from '@/core/accounts/auth-provider'
import { showPage } from '@/workspace/testing'
import { CodeStep } from './register-steps'

afterEach(cleanup)

it('goes on with the address that is being verified, not with another one', async () => {
  // Replaced by the promise's own resolver as soon as verifySignup is called, so the test decides
  // when the answer arrives.
  let verify = () => {}
  const account = { verifySignup: () => new Promise<void>((resolve) => (verify = resolve)) }
  const [onVerified, onChangeEmail] = [vi.fn(), vi.fn()]
  showPage(() => null, {
    screen: (
      <AuthContext value={account as unknown as AuthContextValue}>
        <CodeStep email="me@x.example" pendingId="p" onKnown={vi.fn()} {...{ onVerified, onChangeEmail }} />
      </AuthContext>
    ),
  })
  // Full-width digits and a space: the field has to turn them into 123456, or the submit button
  // stays disabled at fewer than six digits.
  fireEvent.change(screen.getByLabelText('Verification code'), { target: { value: '１２３ 456' } })
  fireEvent.click(screen.getByRole('button', { name: 'Verify email' }))
  // Verification is still pending here, so this button must be disabled and the click must do
  // nothing.
  fireEvent.click(screen.getByRole('button', { name: 'Use a different email' }))
  await act(async () => verify())
  expect([onVerified.mock.calls.length, onChangeEmail.mock.calls.length]).toEqual([1, 0])
})
