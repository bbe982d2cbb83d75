/** Local agents in the running application. */
import { expect, it } from 'vitest'

import { sharedDesktop } from './kit/shared-desktop'
import { openLocalThread } from './kit/local-thread'

const desktop = await sharedDesktop()

it('has a local thread answered by a process of this machine, which uses the application’s browser', async () => {
  const { sessionId, ask } = await openLocalThread(desktop)
  const { id, content } = await ask('Hello there')
  expect(content).toContain('Hello!')
  // The answer alone would not tell who gave it, so the log must also name this session and the id
  // that came with the answer. It is polled because the line may turn up after the answer.
  await expect.poll(desktop.readLog).toContain(`session ${sessionId}: works on turn ${id}`)
  expect((await ask('Order a notebook')).content).toContain('> Thank you, Northwind.')
})
