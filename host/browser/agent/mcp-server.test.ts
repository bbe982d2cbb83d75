/*
 * Runs a BrowserMcpServer on a free loopback port and talks to it over real HTTP, with a stub in
 * place of the browser manager. Before each test a fresh home folder and server are set up, and
 * the info that start resolves with supplies the url and token for later requests. send makes one
 * request and parses its answer, and ask builds on it to post a JSON-RPC message. The tests cover
 * the state file, routing and authorization, protocol answers, revoked tokens and the tool list.
 */
import { once } from 'node:events'
import { existsSync, mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs'
import { type IncomingMessage, request } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import type { LoopbackInfo } from '../../loopback-server'
import { freePort } from '../../testing'
import type { BrowserManager } from '../browser-manager'
import { BrowserMcpServer } from './mcp-server'
import { BrowserAgentService } from './service'

let homePath = ''
let server: BrowserMcpServer
let info: LoopbackInfo
beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue()
  homePath = mkdtempSync(join(tmpdir(), 'orvel-browser-'))
  // The one part of the browser that these tests reach. It fails on purpose, so a tool that needs
  // a profile answers with this text, which the list_tabs case below expects.
  const profiles = { ensureDefaultProfile: () => ({ success: false, error: 'No room for a profile' }) }
  server = new BrowserMcpServer(new BrowserAgentService({ profiles } as unknown as BrowserManager), homePath)
  info = await server.start(await freePort())
})
afterEach(() => {
  // Also runs after the test that has already stopped the server, so stop has to bear being called
  // again.
  server.stop()
  vi.restoreAllMocks()
  rmSync(homePath, { recursive: true })
})

/**
 * Sends the token unless told not to. init is spread last, so headers passed by a test would
 * replace the token header and not add to it. An empty body stays '' because JSON.parse would
 * throw on it.
 */
async function send(path: string, { token = true, ...init }: RequestInit & { token?: boolean } = {}) {
  const headers = token ? { 'X-Orvel-Browser-Mcp-Token': info.token } : undefined
  const response = await fetch(new URL(path, info.url), { headers, ...init })
  const text = await response.text()
  return { status: response.status, body: text && JSON.parse(text) }
}

const ask = async (message: unknown) =>
  (await send('/mcp', { method: 'POST', body: JSON.stringify(message) })).body

test('tells others of this user where it listens, until it stops', async () => {
  const stateFile = join(homePath, '.orvel', 'browser-mcp.json')
  // The mask drops the bits for the file type and leaves the permissions: the file holds the
  // token, so its owner alone may read and write it.
  expect(statSync(stateFile).mode & 0o777).toBe(0o600)
  expect(JSON.parse(readFileSync(stateFile, 'utf8'))).toEqual({
    url: `http://127.0.0.1:${info.port}/mcp`,
    token: expect.stringMatching(/^[0-9a-f]{48}$/),
    port: info.port,
    catalogVersion: '6',
    pid: process.pid,
    updatedAt: expect.any(Number),
  })
  // While the server runs, a second start ignores the other port and resolves with the very same
  // object.
  expect(await server.start(1)).toBe(info)
  server.stop()
  server.stop()
  expect([server.getInfo(), existsSync(stateFile)]).toEqual([null, false])
})

// The rows also fix the order of the checks: PUT without a token gets 401 and with one 405, so
// authorization comes before the method. OPTIONS and /health need no token, and the path has to
// match without a trailing slash.
test.each([
  ['/any', { method: 'OPTIONS', token: false }, 204, ''],
  ['/health', { method: 'POST', token: false }, 200, { ok: true, catalogVersion: '6' }],
  ['/mcp/', {}, 404, { error: 'not found' }],
  ['/mcp', { method: 'PUT', token: false }, 401, { error: 'unauthorized' }],
  ['/mcp', { method: 'PUT' }, 405, { error: 'method not allowed' }],
  [
    '/mcp',
    { method: 'POST', body: '{' },
    400,
    { jsonrpc: '2.0', id: null, error: { code: -32700, message: 'Parse error' } },
  ],
])('answers %s with %j', async (path, init, status, body) => {
  expect(await send(path, init)).toEqual({ status, body })
})

// An id of 0 has to come back as 0, and a message without an id is answered with null. A failing
// or unknown tool yields a result with isError set, whereas an unknown method yields a JSON-RPC
// error.
test.each([
  [
    { id: 0, method: 'ping' },
    { id: 0, result: {} },
  ],
  [{ method: 'notifications/initialized' }, { id: null, result: {} }],
  [[1], { id: null, error: { code: -32601, message: 'Method not found: ' } }],
  [
    { id: 'a', method: 'x/y' },
    { id: 'a', error: { code: -32601, message: 'Method not found: x/y' } },
  ],
  [
    { id: 1, method: 'initialize' },
    {
      id: 1,
      result: {
        protocolVersion: '2024-11-05',
        capabilities: { tools: {} },
        serverInfo: { name: 'orvel-browser-mcp', version: '6' },
      },
    },
  ],
  [
    { id: 1, method: 'tools/call', params: { name: 'constructor' } },
    {
      id: 1,
      result: { content: [{ type: 'text', text: 'Unknown browser tool: constructor' }], isError: true },
    },
  ],
  [
    { id: 1, method: 'tools/call', params: { name: 'get_windows_and_tabs', arguments: null } },
    { id: 1, result: { content: [{ type: 'text', text: 'No room for a profile' }], isError: true } },
  ],
])('the message %j gets %j', async (message, answer) => {
  expect(await ask(message)).toEqual({ jsonrpc: '2.0', ...answer })
})

test('answers no agent whose account has signed out while it still wrote', async () => {
  const token = server.getInfo('yara')!.token
  // The 100 Continue reply tells the test that the server has received the headers while the body
  // is still unsent.
  const headers = { 'X-Orvel-Browser-Mcp-Token': token, Expect: '100-continue' }
  const slow = request(info.url, { method: 'POST', headers })
  // Node would otherwise hold the headers back until the body is written or the request ends, and
  // the wait below would never finish.
  slow.flushHeaders()
  await once(slow, 'continue')
  // The token was valid when the headers arrived and is revoked before the body does, so the 401
  // shows that it is checked once the body is in.
  server.forget('yara')
  slow.end('{ "method": "ping" }')
  const [answer] = (await once(slow, 'response')) as [IncomingMessage]
  expect(answer.statusCode).toBe(401)
  // Drains the unread answer so that its connection is released.
  answer.resume()
})

test('lists its 21 tools with their schemas', async () => {
  const { tools } = (await ask({ method: 'tools/list' })).result
  expect(tools).toHaveLength(21)
  // Compared in full, so that a change to the order of the catalog or to the shape of a schema
  // shows up here.
  expect(tools[2]).toEqual({
    name: 'switch_tab',
    description: 'Activate a specific browser tab.',
    inputSchema: {
      type: 'object',
      properties: { tabId: { type: 'string', description: 'Tab id to activate' } },
      required: ['tabId'],
      additionalProperties: false,
    },
  })
  // A plain GET with a query string still reaches /mcp, and describes the server with the names of
  // its tools alone.
  const { body } = await send('/mcp?x=1')
  expect(body).toMatchObject({ name: 'orvel-browser-mcp', version: '6', transport: 'http-jsonrpc' })
  expect(body.tools).toEqual(tools.map(({ name }: { name: string }) => name))
})
