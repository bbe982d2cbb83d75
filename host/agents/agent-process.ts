/** What an agent process says, and how it ends. */
import type { ChildProcess } from 'node:child_process'
import type { Readable } from 'node:stream'

import { agentExitError } from './agent-protocol'
import { createLineReader } from '../line-reader'
import { redactLogLine } from '../main-log'
import { onEnded } from '../run-process'

const AGENT_STDERR_TAIL_LINES = 20
/** Far more than any event has. */
const LONGEST_LINE = 1024 * 1024

interface AgentListener {
  /** Something came on standard output, be it part of a line. */
  onOutput(): void
  /** A complete line of standard output. */
  onLine(line: string): void
  /** With the reason, unless the process ended well. May be called more than once. */
  onEnd(error?: string): void
}

/** Logs whole lines alone: a credential that is cut between two pieces of output would not be known as one. */
function createLoggedReader(log: (text: string) => void, tag: string, onLine: (line: string) => void) {
  const lines: string[] = []
  const reader = createLineReader((line) => lines.push(line), LONGEST_LINE)
  const give = () => {
    if (lines.length === 0) return
    log(`${tag} ${lines.join('\n')}`)
    lines.splice(0).forEach(onLine)
  }
  return {
    read(chunk: string): void {
      reader.read(chunk)
      give()
    },
    end(): void {
      reader.end()
      give()
    },
  }
}

/** One piece a turn, so that a flood of them leaves the host time for all else. */
function hearPieces(stream: Readable | null, hear: (piece: string) => void): void {
  stream?.setEncoding('utf8').on('data', (piece: string) => {
    hear(piece)
    stream.pause()
    setImmediate(() => stream.resume())
  })
}

export function listenToAgent(workspaceId: string, process: ChildProcess, listener: AgentListener): void {
  const tag = `[local-agent:${workspaceId}]`
  const stderrTail: string[] = []
  const output = createLoggedReader(console.log, tag, (line) => listener.onLine(line))
  const errors = createLoggedReader(console.error, tag, (line) => {
    stderrTail.push(redactLogLine(line))
    if (stderrTail.length > AGENT_STDERR_TAIL_LINES) stderrTail.shift()
  })

  hearPieces(process.stdout, (piece) => {
    listener.onOutput()
    output.read(piece)
  })
  hearPieces(process.stderr, (piece) => errors.read(piece))
  // Unheard, the error of a broken pipe would end the host.
  for (const pipe of [process.stdin, process.stdout, process.stderr])
    pipe?.on('error', (error) => console.warn(`${tag} pipe error: ${error.message}`))

  onEnded(process, (code, signal) => {
    output.end()
    errors.end()
    console.log(`${tag} exited with code ${code}${signal ? ` by ${signal}` : ''}`)
    // Whoever stops an agent on purpose has forgotten it by now; the system does it when memory runs out.
    if (signal) listener.onEnd(`The agent was ended from outside (${signal})`)
    else listener.onEnd(code ? agentExitError(code, stderrTail) : undefined)
  })
  process.on('error', ({ message }) => {
    console.error(`${tag} process error: ${message}`)
    listener.onEnd(message)
  })
}
