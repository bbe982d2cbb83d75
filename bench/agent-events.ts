import type { ChatMessage } from '@/chat/engine/message/chat-message'
import { applyProgressEvents } from '@/chat/engine/rows/progress-reducer'
import { normalizeProgressEvent } from '@/chat/engine/rows/stream-events'
import { medianRatio } from './ratio'

const EVENTS = 10_000
/** What arrives between two drawings while a page is behind. */
const BATCH = 50
const WORKER = { workerId: 'main', workerName: 'Orvel' }

const MESSAGE = '5f2b9c1e-7a40-4d11-9e63-0c1d2e3f4a5b'

/** One long turn: the agent speaks in pieces and uses a tool now and then. */
const texts = Array.from({ length: EVENTS }, (_, n) => {
  const data = { message_id: MESSAGE, session_id: 'c0ffee00-7a40-4d11-9e63-0c1d2e3f4a5b' }
  const tool = {
    ...data,
    tool_call_id: `call-${Math.floor(n / 100)}`,
    tool_name: 'read_file',
    tool_arguments: JSON.stringify({ path: `src/part-${Math.floor(n / 100)}.ts` }),
  }
  const frames = [
    { type: 'agent_tool_call', data: { ...tool, tool_status: 'running' } },
    { type: 'agent_tool_call', data: { ...tool, tool_status: 'completed', content: '120 lines' } },
  ]
  const piece = { type: 'agent_message', data: { ...data, content: `word ${n} `, delta: true } }
  return JSON.stringify({ channel: 'chat', session_id: data.session_id, ...(frames[n % 100] ?? piece) })
})

/** The time from the parsed frames of a long turn to its row, by that of parsing their JSON. */
export function agentEventRatio(): Promise<number> {
  const frames = texts.map((text) => JSON.parse(text) as unknown)
  return medianRatio(
    () => {
      let messages: ChatMessage[] = []
      for (let at = 0; at < frames.length; at += BATCH) {
        const events = frames.slice(at, at + BATCH).map(normalizeProgressEvent)
        messages = applyProgressEvents(
          messages,
          events.filter((event) => event !== undefined),
          WORKER,
        )
      }
      if (messages[0]?.agentTrace?.length !== EVENTS / 50 - 1) throw new Error('A step has got lost.')
    },
    () => {
      for (const text of texts) JSON.parse(text)
    },
  )
}
