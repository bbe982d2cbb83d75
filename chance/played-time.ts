interface Timer {
  at: number
  work: () => void
}

const { setImmediate } = globalThis

/** Time that passes as soon as the work in it is done. */
export class PlayedTime {
  now = Date.UTC(2026, 4, 4, 9)
  /** The next one last. */
  private readonly timers: Timer[] = []

  /** Answers what calls it off. */
  after(milliseconds: number, work: () => void): () => void {
    const timer = { at: this.now + Math.max(0, milliseconds || 0), work }
    this.timers.splice(this.timers.findLastIndex(({ at }) => at > timer.at) + 1, 0, timer)
    return () => {
      const place = this.timers.indexOf(timer)
      if (place >= 0) this.timers.splice(place, 1)
    }
  }

  async pass(milliseconds: number): Promise<void> {
    const end = this.now + milliseconds
    await settled()
    for (let next = this.timers.at(-1); next && next.at <= end; next = this.timers.at(-1)) {
      this.timers.pop()
      this.now = next.at
      next.work()
      await settled()
    }
    this.now = end
  }
}

/** Promises that wait for no timer have gone as far as they can. */
const settled = () => new Promise((resolve) => setImmediate(resolve))
