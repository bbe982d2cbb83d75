/** Every console line of the host also goes to a file, without credentials, so that support can read it. */
import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { format } from 'node:util'

export const DEFAULT_MAX_LOG_BYTES = 5 * 1024 * 1024
const CONSOLE_METHODS = ['log', 'info', 'warn', 'error', 'debug'] as const
type Level = (typeof CONSOLE_METHODS)[number]

const REDACTIONS: [pattern: RegExp, replacement: string][] = [
  [/(\bBearer\s+)[\w.~+/=-]+/gi, '$1[redacted]'],
  [/\bsk-[A-Za-z0-9_-]{8,}/g, 'sk-[redacted]'],
  [
    // A backslash before a quote: credentials also travel as JSON inside JSON.
    /((?:token|authToken|key|api_key|litellm_api_key|workspace_token)\\*"?\s*[:=]\s*\\*"?)[^"\s,}]{12,}/gi,
    '$1[redacted]',
  ],
]

export const redactLogLine = (line: string): string =>
  REDACTIONS.reduce((text, [pattern, replacement]) => text.replace(pattern, replacement), line)

export interface FileLogger {
  write(level: Level, args: unknown[]): void
}

/** Past `maxBytes` the file becomes `main.old.log`, in place of the last one of that name. */
export function createFileLogger(file: string, maxBytes = DEFAULT_MAX_LOG_BYTES): FileLogger {
  const oldFile = join(dirname(file), 'main.old.log')
  mkdirSync(dirname(file), { recursive: true })
  let size = statSync(file, { throwIfNoEntry: false })?.size ?? 0

  function rotate() {
    try {
      renameSync(file, oldFile)
      size = 0
    } catch {
      // The file grows past its limit until a later write can rename it.
    }
  }

  return {
    write(level, args) {
      const line = redactLogLine(`${new Date().toISOString()} [${level}] ${format(...args)}\n`)
      const bytes = Buffer.byteLength(line)
      if (size > 0 && size + bytes > maxBytes) rotate()
      appendFileSync(file, line)
      size += bytes
    },
  }
}

/** Answers what puts the console back as it was. */
export function installFileLogging(file: string, maxBytes?: number): () => void {
  let logger: FileLogger
  try {
    logger = createFileLogger(file, maxBytes)
  } catch (error) {
    console.warn(`[main-log] file logging disabled: ${(error as Error).message}`)
    return () => {}
  }
  const replaced = CONSOLE_METHODS.map((level) => [level, console[level]] as const)
  for (const [level, print] of replaced) {
    console[level] = (...args: unknown[]) => {
      print(...args)
      try {
        logger.write(level, args)
      } catch {
        // A full disk or a lost folder must not break whoever logs; the console has the line.
      }
    }
  }
  return () => {
    for (const [level, print] of replaced) console[level] = print
  }
}
