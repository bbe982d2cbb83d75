// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { dmsApi } from '@/core/endpoints/dms'
import { queryClient } from '@/core/query/query-cache'
import type { DmConversation } from '@/core/records'
import { playBackend, showPage } from '@/workspace/testing'
import { NewMessagePopover } from './new-message-popover'

afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
  // The client is shared by the tests, so users cached by one would still be there for the next.
  queryClient.removeQueries()
})

function Popover() {
  // Real state is needed here: Escape has to close the popover and take the picker away.
  const [isOpen, setOpen] = useState(true)
  return (
    <NewMessagePopover open={isOpen} onOpenChange={setOpen}>
      <button>New</button>
    </NewMessagePopover>
  )
}

test.each([
  ['opens the conversation with who was picked', false, '/dms/d'],
  ['opens nothing for those who have closed it meanwhile', true, '/'],
])('%s', async (_what, closes, expected) => {
  playBackend({ 'GET /users': [{ id: 'ada', name: 'Ada', email: 'ada@x.example', role: 'member' }] })
  // Becomes the `resolve` of the pending request, so the test can close the popover before the
  // conversation exists.
  let answer = (_dm: DmConversation) => {}
  vi.spyOn(dmsApi, 'createOrOpen').mockReturnValue(new Promise((resolve) => (answer = resolve)))
  const { path } = showPage(() => null, { screen: <Popover /> })
  fireEvent.click(await screen.findByText('Ada'))
  fireEvent.click(await screen.findByRole('button', { name: /^Message/ }))
  await vi.waitFor(() => expect(dmsApi.createOrOpen).toHaveBeenCalled())
  // Only the second case closes. The conversation is made all the same, but the path has to stay
  // at "/".
  if (closes) fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape' })
  await act(async () => answer({ id: 'd', display_name: 'Ada', participant_user_ids: ['ada'] }))
  expect(path()).toBe(expected)
})
