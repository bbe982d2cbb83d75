// @vitest-environment happy-dom
/** The engine of an agent thread at the practice workspace, whose agent shows all that it can. */
import { request } from 'node:http'
import { act, cleanup, renderHook, waitFor } from '@testing-library/react'
import { createElement as h, type ReactNode } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { showcases } from '@practice/workspace/agents/agent-showcases'
import type { PracticeOptions } from '@practice/workspace/server'
import { SAMPLE_PASSWORD } from '@practice/workspace/seed/people'
import { startWorkspace } from '@practice/workspace/testing'

/**
 * Runs the chat engine without any screen against a workspace started for each test. openPage
 * prepares the globals, loads the application's modules, signs in and waits for the socket; then
 * it hands out the means to make threads, show them through an engine and pull levers. One test
 * compares an engine that followed the agent live with another that starts afterwards, and the
 * other breaks the connection during an answer. Every engine shown has to be ended by its test.
 */
const JONAS = 'jonas@northwind.example'

// Without the reset of modules, the next test's imports would give back the ones that hold the
// address of the former workspace.
afterEach(() => {
  cleanup()
  vi.unstubAllEnvs()
  vi.unstubAllGlobals()
  vi.resetModules()
  localStorage.clear()
})

/** However busy the machine is. */
const until = (check: () => void) => vi.waitFor(check, { timeout: 100_000 })

/** Jonas at his page, which reads the service's address when its modules load. */
async function openPage(options?: PracticeOptions) {
  const workspace = await startWorkspace(options)
  // Has to come before the imports below, which are dynamic for this reason.
  vi.stubEnv('VITE_ORVEL_API_HOST', workspace.url)
  vi.stubGlobal('WebSocket', WebSocket)
  const { AuthProvider, useAuth } = await import('@/core/accounts/auth-provider')
  const { AtomRegistryProvider } = await import('@/core/atom-registry')
  const { WebSocketProvider, useWebSocket } = await import('@/core/realtime/web-socket-provider')
  const { messagesApi } = await import('@/core/endpoints/messages')
  const { threadsApi } = await import('@/core/endpoints/threads')
  const { ChatEngine } = await import('@/chat/engine/chat-engine')
  const { loadThreadHistory } = await import('@/chat/engine/thread-history')

  // The socket's provider stands inside the one for accounts, and both inside the registry.
  const wrapper = ({ children }: { children: ReactNode }) =>
    h(AtomRegistryProvider, null, h(AuthProvider, null, h(WebSocketProvider, null, children)))
  const { result } = renderHook(() => ({ auth: useAuth(), socket: useWebSocket() }), { wrapper })
  // Signing in waits until the provider has finished its first look for a session.
  await waitFor(() => expect(result.current.auth.isLoading).toBe(false))
  await act(() => result.current.auth.signIn(JONAS, SAMPLE_PASSWORD))
  await waitFor(() => expect(result.current.socket.isConnected).toBe(true))
  const { id: userId } = result.current.auth.dbUser!

  return {
    /** Not as the page, which may not reach the levers. */
    pull: (lever: string, order: object = {}) =>
      new Promise((resolve, reject) => {
        // Goes through Node's own client instead of the page's fetch. The body has to be read off
        // with resume, or 'end' would not come. An answer with an error status resolves as well;
        // only a failed connection rejects.
        request(`${workspace.url}/practice/${lever}`, { method: 'POST' })
          .on('response', (answer) => answer.resume().on('end', resolve))
          .on('error', reject)
          .end(JSON.stringify(order))
      }),
    messagesApi,
    newThread: async () => {
      const project = [...workspace.world.projects.values()].find(({ name }) => name === 'Storefront')
      return threadsApi.create(project!.id, { title: 'New agent', agent_type: 'cloud' })
    },
    /** The thread as a screen of its own would show it. */
    show: ({ id, session_id }: { id: string; session_id: string }) => {
      const engine = new ChatEngine({
        sessionId: session_id,
        workerId: 'main',
        workerName: 'Orvel',
        currentUserId: userId,
        history: {
          enabled: true,
          loadKey: id,
          cacheKey: null,
          fetch: (page) => loadThreadHistory({ threadId: id, page }),
          resolveUserId: (user) => user,
        },
        // The thread exists before its engine does, so both lookups can simply return its id.
        resolveThreadId: () => id,
        resolveRunThreadId: () => id,
      })
      engine.start()
      return engine
    },
  }
}

test('shows each thing that the agent does as it happens, and the same after a new start', async () => {
  const { newThread, show, messagesApi } = await openPage()
  // All showcases run at the same time, each in a thread of its own, over the one signed-in
  // session.
  await Promise.all(
    showcases.map(async ({ ask, moves }) => {
      const thread = await newThread()
      const engine = show(thread)
      const { sendMessage, applyToolCallSnapshot } = engine.operations
      // The listener runs at each change and meets the same open question again and again. The id
      // is noted before the call goes out, so each question is decided once.
      const decided = new Set<string>()
      engine.subscribe(() => {
        for (const { toolDetails = [] } of engine.getSnapshot().messages)
          for (const { policy } of toolDetails) {
            if (!policy?.viewer_actions.length || decided.has(policy.tool_call_id)) continue
            decided.add(policy.tool_call_id)
            // A tool that asks for a response gets one; whatever else waits for the viewer is
            // approved.
            const decision = policy.viewer_actions.includes('respond')
              ? messagesApi.respondToolCall(policy.tool_call_id, { answer: 'Done', answers: ['Done'] })
              : messagesApi.approveToolCall(policy.tool_call_id)
            // The answer to the decision is fed back into the engine that showed the question.
            void decision.then(applyToolCallSnapshot)
          }
      })
      await sendMessage({ content: ask, invokesAgent: true })
      const lastWords = moves.findLast((move) => move.kind === 'say')?.text ?? ''
      // Leaves only what a reader sees of a message, so that the live and the reloaded thread can
      // be compared.
      const saidIn = ({ getSnapshot }: typeof engine) =>
        getSnapshot().messages.map(({ message, media, status }) => ({ message, media, status }))
      // The flags alone could also be false before the agent has begun, so a finished message with
      // its last words is required too.
      await until(() => {
        expect(engine.getSnapshot()).toMatchObject({ isProcessing: false, isStreaming: false })
        const done = saidIn(engine).filter(({ status }) => status === 'done')
        expect(done.map(({ message }) => message)).toContainEqual(expect.stringContaining(lastWords))
      })
      // A second engine on the same thread, which has seen nothing of the answer as it came and
      // depends on the loaded history.
      const fresh = show(thread)
      await until(() => expect(fresh.getSnapshot().isHistoryCurrent).toBe(true))
      // Files stand in the answer as it comes, and below it once it is stored.
      await until(() => expect(saidIn(engine)).toEqual(saidIn(fresh)))
      engine.end()
      fresh.end()
    }),
  )
})

test('loses nothing and shows nothing twice when the connection breaks in mid-answer', async () => {
  const { newThread, show, pull } = await openPage({ agentPace: 0.3 })
  const thread = await newThread()
  const engine = show(thread)
  const say = (content: string) => engine.operations.sendMessage({ content, invokesAgent: true })
  const rows = () => engine.getSnapshot().messages.map(({ message, status }) => [message, status])
  // The orders concern frames still to come, so they are placed before the message that sets them
  // off.
  await pull('next-frames', { type: 'message_status', times: 2 })
  await pull('next-frames', { type: 'agent_message', times: 3, delay: 300 })
  await say('Speed up the checkout page')
  // Row 0 is the question and row 1 its answer. Once the answer has a trace the agent is at work,
  // and the break falls into the middle of it.
  await until(() => expect(engine.getSnapshot().messages[1]?.agentTrace?.length).toBeGreaterThan(0))
  // Subscribed before the drop, as the engine may be connected again soon after it.
  const lost = new Promise<void>((resolve) =>
    engine.subscribe(() => {
      if (!engine.getSnapshot().isConnected) resolve()
    }),
  )
  await pull('drop-sockets')
  await lost
  // Written right after the loss, so this message has to outlast the break as well.
  await say('Hello there')
  // Compares the whole list in order: a lost row, a doubled one or one that isn't done fails.
  await until(() =>
    expect(rows()).toEqual([
      ['Speed up the checkout page', 'done'],
      [expect.stringContaining('Two thirds'), 'done'],
      ['Hello there', 'done'],
      [expect.stringContaining('Hello!'), 'done'],
    ]),
  )
  engine.end()
})
