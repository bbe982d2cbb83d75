/*
 * Attaches a real guest page through a real connection to a pretend browser made of two streams,
 * one for commands and one for answers and events. One test counts the connection's watchers
 * before and after closing, the other floods the page with console events and looks for the
 * throttling command.
 */
import { PassThrough } from 'node:stream'
import { expect, it, vi } from 'vitest'
import { Connection, type Message } from '../connection'
import { ChromiumGuestPage, type GuestPageContext } from './guest-page'

const context = { binding: 'tell', isDark: () => false, closed: () => {} } as unknown as GuestPageContext

/** A browser that agrees to everything. */
function connectToBrowser() {
  const heard: (string | undefined)[] = []
  const commands = new PassThrough()
  const answers = new PassThrough()
  // Each chunk is taken for one whole command, less the zero byte that ends it.
  commands.on('data', (command: Buffer) => {
    const { id, method }: Message = JSON.parse(command.toString().slice(0, -1))
    heard.push(method)
    const result = { sessionId: `session ${id}`, targetInfo: { url: 'about:blank' } }
    answers.write(`${JSON.stringify({ id, result })}\0`)
  })
  const tell = (event: Message) => answers.write(`${JSON.stringify(event)}\0`)
  return { connection: new Connection(commands, answers), heard, tell }
}

it('is forgotten by the connection when it closes', async () => {
  const { connection } = connectToBrowser()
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
  const page = new ChromiumGuestPage(1, context)
  await page.attach({ connection, session: connection.session('page'), target: 'page' })
  expect(listening.size).toBe(1)

  page.close()
  expect(listening.size).toBe(0)
})

it('is slowed down when it tells without end, or all other pages would wait', async () => {
  const { connection, heard, tell } = connectToBrowser()
  const page = new ChromiumGuestPage(1, context)
  await page.attach({ connection, session: connection.session('page'), target: 'page' })
  const event = { sessionId: 'page', method: 'Runtime.consoleAPICalled', params: { type: 'log', args: [] } }
  // Within one turn these weigh at least 1500, and the 1400 left after its allowance of 100 exceed
  // the 1000 that a page may run ahead.
  for (let count = 0; count < 1500; count++) tell(event)
  // Timers are real here, and the rate is only sent when a turn of 250 ms ends.
  await expect.poll(() => heard).toContain('Emulation.setCPUThrottlingRate')
  page.close()
})
