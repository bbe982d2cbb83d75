/**
 * Starts git from a small process beside the host. To start a program the system copies the starter's memory map,
 * which halts all threads of a process as large as the host for far longer than people overlook.
 */
import { type ChildProcess, spawn } from 'node:child_process'

const MOST_OUTPUT = 10 * 1024 * 1024

interface GitRun {
  args: string[]
  env: Record<string, string | undefined>
  timeoutMs: number
}

export interface GitOutcome {
  stdout: string
  stderr: string
  /** Why it did not end well: its exit status, or what kept it from having one. */
  failure?: { code?: string | number; killed?: boolean; signal?: string }
}

/**
 * Plain script: it runs as it stands, in the sources and in the built host alike. It ends when the host has gone and
 * no git runs any more. A terminal interrupts both of them, but the host may still have something to bring to an end.
 */
const STARTER = `
const { execFile } = require('node:child_process')
process.on('SIGINT', () => {})
process.on('message', ({ id, args, options }) => {
  const answer = (error, stdout = '', stderr = '') => {
    const failure = error ? { code: error.code, killed: error.killed, signal: error.signal } : undefined
    if (process.connected) process.send({ id, stdout, stderr, failure }, () => {})
  }
  try {
    execFile('git', args, options, answer).stdin.on('error', () => {}).end()
  } catch (error) {
    answer(error)
  }
})`

const waiting = new Map<number, (outcome: GitOutcome) => void>()
let starter: ChildProcess | null = null
let lastId = 0

export function startGit({ args, env, timeoutMs }: GitRun): Promise<GitOutcome> {
  const id = ++lastId
  const options = { env, timeout: timeoutMs, maxBuffer: MOST_OUTPUT, windowsHide: true }
  return new Promise((resolve) => {
    waiting.set(id, resolve)
    try {
      starter ??= createStarter()
      // The starter alone keeps no host alive, a run that is waited for does.
      starter.channel?.ref()
      starter.send({ id, args, options }, (error) => error && fail(id, error))
    } catch (error) {
      starter = null
      fail(id, error as Error)
    }
  })
}

function complete({ id, ...outcome }: GitOutcome & { id: number }): void {
  waiting.get(id)?.(outcome)
  waiting.delete(id)
  if (waiting.size === 0) starter?.channel?.unref()
}

const fail = (id: number, { message }: Error) =>
  complete({ id, stdout: '', stderr: '', failure: { code: message } })

function createStarter(): ChildProcess {
  const created = spawn(process.execPath, ['-e', STARTER], {
    env: { ...process.env, ELECTRON_RUN_AS_NODE: '1', NODE_OPTIONS: '' },
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
    serialization: 'advanced',
    windowsHide: true,
  })
  created.unref()
  created.on('message', (answer) => complete(answer as GitOutcome & { id: number }))
  created.on('error', (error) => console.error('[project-git] the process that starts git failed:', error))
  created.on('disconnect', () => {
    starter = null
    for (const id of waiting.keys()) fail(id, new Error('it was ended'))
  })
  return created
}
