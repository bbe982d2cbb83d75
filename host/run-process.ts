import { type ChildProcess, spawn } from 'node:child_process'

interface ProcessOutcome {
  /** 1 also for a program that could not be started, or that a signal ended. */
  code: number
  stdout: string
  stderr: string
}

const LAST_OUTPUT_LIMIT_MS = 1_000

/** Runs a program to its end, without a shell. Never fails: a program that doesn't start says why in `stderr`. */
export function runProcess(
  command: string,
  args: readonly string[],
  { env, timeoutMs }: { env?: NodeJS.ProcessEnv; timeoutMs?: number } = {},
): Promise<ProcessOutcome> {
  return new Promise((resolve) => {
    let [stdout, stderr] = ['', '']
    const child = spawn(command, args, {
      env,
      timeout: timeoutMs,
      killSignal: 'SIGKILL',
      stdio: ['ignore', 'pipe', 'pipe'],
      windowsHide: true,
    })
    child.stdout.setEncoding('utf8').on('data', (chunk) => (stdout += chunk))
    child.stderr.setEncoding('utf8').on('data', (chunk) => (stderr += chunk))
    child.once('error', ({ message }) => resolve({ code: 1, stdout, stderr: `${stderr}\n${message}` }))
    onEnded(child, (code) => resolve({ code: code ?? 1, stdout, stderr }))
  })
}

/** Once its last output is there. A child of its own may hold the pipes open for ever: nobody waits for that. */
export function onEnded(
  program: ChildProcess,
  act: (code: number | null, signal: NodeJS.Signals | null) => void,
): void {
  program.once('exit', (code, signal) => {
    const end = () => {
      clearTimeout(late)
      program.off('close', end)
      act(code, signal)
    }
    const late = setTimeout(end, LAST_OUTPUT_LIMIT_MS)
    program.once('close', end)
  })
}
