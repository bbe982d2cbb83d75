// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { registerPasskey } from '@/auth/passkeys'
import { getCustomAuthSessions } from '@/core/accounts/sessions'
import { refuse } from '@/workspace/testing'
import { showSettings } from '../testing'

afterEach(cleanup)

/**
 * Restricted to inputs, so that another element with the same label, such as a button, is not
 * taken for the field.
 */
const type = (label: string, value: string) =>
  fireEvent.change(screen.getByLabelText(label, { selector: 'input' }), { target: { value } })
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))

it('asks for the password before each removal of a passkey, and sends its token once', async () => {
  const passkeys = ['Laptop', 'Phone'].map((name) => ({ id: name, name }))
  // Numbers the tokens, so that one used twice would show in the headers compared below.
  let tokens = 0
  const { sent } = await showSettings(
    '/settings/security',
    {},
    {
      'GET /auth/me/security': () => ({ passkeys }),
      'POST /auth/me/step-up': () => ({ step_up_token: `token ${++tokens}` }),
    },
  )
  // `sent` is compared by method and path, so the headers need a spy of their own. It calls
  // through to the fetch in place, and the answers above go on working.
  const requests = vi.spyOn(globalThis, 'fetch')
  for (const name of ['Laptop', 'Phone']) {
    fireEvent.click(await screen.findByRole('button', { name: `Remove ${name}` }))
    // Pressed with the password still empty. This must send nothing, which the count of POST
    // requests at the end confirms.
    press('Confirm')
    type('Password', 'secret')
    press('Confirm')
    await waitFor(() => expect(sent).toContain(`DELETE /auth/me/passkeys/${name}`))
  }
  // Requests without the header yield an empty array, which `flatMap` drops, so the tokens are
  // left in the order in which they were sent.
  const stepUps = requests.mock.calls.flatMap(
    ([, init]) => new Headers(init?.headers).get('X-Step-Up-Token') ?? [],
  )
  expect(stepUps).toEqual(['token 1', 'token 2'])
  // One step-up for each of the two passkeys, and none for the presses without a password.
  expect(sent.filter((call) => call.startsWith('POST'))).toHaveLength(2)
})

it('changes the password and goes on with the new tokens', async () => {
  let isWrong = true
  const { written } = await showSettings(
    '/settings/security',
    {},
    {
      'GET /auth/me/security': { passkeys: [{ id: 'a', name: 'Laptop' }] },
      'POST /auth/me/step-up': () =>
        isWrong ? refuse(403, { error: 'Not your password' })() : { step_up_token: 'once' },
      'POST /auth/me/password': { token: 'new', refresh_token: 'newer' },
    },
  )
  await screen.findByText('Laptop')
  press('Change')
  const isOffered = () => !screen.getByRole<HTMLButtonElement>('button', { name: 'Save' }).disabled
  type('Current password', 'old')
  // The first has eight characters with a small and a capital letter, a digit and a space. Each of
  // the others misses one thing: the capital, anything besides letters and digits, or the eighth
  // character.
  const offers = ['aB3 efgh', 'ab3 efgh', 'aB3defgh', 'aB3 efg'].map((password) => {
    type('New password', password)
    type('Confirm new password', password)
    return isOffered()
  })
  expect(offers).toEqual([true, false, false, false])
  // Both fields still hold "aB3 efg" from the last round, so changing one of them alone makes them
  // differ.
  type('New password', 'aB3 efgh')
  expect([isOffered(), screen.queryByText("Passwords don't match") !== null]).toEqual([false, true])
  type('Confirm new password', 'aB3 efgh')
  press('Save')
  await screen.findByText('Not your password')
  // The dialog has stayed open with its fields filled, so the second press needs no typing.
  isWrong = false
  press('Save')
  await screen.findByText('Password changed successfully.')
  // The last request is looked at because the step-ups come before it. The current password goes
  // to the step-up and has no place in this body.
  expect(written().at(-1)).toBe('POST /auth/me/password {"password":"aB3 efgh"}')
  // The session must take over both tokens of the answer.
  expect(getCustomAuthSessions()[0]).toMatchObject({ token: 'new', refreshToken: 'newer' })
})

// The answer to the change is null, without tokens. The session then keeps the token it had, and
// the page still reports success. The passkey without a name is shown as "Passkey".
it('has changed the password also for a service that says no more than yes', async () => {
  await showSettings(
    '/settings/security',
    {},
    {
      'GET /auth/me/security': { passkeys: [{ id: 'a', name: null }] },
      'POST /auth/me/step-up': { step_up_token: 'once' },
      'POST /auth/me/password': () => null,
    },
  )
  await screen.findByRole('button', { name: 'Remove Passkey' })
  press('Change')
  type('Current password', 'old')
  type('New password', 'aB3 efgh')
  type('Confirm new password', 'aB3 efgh')
  press('Save')
  await screen.findByText('Password changed successfully.')
  expect(getCustomAuthSessions()[0]).toMatchObject({ token: 'mine' })
})

it('gives the focus back when the first passkey could not be added', async () => {
  // With these two stubs the page gets as far as asking the service to start, which is where this
  // test wants the failure.
  vi.stubGlobal('PublicKeyCredential', vi.fn())
  vi.stubGlobal('navigator', { credentials: { get: () => null } })
  await showSettings(
    '/settings/security',
    {},
    {
      'GET /auth/me/security': { passkeys: [] },
      'POST /auth/me/passkeys/start': refuse(503, { error: 'Not now' }),
    },
  )
  const addButton = await screen.findByRole('button', { name: 'Add a passkey' })
  // `fireEvent.click` does not move the focus as a real click would, so the button gets it by
  // hand. Otherwise the dialog would have nothing to give it back to.
  addButton.focus()
  fireEvent.click(addButton)
  press('Continue')
  await screen.findByText('Not now')
  await waitFor(() => expect(document.activeElement?.textContent).toBe('Add a passkey'))
  // The `afterEach` here does no more than unmount, so the stubs have to be undone by the test
  // that sets them.
  vi.unstubAllGlobals()
})

it('shows a passkey that is added beside it', async () => {
  vi.stubGlobal('PublicKeyCredential', Object.assign(vi.fn(), { parseCreationOptionsFromJSON: () => ({}) }))
  const create = async () => ({ toJSON: () => ({}) })
  vi.stubGlobal('navigator', { credentials: { get: () => null, create } })
  // Filled by the answer to the start request. Each reading of the overview gets a copy, so the
  // push cannot alter a list that was handed out before.
  const passkeys: object[] = []
  await showSettings(
    '/settings/security',
    {},
    {
      'GET /auth/me/security': () => ({ passkeys: [...passkeys] }),
      'POST /auth/me/passkeys/start': () => {
        passkeys.push({ id: 'a', name: 'Laptop' })
        return { passkey_id: 'a', public_key_credential_creation_options: {} }
      },
    },
  )
  await screen.findByText('No passkeys yet')
  // Called past the page and its dialog. The list can show the new passkey only because
  // registering makes the overview be read again.
  await act(() => registerPasskey('Laptop'))
  expect(screen.getByText('Laptop')).toBeTruthy()
  vi.unstubAllGlobals()
})
