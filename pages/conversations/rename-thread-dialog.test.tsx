// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { TooltipProvider } from '@/ui/tooltip'
import { RenameThreadDialog } from './rename-thread-dialog'

afterEach(cleanup)

it('leaves a name that somebody else has given meanwhile until the user has decided', async () => {
  const [write, close] = [vi.fn(async () => {}), vi.fn()]
  function Dialog() {
    const [name, setName] = useState('Lunch')
    const read = async () => {
      setName('Theirs')
      return 'Theirs'
    }
    return <RenameThreadDialog {...{ name, read, write }} unexplained="Not renamed" onClose={close} />
  }
  render(
    <TooltipProvider>
      <Dialog />
    </TooltipProvider>,
  )
  const field = screen.getByRole('textbox')
  fireEvent.change(field, { target: { value: ' Mine ' } })
  fireEvent.submit(field)
  fireEvent.click(await screen.findByRole('button', { name: 'Keep mine' }))
  expect(write).not.toHaveBeenCalled()
  fireEvent.submit(field)
  await vi.waitFor(() => expect(close).toHaveBeenCalled())
  expect(write).toHaveBeenCalledExactlyOnceWith('Mine')
})
