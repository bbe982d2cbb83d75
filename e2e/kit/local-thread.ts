/*
 * Enters the desktop, waits for its local agent, then creates a thread through the workspace's
 * interface and subscribes to its session. The returned ask sends a question over that socket and
 * resolves with the finished answer.
 */
import { talkTo } from '@practice/workspace/testing'
import { stableId } from '@practice/workspace/world'
import { expect } from 'vitest'

import type { Desktop } from './desktop'
import { enterDesktop } from './sign-in'

/** A thread of a project with a repository, which an agent of this machine answers. */
export async function openLocalThread(desktop: Desktop) {
  await enterDesktop(desktop)
  // The log is the sign that the agent has started; a question sent earlier might find nobody to
  // answer it.
  await expect.poll(desktop.readLog).toMatch(/\[local-agent:.+ready/)
  const workspace = talkTo(desktop.practice)
  const yara = await workspace.signIn(desktop.practice.sampleAccounts[0]!.email)
  const projectId = stableId('project storefront')
  const path = `/api/projects/${projectId}/threads`
  const { body: thread } = await workspace.call(path, yara, { agent_type: 'local' })
  const { id: threadId, session_id: sessionId } = thread
  const socket = await workspace.listen(yara)
  socket.send({ type: 'subscribe', channel: 'chat', session_id: sessionId })
  return {
    workspace,
    yara,
    projectId,
    threadId,
    sessionId,
    /** Tells the answer. */
    ask: async (content: string) => {
      socket.send({ type: 'message', session_id: sessionId, content })
      // Passes over the question itself and answers still being written. Only role and status are
      // compared, so ask one question at a time.
      return (await socket.next('message', ({ data }) => data.role === 'assistant' && data.status === 'done'))
        .data
    },
  }
}
