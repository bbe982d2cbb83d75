import { spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { createInterface } from 'node:readline'

import { expect, test, vi } from 'vitest'

import { guardProcessGroup } from './process-group'

const isAlive = (pid: number): boolean => {
  try {
    return process.kill(pid, 0)
  } catch {
    return false
  }
}

/** Starts a process in its own group and one in a session of its own, as servers are started, and tells their ids. */
const STUBBORN = `
trap '' TERM
(while :; do sleep 1; done) & echo $!
"$0" -e '
  const options = { detached: true, stdio: "ignore" }
  const server = require("child_process").spawn("/bin/sh", ["-c", "while :; do sleep 1; done"], options)
  server.unref()
  console.log(server.pid)'
while :; do sleep 1; done`

test.skipIf(process.platform === 'win32')(
  'a program that ignores the signal ends, and so does all that it started',
  async () => {
    const mark = randomUUID()
    const program = spawn('/bin/sh', ['-c', STUBBORN, process.execPath], {
      detached: true,
      env: { ...process.env, ORVEL_PROCESS_GROUP: mark },
      stdio: ['ignore', 'pipe', 'ignore'],
    })
    const started: number[] = []
    createInterface(program.stdout).on('line', (pid) => started.push(Number(pid)))
    await vi.waitUntil(() => started.length === 2, 20_000)
    const end = guardProcessGroup(program, mark)
    expect([program.pid!, ...started].map(isAlive)).toEqual([true, true, true])
    end()
    end()
    expect(await once(program, 'exit')).toEqual([null, 'SIGKILL'])
    await vi.waitUntil(() => !started.some(isAlive), 20_000)
  },
  60_000,
)
