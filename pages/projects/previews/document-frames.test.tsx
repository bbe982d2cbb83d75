// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { HtmlPreviewFrame } from './document-frames'

interface Frame {
  mayCallOthers: boolean
  /**
   * The component asks its question about other sites only after this has been called.
   */
  onRefused: () => void
}

/** In place of a frame, which would run nothing here: a button has it refuse something. */
vi.mock('@/ui/foreign-frame', () => ({
  // It shows the permission as a word, so the test can read from the page which state the frame
  // was given.
  ForeignFrame: ({ mayCallOthers, onRefused }: Frame) => (
    <>
      <output>{mayCallOthers ? 'open' : 'sealed'}</output>
      <button onClick={onRefused}>Refuse</button>
    </>
  ),
}))

afterEach(cleanup)

it('lets a page call others when its reader says so, and asks again for what is written later', () => {
  const { rerender } = render(<HtmlPreviewFrame content="<img>" />)
  const isOpen = () => screen.queryByText('open') !== null
  const asks = () => screen.queryByText('Load them') !== null
  fireEvent.click(screen.getByText('Refuse'))
  fireEvent.click(screen.getByText('Load them'))
  // Allowing hides the question too, although the component still remembers that something was
  // refused.
  expect([isOpen(), asks()]).toEqual([true, false])
  // Other content is another key, so the inner page mounts anew: sealed, and with no question
  // until its own first refusal.
  rerender(<HtmlPreviewFrame content="<img><script>" />)
  expect([isOpen(), asks()]).toEqual([false, false])
  fireEvent.click(screen.getByText('Refuse'))
  expect([isOpen(), asks()]).toEqual([false, true])
})
