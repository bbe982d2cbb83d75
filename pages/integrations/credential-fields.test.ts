/*
 * Checks two things a connection rests on: which fields of a service are asked for or sent
 * unasked, and how a window opened early is handed to a later window.open call. The field cases
 * are plain calls that share one object of specs. The window case replaces the global window, and
 * must end the hand-over before it can compare window.open with its stub.
 */
import { describe, expect, it, vi } from 'vitest'
import { handOverWindow } from './auth-window'
import {
  defaultCredentialSchema,
  hiddenCredentialDefaults,
  needsCredentialForm,
  visibleCredentialFields,
} from './credential-fields'

describe('the fields of a service that is to be connected', () => {
  // A field without an order counts as 999, so other comes after account (1) and domain (2). The
  // null entry is dropped before sorting.
  const specs = {
    domain: { title: 'Domain', order: 2 },
    region: { title: 'Region', hidden: true, default_value: 'eu' },
    version: { automated: true, default_value: '2' },
    other: { title: 'Other' },
    account: { title: 'Account', order: 1 },
    broken: null,
  }

  it('are asked in their order, and sent with their defaults where they are not asked', () => {
    expect(visibleCredentialFields(specs).map(([name]) => name)).toEqual(['account', 'domain', 'other'])
    expect(hiddenCredentialDefaults(specs)).toEqual({ region: 'eu', version: '2' })
  })

  // OAUTH2 has no default schema, so in the third row the key of the service alone makes the form
  // necessary.
  it.each([
    ['OAUTH2', 'github', false],
    ['api_key', 'parcel-desk', true],
    ['OAUTH2', 'twitter-api-keys', true],
    [undefined, 'constructor', false],
  ])('%s of %s needs a form: %s', (mode, key, needed) => {
    expect(needsCredentialForm(mode, key)).toBe(needed)
  })

  it('has no schema for what only sounds like a mode', () => {
    expect(defaultCredentialSchema('constructor')).toEqual({})
  })
})

it('gives the opened window to whoever first asks for an empty one, and only once', () => {
  const open = vi.fn<(url: string) => null>(() => null)
  vi.stubGlobal('window', { open })
  const authWindow = {} as Window
  const end = handOverWindow(authWindow)
  window.open('https://docs.example', '_blank')
  expect(window.open('', '_blank', 'width=500')).toBe(authWindow)
  expect(window.open('', '_blank')).toBeNull()
  end()
  expect(window.open).toBe(open)
  expect(open.mock.calls.map(([url]) => url)).toEqual(['https://docs.example', ''])
  vi.unstubAllGlobals()
})
