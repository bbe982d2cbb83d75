// @vitest-environment happy-dom
import { cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { playBackend, showPage } from '@/workspace/testing'
import { CanvasHost } from './canvas-host'

// What one test leaves in the document would be found by the queries of the next.
afterEach(cleanup)

/**
 * It takes a capability that changes something for the consent card to have something to ask
 * about.
 */
const capability = {
  key: 'send',
  provider: 'mail',
  action: 'send_message',
  mode: 'write',
  destructive: false,
}

/** It wants more than was allowed. */
const detail = {
  artifact: { id: 'c', name: 'Sales' },
  version: { version: 2, manifest: {}, manifest_hash: 'new' },
  capabilities: [capability],
  viewer: { user_id: 'me', grant: { current: false, write_always: [] }, providers: [] },
}

// There is a grant, but it isn't current. That has to count as none: the card shows and no canvas
// is in the document.
it('asks anew before it runs a canvas that wants more than was allowed', async () => {
  playBackend({ 'GET /canvases/c': detail })
  showPage(() => null, { screen: <CanvasHost canvasId="c" /> })
  await screen.findByRole('button', { name: 'Allow' })
  expect(document.querySelector('[data-canvas]')).toBeNull()
})

it('shows that a canvas is being allowed until it has been read anew', async () => {
  // What the button said of itself during each reading that followed the click.
  const busy: (string | null)[] = []
  // Waits first, so that the button has been drawn anew by the time it is looked at, while the
  // reading is still under way.
  const read = async () => {
    await new Promise((resolve) => setTimeout(resolve, 20))
    busy.push(screen.getByRole('button', { name: /Allow/ }).getAttribute('aria-busy'))
    return detail
  }
  // Answers at once until the consent has been written, and slowly from then on. The function runs
  // only after `backend` has been set.
  const backend = playBackend({ 'GET /canvases/c': () => (backend.written().length > 0 ? read() : detail) })
  showPage(() => null, { screen: <CanvasHost canvasId="c" /> })
  fireEvent.click(await screen.findByRole('button', { name: 'Allow' }))
  await expect.poll(() => busy).toEqual(['true'])
})

// The service sends null for the version and the viewer. The message has to appear without the
// button that would allow something.
it('says of a canvas without a version that it holds nothing yet', async () => {
  playBackend({
    'GET /canvases/new': { artifact: { id: 'new', name: 'Sales' }, version: null, viewer: null },
  })
  showPage(() => null, { screen: <CanvasHost canvasId="new" /> })
  await screen.findByText('There is nothing in this canvas yet.')
  expect(screen.queryByRole('button', { name: 'Allow' })).toBeNull()
})
