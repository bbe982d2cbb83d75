import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'

import { bridgeMembers } from './bridge'
import { startHost } from './main'
import { type TestRuntimeOptions, TestRuntime } from './runtime/testing'
import { pageBridge } from './testing'

const consoleMethods = { ...console }
let folder = ''
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orvel-host-'))
  for (const method of ['log', 'warn', 'error'] as const) console[method] = vi.fn()
})
afterEach(() => {
  Object.assign(console, consoleMethods)
  rmSync(folder, { recursive: true })
})

async function start({ facts, ...options }: TestRuntimeOptions = {}, commandLine: string[] = []) {
  const runtime = new TestRuntime({
    facts: { isPackaged: true, logsPath: join(folder, 'logs'), homePath: folder, ...facts },
    ...options,
  })
  startHost(runtime, { env: {}, commandLine, preload: '/app/build/preload.js' })
  if (runtime.app.exitCode === null) await runtime.app.becomeReady()
  return runtime
}

describe('start', () => {
  test('serves every member of the bridge', async () => {
    const { ipc } = await start()
    const missing: string[] = []
    const visit = (members: object, prefix = '') => {
      for (const [name, entry] of Object.entries(members)) {
        if (entry.kind === undefined) visit(entry, `${prefix}${name}.`)
        else if (entry.kind === 'request' && !ipc.handlers.has(prefix + name)) missing.push(prefix + name)
        else if (entry.kind === 'notice' && !ipc.listeners.has(prefix + name)) missing.push(prefix + name)
      }
    }
    visit(bridgeMembers)
    // The picker's choice is heard only from the frame that was asked.
    expect(missing).toEqual(['screenShare.selectSource'])
  })
})
