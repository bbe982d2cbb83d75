/** Every console line of the host also goes to a file, without credentials, so that support can read it. */
import { appendFileSync, chmodSync, existsSync, mkdirSync, renameSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { format } from 'node:util'

const DEFAULT_MAX_LOG_BYTES = 5 * 1024 * 1024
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

const MOST_SECRETS = 200
const SHORTEST_SECRET = 8
/** The newest last. */
const secrets = new Set<string>()

/** For each credential that the host hands out: whoever has it may print it in any form of text. */
export function keepOutOfLog(secret: string): void {
  if (secret.length < SHORTEST_SECRET) return
  secrets.delete(secret)
  secrets.add(secret)
  const [oldest] = secrets
  if (oldest !== undefined && secrets.size > MOST_SECRETS) secrets.delete(oldest)
}

export function redactLogLine(line: string): string {
  let text = line
  for (const secret of secrets) text = text.replaceAll(secret, '[redacted]')
  return REDACTIONS.reduce((redacted, [pattern, replacement]) => redacted.replace(pattern, replacement), text)
}

/** An address as the log may keep it: what stands behind the site may open an account or a document. */
export function loggedSite(url: string): string {
  if (!URL.canParse(url)) return 'no address'
  const { protocol, host } = new URL(url)
  return host ? `${protocol}//${host}/…` : `${protocol}…`
}

/** Past `maxBytes` the file becomes `main.old.log`, in place of the last one of that name. */
export function createFileLogger(file: string, maxBytes = DEFAULT_MAX_LOG_BYTES) {
  const oldFile = join(dirname(file), 'main.old.log')
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 })
  let size = statSync(file, { throwIfNoEntry: false })?.size ?? 0
  // A log of an earlier version may be open to every user of the machine.
  for (const existing of [file, oldFile]) if (existsSync(existing)) chmodSync(existing, 0o600)

  function rotate() {
    try {
      renameSync(file, oldFile)
      size = 0
    } catch {
      // The file grows past its limit until a later write can rename it.
    }
  }

  return {
    write(level: Level, args: unknown[]): void {
      const line = redactLogLine(`${new Date().toISOString()} [${level}] ${format(...args)}\n`)
      const bytes = Buffer.byteLength(line)
      if (size > 0 && size + bytes > maxBytes) rotate()
      appendFileSync(file, line, { mode: 0o600 })
      size += bytes
    },
  }
}

/** Answers what puts the console back as it was. */
export function installFileLogging(file: string, maxBytes?: number): () => void {
  let logger: ReturnType<typeof createFileLogger>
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
