/** The host's launcher with real agent processes, which work through a practice workspace. */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { devNull, tmpdir } from 'node:os'
import { join, resolve } from 'node:path'

import { createLocalAgents } from '@host/agents/local-agent'
import { pageBridge, testHost, testWindow } from '@host/testing'
import { askedFor, showcases } from '@practice/workspace/agents/agent-showcases'
import { startWorkspace } from '@practice/workspace/testing'
import { expect, it, onTestFinished, vi } from 'vitest'

/**
 * Each call builds a workspace, a home folder and a host of its own, so tests in this file do not
 * see each other's agents or threads. What a test passes as `env` is spread last and so wins over
 * the settings of the workspace.
 */
async function startHost(env: Record<string, string> = {}, resourcesPath = resolve('build/resources')) {
  const workspace = await startWorkspace()
  const yara = await workspace.signIn('yara@northwind.example')
  const home = mkdtempSync(join(tmpdir(), 'orvel-agent-'))
  const host = await testHost({
    facts: { isPackaged: true, resourcesPath, homePath: home },
    env: { PATH: process.env.PATH, ORVEL_API_BASE: workspace.url, ...workspace.agentSettings, ...env },
  })
  const agents = createLocalAgents(host)

  const window = testWindow(host)
  const bridge = pageBridge(window)
  const statuses: unknown[] = []
  // Listening begins before any agent can be started, so the status of an agent that ends at once
  // is recorded too.
  bridge.onAgentStatus((status) => statuses.push(status))
  const page = await workspace.listen(yara)
  page.send({ type: 'subscribe', channel: 'company' })
  // As the pages do with these two frames.
  page.socket.on('message', (data: Buffer) => {
    // The frames name their ids in snake case, and the bridge takes them by position: the company
    // first, then the session. Frames of other types pass without effect.
    const { type, company_id, session_id } = JSON.parse(data.toString())
    if (type === 'agent_ping') bridge.agentPing(company_id, session_id)
    if (type === 'agent_stop') bridge.agentStopSession(company_id, session_id)
  })
  /** Until the workspace knows that agents work on the computers of these users, and of no others. */
  const untilActive = (...userIds: string[]) =>
    expect
      .poll(async () => {
        // One answer is a snapshot of that moment, so each round of the poll asks again. The
        // comparison is with the whole list: a user too many fails it just as a missing one does.
        page.send({ type: 'agent_active' })
        return (await page.next('agent_active')).user_ids
      })
      .toEqual(userIds)
  // The order matters: the agents are told to stop, then the workspace has to list nobody, and
  // then the home folder goes. Deleted earlier, it could vanish under a process that still runs.
  onTestFinished(async () => {
    agents.stopAllLocalAgents()
    await untilActive() // nobody: the agent's goodbye needs the workspace
    // A process that has just ended may leave the folder busy or not quite empty for a moment;
    // with `maxRetries`, Node tries again on such errors instead of failing the test.
    rmSync(home, { recursive: true, maxRetries: 5 })
  })

  const { body: projects } = await workspace.call('/api/projects', yara)
  const project = projects[0]
  return {
    workspace,
    yara,
    home,
    agents,
    bridge,
    statuses,
    page,
    project,
    start: () => bridge.agentStart({ workspaceId: yara.companyId, authToken: yara.token }),
    /** Until the workspace knows that an agent works here, it answers by itself. */
    untilKnown: () => untilActive(yara.userId),
    openThread: async () => {
      const path = `/api/projects/${project.id}/threads`
      // The thread is made for a local agent, and the page subscribes to its channel before `say`
      // is handed out, so the subscription is sent ahead of the first question.
      const { body: thread } = await workspace.call(path, yara, { agent_type: 'local' })
      page.send({ type: 'subscribe', channel: 'chat', session_id: thread.session_id })
      const say = (content: string) => page.send({ type: 'message', session_id: thread.session_id, content })
      return { ...thread, say }
    },
    // Threads share the one page connection, so the session id picks out the right one, and the
    // role skips the person's own message, which comes as a `message` too.
    reply: (sessionId: string) =>
      page.next('message', ({ session_id, data }) => session_id === sessionId && data.role === 'assistant'),
  }
}

it('answers a message, and goes on after a restart with what waited for a person', async () => {
  const { start, untilKnown, openThread, bridge, page, reply, workspace, yara } = await startHost()
  expect(await start()).toEqual({ success: true })
  await untilKnown()
  const thread = await openThread()
  thread.say('Please publish the preview')
  // Waits until the question to the person is really open. Stopping the agent sooner would test a
  // restart in the middle of a turn instead.
  const { tool_call_id } = await page.next('thread_pending_approval', ({ pending }) => pending)
  await bridge.agentStop(yara.companyId)
  // The approval is given while no agent of this host runs. The second start therefore has to find
  // it at the workspace and finish the same turn, without another message from the person.
  await workspace.call(`/api/tool-calls/${tool_call_id}/approve`, yara, {})
  await start()
  const { data } = await reply(thread.session_id)
  expect(data).toMatchObject({ status: 'done', content: expect.stringContaining('Done: the preview') })
  const path = `/api/messages/threads/${thread.id}/messages/${data.id}/agent-run`
  const { body } = await workspace.call(path, yara)
  // A step that has a status is listed by it, and one without by its type. Here that gives words,
  // one completed step, and words again, so the run before and the run after the restart add up to
  // one record.
  expect(body.steps.map(({ type, status }: { type: string; status?: string }) => status ?? type)).toEqual([
    'message',
    'completed',
    'message',
  ])
})

it('shows over its own protocol what the agent of the service shows', async () => {
  const { start, untilKnown, openThread, reply, workspace, yara } = await startHost()
  await start()
  await untilKnown()
  // Each pair holds what is asked and the steps expected in order, written as `status ?? type`.
  // "Run the tests", for example, has one step completed, one failed, a message, another failure
  // and a closing message.
  const shown = [
    ['Run the tests', ['completed', 'failed', 'message', 'failed', 'message']],
    ['Send out helpers', ['message', 'completed', 'message']],
    ['Write the weekly report', ['completed', 'completed', 'message']],
    ['Try it until it works', ['message']],
    ['Look it up in Chrome', ['failed', 'message']],
  ] as const
  // The five threads run at the same time on one agent, so this also shows that their steps do not
  // get mixed up.
  await Promise.all(
    shown.map(async ([ask, steps]) => {
      const thread = await openThread()
      thread.say(ask)
      const { data } = await reply(thread.session_id)
      // The expected words come from the showcase itself: if its last move is to say something,
      // that text must be the answer, and otherwise the answer must be empty.
      const words = askedFor(ask, showcases)!.moves.at(-1)
      expect(data).toMatchObject({ status: 'done', content: words?.kind === 'say' ? words.text : '' })
      const path = `/api/messages/threads/${thread.id}/messages/${data.id}/agent-run`
      const { body } = await workspace.call(path, yara)
      expect(body.steps.map(({ type, status }: { type: string; status?: string }) => status ?? type)).toEqual(
        steps,
      )
    }),
  )
})

it('stops in mid-sentence when told', async () => {
  const { start, untilKnown, openThread, page, workspace, yara } = await startHost()
  await start()
  await untilKnown()
  const thread = await openThread()
  // It says one word, and is held up at the next.
  for (const order of [{}, { delay: 60_000 }])
    await workspace.call('/practice/next-calls', {}, { path: '/agent/turns/', ...order })
  thread.say('Hello there')
  const question = await page.next('message', ({ data }) => data.role === 'user')
  // The first piece of the answer must have arrived before the stop, or there would be no sentence
  // to break off.
  await page.next('agent_message')
  // The stop names the person's message, not the answer that is being written.
  await workspace.call(`/api/messages/${question.data.id}/stop`, yara, {})
  expect((await page.next('agent_end')).data.content.trim()).toBe('Hello!')
})

it('gets new credentials once when two sessions find theirs expired', async () => {
  const { start, untilKnown, openThread, reply, workspace } = await startHost()
  await start()
  await untilKnown()
  const threads = [await openThread(), await openThread()]
  await workspace.call('/practice/expire-agent-credentials', {}, { email: 'yara@northwind.example' })
  // Both complain while the first answer is on its way.
  await workspace.call('/practice/next-calls', {}, { path: '/agent/config', delay: 500 })
  for (const { say } of threads) say('Hello there')
  await Promise.all(threads.map(({ session_id }) => reply(session_id)))
  const { body: calls } = await workspace.call('/practice/calls')
  const configurations = calls.filter(({ path }: { path: string }) => path === '/agent/config')
  // One call belongs to the start and one to the renewal that both sessions share. A count of
  // three would mean that each session fetched its own.
  expect(configurations.length).toBe(2)
})

it.each([
  ['crash', { running: false, error: 'Exited with code 1: error: the disk is full' }],
  ['quit', { running: false }],
  ['killed', { running: false, error: 'The agent was ended from outside (SIGKILL)' }],
])('tells the pages how an agent ended: %s', async (fault, status) => {
  const { start, statuses, yara } = await startHost({ ORVEL_PRACTICE_FAULT: fault })
  // The start counts as a success even though the agent ends soon after. How it ended reaches the
  // pages as a status, and an orderly end carries no `error`.
  expect(await start()).toEqual({ success: true })
  await expect.poll(() => statuses).toEqual([{ workspaceId: yara.companyId, ...status }])
})

it('survives an agent that no longer listens, and one that can’t be run', async () => {
  const deaf = await startHost({ ORVEL_PRACTICE_FAULT: 'deaf' })
  await deaf.start()
  const warned = vi.spyOn(console, 'warn')
  // A single write to a closed pipe may not bring the error to light, so each round of the poll
  // sends another ping. `flat` turns the argument lists of all warnings into one list to search.
  const ping = () => {
    deaf.bridge.agentPing(deaf.yara.companyId, 's1')
    return warned.mock.calls.flat()
  }
  await expect.poll(ping).toContainEqual(expect.stringContaining('pipe error'))
  // The failed write does not count as the end of the agent: its process is still there and is
  // still reported.
  expect(await deaf.bridge.agentStatus()).toEqual({ running: true, count: 1 })

  const folder = mkdtempSync(join(tmpdir(), 'orvel-resources-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  // Mode 0o644 gives nobody the right to execute the file, so the system refuses to run it with
  // EACCES. This failure too must arrive as a status, and not as an exception.
  writeFileSync(join(folder, 'agent'), 'no program', { mode: 0o644 })
  const { start, statuses } = await startHost({}, folder)
  await start()
  await expect.poll(() => statuses).toMatchObject([{ error: expect.stringContaining('EACCES') }])
})

it('tells the git state of a session', async () => {
  const { start, agents, home, yara, project } = await startHost()
  const session = { workspaceId: yara.companyId, projectId: project.id, sessionId: 's1' }
  // The request carries ids and no path, so the worktree has to lie exactly where these ids lead
  // below the home folder.
  const worktree = join(
    home,
    '.orvel/workspace',
    session.workspaceId,
    session.projectId,
    '.orvel/worktrees/s1',
  )
  mkdirSync(worktree, { recursive: true })
  const git = (...args: string[]) =>
    execFileSync('git', ['-c', 'user.name=Yara', '-c', 'user.email=yara@northwind.example', ...args], {
      cwd: worktree,
      // In a hook of git, the rest of the environment would lead it to the hook's own repository.
      env: { PATH: process.env.PATH, GIT_CONFIG_GLOBAL: devNull },
    })
  git('init', '--quiet', '--initial-branch=main')
  git('commit', '--quiet', '--allow-empty', '--message=First')
  // From here on `work` has one commit more than `main`, which makes `ahead_count` 1. The file
  // written afterwards is untracked, which makes `dirty_count` 1.
  git('switch', '--quiet', '--create', 'work')
  git('commit', '--quiet', '--allow-empty', '--message=Second')
  writeFileSync(join(worktree, 'new.txt'), 'new')

  await start()
  const known = { success: true, head_branch: 'work', dirty_count: 1 }
  expect(await agents.requestGitSessionStatus(session)).toMatchObject({
    ...known,
    type: 'git_status_result',
    ahead_count: 1,
    ahead_state: 'known',
  })
  // The repository has no remote, so the 1 above can come just from comparing with the base
  // branch. With that comparison forbidden the count is 0, and `unknown` tells this 0 apart from a
  // branch that is level with its base.
  expect(await agents.requestGitSessionStatus({ ...session, allowBaseAheadFallback: false })).toMatchObject({
    ...known,
    ahead_count: 0,
    ahead_state: 'unknown',
  })
})
