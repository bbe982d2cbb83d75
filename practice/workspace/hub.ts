/** The realtime socket: who listens to what, who is online, and where each frame of a page goes. */
import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'

import { WebSocketServer } from 'ws'
import type { WebSocket } from 'ws'

import { agentHosts } from './agents/agent-hosts'
import { text } from './http/call'
import { receiveChatFrame } from './talks/chat-frames'
import { audienceOf, markRead } from './talks/conversations'
import { memberOf, projectUserIds } from './people/people'
import { conversationOfSubagent } from './agents/subagents'
import { userIdOfToken } from './people/tokens'
import { streamSnapshot } from './agents/turns'
import type { Announcer, Frame, World } from './world'

/**
 * One open socket. A user with several windows has several of these, each with its own channels.
 */
interface Listener {
  readonly socket: WebSocket
  readonly userId: string
  readonly companyId: string
  /** "chat:<session id>", "company:" and "company:<project id>". */
  readonly channels: Set<string>
}

/**
 * `times` counts down in place as frames are hit. Without a `type` the order fits any frame.
 */
interface FrameOrder {
  type?: string
  times: number
  /** Milliseconds; without it the frames are lost. */
  delay?: number
}

export interface Hub extends Announcer {
  upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): void
  /** Loses the next frames of a type, or of any, or has them come late. */
  spoil(order: FrameOrder): void
  /** Keeps every socket open but says nothing more on it, and no longer listens. */
  setSilent(silent: boolean): void
  /** Breaks off every socket at once. */
  drop(): void
  close(): void
}

/**
 * The world is asked for anew at each use instead of being kept, so the hub goes on working when
 * `currentWorld` returns another one. Listeners, silence and orders belong to the hub, not to the
 * world.
 */
export function createHub(currentWorld: () => World): Hub {
  const server = new WebSocketServer({ noServer: true })
  const listeners = new Set<Listener>()
  let silent = false
  let orders: FrameOrder[] = []

  const send = (listener: Listener, frame: Partial<Frame>) => {
    if (silent) return
    // Takes the oldest order that fits and is not used up. It counts sends, not announcements:
    // with `times` 2, a frame meant for three listeners is lost for the first two and reaches the
    // third.
    const order = orders.find(({ type, times }) => times > 0 && (type ?? frame.type) === frame.type)
    const sendIt = () => listener.socket.send(JSON.stringify(frame))
    if (!order) {
      sendIt()
      return
    }
    order.times -= 1
    // Without a delay nothing is sent, which is the loss. A delayed frame can be overtaken by
    // later ones, and it goes out even if silence has begun meanwhile.
    if (order.delay !== undefined) setTimeout(sendIt, order.delay)
  }
  const sendWhere = (chosen: (listener: Listener) => boolean, frame: Frame) => {
    for (const listener of listeners) if (chosen(listener)) send(listener, frame)
  }
  // Joins the members whom the world lists as at work with those who have a socket open, each
  // once. Somebody at work thus counts as online without any socket.
  const onlineUserIds = (companyId: string) => {
    const seeming = [...currentWorld().atWork].filter((userId) => memberOf(currentWorld(), companyId, userId))
    const here = [...listeners].filter((one) => one.companyId === companyId).map((one) => one.userId)
    return [...new Set([...seeming, ...here])]
  }

  const announcer: Announcer = {
    // Access is checked again for each frame and not just on subscribing, so a person who leaves
    // the audience hears nothing more although the channel is still in the set.
    toSession: (sessionId, frame) =>
      sendWhere(
        (listener) =>
          sessionsOf(sessionId, frame).some((id) => listener.channels.has(`chat:${id}`)) &&
          mayListen(currentWorld(), listener, { session_id: sessionId }),
        { channel: 'chat', session_id: sessionId, ...frame },
      ),
    // Without `userIds` everybody on the channel gets the frame; with an empty list nobody does.
    toCompany: (companyId, frame, userIds) =>
      sendWhere(
        (listener) =>
          listener.companyId === companyId &&
          listener.channels.has('company:') &&
          (userIds?.includes(listener.userId) ?? true),
        { channel: 'company', company_id: companyId, ...frame },
      ),
    toUser: (companyId, userId, frame) => announcer.toHost(companyId, userId, { channel: 'user', ...frame }),
    toHost: (companyId, userId, frame) =>
      sendWhere((listener) => listener.companyId === companyId && listener.userId === userId, {
        company_id: companyId,
        ...frame,
      }),
    // Only breaks the sockets off. Their close handlers then remove the listeners and announce the
    // absence.
    shutOut(companyId, userId) {
      for (const one of listeners)
        if (one.companyId === companyId && one.userId === userId) one.socket.terminate()
    },
  }

  const announcePresence = ({ companyId, userId }: Listener, online: boolean) =>
    announcer.toCompany(companyId, { type: 'user_presence', user_id: userId, online })

  function join(socket: WebSocket, userId: string, companyId: string) {
    // Has to be asked before the listener is added, or the user would already be online and the
    // arrival would never be announced.
    const isFirst = !onlineUserIds(companyId).includes(userId)
    const listener: Listener = { socket, userId, companyId, channels: new Set() }
    listeners.add(listener)
    send(listener, { type: 'connected' })
    if (isFirst) announcePresence(listener, true)
    socket.on('message', (data: Buffer) => {
      if (!silent) receive(listener, data.toString())
    })
    socket.on('close', () => {
      // Goes first, so that the check below sees only the user's other sockets. With a second
      // window open, or when at work, the user stays online.
      listeners.delete(listener)
      if (!onlineUserIds(companyId).includes(userId)) announcePresence(listener, false)
    })
    // An 'error' event that nobody handles would be thrown and could end the process.
    socket.on('error', () => socket.terminate())
  }

  /** What a page says on its own behalf. Every other frame belongs to a chat session that it has open. */
  const pageFrames: Record<string, (listener: Listener, frame: Frame) => void> = {
    ping: (listener) => send(listener, { type: 'pong' }),
    // The one place where a channel is added, and only after mayListen agrees. The confirmation
    // goes out ahead of the online list and the snapshot.
    subscribe(listener, frame) {
      if (mayListen(currentWorld(), listener, frame)) {
        const key = channelKey(frame)
        listener.channels.add(key)
        send(listener, { ...frame, type: 'subscribed' })
        if (key === 'company:') tellWhoIsOnline(listener)
        const snapshot = streamSnapshot(currentWorld(), text(frame.session_id))
        if (snapshot) send(listener, { ...snapshot, channel: 'chat', session_id: frame.session_id })
      } else refuse(listener, frame, 'You cannot open this conversation.')
    },
    unsubscribe(listener, frame) {
      listener.channels.delete(channelKey(frame))
      send(listener, { ...frame, type: 'unsubscribed' })
    },
    attention() {
      // Tells a service whether to notify somebody; this one sends no notifications.
    },
    // An unknown conversation, or one whose audience lacks the user, is passed over without an
    // error frame.
    mark_read({ userId }, frame) {
      const world = currentWorld()
      const conversation = world.conversations.get(text(frame.thread_key))
      if (conversation && audienceOf(world, conversation).includes(userId))
        markRead(world, conversation, userId)
    },
    // The answer goes to all of the user's sockets in this company, not just to the one that
    // asked.
    agent_active({ userId, companyId }) {
      const user_ids = agentHosts(currentWorld(), companyId)
      announcer.toUser(companyId, userId, { type: 'agent_active', user_ids })
    },
    chrome_executor_status: ({ userId, companyId }) =>
      announcer.toUser(companyId, userId, { type: 'chrome_executor_status', online: false }),
  }

  // Page frames are looked up first and need no open session. For the rest, having the chat
  // channel is the proof of access, and the sender is the listener's user, whatever the frame
  // says.
  function receive(listener: Listener, message: string) {
    const frame = parseFrame(message)
    const pageFrame = frame && pageFrames[frame.type]
    if (!frame) send(listener, { type: 'error', message: 'This is no frame.' })
    else if (pageFrame) pageFrame(listener, frame)
    else if (listener.channels.has(`chat:${text(frame.session_id)}`))
      receiveChatFrame(currentWorld(), listener.userId, frame)
    else refuse(listener, frame, 'Open the conversation first.')
  }

  const tellWhoIsOnline = (listener: Listener) =>
    send(listener, {
      type: 'online_users',
      channel: 'company',
      company_id: listener.companyId,
      user_ids: onlineUserIds(listener.companyId),
    })

  // Sends the ids back so that the page can tell which request was refused.
  const refuse = (listener: Listener, { channel, session_id, project_id }: Frame, message: string) =>
    send(listener, { type: 'error', channel: channel ?? 'chat', session_id, project_id, message })

  return {
    ...announcer,
    // Decides before the handshake. No valid token gives 401; a company of which the user is no
    // active member gives 403. A token without a company is let in, with '' as the company.
    upgrade(request, socket, head) {
      const query = new URL(request.url ?? '', 'http://practice').searchParams
      const companyId = query.get('company_id') ?? ''
      const world = currentWorld()
      const userId = userIdOfToken(world, query.get('token') ?? '')
      const member = companyId && userId ? memberOf(world, companyId, userId) : undefined
      if (!userId || (companyId && (!member || member.deactivated))) {
        // There is no WebSocket yet, so the refusal is written to the raw connection as an HTTP
        // answer.
        socket.end(`HTTP/1.1 ${userId ? '403 Forbidden' : '401 Unauthorized'}\r\nConnection: close\r\n\r\n`)
        return
      }
      server.handleUpgrade(request, socket, head, (webSocket) => join(webSocket, userId, companyId))
    },
    spoil(order) {
      orders.push(order)
    },
    // Clears the orders whichever way it is switched, so faults still waiting do not outlast it.
    setSilent(value) {
      silent = value
      orders = []
    },
    drop() {
      // The set empties by itself as the close events come in.
      for (const { socket } of listeners) socket.terminate()
    },
    close() {
      for (const { socket } of listeners) socket.terminate()
      server.close()
    },
  }
}

/**
 * Gives null for broken JSON, for anything but an object and for a `type` that is not text. The
 * other fields remain unchecked, which is why they are read through `text`.
 */
function parseFrame(message: string): Frame | null {
  try {
    const frame: unknown = JSON.parse(message)
    return frame && typeof frame === 'object' && 'type' in frame && typeof frame.type === 'string'
      ? (frame as Frame)
      : null
  } catch {
    return null
  }
}

/** What a subagent does is also told to the session of the agent that has sent it out. */
const sessionsOf = (sessionId: string, { data }: Frame): string[] => {
  const parent = text((data as Record<string, unknown> | undefined)?.parent_session_id)
  return parent ? [sessionId, parent] : [sessionId]
}

/** The workspace-wide company channel has an empty key. */
const channelKey = ({ channel, session_id, project_id }: Frame): string =>
  `${text(channel)}:${text(channel === 'company' ? project_id : session_id)}`

function mayListen(world: World, { userId, companyId }: Listener, frame: Partial<Frame>): boolean {
  if (frame.channel === 'company') {
    // Null means that no project was named, which is the workspace-wide channel and open to
    // everyone here. An id that no project has gives undefined instead and is refused below.
    const project = frame.project_id ? world.projects.get(text(frame.project_id)) : null
    return (
      project === null ||
      (project?.company_id === companyId && projectUserIds(world, project).includes(userId))
    )
  }
  const conversation =
    [...world.conversations.values()].find((one) => one.session_id === frame.session_id) ??
    conversationOfSubagent(world, frame.session_id)
  // Without a conversation the left side is undefined and never equals the company id, so
  // audienceOf is not reached.
  return conversation?.company_id === companyId && audienceOf(world, conversation).includes(userId)
}
