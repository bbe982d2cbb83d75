/*
 * Tests the client's traffic without a real child process: a fake made of in-memory streams and an
 * event emitter takes its place. Each test gets a fresh server and client, so request numbers
 * start at 1 again and can be written as literals. Requests are issued first, then the fake
 * speaks, exits or fails, and the settled promises are compared as values or as "name: message"
 * strings.
 */
import type { ChildProcess } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { PassThrough } from 'node:stream'

import { beforeEach, describe, expect, test, vi } from 'vitest'

import { McpRpcError, McpTransportError, StdioMcpClient } from './stdio-mcp'

/**
 * kill() only sets the flag and emits no exit, so a request that fails after it was failed by the
 * client itself.
 */
class FakeServer extends EventEmitter {
  readonly stdin = new PassThrough()
  readonly stdout = new PassThrough()
  readonly stderr = new PassThrough()
  exitCode: number | null = null
  killed = false
  kill() {
    this.killed = true
    return true
  }

  /** What the client wrote since the last time. */
  heard = (): string => String(this.stdin.read() ?? '')

  /**
   * Chunks are written one by one, so a test decides where a message is cut. The turn of the event
   * loop lets the client's data handlers run before anything is checked.
   */
  async say(...chunks: (string | Buffer)[]) {
    for (const chunk of chunks) this.stdout.write(chunk)
    await new Promise((resolve) => setImmediate(resolve))
  }
}

let server: FakeServer
let client: StdioMcpClient
beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue()
  server = new FakeServer()
  client = new StdioMcpClient(server as unknown as ChildProcess)
  return () => vi.restoreAllMocks()
})

/** How requests end, settled in any order. */
const outcome = (request: Promise<unknown>) =>
  request.catch((error: Error) => `${error.name}: ${error.message}`)

test('writes one compact line a message, and matches answers by their number', async () => {
  const asked = [client.request('a'), client.request('b', { x: 'é' }), client.request('c')]
  client.notify('notifications/initialized')
  expect(server.heard()).toBe(
    '{"jsonrpc":"2.0","id":1,"method":"a","params":{}}\n' +
      '{"jsonrpc":"2.0","id":2,"method":"b","params":{"x":"é"}}\n' +
      '{"jsonrpc":"2.0","id":3,"method":"c","params":{}}\n' +
      '{"jsonrpc":"2.0","method":"notifications/initialized","params":{}}\n',
  )
  // In UTF-8 é is two bytes. Sent apart, they survive only if the stream's decoder holds the first
  // until the second arrives.
  const [accentStart, accentEnd] = [Buffer.from('é').subarray(0, 1), Buffer.from('é').subarray(1)]
  // The id "3" is read as a number, while "none" becomes NaN and matches no request. Id 2 comes
  // without a result and so resolves to undefined.
  await server.say(
    '{"method":"notifications/progress"}\n{"id":"3","result":"third"}\r\n\n  \nnoise ',
    `${'x'.repeat(200)}\n{"id":"none","result":0}\n{"id":1,"res`,
    'ult":"',
    accentStart,
    accentEnd,
    '"}\n{"id":2}\n',
  )
  expect(await Promise.all(asked)).toEqual(['é', undefined, 'third'])
  // "noise " takes 6 of the 120 characters that the warning keeps, which leaves 114 of the 200
  // x's.
  expect(vi.mocked(console.warn).mock.calls).toEqual([
    ['[cua-mcp] unparseable line', `noise ${'x'.repeat(114)}`],
  ])
})

test('tells an answered failure from a lost one', async () => {
  const asked = [client.request('a'), client.request('b'), client.request('c')].map(outcome)
  await server.say('{"id":1,"error":{"message":"no","code":-5},"result":1}\n{"id":2,"error":{}}\n')
  server.emit('exit', null, 'SIGKILL')
  expect(await Promise.all(asked)).toEqual([
    'McpRpcError: no',
    'McpRpcError: MCP error',
    'McpTransportError: cua-mcp exited (code null, signal SIGKILL)',
  ])
  // The fake's exitCode is still null here, so the refusal rests on the closed flag that the
  // client set on the exit event.
  expect(await outcome(client.request('d'))).toBe('McpTransportError: cua-mcp is not running')
  expect(() => client.notify('e')).not.toThrow()
  expect(new McpRpcError('no', -5).code).toBe(-5)
})

describe('gives up', () => {
  test('a request that takes too long, and drops its late answer', async () => {
    // Fake timers must be in place before the request starts its timeout, and gone before say(),
    // which waits for a real setImmediate.
    vi.useFakeTimers()
    const slow = outcome(client.request('slow', {}, { timeoutMs: 50 }))
    vi.advanceTimersByTime(50)
    vi.useRealTimers()
    expect(await slow).toBe('McpTransportError: cua-mcp timeout on slow')
    const next = client.request('next')
    await server.say('{"id":1,"result":"late"}\n{"id":2,"result":"in time"}\n')
    expect(await next).toBe('in time')
  })

  test('a request whose caller has gone, without using a number when it was never sent', async () => {
    const caller = new AbortController()
    const pending = outcome(client.request('first', {}, { signal: caller.signal }))
    caller.abort()
    expect(await pending).toBe('McpTransportError: first aborted')
    server.heard()
    // An aborted signal rejects before a number is taken, so the third request gets 2.
    expect(await outcome(client.request('second', {}, { signal: caller.signal }))).toBe(
      'McpTransportError: second aborted',
    )
    void outcome(client.request('third'))
    expect(server.heard()).toContain('"id":2,"method":"third"')
  })

  test('everything when it is stopped or the program does not start', async () => {
    const asked = outcome(client.request('a'))
    client.kill()
    expect([await asked, server.killed, client.isClosed()]).toEqual([
      'McpTransportError: cua-mcp stopped',
      true,
      true,
    ])

    const missing = new FakeServer()
    const other = outcome(new StdioMcpClient(missing as unknown as ChildProcess, 'tools').request('a'))
    missing.emit('error', new Error('spawn ENOENT'))
    expect(await other).toBe('McpTransportError: tools failed: spawn ENOENT')
  })
})

test('needs piped streams', () => {
  const bare = { stdin: null, stdout: null } as unknown as ChildProcess
  expect(() => new StdioMcpClient(bare)).toThrow('cua-mcp requires piped stdio')
  expect(new McpTransportError('x')).toBeInstanceOf(Error)
})
