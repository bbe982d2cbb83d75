/*
 * Checks that `PageIpc` sends a late answer to the context that asked, though the frame has moved
 * on to another document.
 */
import { expect, it, vi } from 'vitest'

import type { Page } from '../runtime'
import type { Session } from './connection'
import { PageFrame } from './frames'
import { PageIpc } from './page-ipc'

it('answers the document that asked, not the one that the frame shows by then', async () => {
  const tell = vi.fn()
  const frame = new PageFrame({ tell } as unknown as Session, 'key')
  const ipc = new PageIpc()
  let answer = () => {}
  // The handler runs within `receive`, so `answer` is already the real resolver when it is called
  // below.
  ipc.handle('slow', () => new Promise<void>((resolve) => (answer = resolve)))

  frame.context = 'first document'
  ipc.receive({} as Page, frame, ['invoke', 1, 'slow', []])
  frame.context = 'after a reload'
  answer()
  await vi.waitFor(() => expect(tell).toHaveBeenCalledOnce())
  expect(tell.mock.calls[0]?.[1]).toMatchObject({ uniqueContextId: 'first document' })
})
