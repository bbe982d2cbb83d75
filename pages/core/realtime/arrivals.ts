/** A frame of the screen has 16 ms, and to draw what has changed takes several times as long as to hear of it. */
const BUDGET_MS = 1

/** Where more comes than that is enough for, frames grow longer: news is never much older than two seconds. */
const MOST_FRAMES = 120

type Schedule = (work: () => void) => void

/** When no frame has come by then, the page has been hidden or covered. */
const LONGEST_WAIT_MS = 100

/** A hidden page draws no frames and has slow timers, and still has to hear: its local agent is woken through it. */
const nextFrame: Schedule = (work) => {
  const isSeen = 'document' in globalThis && !document.hidden
  if (!isSeen) {
    work()
    return
  }
  const run = () => {
    cancelAnimationFrame(frame)
    clearTimeout(timer)
    work()
  }
  const frame = requestAnimationFrame(run)
  const timer = setTimeout(run, LONGEST_WAIT_MS)
}

/**
 * Hands on what arrives, in its order and together within a frame of the screen, so that a page is drawn once for many
 * messages. A burst is spread over as many frames as it needs.
 */
export class Arrivals {
  #waiting: string[] = []
  #isScheduled = false

  constructor(
    private readonly handle: (text: string) => void,
    private readonly schedule: Schedule = nextFrame,
  ) {}

  add(text: string): void {
    this.#waiting.push(text)
    this.#scheduleNext()
  }

  /** For a connection that has ended: nothing that came on it is lost. */
  empty(): void {
    for (const text of this.#waiting.splice(0)) this.handle(text)
  }

  #scheduleNext() {
    if (this.#isScheduled) return
    this.#isScheduled = true
    this.schedule(() => {
      this.#isScheduled = false
      const start = performance.now()
      const least = this.#waiting.length / MOST_FRAMES
      let done = 0
      while (done < this.#waiting.length && (done < least || performance.now() - start < BUDGET_MS))
        this.handle(this.#waiting[done++]!)
      this.#waiting.splice(0, done)
      if (this.#waiting.length > 0) this.#scheduleNext()
    })
  }
}
