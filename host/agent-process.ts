/** What an agent process says, and how it ends. */
import type { ChildProcess } from 'node:child_process'

import { agentExitError } from './agent-protocol'
import { createLineReader } from './line-reader'

const AGENT_STDERR_TAIL_LINES = 20
/** Far more than any event has. */
const LONGEST_LINE = 1024 * 1024
/** How long the last output of an ended process may take to arrive. */
const LAST_OUTPUT_LIMIT_MS = 1_000

export interface AgentListener {
  /** Something came on standard output, be it part of a line. */
  onOutput(): void
  /** A complete line of standard output. */
  onLine(line: string): void
  /** With the reason, unless the process ended well. May be called more than once. */
  onEnd(error?: string): void
}

export function listenToAgent(workspaceId: string, process: ChildProcess, listener: AgentListener): void {
  const tag = `[local-agent:${workspaceId}]`
  const stderrTail: string[] = []
  const output = createLineReader((line) => listener.onLine(line), LONGEST_LINE)
  const errors = createLineReader((line) => {
    stderrTail.push(line)
    if (stderrTail.length > AGENT_STDERR_TAIL_LINES) stderrTail.shift()
  }, LONGEST_LINE)

  process.stdout?.setEncoding('utf8').on('data', (chunk: string) => {
    console.log(`${tag} ${chunk.trim()}`)
    listener.onOutput()
    output.read(chunk)
  })
  process.stderr?.setEncoding('utf8').on('data', (chunk: string) => {
    console.error(`${tag} ${chunk.trim()}`)
    errors.read(chunk)
  })
  // Unheard, the error of a broken pipe would end the host.
  for (const pipe of [process.stdin, process.stdout, process.stderr])
    pipe?.on('error', (error) => console.warn(`${tag} pipe error: ${error.message}`))

  process.once('exit', (code, signal) => {
    console.log(`${tag} exited with code ${code}${signal ? ` by ${signal}` : ''}`)
    // What it said last may still be on its way, and a child of its own may hold the pipes open for ever.
    const settle = () => {
      clearTimeout(late)
      errors.end()
      // Whoever stops an agent on purpose has forgotten it by now; the system does it when memory runs out.
      if (signal) listener.onEnd(`The agent was ended from outside (${signal})`)
      else listener.onEnd(code ? agentExitError(code, stderrTail) : undefined)
    }
    const late = setTimeout(settle, LAST_OUTPUT_LIMIT_MS)
    process.once('close', settle)
  })
  process.on('error', ({ message }) => {
    console.error(`${tag} process error: ${message}`)
    listener.onEnd(message)
  })
}
