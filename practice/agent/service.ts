/*
 * Makes JSON calls to an HTTP service below one base address, building each request inside the
 * credential's `use`, so that a refused call is sent again with the renewed secret.
 */
import type { Credential } from './credential'

export type Service = <Answer>(method: 'GET' | 'POST', path: string, body?: object) => Promise<Answer>

/** Calls below this address, with a credential that may be replaced on the way. */
export const connectService =
  (address: string, credential: Credential): Service =>
  async <Answer>(method: string, path: string, body?: object) => {
    const response = await credential.use((secret) =>
      fetch(address + path, {
        method,
        headers: { Authorization: `Bearer ${secret}`, 'Content-Type': 'application/json' },
        body: body && JSON.stringify(body),
      }),
    )
    // Read as text first, because parsing an empty body would throw; it gives null instead.
    const answer = await response.text()
    if (!response.ok) throw new Error(`${response.status} from ${address}${path}: ${answer}`)
    return (answer ? JSON.parse(answer) : null) as Answer
  }
