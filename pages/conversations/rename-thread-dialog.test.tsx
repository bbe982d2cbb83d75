// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { TooltipProvider } from '@/ui/tooltip'
import { RenameThreadDialog } from './rename-thread-dialog'

afterEach(cleanup)

it('is sent by Enter, but not by the one that ends a word of an input method', () => {
  const onSubmit = vi.fn()
  const dialog = { open: true, onOpenChange: vi.fn(), onTitleChange: vi.fn(), onSubmit, isSaving: false }
  render(
    <TooltipProvider>
      <RenameThreadDialog {...dialog} title="計画" />
    </TooltipProvider>,
  )
  const field = screen.getByRole('textbox')
  fireEvent.keyDown(field, { key: 'Enter', isComposing: true })
  expect(onSubmit).not.toHaveBeenCalled()
  fireEvent.keyDown(field, { key: 'Enter' })
  expect(onSubmit).toHaveBeenCalledOnce()
})
