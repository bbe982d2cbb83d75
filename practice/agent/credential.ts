import { EventEmitter, once } from 'node:events'

/** When a new one is asked for again. */
const PATIENCE = 30_000

/** A credential that expires while the agent runs. The agent reports it, and the host sends a new one. */
export class Credential {
  readonly #renewals = new EventEmitter()

  constructor(
    private value: string,
    private readonly report: () => void,
  ) {}

  renew(value: string): void {
    this.value = value
    this.#renewals.emit('renewed')
  }

  /** Makes the call, once more with each new credential, until the credential is accepted. */
  async use(call: (value: string) => Promise<Response>): Promise<Response> {
    for (;;) {
      const used = this.value
      const response = await call(used)
      if (response.status !== 401) return response
      if (used !== this.value) continue
      this.report()
      await once(this.#renewals, 'renewed', { signal: AbortSignal.timeout(PATIENCE) }).catch(() => {
        // No answer: it is reported again.
      })
    }
  }
}
