/*
 * Forks host.ts as a child process and turns each call of one of its offers into one message there
 * and one message back. The child is kept between calls, and forked anew once it has gone.
 * Messages carry no number of their own, so the first one back settles whoever waits: calls must
 * not overlap.
 */
import { type ChildProcess, fork } from 'node:child_process'
import { once } from 'node:events'
import { fileURLToPath } from 'node:url'

import type { Offers } from './host'

type Answer<Name extends keyof Offers> = Awaited<ReturnType<Offers[Name]>>

/** Starts when it is first asked, and anew after it was killed. */
export class HostProcess {
  #child: ChildProcess | undefined

  constructor(readonly env: Record<string, string>) {}

  start(): ChildProcess {
    return (this.#child ??= fork(fileURLToPath(new URL('host.ts', import.meta.url)), {
      execArgv: ['--import', 'tsx'],
      env: this.env,
      stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
    }))
  }

  /** None when it was killed meanwhile. */
  async ask<Name extends keyof Offers>(
    name: Name,
    options: Parameters<Offers[Name]>[0],
  ): Promise<Answer<Name> | null> {
    const child = this.start()
    const over = new AbortController()
    try {
      child.send({ name, options })
      // A death of the child ends the wait too, as [null]. The shared signal then takes away the
      // listener that lost, which would otherwise stay on the kept child.
      const [answer] = await Promise.race([
        once(child, 'message', over),
        once(child, 'exit', over).then(() => [null]),
      ])
      if (answer === null) this.#child = undefined
      if (answer?.thrown) throw new Error(answer.thrown)
      return answer
    } finally {
      over.abort()
    }
  }

  async end(): Promise<void> {
    // Forgotten before the wait, so that a start meanwhile forks a new child. A child that is
    // already gone cannot be killed and would send no further exit, hence the condition.
    const child = this.#child
    this.#child = undefined
    if (child?.kill()) await once(child, 'exit')
  }
}
