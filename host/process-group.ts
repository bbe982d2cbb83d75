/**
 * Ends a program with everything that it started, also when the host itself is killed: a small process beside it
 * reads from a pipe that only the host holds, and does its work once that pipe closes.
 */
import { type ChildProcess, spawn } from 'node:child_process'

/** How long a program may take to end by itself. */
const PATIENCE_S = 3

/**
 * Each process of the group has the program's id for the group's. What has left it is known by its environment, which
 * `sed` itself must not seem to have.
 */
const GUARD = `
read -r _
strays() { ps axeww -o pid=,command= | sed -n "s/^ *\\([0-9]*\\) .*[O]RVEL_PROCESS_GROUP=$1.*/\\1/p"; }
signal() { kill -s "$1" -- "-$2" $(strays "$3"); }
signal TERM "$1" "$2"
left=${PATIENCE_S * 10}
while [ $left -gt 0 ]; do
  sleep 0.1
  kill -s 0 -- "-$1" || [ -n "$(strays "$2")" ] || exit 0
  left=$((left - 1))
done
signal KILL "$1" "$2"`

/**
 * The program must lead a process group of its own, and have the mark in its environment as ORVEL_PROCESS_GROUP.
 * Answers what ends them all; repeating that does no harm.
 */
export function guardProcessGroup(program: ChildProcess, mark: string): () => void {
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
  const guard = spawn('/bin/sh', ['-c', GUARD, 'guard', String(pid), mark], {
    detached: true,
    env: { PATH: process.env.PATH },
    stdio: ['pipe', 'ignore', 'ignore'],
  })
  guard.on('error', ({ message }) => console.warn(`[process] no guard for process ${pid}: ${message}`))
  guard.stdin.on('error', () => {}) // It has ended already.
  guard.unref()
  return () => void guard.stdin.end()
}
