import { afterEach, expect, test, vi } from 'vitest'
import { messagesApi } from '@/core/endpoints/messages'
import { ChatEngine } from '../engine/chat-engine'
import { engineOptions, PlayedBackend } from '../engine/testing'
import { ME, uuid } from '../engine/message/testing'
import { updateQueuedMessage } from './send-message'
import type { OpenConversation } from './use-conversation'

afterEach(() => void vi.restoreAllMocks())

test('a text that comes too late for a waiting message is given back', async () => {
  vi.spyOn(messagesApi, 'updateQueued').mockRejectedValue(new Error('The agent has begun with it.'))
  const engine = new ChatEngine(engineOptions(new PlayedBackend()))
  const conversation: OpenConversation = {
    engine,
    workerId: 'main',
    currentUserId: ME,
    currentUserName: 'Yara',
    orgUsers: [],
    threadId: 'T',
    projectId: null,
    sessionId: 'session',
    readState: undefined,
    waitsForSession: false,
    hiddenPrefix: '',
  }
  const waiting = { id: uuid(1), message: 'The cart', timestamp: new Date(), isUser: true }
  engine.operations.setMessages(() => [waiting])
  engine.operations.startEditingQueued(waiting)
  const [onUpdate, onRefusal] = [vi.fn(), vi.fn()]
  const change = { text: 'The cart, and why', files: [], onUpdate, onRefusal }
  expect(await updateQueuedMessage(conversation, change)).toBe(false)
  expect(onUpdate).toHaveBeenCalledBefore(onRefusal)
  expect(engine.getSnapshot().messages).toEqual([waiting])
})
