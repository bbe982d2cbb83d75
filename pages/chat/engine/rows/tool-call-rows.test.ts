/*
 * Checks how waiting tool calls change the row they hang on, and where rows of tool calls land
 * among the messages.
 */
import { describe, expect, it } from 'vitest'
import type { ChatMessage, ToolDetail } from '../message/chat-message'
import { attachToolDetails, insertAfterLastUserMessage } from './tool-call-rows'

/**
 * The fixed time of 1000 ms lets the placement test expect exactly 1001.
 */
const row = (id: string, isUser: boolean, fields: Partial<ChatMessage> = {}): ChatMessage => ({
  id,
  message: id,
  isUser,
  timestamp: new Date(1000),
  ...fields,
})
const held = (status: string): ToolDetail => ({
  name: 'run_tool',
  policy: { tool_call_id: 't', status, revision: 1, viewer_actions: [] },
})

describe('rows of tool calls', () => {
  it('pause while a call waits for a decision', () => {
    const streaming = row('a', false, { isStreaming: true, status: 'processing' })
    expect(attachToolDetails(streaming, [held('paused')])).toMatchObject({
      isStreaming: false,
      status: 'paused',
    })
    expect(attachToolDetails(streaming, [held('executing')])).toMatchObject({ isStreaming: true })
    // A row that is already done stops streaming but keeps its status; only an open one turns to
    // 'paused'.
    const done = attachToolDetails({ ...streaming, status: 'done' }, [held('paused')])
    expect(done).toMatchObject({ isStreaming: false, status: 'done' })
  })

  it('stand behind the newest question', () => {
    const rows = [row('x', false), row('y', false)]
    const messages = [row('q', true), row('a', false), row('b', false)]
    const placed = insertAfterLastUserMessage(messages, rows)
    // Both rows go directly behind "q", x first and then y, which pushes x back.
    expect(placed.map(({ id }) => id).join(' ')).toBe('q y x a b')
    expect(placed[1]?.timestamp.getTime()).toBe(1001)
  })
})
