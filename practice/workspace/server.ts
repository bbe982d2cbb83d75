/** The practice workspace: a small workspace service in memory, on loopback alone. */
import type { IncomingMessage } from 'node:http'
import { setTimeout as wait } from 'node:timers/promises'

import { answerRelease } from '@practice/driver/release'
import { answerSite } from '@practice/site/pages'

import { letAppsGoOn } from './flows/app-events'
import { Refusal, Reply } from './http/call'
import { failureReply, readPayload, writeReply } from './http/exchange'
import { endConnectService, waitForVerdict } from './integrations/connect-service'
import { endFlowRuns } from './flows/flow-runs'
import { createHub } from './hub'
import { INBOX_SOCKET_PATH, inboxes } from './talks/inboxes'
import { mediaRooms } from './talks/jams'
import { createLevers } from './levers'
import { memberOf } from './people/people'
import * as resources from './resources'
import { createRouter } from './http/router'
import { people, SAMPLE_PASSWORD } from './seed/people'
import { seedWorld } from './seed/seed'
import { keepTime } from './schedules/timetable'
import { userIdOfToken } from './people/tokens'
import { endAllRuns } from './agents/turns'
import { createSurroundings, type Surroundings } from './surroundings'
import { createWorld } from './world'
import type { World } from './world'

/**
 * A field left out gets its default in startPracticeWorkspace: new surroundings, the real clock,
 * pages at localhost:3001, a pace of 1 and a log that drops its lines.
 */
export interface PracticeOptions {
  /** Those that stand already, if any. */
  surroundings?: Surroundings
  now?: () => Date
  /** Where the pages are served, for the links in mails. */
  pagesUrl?: string
  /** How fast the scripted agent works: 0 without any pause. */
  agentPace?: number
  /** Where codes and links go that a real service would send by mail. */
  log?: (line: string) => void
}

export interface PracticeWorkspace {
  readonly port: number
  /** The service's origin: calls are at `/api`, levers at `/practice`. */
  readonly url: string
  readonly agentSettings: Surroundings['agentSettings']
  /** Two people who share some workspaces, for whoever wants to try them. */
  readonly sampleAccounts: { email: string; password: string }[]
  /** The present world; a reset replaces it. */
  readonly world: World
  /** With its surroundings. */
  close(): Promise<void>
}

/**
 * Built once from what the resource modules export and shared by all workspaces of the process. So
 * a call must keep its state in the world that it is given, not in its module.
 */
const route = createRouter(Object.values(resources).flat())

const CLOCK_MS = 1000

export async function startPracticeWorkspace(options: PracticeOptions = {}): Promise<PracticeWorkspace> {
  // The default surroundings are created only if none are given. Requests that reach their port
  // from then on wait until `serve` is called below.
  const { surroundings = await createSurroundings(), now = () => new Date(), agentPace = 1 } = options
  const { pagesUrl = 'http://localhost:3001', log = () => {} } = options
  const { port, gitRemotes, agentSettings } = surroundings
  // An agentPace of 0.5 turns a pause of 2500 ms into 1250 ms. Aborting the signal rejects the
  // promise, so a caller has to catch that, as keepCompany does. With `ref: false` a pending pause
  // doesn't keep the process alive.
  const pause = (milliseconds: number, signal: AbortSignal) =>
    wait(milliseconds * agentPace, undefined, { signal, ref: false })
  const newWorld = () => {
    const fresh = createWorld({ now, pause, pagesUrl, log, announce: hub, gitRemotes })
    seedWorld(fresh)
    return fresh
  }
  // The hub gets a function, not a world, because a reset replaces the world. The function must
  // not be called while the first world is still being made and seeded: `world` is uninitialised
  // until then, and reading it would throw.
  const hub = createHub(() => world)
  let world = newWorld()
  const levers = createLevers({
    hub,
    world: () => world,
    reset() {
      hub.drop()
      // The old world has to be ended before the assignment, while `world` still refers to it.
      // Otherwise its runs and rooms would go on beside the new one.
      endWorld(world)
      world = newWorld()
    },
  })

  async function answer(request: IncomingMessage): Promise<Reply> {
    // The request carries only a path, and URL needs a base to parse it. The host is a
    // placeholder: only the path and the query are used.
    const url = new URL(request.url ?? '/', 'http://practice')
    const method = request.method ?? 'GET'
    // Levers come before the OPTIONS answer, so they also get the OPTIONS requests under their own
    // path, and they get each request with its body still unread.
    if (url.pathname.startsWith('/practice/')) return levers.answer(request, url)
    if (method === 'OPTIONS') return new Reply(204, undefined)
    if (url.pathname.startsWith('/site/')) return answerSite(url.pathname)
    if (url.pathname.startsWith('/driver/')) return answerRelease(url.pathname.slice('/driver/'.length))
    if (!url.pathname.startsWith('/api/'))
      throw new Refusal(404, 'The service is at /api, its levers at /practice/.')
    // The body is a stream that can be read once. It is read here for both beforeCall and the call
    // itself, which get the result.
    const payload = await readPayload(request)
    // Only `/api` is cut, so the slash stays: `/api/threads/7` is routed as `/threads/7`.
    const path = url.pathname.slice('/api'.length)
    // An answer ordered through the levers wins before routing and before the token is looked at,
    // so it also works for a path that has no call.
    const ordered = await levers.beforeCall({ method, path, query: url.search, body: payload.body })
    if (ordered) return ordered

    const found = route(method, path)
    if (!found) throw new Refusal(404, `The service has no call ${method} ${path}.`)
    const headers = request.headers as Record<string, string | undefined>
    // From here to the start of the call nothing is awaited, so the caller is identified in the
    // same world that the call gets, even if a reset came while the body was read. Public calls
    // skip the check and see empty ids.
    const caller = found.call.isPublic ? { userId: '', companyId: '' } : identify(world, headers)
    const { params } = found
    const query = url.searchParams
    // The caller is spread last, so no field of the payload can take the place of userId or
    // companyId.
    const result = await found.call.run({ world, params, query, headers, ...payload, ...caller })
    return result instanceof Reply ? result : new Reply(200, result)
  }

  surroundings.serve({
    answer(request, response) {
      // A refusal thrown anywhere in `answer` becomes a reply first, so successes and failures are
      // written in the same way.
      void answer(request)
        .catch(failureReply)
        .then((reply) => writeReply(response, reply))
    },
    upgrade(request, socket, head) {
      // The first matching prefix wins. A socket that nobody takes must be destroyed here, since
      // Node leaves upgraded sockets to this handler.
      if (request.url?.startsWith('/api/ws')) hub.upgrade(request, socket, head)
      else if (request.url?.startsWith('/api/connect-service/')) waitForVerdict(world, request, socket, head)
      else if (request.url?.startsWith(INBOX_SOCKET_PATH)) inboxes(world).upgrade(request, socket, head)
      else if (request.url?.startsWith('/api/media/')) mediaRooms(world).upgrade(request, socket, head)
      else socket.destroy()
    },
  })
  // Each tick reads `world` anew and so follows a reset. Unref'd, the timer doesn't keep the
  // process running.
  const clock = setInterval(() => {
    keepTime(world)
    letAppsGoOn(world)
  }, CLOCK_MS).unref()

  return {
    port,
    url: `http://127.0.0.1:${port}`,
    agentSettings,
    sampleAccounts: [people.yara, people.mina].map(({ email }) => ({ email, password: SAMPLE_PASSWORD })),
    // A getter, because a plain property would go on showing the first world after a reset.
    get world() {
      return world
    },
    async close() {
      hub.close()
      // The clock stops before the world ends, so that no tick starts work in a world that is
      // already closed.
      clearInterval(clock)
      endWorld(world)
      await surroundings.close()
    },
  }
}

/** Whatever is still at work in it. */
function endWorld(world: World): void {
  // Both a reset and close() come through here. Anything new that keeps timers or sockets for a
  // world has to be ended here too.
  endConnectService(world)
  endAllRuns(world)
  endFlowRuns(world)
  mediaRooms(world).closeAll()
  inboxes(world).close()
}

/** The caller by the bearer token, and the workspace that the company header names. */
function identify(world: World, headers: Record<string, string | undefined>) {
  // Without the header the token is the empty string. The prefix must be written exactly as
  // `Bearer `; other text is looked up as it stands.
  const userId = userIdOfToken(world, headers.authorization?.replace(/^Bearer /, '') ?? '')
  if (!userId) throw new Refusal(401, 'Your session has expired.')
  // Without a company header the call goes on with an empty companyId and no membership check. A
  // header that names a company needs a member who isn't deactivated.
  const companyId = headers['x-orvel-company-id'] ?? ''
  const member = companyId ? memberOf(world, companyId, userId) : undefined
  if (companyId && !member) throw new Refusal(403, 'You are not a member of this workspace.')
  if (member?.deactivated)
    throw new Refusal(403, 'Your account has been deactivated and removed from this organization.')
  return { userId, companyId }
}
