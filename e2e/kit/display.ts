/** A display without a screen, for what a browser only does where somebody could look. */
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import type { Readable } from 'node:stream'

export const canOpenDisplay = spawnSync('Xvfb', ['-help']).error === undefined

export async function openDisplay(): Promise<{ name: string; close(): void }> {
  // It takes a free number and tells it on the channel that it is given.
  const server = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1600x1000x24', '-nolisten', 'tcp'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  })
  const [number] = await once(server.stdio[3] as Readable, 'data')
  return { name: `:${String(number).trim()}`, close: () => server.kill() }
}
