/*
 * Checks the Exec line: a plain path stays bare, others are quoted, with each backslash ending up
 * fourfold and each percent sign doubled.
 */
import { expect, it } from 'vitest'

import { desktopEntry } from './deep-link-client'

it('names the program so that no part of its path is read as anything else', () => {
  const entry = desktopEntry('orvel', ['/usr/bin/node', '/opt/My "Apps"/node', '/opt/100%/$HOME\\host.js'])
  expect(entry).toContain(
    String.raw`Exec=/usr/bin/node "/opt/My \\"Apps\\"/node" "/opt/100%%/\\$HOME\\\\host.js" %u`,
  )
  expect(entry).toContain('MimeType=x-scheme-handler/orvel;')
})
