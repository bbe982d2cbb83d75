// @vitest-environment happy-dom
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { chatFilesApi } from '@/core/endpoints/chat-files'
import { projectsApi } from '@/core/endpoints/projects'
import { TooltipProvider } from '@/ui/tooltip'
import { PlaceOfConversation } from '../place/conversation-place'
import { projectFilesRefresh } from '../place/selected-project-files'
import { MessageAttachments } from './message-attachments'
import { cacheUploadedFiles, createFilePreviewUrls, revokePreviewUrls } from './upload-cache'

it('goes on showing the same picture when it is stored, and names what is none', () => {
  const revoke = vi.spyOn(URL, 'revokeObjectURL')
  const files = [new File(['x'], 'hat.png', { type: 'image/png' }), new File(['y'], 'notes.txt')]
  const keys = ['upload/1/hat.png', 'upload/2/notes.txt']
  const previews = createFilePreviewUrls(files)
  const { rerender } = render(<MessageAttachments localMedia={previews} fileKeys={[]} urlMedia={[]} />, {
    wrapper: TooltipProvider,
  })
  const picture = screen.getByRole('img', { name: 'hat.png' })
  const { src } = picture as HTMLImageElement
  screen.getByText('notes.txt')

  // The order matters: the cache takes the preview addresses under the storage keys first, so the
  // rerender finds the same address by key, and the revoking afterwards spares what the cache
  // holds.
  cacheUploadedFiles(files, keys, previews)
  rerender(<MessageAttachments localMedia={[]} fileKeys={keys} urlMedia={[]} />)
  revokePreviewUrls(previews)
  // toBe compares the element itself. Attachments are keyed by their place in the list, so the
  // first one stays mounted while its blob address turns into a storage key.
  expect(screen.getByRole('img', { name: 'hat.png' })).toBe(picture)
  expect(picture).toHaveProperty('src', src)
  expect(revoke).not.toHaveBeenCalledWith(src)
})

it('shows the ending of a name that is too long for its card', () => {
  // 22 characters, 60 dashes and the ending make 86. The early .jpg suggests a picture, and only
  // the last four characters tell what the file is.
  const name = `holiday-at-the-sea.jpg${'-'.repeat(60)}.exe`
  render(<MessageAttachments localMedia={[]} fileKeys={[`upload/1/${name}`]} urlMedia={[]} />, {
    wrapper: TooltipProvider,
  })
  expect(screen.getByText(/\.exe$/).className).not.toContain('truncate')
})

it('shows a picture that could not be loaded when the network is back', async () => {
  const load = vi.spyOn(chatFilesApi, 'fetchChatFile').mockRejectedValueOnce(new Error('Offline'))
  render(<MessageAttachments localMedia={[]} fileKeys={['upload/3/cap.png']} urlMedia={[]} />, {
    wrapper: TooltipProvider,
  })
  await screen.findByText('Failed to load image: Offline')
  // The answer must be in place before the event, since the event starts the next try. Only the
  // first request was set to fail.
  load.mockResolvedValue(new Blob(['x'], { type: 'image/png' }))
  act(() => void window.dispatchEvent(new Event('online')))
  expect(await screen.findByRole('img', { name: 'cap.png' })).toBeTruthy()
})

it('shows among the files of the project what was saved there', async () => {
  vi.spyOn(projectsApi, 'uploadFromChat').mockResolvedValue(null)
  render(
    <PlaceOfConversation projectId="P">
      <MessageAttachments localMedia={[]} fileKeys={['upload/4/notes.txt']} urlMedia={[]} />
    </PlaceOfConversation>,
    { wrapper: TooltipProvider },
  )
  vi.spyOn(projectsApi, 'getFiles').mockResolvedValue([])
  // Taken before the click, so that the comparison below sees what saving changed. The change
  // comes only after the question about replacing and the upload have both resolved, hence the
  // waiting.
  const known = projectFilesRefresh.getState()
  fireEvent.click(screen.getByRole('button', { name: 'Save to Files' }))
  await waitFor(() => expect(projectFilesRefresh.getState()).not.toEqual(known), { timeout: 10_000 })
})
