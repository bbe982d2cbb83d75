/*
 * Feeds a Connection raw bytes through a PassThrough in place of the browser's output and listens
 * on its root session. Both tests lose one message, to a listener that throws or to a text that
 * cannot be made, and expect the messages behind it to arrive still.
 */
import { PassThrough } from 'node:stream'

import { expect, it, onTestFinished, vi } from 'vitest'

import { Connection } from './connection'

it('brings every message, however it is cut, even after a listener that fails', async () => {
  const log = vi.spyOn(console, 'error').mockReturnValue()
  const fromBrowser = new PassThrough()
  const { root } = new Connection(new PassThrough(), fromBrowser)
  const heard: string[] = []
  root.on('Target.targetDestroyed', () => {
    throw new Error('a fault')
  })
  root.on('Target.targetCrashed', ({ status }) => heard.push(status))

  const messages = [
    { method: 'Target.targetDestroyed' },
    { method: 'Target.targetCrashed', params: { status: 'größer' } },
    { method: 'Target.targetCrashed', params: { status: 'second' } },
  ]
  const bytes = Buffer.from(messages.map((message) => `${JSON.stringify(message)}\0`).join(''))
  // In UTF-8 this letter takes two bytes, and the cut falls between them. Decoding each chunk by
  // itself would garble it, so the parts have to be joined before they become text.
  const withinLetter = bytes.indexOf('ß') + 1
  fromBrowser.write(bytes.subarray(0, withinLetter))
  fromBrowser.write(bytes.subarray(withinLetter))
  await expect.poll(() => heard).toEqual(['größer', 'second'])
  // Once, for the listener that threw: the two messages behind it left no error.
  expect(log).toHaveBeenCalledOnce()
  log.mockRestore()
})

it('goes on after a message that is too long for a text', async () => {
  onTestFinished(() => void vi.restoreAllMocks())
  vi.spyOn(console, 'error').mockReturnValue()
  const fromBrowser = new PassThrough()
  const { root } = new Connection(new PassThrough(), fromBrowser)
  const heard: string[] = []
  root.on('Target.targetCrashed', ({ status }) => heard.push(status))
  const tell = (status: string) =>
    fromBrowser.write(`${JSON.stringify({ method: 'Target.targetCrashed', params: { status } })}\0`)

  // In place of half a gigabyte, which few machines have to spare.
  const { toString } = Buffer.prototype
  // Only the long message fails: 'endless' repeated 10,000 times makes 70,000 bytes, above the
  // limit of 10,000, while 'next' stays far below it.
  vi.spyOn(Buffer.prototype, 'toString').mockImplementation(function (this: Buffer, ...how) {
    if (this.length > 10_000 && this.includes('endless'))
      throw new Error('Cannot create a string longer than …')
    return toString.apply(this, how)
  })
  tell('endless'.repeat(10_000))
  tell('next')
  await expect.poll(() => heard).toEqual(['next'])
})
