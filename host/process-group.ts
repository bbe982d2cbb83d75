/**
 * Ends a program with everything that it started, also when the host itself is killed: a small process beside it
 * reads from a pipe that only the host holds, and does its work once that pipe closes.
 */
import { type ChildProcess, spawn } from 'node:child_process'

/** How long a program may take to end by itself. */
const PATIENCE_S = 3

/** Each process of the group has the program's id for the group's, so `kill -0` tells when none is left. */
const GUARD = `
read -r _
kill -s TERM -- "-$1" || exit 0
left=${PATIENCE_S * 10}
while [ $left -gt 0 ]; do
  sleep 0.1
  kill -s 0 -- "-$1" || exit 0
  left=$((left - 1))
done
kill -s KILL -- "-$1"`

/** The program must lead a process group of its own. Answers what ends the group; repeating that does no harm. */
export function guardProcessGroup(program: ChildProcess): () => void {
  const { pid } = program
  if (pid === undefined) return () => {}
  if (process.platform === 'win32') {
    return () => {
      // Once it has ended, another program may have its id.
      if (program.exitCode !== null || program.signalCode !== null) return
      const kill = spawn('taskkill', ['/pid', String(pid), '/t', '/f'], {
        stdio: 'ignore',
        windowsHide: true,
      })
      kill.on('error', ({ message }) => console.warn(`[process] taskkill failed: ${message}`))
    }
  }
  const guard = spawn('/bin/sh', ['-c', GUARD, 'guard', String(pid)], {
    detached: true,
    env: { PATH: process.env.PATH },
    stdio: ['pipe', 'ignore', 'ignore'],
  })
  guard.on('error', ({ message }) => console.warn(`[process] no guard for process ${pid}: ${message}`))
  guard.stdin.on('error', () => {}) // It has ended already.
  guard.unref()
  return () => void guard.stdin.end()
}
