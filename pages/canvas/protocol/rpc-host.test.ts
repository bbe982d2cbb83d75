// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest'
import { CanvasRpcError } from './canvas-protocol'
import { jsonToRead, jsonWithin, linkOf, textOf } from './foreign-values'
import { createCanvasRpcHost } from './rpc-host'

/** A canvas's window, with what the page has sent there. */
const canvasWindow = () => {
  // Stands in for a frame's window: postMessage only collects, so a test can read the messages in
  // the order they were sent.
  const sent: unknown[] = []
  return { sent, window: { postMessage: (message: unknown) => sent.push(message) } as unknown as Window }
}

/**
 * Listeners run before dispatchEvent returns, so what the host does at once can be checked on the
 * next line. Answers come later, as handlers are asynchronous.
 */
const say = (source: Window, data: unknown) =>
  window.dispatchEvent(new MessageEvent('message', { source, data }))

const canvas = canvasWindow()
const onNotification = vi.fn()
/**
 * One host serves all tests of the protocol, and its listener stays on the window until a test
 * disposes of it.
 */
const host = createCanvasRpcHost({
  getSource: () => canvas.window,
  onNotification,
  handlers: {
    'ui/initialize': async () => null,
    'orvel/action': async (params) => ({ params }),
    'orvel/storage': async () => undefined,
    'orvel/notify': async () => {
      throw new CanvasRpcError('rate_limited', 'Slow down', { seconds: 3 })
    },
    'ui/open-link': async (params) => {
      // The parameter picks the failure: a plain message, which is passed on, or a page of HTML,
      // which the canvas must not get to see as a message.
      throw new Error(params === 'gateway' ? '<html><h1>502</h1></html>' : 'No browser')
    },
  },
})

afterEach(() => {
  // Emptied in place, because the window's postMessage keeps pushing to this same array.
  canvas.sent.length = 0
  onNotification.mockClear()
})

it.each([
  ['an action', { method: 'orvel/action', params: 1 }, { result: { params: 1 } }],
  ['nothing to say', { method: 'orvel/storage' }, { result: null }],
  [
    'a refusal',
    { method: 'orvel/notify' },
    { error: { code: 'rate_limited', message: 'Slow down', data: { seconds: 3 } } },
  ],
  ['a failure', { method: 'ui/open-link' }, { error: { code: 'host_error', message: 'No browser' } }],
  [
    "a gateway's page",
    { method: 'ui/open-link', params: 'gateway' },
    { error: { code: 'host_error', message: 'The workspace did not answer' } },
  ],
  [
    'a name that every table has',
    { method: 'toString' },
    { error: { code: 'invalid_request', message: 'Unknown method toString' } },
  ],
])('answers %s once', async (_name, request, answer) => {
  say(canvas.window, { jsonrpc: '2.0', id: 7, ...request })
  // Compares the whole list, so a second answer that is there by then would fail as well as a
  // wrong one.
  await vi.waitFor(() => expect(canvas.sent).toEqual([{ jsonrpc: '2.0', id: 7, ...answer }]))
})

it('hears its own canvas alone, and answers requests alone', async () => {
  const stranger = canvasWindow()
  const request = { jsonrpc: '2.0', id: 1, method: 'orvel/action' }
  say(stranger.window, request)
  say(canvas.window, { ...request, jsonrpc: '1.0' })
  // Has an id but no method, as an answer would: the host asks the canvas nothing, so it takes no
  // answers either.
  say(canvas.window, { jsonrpc: '2.0', id: 1, result: 'forged' })
  say(canvas.window, null)
  expect(onNotification).not.toHaveBeenCalled()
  // An id that isn't a number makes no request: the message is passed on as a notification and
  // gets no answer.
  say(canvas.window, { ...request, id: 'text', params: { x: 1 } })
  expect(onNotification.mock.calls).toEqual([['orvel/action', { x: 1 }]])
  host.notify('orvel/notifications/edit-mode', { enabled: true, canAsk: false })
  // Ends the host that the whole file shares, so tests that wait for an answer must stand above
  // this one.
  host.dispose()
  say(canvas.window, request)
  // An answer to the last request would be queued ahead of this wait, so it would be in the list
  // by now if the listener were still there.
  await Promise.resolve()
  expect(stranger.sent).toEqual([])
  expect(canvas.sent).toMatchObject([{ method: 'orvel/notifications/edit-mode' }])
})

/** Nobody comes this far who gives up in time. */
const end = {
  // JSON.stringify calls this before its replacer sees the member, so the test fails with this
  // error if the count hasn't stopped the writing earlier.
  toJSON: () => {
    throw new Error('Read to the end')
  },
}
/**
 * Setting the length after the members leaves gaps behind them: listOf(2, 'a') holds 'a' and one
 * gap.
 */
const listOf = (length: number, ...members: unknown[]) => Object.assign(members, { length })
const manyOf = (value: unknown) => [...Array.from({ length: 200 }, () => value), end]
const text = 'x'.repeat(100_000)

it.each([
  ['a list of gaps', listOf(4_000_000, end)],
  ['many bytes', Object.assign(new Uint8Array(3_000_000), { end })],
  ['one long text again and again', manyOf(text)],
  ['one long name again and again', manyOf({ [text]: 0 })],
])('is not kept busy by %s', (_name, value) => {
  // The gaps count as 5 * 4,000,000 - 3 and the bytes as 4 * 3,000,000, both above the limit
  // before a member is visited. The long texts and names add 100,000 each, so they pass it at the
  // hundredth.
  expect(jsonWithin(value, 10_000_000)).toBeUndefined()
  expect(textOf(value)).toBe('[object Object]')
})

it.each([
  [{ a: 'x' }, '{"a":"x"}'],
  [[0, 1], '[0,1]'],
  [listOf(2, 'a'), '["a",null]'],
  [new Uint8Array(2), '{"0":0,"1":0}'],
  [[], '[]'],
])('writes %j when there is room for it, and no sooner', (value, json) => {
  // The count made on the way may not exceed the real length, or this would fail: for ["a",null]
  // it is 8 of 10. One character less still passes the count, and the length of the finished text
  // decides.
  expect(jsonWithin(value, json.length)).toBe(json)
  expect(jsonWithin(value, json.length - 1)).toBeUndefined()
})

it('sets lines off from each other, but not by thousands of blanks', () => {
  expect(jsonToRead({ a: [1] })).toBe('{\n  "a": [\n    1\n  ]\n}')
  let nested: unknown = Array.from({ length: 1000 }, () => 0)
  for (let level = 0; level < 1000; level++) nested = [nested]
  // The inner list takes 1000 digits, 999 commas and 2 brackets, which is 2001; a thousand lists
  // around it add 2 each. Blanks or line breaks would make it longer.
  expect(jsonToRead(nested)).toHaveLength(4001)
})

it.each([
  ['a direction mark', 'to: \u202emoc.live', 'to: \\u202emoc.live'],
  ['invisible letters', 'pay\u200bpal \u3164 \u{e0041}', 'pay\\u200bpal \\u3164 \\udb40\\udc41'],
  ['another line', 'a\u2028b', 'a\\u2028b'],
  ['nothing of the kind', 'Zoë ❤️ 注文', 'Zoë ❤️ 注文'],
])('writes out %s', (_name, text, shown) => {
  expect(jsonToRead(text)).toBe(`"${shown}"`)
  // The escapes are JSON's own, so what is shown differently still reads back as the same text. A
  // sign beyond 16 bits takes two of them, one for each half.
  expect(JSON.parse(jsonToRead(text))).toBe(text)
})

it.each([
  ['/settings', 'Invalid URL'],
  [`https://example.com/${'x'.repeat(100_000)}`, 'Invalid URL'],
  ['mailto:mina@example.com', 'Only http(s) links can be opened'],
])('opens no link like %.30s', (link, reason) => {
  // A path has no site to belong to, and a link beyond the longest length is treated as none, so
  // both give the same reason.
  expect(() => linkOf(link)).toThrow(reason)
  expect(linkOf('https://EXAMPLE.com')).toBe('https://example.com/')
})
