/**
 * One instance of the application runs at a time. It listens on a socket beside its data; a later start hands
 * its command line over there and ends.
 */
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { createServer, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'

/** Answers what releases the lock; none when another instance runs, which gets the command line. */
export function takeInstanceLock(
  folder: string,
  commandLine: string[],
  onSecondInstance: (commandLine: string[]) => void,
): (() => void) | null {
  const address = socketAddress(folder)
  try {
    if (process.platform !== 'win32') mkdirSync(dirname(address), { recursive: true, mode: 0o700 })
  } catch {
    // The browser needs the folder too, and its start tells why there is none.
    return () => {}
  }
  // An instance that was killed leaves its socket behind: the first try clears it away.
  for (let attempt = 0; attempt < 2; attempt++) {
    const server = listen(address, onSecondInstance)
    if (server) return () => server.close()
    if (handOver(address, commandLine)) return null
  }
  return () => {}
}

/** None when the address is taken. Binding is done at once; only the news of it come later. */
function listen(address: string, onSecondInstance: (commandLine: string[]) => void): Server | null {
  const server = createServer((socket) => {
    let text = ''
    socket
      .setEncoding('utf8')
      .on('data', (part) => (text += part))
      .on('end', () => onSecondInstance(text.split('\0')))
      .on('error', () => {}) // the other start has gone
  })
  server.on('error', () => {}) // told by the answer below
  server.listen(address)
  server.unref()
  return server.listening ? server : null
}

/**
 * Whether somebody listens, however busy: the system keeps the words until they are read. The application
 * starts without waiting for anything, so a process of its own does the talking. It also removes a socket
 * without a listener, there and then: a moment later another start may listen in its place.
 */
function handOver(address: string, commandLine: string[]): boolean {
  const talk = `
    const [, address, ...commandLine] = process.argv
    require('node:net').connect(address)
      .on('error', ({ code }) => {
        if (code === 'ECONNREFUSED') require('node:fs').rmSync(address, { force: true })
        process.exit(1)
      })
      .on('finish', () => process.exit(0))
      .end(commandLine.join('\\0'))`
  return spawnSync(process.execPath, ['-e', talk, '--', address, ...commandLine]).status === 0
}

/** Systems allow about a hundred characters for the path of a socket. */
function socketAddress(folder: string): string {
  const path = join(folder, 'instance.sock')
  const name = `orvel-${createHash('sha256').update(folder).digest('hex').slice(0, 16)}`
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`
  return Buffer.byteLength(path) < 100 ? path : join(tmpdir(), name, 'instance.sock')
}
