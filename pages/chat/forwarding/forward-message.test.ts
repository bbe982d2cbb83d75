/*
 * Checks `forwardMessage` against spies on the two endpoints it calls: which conversation is
 * opened, what is forwarded there, and which path comes back. The spies are shared by both tests,
 * so their calls are cleared after each.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { dmsApi } from '@/core/endpoints/dms'
import { messagesApi } from '@/core/endpoints/messages'
import { forwardMessage } from './forward-message'
import type { ForwardTarget } from './forward-targets'

/**
 * The cast lets a target carry only the fields that a test needs.
 */
const target = (kind: string, fields: object) => ({ kind, key: kind, ...fields }) as unknown as ForwardTarget
/**
 * `ann` stands in two targets, so the expected list has four ids and not five.
 */
const people = [
  target('person', { userIds: ['ann'] }),
  target('dm', { userIds: ['me', 'ann', 'ben'] }),
  target('person', { userIds: ['cleo'] }),
]
const open = vi.spyOn(dmsApi, 'createOrOpen')
const forward = vi.spyOn(messagesApi, 'forward')

afterEach(() => vi.clearAllMocks())

it('makes one conversation of the people, each once', async () => {
  open.mockResolvedValue({ id: 'd', display_name: '', participant_user_ids: [] })
  forward.mockResolvedValue({ results: [{}] })
  expect(await forwardMessage('m', people, '  ')).toBe('/dms/d')
  expect(open.mock.calls).toEqual([[['ann', 'me', 'ben', 'cleo']]])
  // A note of nothing but spaces is passed on as undefined.
  expect(forward.mock.calls).toEqual([['m', [{ thread_id: 'd' }], undefined]])
})

it('goes to a channel with a note, and tells why a message was refused', async () => {
  const channel = [target('channel', { threadId: 't' })]
  // The first forward succeeds and later ones are refused, so the order of the two calls below
  // matters.
  forward.mockResolvedValueOnce({ results: [{}] }).mockResolvedValue({ results: [{ error: 'Archived' }] })
  expect(await forwardMessage('m', channel, ' Look ')).toBe('/topics/t')
  expect(forward.mock.calls).toEqual([['m', [{ thread_id: 't' }], 'Look']])
  await expect(forwardMessage('m', channel, '')).rejects.toThrow('Archived')
  expect(open).not.toHaveBeenCalled()
})
