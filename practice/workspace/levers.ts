/**
 * What tests (and curious people) move by hand, at `/practice/…`: POST a JSON record, or GET what was noted.
 * Pages never reach it: a request that a browser sends from a page names its origin and is refused.
 */
import type { IncomingMessage } from 'node:http'
import { setTimeout as wait } from 'node:timers/promises'

import { expireCredentials } from './agent-credentials'
import { Refusal, Reply } from './call'
import { readPayload } from './exchange'
import type { Hub } from './hub'
import { accountByEmail } from './people'
import { endAllSessions, expireTokens, setTokenLifetime } from './tokens'
import type { Frame, World } from './world'

interface NotedCall {
  method: string
  path: string
  query: string
  body: Record<string, unknown>
}

/** The next `times` calls whose path begins with `path` wait, and are answered with `status` when it is given. */
interface Order {
  path: string
  method?: string
  times: number
  delay: number
  status?: number
  body?: unknown
  headers?: Record<string, string>
}

interface Machine {
  hub: Hub
  world: () => World
  reset: () => void
}

export interface Levers {
  answer(request: IncomingMessage, url: URL): Promise<Reply>
  /** Notes the call and carries out what was ordered for it; none when it runs as usual. */
  beforeCall(call: NotedCall): Promise<Reply | null>
}

const MOST_NOTED_CALLS = 1000

export function createLevers({ hub, world, reset }: Machine): Levers {
  let orders: Order[] = []
  let calls: NotedCall[] = []

  const userId = (email: unknown): string => {
    const account = accountByEmail(world(), email)
    if (!account) throw new Refusal(404, `There is no account ${String(email)}.`)
    return account.id
  }

  const levers: Record<string, (body: Record<string, unknown>) => unknown> = {
    'GET /practice/calls': () => calls,
    'GET /practice/mail': () => world().mail,
    'POST /practice/reset': () => {
      orders = []
      calls = []
      hub.setSilent(false)
      reset()
    },
    /** { path, times = 1, method?, status?, body?, headers?, delay = 0 } */
    'POST /practice/next-calls': (order) => {
      orders.push({ times: 1, delay: 0, ...order } as Order)
    },
    /** { email }: the account's access tokens expire; a refresh gives new ones. */
    'POST /practice/expire-tokens': ({ email }) => expireTokens(world(), userId(email)),
    /** { email }: the account's sessions are over; a refresh is refused. */
    'POST /practice/end-sessions': ({ email }) => endAllSessions(world(), userId(email)),
    /** { email }: what the account's local agents hold expires; their host can fetch new credentials. */
    'POST /practice/expire-agent-credentials': ({ email }) => expireCredentials(world(), userId(email)),
    'POST /practice/token-lifetime': ({ seconds }) => setTokenLifetime(world(), Number(seconds)),
    /** { frame, email? }: to everyone without an e-mail. */
    'POST /practice/push': ({ frame, email }) =>
      hub.push(frame as Frame, email === undefined ? undefined : userId(email)),
    'POST /practice/drop-sockets': () => hub.drop(),
    /** { silent }: sockets stay open, but the service neither speaks nor listens on them. */
    'POST /practice/silence-sockets': ({ silent }) => hub.setSilent(silent !== false),
  }

  return {
    async answer(request, url) {
      if (request.headers.origin) throw new Refusal(403, 'No page may use the levers.')
      const lever = levers[`${request.method} ${url.pathname}`]
      if (!lever) throw new Refusal(404, `The levers are: ${Object.keys(levers).join(', ')}`)
      const { body } = await readPayload(request)
      return new Reply(200, lever(body))
    },
    async beforeCall(call) {
      calls = [...calls.slice(1 - MOST_NOTED_CALLS), call]
      const order = orders.find(
        ({ path, method = call.method, times }) =>
          times > 0 && method === call.method && call.path.startsWith(path),
      )
      if (!order) return null
      order.times -= 1
      await wait(order.delay)
      return order.status === undefined
        ? null
        : new Reply(order.status, order.body ?? { error: `Ordered answer ${order.status}.` }, order.headers)
    },
  }
}
