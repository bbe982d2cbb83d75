import { PassThrough } from 'node:stream'
import { expect, it, vi } from 'vitest'
import { Connection, type Message } from '../connection'
import { ChromiumGuestPage, type GuestPageContext } from './guest-page'

/** A browser that agrees to everything. */
function connectToBrowser(): Connection {
  const commands = new PassThrough()
  const answers = new PassThrough()
  commands.on('data', (command: Buffer) => {
    const { id }: Message = JSON.parse(command.toString().slice(0, -1))
    const result = { sessionId: `session ${id}`, targetInfo: { url: 'about:blank' } }
    answers.write(`${JSON.stringify({ id, result })}\0`)
  })
  return new Connection(commands, answers)
}

it('is forgotten by the connection when it closes', async () => {
  const connection = connectToBrowser()
  const listening = new Set<unknown>()
  const watch = connection.watch.bind(connection)
  vi.spyOn(connection, 'watch').mockImplementation((watcher) => {
    const end = watch(watcher)
    listening.add(watcher)
    return () => {
      end()
      listening.delete(watcher)
    }
  })
  const context = { binding: 'tell', isDark: () => false, closed: () => {} } as unknown as GuestPageContext
  const page = new ChromiumGuestPage(1, context)
  await page.attach({ connection, session: connection.session('page'), target: 'page' })
  expect(listening.size).toBe(1)

  page.close()
  expect(listening.size).toBe(0)
})
