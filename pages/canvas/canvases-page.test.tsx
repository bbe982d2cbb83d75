// @vitest-environment happy-dom
import { cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import { toast } from 'sonner'
import { afterEach, expect, it, vi } from 'vitest'
import { queryClient } from '@/core/query/query-cache'
import type { Canvas } from '@/core/records'
import { playBackend, refuse, showPage } from '@/workspace/testing'
import { CanvasVisibilityMenu } from './canvas-visibility-menu'
import { CanvasesPage } from './canvases-page'

// The query client is one object for all tests here, so a list cached by one test would still be
// there when the next one draws. Unmounting comes first, so that no drawn page is left to react
// when its queries go.
afterEach(() => {
  cleanup()
  queryClient.removeQueries()
  vi.restoreAllMocks()
})

// Neither undefined nor 0 counts as a version on the card, so both rows expect the same text.
it.each([
  ['without a version', {}],
  ['of which nothing is built yet', { current_version: 0 }],
])('shows a canvas without a name and %s, and whatever it says of who may see it', async (_, version) => {
  // The badges have no label for "partners", so the raw value must come through in the card and in
  // the menu.
  const canvas = { id: 'c', name: null, visibility: 'partners', ...version }
  playBackend({ 'GET /canvases': { artifacts: [canvas] } })
  showPage(() => null, {
    screen: (
      <>
        <CanvasesPage />
        <CanvasVisibilityMenu
          value={'partners' as Canvas['visibility']}
          hasProject
          disabled={false}
          onChange={() => {}}
        />
      </>
    ),
  })
  const card = (await screen.findByRole('link', { name: 'Untitled canvas' })).closest('article')
  // The text is the name, the badge and the age run together; a version that was shown would stand
  // between the last two.
  expect(card?.textContent).toBe('Untitled canvaspartnersjust now')
  screen.getByRole('button', { name: 'Who can open this canvas: partners' })
})

it('says that none matches only where there are others, and leads back to them', async () => {
  playBackend({ 'GET /canvases': { artifacts: [{ id: 'c', name: 'Sales', owner_user_id: 'me' }] } })
  showPage(() => null, { screen: <CanvasesPage /> })
  await screen.findByRole('link', { name: 'Sales' })
  fireEvent.change(screen.getByRole('textbox', { name: 'Search canvases' }), { target: { value: 'parka' } })
  screen.getByText('No matching canvases')
  fireEvent.click(screen.getByRole('button', { name: 'Clear filters' }))
  expect(screen.queryByRole('link', { name: 'Sales' })).not.toBeNull()
})

it('says so when a canvas could not be archived, and shows it as it is where only the answer was lost', async () => {
  const tell = vi.spyOn(toast, 'error')
  // The list is answered by a function, so each request sees what has been written by then. Before
  // the PATCH, archived_at is undefined. Afterwards it is set although the PATCH was answered with
  // 503, as when a change is kept and its answer lost.
  const { written } = playBackend({
    'GET /canvases': () => ({
      artifacts: [{ id: 'c', name: 'Sales', can_manage: true, archived_at: written()[0] }],
    }),
    'PATCH /canvases/c': refuse(503, { message: 'Try later' }),
  })
  showPage(() => null, { screen: <CanvasesPage /> })
  fireEvent.keyDown(await screen.findByRole('button', { name: 'Actions for Sales' }), { key: 'Enter' })
  fireEvent.click(await screen.findByRole('menuitem', { name: 'Archive' }))
  await waitFor(() => expect(tell.mock.lastCall?.[0]).toBe("Couldn't change this canvas"))
  await screen.findByText('No canvases yet')
})
