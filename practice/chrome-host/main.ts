/**
 * Stands in for the program that Chrome starts for the workspace's extension. Each message is its length in
 * four bytes and then JSON; whatever the extension asks, it learns whether the desktop application runs.
 */
import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'

/** The application renews its sign of life twice in this time. */
const LONGEST_SILENCE_MS = 60_000

function isDesktopRunning(): boolean {
  try {
    const presence = JSON.parse(readFileSync(join(homedir(), '.orvel', 'desktop-chrome.json'), 'utf8'))
    return Date.now() - presence.updatedAt < LONGEST_SILENCE_MS
  } catch {
    return false // It has never run here.
  }
}

function answer(): void {
  const message = Buffer.from(JSON.stringify({ desktop: isDesktopRunning() }))
  const length = Buffer.alloc(4)
  length.writeUInt32LE(message.length)
  process.stdout.write(Buffer.concat([length, message]))
}

let received = Buffer.alloc(0)
process.stdin.on('data', (chunk: Buffer) => {
  received = Buffer.concat([received, chunk])
  while (received.length >= 4 && received.length >= 4 + received.readUInt32LE()) {
    received = received.subarray(4 + received.readUInt32LE())
    answer()
  }
})
