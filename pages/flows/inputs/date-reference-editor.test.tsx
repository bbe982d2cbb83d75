// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { DateReferenceEditor } from './date-reference-editor'

afterEach(cleanup)

it('keeps the keyboard while its buttons make room for each other', () => {
  const ignore = () => {}
  const { container } = render(
    <DateReferenceEditor expression="steps.a.output.body" onChange={ignore} onRemove={ignore} />,
  )
  // Each of these buttons disappears through its own click, which would drop the focus to the body
  // of the page.
  for (const name of ['Format as date', 'Clear']) {
    const button = screen.getByRole('button', { name })
    // fireEvent.click doesn't move the focus as a real press does, so it is set first.
    act(() => button.focus())
    fireEvent.click(button)
    expect(container.contains(document.activeElement)).toBe(true)
  }
})
