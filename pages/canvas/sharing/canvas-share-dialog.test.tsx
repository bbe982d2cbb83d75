// @vitest-environment happy-dom
import { act, fireEvent, screen } from '@testing-library/react'
import { useState } from 'react'
import { expect, it, vi } from 'vitest'
import { canvasesApi, type CanvasShareCreated } from '@/core/endpoints/canvases'
import { showPage } from '@/workspace/testing'
import { CanvasShareDialog } from './canvas-share-dialog'

/**
 * Keeps the dialog component mounted while it is closed, so a result that arrives in between has a
 * place to stay.
 */
function Screen() {
  const [open, setOpen] = useState(false)
  return (
    <>
      <button type="button" onClick={() => setOpen(true)}>
        Share
      </button>
      <CanvasShareDialog
        canvasId="C"
        canvasName="Sales"
        version={1}
        capabilities={[]}
        open={open}
        onOpenChange={setOpen}
      />
    </>
  )
}

const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))

it('shows the address of a new link once, also when the dialog was closed while the link was made', async () => {
  vi.spyOn(canvasesApi, 'listShares').mockResolvedValue({ shares: [] })
  let answer = (_created: CanvasShareCreated) => {}
  // The promise runs its callback at once, so answer is already the real resolver before anything
  // is drawn.
  vi.spyOn(canvasesApi, 'createShare').mockReturnValue(new Promise((resolve) => (answer = resolve)))
  showPage(() => null, { screen: <Screen /> })
  press('Share')
  press('Create link')
  // Waiting for this text makes sure that the request is under way before the dialog closes.
  await screen.findByText('Taking snapshot…')
  press('Close')
  const share = { expires_at: '2026-05-01T00:00:00Z' }
  // The link arrives while the dialog is closed; act lets the resulting state change finish first.
  await act(async () => answer({ url: 'https://x.example/s', share, capture: [] } as never))
  press('Share')
  expect(await screen.findByLabelText('Share link')).toHaveProperty('value', 'https://x.example/s')
  // Closing after the address was seen drops it, so the next opening starts with the form.
  press('Close')
  press('Share')
  await screen.findByText('Create link')
})
