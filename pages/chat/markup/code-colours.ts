/** Has code coloured by a worker, one piece at a time. What takes it too long stays in one colour. */
import { ByteBoundedLruCache } from '@/core/stores/byte-bounded-lru'
import type { CodeColours } from './code-tokens'

/** Longer code stays in one colour: nobody reads it here. */
const MOST_COLOURED = 100_000
const PATIENCE_MS = 1500
/** A worker without work is worth its memory for so long. */
const REST_MS = 300_000

interface Job {
  language: string
  code: string
  done: (colours: CodeColours | null) => void
}

interface ColourWorker {
  worker: Worker
  isReady: boolean
}

/** Null where it stays in one colour. */
const known = new ByteBoundedLruCache<string, CodeColours | null>({
  maxEntries: 500,
  maxBytes: 8_000_000,
  sizeOf: (colours) => 100 + (colours?.tokens.reduce((sum, [text]) => sum + 60 + 2 * text.length, 0) ?? 0),
})
const keyOf = (language: string, code: string): string => `${language}\n${code}`

const jobs: Job[] = []
let current: ColourWorker | null = null
let running: Job | undefined
let timer: ReturnType<typeof setTimeout> | undefined

/** What is known at once. */
export const knownColours = (language: string, code: string): CodeColours | null | undefined =>
  known.get(keyOf(language, code))

/** What is only a beginning isn't worth keeping. */
export function colourCode(
  language: string,
  code: string,
  { isGrowing = false } = {},
): Promise<CodeColours | null> {
  const colours = knownColours(language, code)
  if (colours !== undefined) return Promise.resolve(colours)
  if (!language || code.length > MOST_COLOURED || typeof Worker === 'undefined') return Promise.resolve(null)
  return new Promise((resolve) => {
    const done = (answer: CodeColours | null) => {
      if (!isGrowing) known.set(keyOf(language, code), answer)
      resolve(answer)
    }
    jobs.push({ language, code, done })
    takeNext()
  })
}

function takeNext(): void {
  current ??= startWorker()
  if (!current.isReady || running) return
  running = jobs.shift()
  clearTimeout(timer)
  timer = setTimeout(endWorker, running ? PATIENCE_MS : REST_MS)
  if (!running) return
  const { language, code } = running
  // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a worker has none
  current.worker.postMessage({ language, code })
}

function startWorker(): ColourWorker {
  const worker = new Worker(new URL('./highlighter.worker.ts', import.meta.url), { type: 'module' })
  const started: ColourWorker = { worker, isReady: false }
  worker.addEventListener('message', ({ data }: MessageEvent<CodeColours | 'ready' | null>) => {
    if (data === 'ready') started.isReady = true
    else finish(data)
    takeNext()
  })
  worker.addEventListener('error', endWorker)
  return started
}

function finish(colours: CodeColours | null): void {
  clearTimeout(timer)
  running?.done(colours)
  running = undefined
}

/** The worker can't be stopped in mid-work, only ended. */
function endWorker(): void {
  current?.worker.terminate()
  current = null
  if (running) finish(null)
  // It failed before it could begin: the next would too.
  else for (const job of jobs.splice(0)) job.done(null)
  if (jobs.length > 0) takeNext()
}
