import { SocketRegistry } from '@/core/realtime/socket-registry'
import { medianRatio } from './ratio'

/** What a busy workspace sends: pieces of answers, a subagent's steps, and news about threads. */
const frames = Array.from({ length: 20_000 }, (_, n) => {
  const session = `s${n % 50}`
  const piece = {
    type: 'message_delta',
    channel: 'chat',
    session_id: session,
    message_id: `m${n}`,
    delta: 'a few words ',
  }
  const step = {
    type: 'tool_call',
    channel: 'chat',
    data: {
      session_id: `${session}-sub`,
      parent_session_id: session,
      name: 'read_file',
      arguments: { path: `a/${n}.ts` },
    },
  }
  const news = {
    type: 'thread_activity',
    company_id: 'w',
    thread_key: session,
    message_id: `m${n}`,
    sender_user_id: 'u',
  }
  return JSON.stringify([piece, piece, step, news][n % 4])
})

/** The time from a frame's text to its listeners, measured by that of parsing the text. */
export function frameRoutingRatio(): Promise<number> {
  const registry = new SocketRegistry({ onConnectionChange: () => {}, onConfirmedChange: () => {} })
  let heard = 0
  const listen = (channel: string, key: string) =>
    registry.subscribe(channel, key, () => {
      heard += 1
    })
  for (let n = 0; n < 50; n++) listen('chat', `s${n}`)
  for (let n = 0; n < 5; n++) listen('company', '')

  return medianRatio(
    () => {
      heard = 0
      for (const text of frames) registry.handleMessage(text)
      if (heard < frames.length) throw new Error('A frame has missed its listeners.')
    },
    () => {
      for (const text of frames) JSON.parse(text)
    },
  )
}
