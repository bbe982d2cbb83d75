// @vitest-environment happy-dom
import { cleanup, render, screen } from '@testing-library/react'
import { Route, Routes } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'
import type { CanvasShare } from '@/core/endpoints/canvases'
import { queryClient } from '@/core/query/query-cache'
import { playBackend, showPage } from '@/workspace/testing'
import { SharedCanvasPage } from './shared-canvas-page'
import { CanvasShareLinksList } from './sharing/share-links-list'

// The cases share one query cache and the same token, so without clearing it a case would be given
// the answer of the one before.
afterEach(() => {
  cleanup()
  queryClient.removeQueries()
  vi.unstubAllGlobals()
})

const artifact = { id: 'a', name: 'Garden' }
/**
 * Has no snapshot; the cases add one, or leave out the version and the share.
 */
const whole = { artifact, version: { version: 1 }, share: { expires_at: 'soon' } }

test.each([
  ['no snapshot', whole, "Couldn't load this shared app."],
  ['nothing but a snapshot', { artifact, snapshot: {} }, 'Captured earlier'],
  ['its times', { ...whole, snapshot: { captured_at: 'then' } }, 'Link expires soon'],
])('a link tells what is true of a canvas with %s', async (_what, shared, shown) => {
  // The bundle is null in each case, so no canvas runs and only the page's own words are tested.
  playBackend({ 'GET /canvas-shares/secret': shared, 'GET /canvas-shares/secret/bundle': null })
  const page = (
    <Routes>
      <Route path="/shared/apps/:token" element={<SharedCanvasPage />} />
    </Routes>
  )
  showPage(() => null, { path: '/shared/apps/secret', screen: page })
  expect(await screen.findByText(shown)).toBeTruthy()
  // A time that is missing must leave neither the word undefined nor a label with nothing after
  // it.
  expect(screen.queryByText(/undefined|Link expires$/)).toBeNull()
})

test('a list of links is silent about what nobody tells of them', () => {
  const links = ['active', 'expired'].map((status) => ({
    id: status,
    status,
    created_at: null,
    view_count: 1,
  }))
  render(
    <CanvasShareLinksList
      links={links as unknown as CanvasShare[]}
      isLoading={false}
      revokingId={undefined}
      onRevoke={() => {}}
    />,
  )
  // The texts of a row run together: status, views and, for the active link only, the button. The
  // null created_at shows up in neither.
  expect(screen.getAllByRole('listitem').map((row) => row.textContent)).toEqual([
    'Active1 viewTurn off',
    'Expired1 view',
  ])
})
