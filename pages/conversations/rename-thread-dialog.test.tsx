// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { checkName, type MemberEdit } from '@/core/shared-edit'
import { TooltipProvider } from '@/ui/tooltip'
import { RenameThreadDialog } from './rename-thread-dialog'

afterEach(cleanup)

it('leaves a name that somebody else has given meanwhile until the user has decided', async () => {
  const [write, close, onFailure] = [vi.fn(), vi.fn(), vi.fn()]
  const onRename = async (name: MemberEdit<string>) => {
    checkName(name, 'Theirs')
    write(name.mine)
  }
  render(
    <MemoryRouter>
      <TooltipProvider>
        <RenameThreadDialog name="Lunch" failure="" onDone={close} {...{ onRename, onFailure }} />
      </TooltipProvider>
    </MemoryRouter>,
  )
  const field = screen.getByRole('textbox')
  fireEvent.change(field, { target: { value: ' Mine ' } })
  fireEvent.submit(field)
  await screen.findByText(/^It has been named “Theirs” meanwhile/)
  expect([write, close, onFailure].map(({ mock }) => mock.calls)).toEqual([[], [], []])
  fireEvent.submit(field)
  await vi.waitFor(() => expect(close).toHaveBeenCalled())
  expect(write).toHaveBeenCalledExactlyOnceWith('Mine')
})
