// @vitest-environment happy-dom
import { act, waitFor } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { playBackend, showPage } from '@/workspace/testing'
import { useProjectFileUrl } from './project-file-access'

it('keeps the address of a recording that plays, also when the network has been away', async () => {
  playBackend({ 'GET /projects/P/file-url/talk.mp4': { url: 'https://files.example/1', size_bytes: 1 } })
  const address = showPage(() => useProjectFileUrl('P', 'talk.mp4', 0, true))
  await waitFor(() => expect(address.value().data?.url).toBe('https://files.example/1'))
  // One hour in milliseconds. Only the reading of the clock moves and no time passes, so the
  // online event is what could start another request for the address.
  const later = Date.now() + 3_600_000
  vi.spyOn(Date, 'now').mockReturnValue(later)
  act(() => void window.dispatchEvent(new Event('online')))
  // Checked at once, without a wait, because a refetch set off by the event would show here.
  expect(address.value().isFetching).toBe(false)
})
