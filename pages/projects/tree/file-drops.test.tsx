// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { Toaster } from '@/ui/toaster'
import { useFileDrop } from './file-drops'

afterEach(cleanup)

it('uploads the files that are dropped with a folder, and says that the folder stays behind', async () => {
  const onUploadFiles = vi.fn()
  // A component of its own, since the hook can only be called while one renders.
  const Folder = () => <p {...useFileDrop('docs', { onUploadFiles }).handlers}>docs</p>
  render(
    <>
      <Folder />
      <Toaster />
    </>,
  )
  // The folder is a `File` as well, as browsers list it among the dropped files.
  const [folder, notes] = [new File([], 'src'), new File(['1'], 'notes.txt')]
  const itemOf = (file: File) => ({
    kind: 'file',
    // Only the entry tells the folder from a file.
    webkitGetAsEntry: () => ({ isDirectory: file === folder }),
    getAsFile: () => file,
  })
  const dataTransfer = { types: ['Files'], files: [folder, notes], items: [folder, notes].map(itemOf) }
  fireEvent.drop(screen.getByText('docs'), { dataTransfer })
  expect(onUploadFiles).toHaveBeenCalledWith([notes], 'docs')
  // Awaited, since the message may be drawn only after the drop has been handled.
  await screen.findByText("A folder can't be uploaded")
})
