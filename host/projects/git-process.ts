/**
 * Starts git from a thread of its own. Starting a process halts the thread that does it, on a busy machine for far
 * longer than people overlook, and the host has windows to answer.
 */
import { Worker } from 'node:worker_threads'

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

/** Plain script: it runs as it stands, in the sources and in the built host alike. */
const STARTER = `
const { execFile } = require('node:child_process')
const { parentPort } = require('node:worker_threads')
parentPort.on('message', ({ id, args, options }) => {
  const answer = (error, stdout = '', stderr = '') => {
    const failure = error ? { code: error.code, killed: error.killed, signal: error.signal } : undefined
    parentPort.postMessage({ id, stdout, stderr, failure })
  }
  try {
    execFile('git', args, options, answer).stdin.on('error', () => {}).end()
  } catch (error) {
    answer(error)
  }
})`

const waiting = new Map<number, (outcome: GitOutcome) => void>()
let starter: Worker | null = null
let lastId = 0

export function startGit({ args, env, timeoutMs }: GitRun): Promise<GitOutcome> {
  starter ??= createStarter()
  // The thread alone keeps no process alive, a run that is waited for does.
  starter.ref()
  const id = ++lastId
  const options = { env: { ...env }, timeout: timeoutMs, maxBuffer: MOST_OUTPUT, windowsHide: true }
  return new Promise((resolve) => {
    waiting.set(id, resolve)
    // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a thread has no origin
    starter?.postMessage({ id, args, options })
  })
}

function createStarter(): Worker {
  const worker = new Worker(STARTER, { eval: true, execArgv: [] })
  worker.on('message', ({ id, ...outcome }: GitOutcome & { id: number }) => {
    waiting.get(id)?.(outcome)
    waiting.delete(id)
    if (waiting.size === 0) worker.unref()
  })
  worker.on('error', (error) => console.error('[project-git] the thread that starts git failed:', error))
  worker.on('exit', () => {
    starter = null
    for (const resolve of waiting.values())
      resolve({ stdout: '', stderr: '', failure: { code: 'ERR_WORKER_EXIT' } })
    waiting.clear()
  })
  return worker
}
