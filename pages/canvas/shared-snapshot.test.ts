/*
 * Checks how a snapshot answers a canvas from captured data alone. The handlers are called
 * directly on one fixture that has an action for each outcome of a capture; the rest covers the
 * key made from arguments and the texts for links that fail.
 */
import { expect, it, vi } from 'vitest'
import type { SharedCanvasSnapshot } from '@/core/endpoints/canvases'
import {
  createSnapshotHandlers,
  sharedLinkErrorText,
  snapshotArgsKey,
  snapshotCapabilities,
} from './shared-snapshot'

const record = (key: string) => ({ key, value: key, updated_at: 'then', updated_by: 'u1' })

/**
 * The action late is listed but has no captured entry, empty succeeded without data, and save is
 * the only one that writes.
 */
const shared = {
  snapshot: {
    captured_at: 'soon',
    actions: {
      list: { status: 'ok', data: [1], args: { day: 1, more: { a: 1, b: [2] } } },
      empty: { status: 'ok' },
      mail: { status: 'skipped' },
      deals: { status: 'error', code: 'no_connection', error: 'Not connected' },
      odd: { status: 'error', code: 'secret_code' },
    },
    storage: { personal: [], shared: [record('a/1'), record('b/1')] },
  },
  capabilities: [
    ...['list', 'empty', 'mail', 'deals', 'odd', 'late'].map((key) => ({ key, mode: 'read' })),
    { key: 'save', mode: 'write' },
  ],
} as unknown as SharedCanvasSnapshot

// Plain objects inherit toString, so the first case fails if inherited names pass for actions. The
// code no_connection reaches the canvas, while secret_code is replaced by action_failed.
it.each([
  ['action', { key: 'toString' }, 'unknown_action'],
  ['action', { key: 'save' }, 'action_failed', /read-only/],
  ['action', { key: 'mail' }, 'action_failed', /wasn't included/],
  ['action', { key: 'late' }, 'action_failed', /wasn't included/],
  ['action', { key: 'deals' }, 'no_connection', /Not connected/],
  ['action', { key: 'odd' }, 'action_failed', /couldn't be captured/],
  ['storage', { scope: 'shared', op: 'set', key: 'a/1' }, 'action_failed', /read-only/],
  ['storage', { scope: 'all', op: 'get' }, 'invalid_request'],
  ['storage', { scope: 'shared', op: 'sort' }, 'invalid_request', /Unknown storage op sort/],
] as const)('refuses the %s %j', async (kind, params, code, message = /./) => {
  const context = { pushBanner: vi.fn(), ask: vi.fn() }
  const answer = createSnapshotHandlers(shared)[kind](params, context)
  await expect(answer).rejects.toMatchObject({ code, message: expect.stringMatching(message) })
})

it('gives the captured data for other filters too, and says so once', async () => {
  const pushBanner = vi.fn()
  const { action, storage } = createSnapshotHandlers(shared)
  const list = (args: unknown) => action({ key: 'list', args }, { pushBanner, ask: vi.fn() })
  // The captured arguments with their keys in another order count as the same, so no banner is
  // due.
  expect(await list({ more: { b: [2], a: 1 }, day: 1 })).toEqual([1])
  expect(pushBanner).not.toHaveBeenCalled()
  await list({ day: 2 })
  expect(await list([3])).toEqual([1])
  // Two calls with other arguments, day 2 and a list, bring one banner between them.
  expect(pushBanner.mock.calls).toEqual([['info', expect.stringContaining('captured soon.')]])
  // The prefix leaves out b/1, and the captured u1 comes back as an empty updatedBy.
  expect(await storage({ scope: 'shared', op: 'list', prefix: 'a' }, { pushBanner, ask: vi.fn() })).toEqual([
    { key: 'a/1', value: 'a/1', updatedAt: 'then', updatedBy: '' },
  ])
  expect(snapshotCapabilities(shared).filter(({ available }) => available)).toHaveLength(2)
})

it('writes arguments in one order', () => {
  // Keys are sorted as text, which puts 10 before 9, though the object itself would list 9 first.
  // Null stays and undefined is left out.
  expect(snapshotArgsKey({ b: [{ d: 1, c: null }], 9: 1, 10: 2, gone: undefined })).toBe(
    '{"10":2,"9":1,"b":[{"c":null,"d":1}]}',
  )
})

// A known code wins over the status, but constructor is merely an inherited name, so there the 404
// decides.
it.each([
  [{ body: { code: 'share_expired' }, status: 404 }, /expired/],
  [{ body: { code: 'share_revoked' } }, /turned this link off/],
  [{ body: { code: 'constructor' }, status: 404 }, /isn't valid/],
  [{ status: 500 }, /Couldn't load/],
  [undefined, /Couldn't load/],
])('tells of %j', (error, text) => expect(sharedLinkErrorText(error)).toMatch(text))
