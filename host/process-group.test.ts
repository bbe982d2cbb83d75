import { spawn } from 'node:child_process'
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

test.skipIf(process.platform === 'win32')(
  'a program that ignores the signal ends, and so does what it started',
  async () => {
    const stubborn = "trap '' TERM; (while :; do sleep 1; done) & echo $!; while :; do sleep 1; done"
    const program = spawn('/bin/sh', ['-c', stubborn], {
      detached: true,
      stdio: ['ignore', 'pipe', 'ignore'],
    })
    const [child] = await once(createInterface(program.stdout), 'line')
    const end = guardProcessGroup(program)
    expect([program.pid, Number(child)].map((pid) => isAlive(pid!))).toEqual([true, true])
    end()
    end()
    expect(await once(program, 'exit')).toEqual([null, 'SIGKILL'])
    await vi.waitUntil(() => !isAlive(Number(child)), 20_000)
  },
  30_000,
)
