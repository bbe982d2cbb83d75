/*
 * Runs a real host process, which starts a shell program under guard, to see what outlives what.
 * The program's output passes through the host to the test and carries three process ids. A word
 * on the host's input ends the program's group but not the detached server; killing the host then
 * closes the guard's pipe, and the server must go too.
 */
import { spawn } from 'node:child_process'
import { createInterface } from 'node:readline'

import { expect, onTestFinished, test, vi } from 'vitest'

const isAlive = (pid: number): boolean => {
  try {
    // Signal 0 delivers nothing and only asks whether the process exists; when it is gone, `kill`
    // throws.
    return process.kill(pid, 0)
  } catch {
    return false
  }
}

/** Tells its own id, that of a process in its group, and that of one in a session of its own, as servers are started. */
const PROGRAM = `
trap '' TERM
(while :; do sleep 1; done) & echo $$ $!
"$0" -e '
  const options = { detached: true, stdio: "ignore" }
  const server = require("child_process").spawn("/bin/sh", ["-c", "while :; do sleep 1; done"], options)
  server.unref()
  console.log(server.pid)'
while :; do sleep 1; done`

/** Ends the program's group at the first word that it hears. */
const HOST = `
import { spawn } from 'node:child_process'
import { guardProcessGroup } from ${JSON.stringify(new URL('process-group.ts', import.meta.url).href)}
const program = spawn('/bin/sh', ['-c', ${JSON.stringify(PROGRAM)}, process.execPath], {
  detached: true,
  env: { ...process.env, ORVEL_PROCESS_GROUP: 'mark-of-' + process.pid },
  stdio: ['ignore', 'inherit', 'ignore'],
})
const end = guardProcessGroup(program, 'mark-of-' + process.pid)
process.stdin.on('data', () => [end(), end()])`

test.skipIf(process.platform === 'win32')(
  'a program that ignores the signal ends with its group, and a server that it started with the host',
  async () => {
    const host = spawn(process.execPath, ['--import', 'tsx', '--input-type=module', '-e', HOST], {
      stdio: ['pipe', 'pipe', 'inherit'],
    })
    onTestFinished(() => void host.kill('SIGKILL'))
    const started: number[] = []
    // The ids come in two lines, such as `101 102` and then `103`, so the order is program, group
    // member, server.
    createInterface(host.stdout).on('line', (line) => started.push(...line.split(' ').map(Number)))
    await vi.waitUntil(() => started.length === 3, 20_000)
    expect(started.map(isAlive)).toEqual([true, true, true])
    host.stdin.write('end')
    // The group ignores TERM, so it lives until the guard has waited about three seconds and sends
    // KILL.
    await vi.waitUntil(() => !started.slice(0, 2).some(isAlive), 20_000)
    expect(isAlive(started[2]!)).toBe(true)
    // SIGKILL leaves the host no chance to clean up: the end of the pipe is all that the guard
    // notices.
    host.kill('SIGKILL')
    await vi.waitUntil(() => !isAlive(started[2]!), 20_000)
  },
  90_000,
)
