/**
 * What tests (and curious people) move by hand; GET `/practice/` explains each lever. Pages never reach them: a
 * request that a browser sends from a page names its origin and is refused.
 */
import type { IncomingMessage } from 'node:http'
import { setTimeout as wait } from 'node:timers/promises'

import { expireCredentials } from './agents/agent-credentials'
import { happenInApp } from './flows/app-events'
import type { AppEvent } from './flows/app-events'
import { Refusal, Reply, text } from './http/call'
import { readPayload } from './http/exchange'
import type { Hub } from './hub'
import { inboxes } from './talks/inboxes'
import { transcribe } from './talks/jams'
import { accountByEmail } from './people/people'
import { endAllSessions, expireTokens } from './people/tokens'
import type { World } from './world'

interface NotedCall {
  method: string
  path: string
  query: string
  body: Record<string, unknown>
}

/**
 * An instruction for coming calls. The times count down as calls use them up; without a status the
 * call is merely held back and then runs as usual.
 */
interface Order {
  path: string
  method?: string
  times: number
  delay: number
  isHeld?: boolean
  status?: number
  body?: unknown
  headers?: Record<string, string>
}

/**
 * The world is a function, and the levers call it at each pull instead of keeping a world from the
 * time they were made, which reset may have replaced.
 */
interface Machine {
  hub: Hub
  world: () => World
  reset: () => void
}

interface Lever {
  /** The record that it takes, and what it then does. */
  does: string
  pull: (body: Record<string, unknown>) => unknown
}

export interface Levers {
  answer(request: IncomingMessage, url: URL): Promise<Reply>
  /** Notes the call and carries out what was ordered for it; none when it runs as usual. */
  beforeCall(call: NotedCall): Promise<Reply | null>
}

const MOST_NOTED_CALLS = 1000

/**
 * The orders, calls and held resolvers are what the two returned methods share: answer pulls
 * levers that fill or empty them, and beforeCall notes each call and uses up the orders.
 */
export function createLevers({ hub, world, reset }: Machine): Levers {
  let orders: Order[] = []
  let calls: NotedCall[] = []
  const held: (() => void)[] = []

  const userId = (email: unknown): string => {
    const account = accountByEmail(world(), email)
    if (!account) throw new Refusal(404, `There is no account ${String(email)}.`)
    return account.id
  }

  const levers: Record<string, Lever> = {
    'GET /practice/': {
      does: 'Lists the levers.',
      // Reads the table when it is pulled, by which time all of it exists, this entry included.
      pull: () => Object.fromEntries(Object.entries(levers).map(([name, { does }]) => [name, does])),
    },
    'GET /practice/calls': { does: 'Tells the latest calls of the pages.', pull: () => calls },
    'GET /practice/mail': { does: 'Tells what a real service would have mailed.', pull: () => world().mail },
    'POST /practice/reset': {
      does: 'Begins anew with the sample data.',
      // The orders and noted calls live in this closure, where reset can't reach them, so they are
      // emptied here.
      pull() {
        orders = []
        calls = []
        hub.setSilent(false)
        reset()
      },
    },
    'POST /practice/next-calls': {
      does:
        '{ path, method?, times = 1, delay = 0, isHeld?, status?, body?, headers? }: has the next calls whose path ' +
        'begins with `path`, which may go on into the query, wait for `delay` milliseconds, or with `isHeld` until ' +
        'they are released, and answers them itself when it is given a status.',
      pull(order) {
        if (!text(order.path)) throw new Refusal(400, 'Which path? The part after /api.')
        // The defaults come first, so whatever the body gives wins: a path alone makes an order
        // for one call without delay.
        orders.push({ times: 1, delay: 0, ...order } as Order)
      },
    },
    'POST /practice/release-calls': {
      does: 'Lets the held calls go on, and holds no more.',
      pull() {
        // Orders with turns left lose their hold as well; otherwise the next matching call would
        // wait for another release. The splice below empties the list while handing over its
        // resolvers, so none is called twice.
        for (const order of orders) order.isHeld = false
        for (const goOn of held.splice(0)) goOn()
      },
    },
    'POST /practice/next-frames': {
      does:
        '{ type?, times = 1, delay? }: loses the next frames of that type on the socket, or has them come late by ' +
        '`delay` milliseconds.',
      pull: (order) => hub.spoil({ times: 1, ...order }),
    },
    'POST /practice/expire-tokens': {
      does: '{ email }: ends the access tokens of the account. A refresh gives new ones.',
      pull: ({ email }) => expireTokens(world(), userId(email)),
    },
    'POST /practice/end-sessions': {
      does: '{ email }: signs the account out everywhere. A refresh is refused.',
      pull: ({ email }) => endAllSessions(world(), userId(email)),
    },
    'POST /practice/expire-agent-credentials': {
      does: '{ email }: ends what the local agents of the account hold. Their desktop host fetches new credentials.',
      pull: ({ email }) => expireCredentials(world(), userId(email)),
    },
    'POST /practice/app-event': {
      does:
        '{ provider, name, record = {} }: has something happen in a connected app, as in "google-mail", ' +
        '"message_received". Tells how many flows it has started.',
      pull: ({ provider, name, record }) =>
        happenInApp(world(), {
          provider: text(provider),
          name: text(name),
          record: (record ?? {}) as AppEvent['record'],
        }),
    },
    'POST /practice/speak': {
      does: '{ email, text }: says a sentence in the call that the account is in. Its transcript grows.',
      pull: (body) => transcribe(world(), userId(body.email), text(body.text)),
    },
    'POST /practice/drop-sockets': {
      does:
        '{ silent? }: breaks off every socket. With `silent`, the next ones are silent from their beginning, or no ' +
        'longer.',
      pull({ silent }) {
        // Set before the sockets break off, so that those which reconnect find the new setting.
        // Without a boolean the present setting stays.
        if (typeof silent === 'boolean') hub.setSilent(silent)
        hub.drop()
        inboxes(world()).dropSockets()
      },
    },
    'POST /practice/silence-sockets': {
      does: '{ silent = true }: keeps the sockets open, but neither speaks nor listens on them.',
      // Anything but false silences, so an empty body does too.
      pull: ({ silent }) => hub.setSilent(silent !== false),
    },
  }

  return {
    async answer(request, url) {
      if (request.headers.origin) throw new Refusal(403, 'No page may use the levers.')
      // Method and path must match a key exactly, final slash included.
      const lever = levers[`${request.method} ${url.pathname}`]
      if (!lever) throw new Refusal(404, 'There is no such lever. GET /practice/ lists them.')
      const { body } = await readPayload(request)
      return new Reply(200, lever.pull(body))
    },
    async beforeCall(call) {
      // The slice keeps at most the last 999 calls, and the new one makes 1000.
      calls = [...calls.slice(1 - MOST_NOTED_CALLS), call]
      // The first order that matches and has turns left is taken, in the order they were given. A
      // path of /topics matches /topics/5 and /topics?x=1 alike, and an order without a method
      // fits any.
      const order = orders.find(
        ({ path, method = call.method, times }) =>
          times > 0 && method === call.method && `${call.path}${call.query}`.startsWith(path),
      )
      if (!order) return null
      // Counted down before the wait, so that a second call arriving meanwhile can't use the same
      // turn.
      order.times -= 1
      // A held call ignores the delay and waits until the release lever resolves it.
      await (order.isHeld ? new Promise<void>((resolve) => held.push(resolve)) : wait(order.delay))
      // Here null lets the call run as usual after its wait. With a status of 503 and no body, the
      // answer's error reads Ordered answer 503.
      return order.status === undefined
        ? null
        : new Reply(order.status, order.body ?? { error: `Ordered answer ${order.status}.` }, order.headers)
    },
  }
}
