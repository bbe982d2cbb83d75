// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { Outbox } from './outbox'
import { userRow } from './outgoing-messages'

test('the second of two equal messages waits until this window has read what another one has seen arrive', async () => {
  const outbox = new Outbox('unsent')
  for (const id of ['first', 'second']) {
    const row = userRow({ workerId: 'main' }, { id, text: 'ok', status: 'done' })
    outbox.add(row, { type: 'message', content: 'ok', request_id: id })
  }
  const take = () => outbox.take(1, true).map((frame) => frame.request_id)
  await vi.waitFor(() => expect(take()).toEqual(['first']))
  localStorage.removeItem('unsent:first')
  dispatchEvent(new StorageEvent('storage', { key: 'unsent:first' }))
  expect(take()).toEqual([])
  outbox.noteRead()
  expect(take()).toEqual(['second'])
})
