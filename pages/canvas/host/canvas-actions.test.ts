// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { type CanvasDetail, canvasesApi } from '@/core/endpoints/canvases'
import { playBackend, refuse } from '@/workspace/testing'
import { createActionHandlers } from './canvas-actions'
import { readActionArgsOf } from './read-action-args'

/**
 * All of them share one provider, so that a single connection serves each test.
 */
const capability = (key: string, mode: string) => ({ key, mode, provider: 'shop' })

/**
 * One action for each way through the handler: a read, a write that needs consent, a write that
 * was waived, and a mode that the handler doesn't know. The resolved connection "b" is where the
 * label "Web shop" comes from.
 */
const detail = {
  artifact: { id: 'c1' },
  version: { version: 2 },
  capabilities: [
    capability('list', 'read'),
    capability('save', 'write'),
    capability('known', 'write'),
    capability('run', 'execute'),
  ],
  viewer: {
    grant: { current: true, write_always: ['known'] },
    providers: [{ provider: 'shop', resolved_id: 'b', connections: [{ id: 'b', label: 'Web shop' }] }],
  },
} as unknown as CanvasDetail

/** Answers the calls of one action in turn, and the questions of its dialogs. */
function startCanvas(
  answers: (object | (() => Response))[],
  { confirms = true, connection = 'b' }: { confirms?: boolean; connection?: string | null } = {},
) {
  // The routes of all actions draw from one list, in the order of the calls. A function is run for
  // each call, so the same refusal can stand in the list several times. A call beyond the list
  // gets an answer that no test expects.
  const next = () => {
    const answer = answers.shift() ?? { data: 'too many calls' }
    return typeof answer === 'function' ? (answer as () => Response)() : answer
  }
  const backend = playBackend(
    Object.fromEntries(detail.capabilities.map(({ key }) => [`POST /canvases/c1/actions/${key}`, next])),
  )
  // Null stands for a member who cancels, as in the real dialogs.
  const confirm = vi.fn(async () => (confirms ? { always: false } : null))
  const chooseConnection = vi.fn(async () => connection)
  const refreshDetail = vi.fn()
  const handlers = createActionHandlers({ getDetail: () => detail, confirm, chooseConnection, refreshDetail })
  // The real context may hold a question back; here it is put at once.
  const context = { pushBanner: vi.fn(), ask: <Answer>(prompt: () => Promise<Answer>) => prompt() }
  return {
    ...backend,
    confirm,
    chooseConnection,
    refreshDetail,
    action: (params: unknown) => handlers.action(params, context),
    storage: (params: unknown) => handlers.storage(params, context),
  }
}

const wantsConfirmation = refuse(409, { code: 'confirmation_required' })
const wantsConnection = refuse(409, { code: 'binding_required', options: [{ id: 'a', label: 'A' }] })

// The waived action also shows what becomes of arguments that aren't a record: the list [1] is
// sent as {}.
it('asks before it changes something, unless the member has waived that', async () => {
  const { action, confirm, written } = startCanvas([{ data: 1 }, { data: 2 }])
  expect(await action({ key: 'save', args: { x: 1 } })).toBe(1)
  expect(confirm.mock.calls).toMatchObject([[{ args: { x: 1 }, connectionLabel: 'Web shop' }]])
  expect(await action({ key: 'known', args: [1] })).toBe(2)
  expect(confirm).toHaveBeenCalledOnce()
  const call = (key: string, args: string, confirmed: boolean) =>
    `POST /canvases/c1/actions/${key} {"version":2,"args":${args},"confirmed":${confirmed},"always":false}`
  expect(written()).toEqual([call('save', '{"x":1}', true), call('known', '{}', false)])
})

// "toString" is a name that every plain object inherits, so it would be found if the capabilities
// were looked up as properties. The service that asks twice is answered once, and its second
// question becomes the failure. The one that is never content has four refusals ready, but gets
// three calls.
it.each([
  ['an action that it has not declared', 'toString', [], {}, 'unknown_action'],
  ['no consent of the member', 'save', [], { confirms: false }, 'confirmation_denied'],
  ['no connection chosen', 'list', [wantsConnection], { connection: null }, 'binding_required'],
  ['a service that asks twice', 'list', [wantsConfirmation, wantsConfirmation], {}, 'confirmation_required'],
  ['a service that is never content', 'list', Array(4).fill(wantsConnection), {}, 'action_failed'],
  ['a refusal without a code', 'list', [refuse(500, { error: 'Down' })], {}, 'action_failed'],
])('fails for %s', async (_name, key, answers, choices, code) => {
  const { action, written } = startCanvas(answers, choices)
  await expect(action({ key })).rejects.toMatchObject({ code })
  // Choosing a connection is written as a PUT, which doesn't count as a call of the action.
  expect(written().filter((call) => call.startsWith('POST')).length).toBeLessThanOrEqual(3)
})

// The mode "execute" is neither read nor write. Whatever isn't "read" needs consent.
it('asks before it does what nobody here knows to be mere reading', async () => {
  const { action, confirm } = startCanvas([{ data: 1 }])
  expect(await action({ key: 'run' })).toBe(1)
  expect(confirm).toHaveBeenCalledOnce()
})

// The first answer fails the first action. The second action uses up the other two: the question
// for a connection, and the rows once it has been chosen.
it('goes on with the connection that the member chose, and remembers what it read', async () => {
  const { action, written, refreshDetail } = startCanvas([refuse(400, {}), wantsConnection, { data: 'rows' }])
  await expect(action({ key: 'list', args: { lost: true } })).rejects.toThrow('The action failed')
  // Only a read that succeeded is remembered, so the arguments of the failed one must not turn up.
  expect(readActionArgsOf('c1', 2)).toEqual({})
  expect(await action({ key: 'list', args: { day: 1 } })).toBe('rows')
  // Entries 0 and 1 are the failed action and the first try of the second. The choice has to be
  // stored before the try that follows it.
  expect(written()[2]).toBe('PUT /canvases/c1/bindings/shop {"integration_connection_id":"b"}')
  expect(refreshDetail).toHaveBeenCalledOnce()
  expect(readActionArgsOf('c1', 2)).toEqual({ list: { day: 1 } })
})

it('sends arguments up to a size', async () => {
  const { action } = startCanvas([{ data: 'sent' }])
  // The JSON around the text takes 8 characters, so a length of 262,144 means 262,136 times "x".
  // That is exactly the limit, and one more is refused.
  const args = (length: number) => ({ x: 'x'.repeat(length - '{"x":""}'.length) })
  expect(await action({ key: 'list', args: args(262_144) })).toBe('sent')
  await expect(action({ key: 'list', args: args(262_145) })).rejects.toThrow('Action arguments are too large')
  await expect(action({ key: 'list', args: { x: 1n } })).rejects.toThrow(
    'Action arguments must be plain JSON',
  )
})

// A key that is a number becomes text, a missing value is stored as null, and a slash in a key is
// escaped in the address. The two bad requests fail before anything is sent.
it('keeps data for the canvas', async () => {
  const { storage, written } = startCanvas([])
  expect(await storage({ scope: 'shared', op: 'set', key: 5 })).toBeNull()
  expect(await storage({ scope: 'personal', op: 'delete', key: 'a/b' })).toBeNull()
  expect(await storage({ scope: 'personal', op: 'list' })).toEqual([])
  await expect(storage({ op: 'get' })).rejects.toMatchObject({ code: 'invalid_request' })
  await expect(storage({ scope: 'shared', op: 'drop' })).rejects.toThrow('Unknown storage op drop')
  expect(written()).toEqual([
    'PUT /canvases/c1/storage/shared {"key":"5","value":null}',
    'DELETE /canvases/c1/storage/personal?key=a%2Fb',
  ])
})

// Each write stays open until the test ends it through its entry in `ends`, so the test decides
// which one finishes when.
it('writes what the canvas keeps in the order in which it was written, each thing by itself', async () => {
  const { storage } = startCanvas([])
  const ends: ((failure?: Error) => void)[] = []
  const put = vi
    .spyOn(canvasesApi, 'storagePut')
    .mockImplementation(
      () =>
        new Promise((resolve, reject) => ends.push((failure) => (failure ? reject(failure) : resolve(null)))),
    )
  const set = (key: string, value: string) => storage({ scope: 'shared', op: 'set', key, value })
  const sent = () => put.mock.calls.map(([, , key, value]) => [key, value].join('='))
  // The failure is caught right here, since it comes before the test waits for it.
  const refused = set('note', 'H').catch((error: Error) => error.message)
  const others = [set('note', 'Hi'), set('other', '1')]
  // "Hi" waits, as it goes to the same key as "H". The other key has its own queue and is written
  // at once.
  expect(sent()).toEqual(['note=H', 'other=1'])
  // A failed write must let the next one go, or the key could never be written again.
  ends[0]!(new Error('Busy'))
  expect(await refused).toBe('Busy')
  await vi.waitFor(() => expect(sent().at(-1)).toBe('note=Hi'))
  // The first one has already failed; ending it again changes nothing, as a promise settles once.
  for (const end of ends) end()
  expect(await Promise.all(others)).toEqual([null, null])
})
