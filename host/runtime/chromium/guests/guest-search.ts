/** Finding text in a whole page: each of its documents searches itself, and here their places come into one order. */
import { setTimeout as wait } from 'node:timers/promises'

import type { FindOptions } from '../../guests'
import type { GuestFrame } from './guest-frame'

interface Place {
  frame: GuestFrame
  index: number
}

/** In a frame and those inside it, as they are read. */
interface Places {
  places: Place[]
  /** How many lie above what the user sees. */
  above: number
  /** Where the search has come to: a half less than the next place when the one there has gone. */
  from: number | null
}

/** A frame that is busy for longer is left out. */
const FRAME_PATIENCE_MS = 2_000
/** After it the next search begins, whatever has become of this one. */
const SEARCH_PATIENCE_MS = 5_000

export class GuestSearch {
  /** Each search goes on from where the one before has come to. */
  #last: Promise<unknown> = Promise.resolve()
  #wanted = ''
  #shownIn: string | null = null
  #searched: GuestFrame[] = []

  constructor(private readonly topFrame: () => Promise<GuestFrame>) {}

  /** The number of the place that is shown, and how many there are. */
  find(text: string, options: FindOptions): Promise<[shown: number, count: number]> {
    const found = this.#last.then(() => this.#find(text, options))
    this.#last = Promise.race([found.catch(() => {}), wait(SEARCH_PATIENCE_MS, null, { ref: false })])
    return found
  }

  stop(): void {
    this.#last = this.#last.then(() => {
      this.#wanted = ''
      // A frame that has gone took its highlights along.
      for (const frame of this.#searched) frame.use('stopFinding').catch(() => {})
    })
  }

  async #find(text: string, { forward, findNext, matchCase }: FindOptions): Promise<[number, number]> {
    const wanted = JSON.stringify([text, matchCase])
    const goesOn = findNext && wanted === this.#wanted
    this.#wanted = wanted
    this.#searched = []
    const top = await this.topFrame()
    const { places, above, from } = await this.#search(top, text, matchCase)
    if (places.length === 0) return [0, 0]
    let next = above
    if (goesOn && from !== null) next = forward ? Math.floor(from + 1) : Math.ceil(from - 1)
    next = (next + places.length) % places.length
    const { frame, index } = places[next]!
    this.#shownIn = frame.id
    await frame.use('showFound', index)
    return [next + 1, places.length]
  }

  async #search(frame: GuestFrame, text: string, matchCase: boolean): Promise<Places> {
    this.#searched.push(frame)
    const { count, beforeFrames, above, shown } = await frame.use('search', text, matchCase)
    const inner = await Promise.all(
      beforeFrames.map((_, index) =>
        Promise.race([
          frame
            .within(index)
            .then((within) => within && this.#search(within, text, matchCase))
            .catch(() => null), // it has gone or moved on meanwhile
          wait(FRAME_PATIENCE_MS, null, { ref: false }),
        ]),
      ),
    )
    const places: Place[] = []
    /** Where the frame's own places have come to lie among all of them. */
    const at: number[] = []
    let from: number | null = null
    for (let own = 0, next = 0; own <= count; own++) {
      for (; beforeFrames[next] === own; next++) {
        const found = inner[next]
        if (found?.from != null) from = places.length + found.from
        places.push(...(found?.places ?? []))
      }
      if (own < count) at.push(places.push({ frame, index: own }) - 1)
    }
    if (frame.id === this.#shownIn) {
      const next = Math.ceil(shown)
      from = (at[next] ?? places.length) - (next - shown)
    }
    return { places, above: above === 0 ? 0 : at[above - 1]! + 1, from }
  }
}
