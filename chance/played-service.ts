/*
 * Plays the server of one workspace in memory, with a single conversation. Frames from connections
 * enter through `hear`, while requests call methods such as `read`, `edit` or `approve` directly.
 * Both change the same rows and tool calls, and `tell` passes changes on to the subscribed
 * connections. The manners decide how a message is told, not what is stored. Whoever plays the
 * agent hooks into `onQuestion`, `onDecision`, `onStop` and `streamSnapshot`, and writes back
 * through `store`, `setStatus` and `ask`.
 */
import type { Dice } from './dice'
import { uuidOf } from './played-browser'
import type { Connection, Frame } from './played-line'
import type { PlayedTime } from './played-time'

export const SESSION = 'session'
export const THREAD = 'thread'
export const ME = { id: 'me', name: 'Yara' }
export const COLLEAGUE = { id: 'colleague', name: 'Noam' }

/**
 * Further members, such as sender, media, reactions and `edited_at`, come in through `Frame`.
 */
export interface Row extends Frame {
  id: string
  role: 'user' | 'assistant'
  content: string
  timestamp: number
  status: string
}

/** In how many ways a service may tell the same. */
export interface Manners {
  /** It tells of an agent's conversation: what people write there is worked on. */
  hasAgent: boolean
  /**
   * The member that carries the id in an announced message; it matters only where `namesMessages`
   * holds.
   */
  idMember: 'id' | 'message_id'
  /**
   * Whether a message lies under `data` or directly beside the frame's `type`.
   */
  isNested: boolean
  /** When it tells of a message's status, seen from its message. */
  status: 'before' | 'after' | 'never'
  /** A message that is told without its id is known by the stored ones alone. */
  namesMessages: boolean
  /**
   * Without it `sender_user_id` is left out, but `sender_name` is still told.
   */
  namesSender: boolean
  namesQuestions: boolean
  endsWithText: boolean
  repeatsAnswers: boolean
  /**
   * Covers the timestamps of messages and of status frames alike.
   */
  tellsTimes: boolean
}

/**
 * Repeated entries take more places in a choice: `id` has two of three, and `after` two of four.
 */
export const mannersOf = (dice: Dice): Manners => ({
  hasAgent: dice.happens(0.7),
  idMember: dice.oneOf(['id', 'id', 'message_id']),
  isNested: dice.happens(0.7),
  status: dice.oneOf(['before', 'after', 'after', 'never']),
  namesMessages: dice.happens(0.9),
  namesSender: dice.happens(0.8),
  namesQuestions: dice.happens(0.7),
  endsWithText: dice.happens(0.7),
  repeatsAnswers: dice.happens(0.7),
  tellsTimes: dice.happens(0.8),
})

/**
 * Thrown out of a request to fail it: 404 for an unknown message, 409 for something whose state no
 * longer allows the request.
 */
class Refusal extends Error {
  constructor(readonly status: number) {
    super(`HTTP ${status}`)
  }
}

/** The workspace's service, with one conversation. */
export class PlayedService {
  /**
   * Kept in the order of storing. `read` pages by this order, not by timestamp.
   */
  readonly rows: Row[] = []
  readonly deleted: Row[] = []
  readonly toolCalls: Frame[] = []
  /** It takes connections, and stores nothing. */
  isFull = false
  /** How much of what it is told it takes for too much. */
  refusing = 0
  /** What an agent has said so far, for a page that comes in mid-sentence. */
  streamSnapshot: () => { message_id: string; content: string } | null = () => null
  onQuestion = (): void => {}
  onDecision = (): void => {}
  /** Answers the id of the answer that has ended. */
  onStop = (_questionId: string): string | undefined => undefined
  /**
   * A set, so that a connection which subscribes twice is still told once.
   */
  private readonly listeners = new Set<Connection>()
  /**
   * Remembers which row came from which `request_id`, so that a message sent again is not stored
   * again. Deleting the row leaves its entry here.
   */
  private readonly requests = new Map<unknown, Row>()

  constructor(
    private readonly time: PlayedTime,
    private readonly dice: Dice,
    readonly manners: Manners,
    private readonly log: (line: string) => void,
  ) {}

  // The socket

  hear(from: Connection, frame: Frame): void {
    switch (frame.type) {
      case 'subscribe':
        this.listeners.add(from)
        // The type comes after the spread, so the reply repeats the frame's other members under a
        // new type. The snapshot follows the confirmation.
        from.tell({ ...frame, type: 'subscribed' })
        {
          const snapshot = this.streamSnapshot()
          if (snapshot) from.tell({ type: 'stream_snapshot', session_id: SESSION, ...snapshot })
        }
        break
      case 'unsubscribe':
        this.listeners.delete(from)
        from.tell({ ...frame, type: 'unsubscribed' })
        break
      case 'message':
        // Being full is checked before the dice. Neither case stores anything or notes the
        // `request_id`, so the same message can be taken later.
        if (this.isFull) from.breakOff()
        else if (this.dice.happens(this.refusing)) from.tell({ type: 'error', message: 'Try again later.' })
        else this.take(frame)
        break
      case 'reaction_toggle':
        this.react(String(frame.message_id), String(frame.emoji), ME.id)
        break
      default:
    }
  }

  forget(connection: Connection): void {
    this.listeners.delete(connection)
  }

  tell(frame: Frame): void {
    // The frame is spread last, so a `session_id` of its own would win.
    for (const listener of this.listeners) listener.tell({ session_id: SESSION, ...frame })
  }

  // Messages

  private take({ content, request_id, media }: Frame): void {
    // A repeat is announced once more instead of stored, which helps a page that lost the first
    // announcement.
    const known = this.requests.get(request_id)
    if (known) {
      this.log(`service: knows "${String(content)}"`)
      this.announce(known)
      return
    }
    this.requests.set(request_id, this.write(String(content), ME, media))
  }

  write(content: string, { id, name }: typeof ME, media?: unknown): Row {
    const { manners } = this
    // Looked up before the new row is stored, or the row would count itself. With an agent, my
    // first question is `processing` and a second one meanwhile `queued`; what the colleague
    // writes is `done` at once.
    const isBusy = this.rows.some(({ status }) => status === 'processing' || status === 'queued')
    const isAsked = manners.hasAgent && id === ME.id
    const status = isAsked ? (isBusy ? 'queued' : 'processing') : 'done'
    const sender = { sender_user_id: id, sender_name: name }
    const row = this.store({ role: 'user', content, ...sender, status, ...(media ? { media } : {}) })
    this.log(`service: stores "${content}" as ${row.id.slice(0, 4)} (${status})`)
    if (manners.status === 'before') this.tellStatus(row)
    this.announce(row)
    if (manners.status === 'after') this.tellStatus(row)
    // Comes last, so that whatever the agent does follows the announcement of its question.
    if (isAsked) this.onQuestion()
    return row
  }

  /**
   * Stores without telling anybody. Members in `given` win over the fresh id and timestamp.
   */
  store(given: Pick<Row, 'role' | 'content' | 'status'> & Frame): Row {
    const row: Row = { id: uuidOf(this.dice), timestamp: this.time.now, ...given }
    this.rows.push(row)
    return row
  }

  /** Messages that waited count from when the agent begins with them; the others wait on behind. */
  moveBehind(question: Row): void {
    if (question.status !== 'queued') return
    const others = this.rows.filter((row) => row.status === 'queued' && row !== question)
    // At time 1000 the question gets 1001 and those still waiting 1002, 1003 and so on, in their
    // old order. Only timestamps change; the places in `rows` stay.
    for (const [place, row] of [question, ...others].entries()) row.timestamp = this.time.now + 1 + place
  }

  announce({ id, ...row }: Row): void {
    const { manners } = this
    // Taken out here so that the manners can add them back one by one. The row itself keeps
    // everything.
    const { sender_user_id, timestamp, ...others } = row
    const data = {
      ...others,
      ...(manners.namesMessages && { [manners.idMember]: id }),
      ...(manners.namesSender && { sender_user_id }),
      ...(manners.tellsTimes && { timestamp }),
    }
    this.tell(manners.isNested ? { type: 'message', data } : { type: 'message', ...data })
  }

  /**
   * Told whatever `manners.status` says, since that governs only the first status in `write`.
   */
  setStatus(row: Row, status: string): void {
    row.status = status
    this.tellStatus(row)
  }

  private tellStatus({ id, status }: Row): void {
    const { tellsTimes } = this.manners
    // The moment of telling, not the timestamp of the message.
    const timestamp = tellsTimes ? { timestamp: this.time.now } : {}
    this.tell({ type: 'message_status', message_id: id, status, ...timestamp })
  }

  private find(id: string): Row {
    const row = this.rows.find((other) => other.id === id)
    if (!row) throw new Refusal(404)
    return row
  }

  // Requests

  /** The newest messages before the cursor, oldest first. */
  read({ limit = 50, before }: { limit?: number; before?: string | null }): Frame {
    const end = before ? this.rows.findIndex(({ id }) => id === before) : this.rows.length
    // With 120 rows and a limit of 50, the first page holds places 70 to 119 and names row 70 as
    // the next cursor. The next holds 20 to 69, and the last 0 to 19 with no cursor. The cursor's
    // own row is left out, so pages do not overlap.
    const start = Math.max(0, end - limit)
    // Copied, because later edits and status changes alter the stored rows in place.
    const messages = structuredClone(this.rows.slice(start, end))
    return { messages, has_more: start > 0, next_before: start > 0 ? messages[0]!.id : null }
  }

  edit(id: string, content: string, editor = ME.id): Frame {
    const row = this.find(id)
    const edited_at = new Date(this.time.now).toISOString()
    Object.assign(row, { content, edited_at })
    this.log(`service: ${id.slice(0, 4)} reads "${content}" now`)
    this.tell({ type: 'message_edited', message_id: id, sender_user_id: editor, content, edited_at })
    return { message_id: id, content, edited_at }
  }

  /**
   * Guards changes to a waiting message: once the agent has begun with it, the request fails
   * before anything is altered.
   */
  private findWaiting(id: string): Row {
    const row = this.find(id)
    if (row.status !== 'queued') throw new Refusal(409)
    return row
  }

  updateQueued(id: string, content: string, media: string[]): Frame {
    Object.assign(this.findWaiting(id), { content, media })
    this.log(`service: ${id.slice(0, 4)} waits as "${content}" now`)
    this.tell({ type: 'queue_message_updated', message_id: id, content, media })
    return { message_id: id, content, media }
  }

  deleteQueued(id: string): Frame {
    // `findWaiting` throws before the splice happens, so a refused deletion removes nothing. The
    // row moves to `deleted`.
    this.deleted.push(...this.rows.splice(this.rows.indexOf(this.findWaiting(id)), 1))
    this.log(`service: ${id.slice(0, 4)} is deleted`)
    this.tell({ type: 'queue_message_deleted', message_id: id })
    return { message_id: id }
  }

  stopRun(id: string): Frame {
    // The hook does the stopping. Without an answer's id from it there was nothing to stop, and
    // the request is refused.
    const assistant_message_id = this.onStop(id)
    if (!assistant_message_id) throw new Refusal(409)
    return { message_id: id, assistant_message_id }
  }

  // Decisions

  ask(answer: Row, tool_call_id: string): void {
    const call = {
      tool_call_id,
      chat_message_id: answer.id,
      status: 'waiting_approval',
      revision: 0,
      viewer_actions: ['allow', 'reject'],
      integration_provider: 'mail',
      integration_action_name: 'send',
    }
    // Listed before anything is told, so that a page which asks for the calls on hearing of it
    // finds this one.
    this.toolCalls.push(call)
    this.setStatus(answer, 'paused')
    // An empty change still raises the revision from 0 to 1 and tells of the call.
    this.changeCall(call, {})
  }

  changeCall(call: Frame, change: Frame): void {
    // The revision is written after the change and thus grows by one each time. The frame below
    // carries just the id, so a page has to fetch the details.
    Object.assign(call, change, { revision: Number(call.revision) + 1 })
    this.tell({ type: 'tool_call_updated', data: { tool_call_id: call.tool_call_id } })
  }

  approve(id: string): Frame {
    const call = this.toolCalls.find(({ tool_call_id }) => tool_call_id === id)
    // An unknown call is refused like one already decided, so a second approval gets 409.
    if (call?.status !== 'waiting_approval') throw new Refusal(409)
    this.log(`service: ${id.slice(0, 9)} is allowed`)
    this.changeCall(call, { status: 'executing', viewer_actions: [] })
    this.onDecision()
    // Copied after `onDecision`, so the reply includes what that hook has changed in the call.
    return { ...call }
  }

  react(id: string, emoji: string, user: string): void {
    const row = this.rows.find((other) => other.id === id)
    // A reaction has no reply that could carry a refusal, so an unknown message is passed over.
    if (!row) return
    const reactions = (row.reactions ?? []) as { emoji: string; user_ids: string[] }[]
    const others = reactions.filter((reaction) => reaction.emoji !== emoji)
    const users = reactions.find((reaction) => reaction.emoji === emoji)?.user_ids ?? []
    // Toggles: with users a and b, another press by b leaves a, and one by a then removes the
    // emoji. New lists are built instead of altering the old ones, because frames still on their
    // way hold those.
    const user_ids = users.includes(user) ? users.filter((other) => other !== user) : [...users, user]
    row.reactions = user_ids.length > 0 ? [...others, { emoji, user_ids, count: user_ids.length }] : others
    this.tell({
      type: 'reaction_updated',
      message_id: id,
      sender_user_id: user,
      reactions: row.reactions,
    })
  }
}
