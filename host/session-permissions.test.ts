/*
 * Asks the installed handler as the page engine would: the kind and the page's address both have
 * to pass.
 */
import { expect, test } from 'vitest'

import { installSessionPermissions } from './session-permissions'
import { testHost } from './testing'

test.each([
  ['media', 'orvel://localhost/index.html', true],
  ['display-capture', 'orvel://localhost/index.html', true],
  ['geolocation', 'orvel://localhost/index.html', false],
  ['media', 'https://outside.example/', false],
  ['media', '', false],
])('%s for %s: %s', async (kind, url, allowed) => {
  const host = await testHost({ facts: { isPackaged: true } })
  installSessionPermissions(host)
  const { session } = host.runtime
  // Before the install, `isGranted` refuses everything, so the true rows prove that the handler
  // arrived.
  expect(session.isGranted(kind, url)).toBe(allowed)
})
