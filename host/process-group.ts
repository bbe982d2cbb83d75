/**
 * Ends a program with its whole process group, also when the host itself is killed: a small process beside it reads
 * from a pipe that only the host holds. What has left the group, as servers do, may serve on until the host ends.
 */
import { type ChildProcess, spawn } from 'node:child_process'

/** How long a program may take to end by itself. */
const PATIENCE_S = 3

/** Of all processes, however long it is. */
const WITH_ENVIRONMENT = process.platform === 'darwin' ? '-axEww' : 'axeww'

/**
 * Each process of the group has the program's id for the group's. One that has left it is known by its environment,
 * which `sed` itself must not seem to have. The first line ends the group, the end of the pipe ends everything.
 */
const GUARD = `
group=$1 mark=$2
members() { kill -s 0 -- "-$group" && echo "-$group"; }
strays() { ps ${WITH_ENVIRONMENT} -o pid= -o command= | sed -n "s/^ *\\([0-9]*\\) .*[O]RVEL_PROCESS_GROUP=$mark.*/\\1/p"; }
end() {
  found=$("$1")
  [ -n "$found" ] || return 0
  kill -s TERM -- $found
  left=${PATIENCE_S * 10}
  while [ $left -gt 0 ]; do
    sleep 0.1
    found=$("$1")
    [ -n "$found" ] || return 0
    left=$((left - 1))
  done
  kill -s KILL -- $found
}
read -r _
end members
[ -n "$(strays)" ] || exit 0
cat > /dev/null
end strays`

/**
 * The program must lead a process group of its own, and have the mark in its environment as ORVEL_PROCESS_GROUP.
 * Answers what ends the group; repeating that does no harm.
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
  return () => void guard.stdin.write('\n')
}
