/*
 * Hashes the inline module script of the built frame page and expects its script-src to name that
 * hash, since browsers refuse an inline script whose hash differs.
 */
import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'

import { expect, test } from 'vitest'

test('the frame of canvases lets in the one script that it has', () => {
  const page = readFileSync('public/canvas-frame.html', 'utf8')
  const [, script = ''] = /<script type="module">(.*)<\/script>/s.exec(page) ?? []
  const hash = createHash('sha256').update(script).digest('base64')
  expect(page).toContain(`script-src 'sha256-${hash}' 'unsafe-eval'`)
})
