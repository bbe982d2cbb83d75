/** A frame of the screen has 16 ms, and to draw what has changed takes several times as long as to hear of it. */
const BUDGET_MS = 1

/** Where more comes than that is enough for, frames grow longer: news is never much older than two seconds. */
const MOST_FRAMES = 120

type Schedule = (work: () => void) => void

/** When no frame has come by then, the page has been hidden or covered. */
const LONGEST_WAIT_MS = 100

/**
 * A hidden page draws no frames and has slow timers, and still has to hear: its local agent is woken through it. In one
 * that is seen the work is a task apart from the drawing, so that a key or a click waits for one of them at most.
 */
const afterDrawing: Schedule = (work) => {
  const isSeen = 'document' in globalThis && !document.hidden
  if (!isSeen) {
    work()
    return
  }
  const frame = requestAnimationFrame(() => {
    clearTimeout(timer)
    setTimeout(work)
  })
  const timer = setTimeout(() => {
    cancelAnimationFrame(frame)
    work()
  }, LONGEST_WAIT_MS)
}

/**
 * Hands on what arrives, in its order: at once, but what comes until that has been drawn together after it, so that a
 * page is drawn once for many messages. A burst is spread over as many frames as it needs.
 */
export class Arrivals {
  #waiting: string[] = []
  #isDrawing = false

  constructor(
    private readonly handle: (text: string) => void,
    private readonly schedule: Schedule = afterDrawing,
  ) {}

  add(text: string): void {
    this.#waiting.push(text)
    if (!this.#isDrawing) this.#handOn()
  }

  /** For a connection that has ended: nothing that came on it is lost. */
  empty(): void {
    for (const text of this.#waiting.splice(0)) this.handle(text)
  }

  #handOn() {
    const start = performance.now()
    const least = this.#waiting.length / MOST_FRAMES
    let done = 0
    while (done < this.#waiting.length && (done < least || performance.now() - start < BUDGET_MS))
      this.handle(this.#waiting[done++]!)
    this.#waiting.splice(0, done)
    this.#isDrawing = true
    this.schedule(() => {
      this.#isDrawing = false
      if (this.#waiting.length > 0) this.#handOn()
    })
  }
}
