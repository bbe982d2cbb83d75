// @vitest-environment happy-dom
import { cleanup, render, screen, waitFor } from '@testing-library/react'
import { useRef } from 'react'
import { afterEach, expect, it } from 'vitest'
import { usePanelFocus } from './panel-focus'

// The rendered page is taken down after the test, so no button or focus is left in the shared
// document.
afterEach(cleanup)

function Panel({ name }: { name: string }) {
  const button = useRef<HTMLButtonElement>(null)
  usePanelFocus(() => button.current?.focus())
  return <button ref={button}>{name}</button>
}

it('goes on in the panel that takes the place of the one with the focus, and takes it from nobody else', async () => {
  // The key changes with the name, so a rerender unmounts one Panel and mounts another, while the
  // input stays.
  const show = (name: string) => (
    <>
      <input aria-label="Message" />
      <Panel key={name} name={name} />
    </>
  )
  const { rerender } = render(show('Files'))
  screen.getByText('Files').focus()
  rerender(show('File'))
  await waitFor(() => expect(document.activeElement).toBe(screen.getByText('File')))

  const message = screen.getByLabelText('Message')
  message.focus()
  rerender(show('Artifacts'))
  // With the focus back on the body, a frame asked for by the new panel would take it. None is
  // asked for, because the input that had the focus is still in the page.
  message.blur()
  // Frames come in order, so that of the panel has passed.
  await new Promise(requestAnimationFrame)
  expect(document.activeElement).toBe(document.body)
})
