// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { checkName, type MemberEdit } from '@/core/shared-edit'
import type { RenamingProps } from '@/projects/rename-field'
import { TooltipProvider } from '@/ui/tooltip'
import { RenameThreadDialog } from './rename-thread-dialog'

afterEach(cleanup)

/**
 * Renders the dialog for a thread named “Lunch” and returns a function that types a name and
 * submits it, so one test can save twice in the same dialog.
 */
const showDialog = (props: Pick<RenamingProps, 'onRename' | 'onFailure' | 'onDone'>) => {
  render(
    <MemoryRouter>
      <TooltipProvider>
        <RenameThreadDialog name="Lunch" failure="Not renamed" {...props} />
      </TooltipProvider>
    </MemoryRouter>,
  )
  const field = screen.getByRole('textbox')
  return (name: string) => {
    fireEvent.change(field, { target: { value: name } })
    fireEvent.submit(field)
  }
}

it('leaves a name that somebody else has given meanwhile until the user has decided', async () => {
  const [write, close, onFailure] = [vi.fn(), vi.fn(), vi.fn()]
  const onRename = async (name: MemberEdit<string>) => {
    // This check stands before the write, so a name changed by somebody else stops the first save
    // here.
    checkName(name, 'Theirs')
    write(name.mine)
  }
  const save = showDialog({ onRename, onFailure, onDone: close })
  save(' Mine ')
  await screen.findByText(/^It has been named “Theirs” meanwhile/)
  // The conflict is put to the user inside the dialog: nothing is written, closed or reported as a
  // failure.
  expect([write, close, onFailure].map(({ mock }) => mock.calls)).toEqual([[], [], []])
  // Saving the same name again is the user's decision, and it arrives trimmed.
  save(' Mine ')
  await vi.waitFor(() => expect(close).toHaveBeenCalled())
  expect(write).toHaveBeenCalledExactlyOnceWith('Mine')
})

it('gives the former name back where the new one may be there, though its answer got lost', async () => {
  const [onRename, close] = [vi.fn().mockRejectedValueOnce(new Error('Away')), vi.fn()]
  const save = showDialog({ onRename, onDone: close })
  save('Dinner')
  await screen.findByText('Away')
  save('Lunch')
  await vi.waitFor(() => expect(close).toHaveBeenCalled())
  // After the lost answer either name may be the stored one, so the edit names both as its
  // starting points.
  expect(onRename).toHaveBeenLastCalledWith({ mine: 'Lunch', madeFrom: ['Lunch', 'Dinner'] })
})
