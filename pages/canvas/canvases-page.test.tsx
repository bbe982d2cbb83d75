// @vitest-environment happy-dom
import { cleanup, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import type { Canvas } from '@/core/records'
import { playBackend, showPage } from '@/workspace/testing'
import { CanvasVisibilityMenu } from './canvas-visibility-menu'
import { CanvasesPage } from './canvases-page'

afterEach(cleanup)

it('shows a canvas without a name or a version, and whatever it says of who may see it', async () => {
  playBackend({ 'GET /canvases': { artifacts: [{ id: 'c', name: null, visibility: 'partners' }] } })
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
  expect(card?.textContent).toBe('Untitled canvaspartnersjust now')
  screen.getByRole('button', { name: 'Who can open this canvas: partners' })
})
