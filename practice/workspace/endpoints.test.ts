/** Walks through the service with the pages' own endpoint tables, over HTTP and the socket. */
import { beforeEach, describe, expect, it, vi } from 'vitest'

import { authState } from '@/core/accounts/auth-state'
import { storeAccountSession } from '@/core/accounts/sessions'
import { API_BASE_URL } from '@/core/config'
import { canvasesApi, canvasSharesApi } from '@/core/endpoints/canvases'
import { chatFilesApi } from '@/core/endpoints/chat-files'
import { discussionsApi } from '@/core/endpoints/discussions'
import { dmsApi } from '@/core/endpoints/dms'
import { connectedAppsApi, flowApi } from '@/core/endpoints/flows'
import { integrationConnectionsApi, integrationsApi } from '@/core/endpoints/integrations'
import { jamsApi } from '@/core/endpoints/jams'
import { mcpServersApi } from '@/core/endpoints/mcp-servers'
import { memoryGroupsApi } from '@/core/endpoints/memory'
import { messagesApi } from '@/core/endpoints/messages'
import { nangoApi } from '@/core/endpoints/nango'
import { oauthConsentApi } from '@/core/endpoints/oauth-consent'
import { projectToolsApi } from '@/core/endpoints/project-tools'
import { projectsApi } from '@/core/endpoints/projects'
import { schedulesApi } from '@/core/endpoints/schedules'
import { workspaceSkillsApi } from '@/core/endpoints/skills'
import { slackApi } from '@/core/endpoints/slack'
import { taskApprovalsApi, tasksApi } from '@/core/endpoints/tasks'
import { threadsApi } from '@/core/endpoints/threads'
import { topicsApi, topicWebhooksApi } from '@/core/endpoints/topics'

import { Participant } from '@practice/media-room/participant'
import { mediaRooms } from './talks/jams'
import { startWorkspace } from './testing'
import type { Person } from './testing'

/**
 * Every test gets these anew from beforeEach. The schedule test replaces workspace and yara once
 * more, because it needs a clock of its own.
 */
let workspace: Awaited<ReturnType<typeof startWorkspace>>
let yara: Person
let mina: Person
let jonas: Person

/** From here on the tables speak for this person. */
function as(person: Person): void {
  const { token, refreshToken, userId, companyId } = person
  // The endpoint tables take no person as an argument, so whoever was stored last is the one who
  // asks in the calls that follow. A test that switches to somebody else has to switch back before
  // it continues as yara.
  storeAccountSession({ token, refreshToken, expiresAt: 0, user: { sub: userId, email: userId, name: '' } })
  authState.setState({ activeWorkspaceId: companyId })
}

/**
 * Looks in the list of the current person, so the order of as() and this call matters. The
 * exclamation mark only satisfies the type checker: a name that isn't there gives undefined, and
 * the test breaks where it first reads a property.
 */
const projectNamed = async (name: string) => (await projectsApi.list()).find((one) => one.name === name)!
const threadNamed = async (projectId: string, title: string) =>
  (await threadsApi.listByProject(projectId)).find((one) => one.title === title)!

beforeEach(async () => {
  // A new map for each test keeps the session of one test out of the next. Like the browser's own
  // storage, getItem gives null for a key that was never set.
  const stored = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
    removeItem: (key: string) => stored.delete(key),
  })
  workspace = await startWorkspace()
  // Has to be taken before the stub below replaces it. If the stub looked up the global fetch when
  // it is called, it would find itself and never reach the network.
  const send = globalThis.fetch
  // Sends what the tables address to API_BASE_URL to the workspace of this test. The workspace is
  // read at each call, not when the stub is made, so a test that starts another one is served by
  // that one from then on.
  vi.stubGlobal('fetch', (input: string, init?: RequestInit) =>
    send(input.replace(API_BASE_URL, `${workspace.url}/api`), init),
  )
  yara = await workspace.signIn('yara@northwind.example')
  mina = await workspace.signIn('mina@northwind.example')
  jonas = await workspace.signIn('jonas@northwind.example')
  as(yara)
  // Vitest runs a function returned from beforeEach as the cleanup of that test. Without it the
  // next beforeEach would take this stub for the real fetch and wrap it again.
  return () => vi.unstubAllGlobals()
})

describe('project files', () => {
  it('keep their versions through uploads, moves and a restore', async () => {
    const { id } = await projectNamed('Weekly numbers')
    // The name stays the same and only the text differs, so the second upload into the same folder
    // becomes a new version of plan.md instead of a second file.
    const file = (text: string) => new File([text], 'plan.md')
    await projectsApi.uploadFiles(id, [file('one')], 'notes')
    await projectsApi.uploadFiles(id, [file('two')], 'notes')
    // Moves the folder, not the file. The file has to be found under the new path with its latest
    // text, the old path has to stop answering, and both versions have to come along.
    await projectsApi.moveEntry(id, 'notes', 'old notes')
    expect(await projectsApi.getFileContent(id, 'old notes/plan.md')).toBe('two')
    await expect(projectsApi.getFileContent(id, 'notes/plan.md')).rejects.toThrow(/not found/i)

    const { versions } = await projectsApi.getFileVersions(id, 'old notes/plan.md')
    expect(versions).toHaveLength(2)
    // Versions come newest first: index 0 is "two" and index 1 is "one", the text that the restore
    // below brings back.
    expect(await projectsApi.getFileVersionContent(id, versions[1]!.versionId)).toBe('one')
    await projectsApi.restoreFileVersion(id, versions[1]!.versionId)
    const { url = '' } = await projectsApi.getFileUrl(id, 'old notes/plan.md')
    // A plain fetch without the headers of an account, so the address alone has to be enough to
    // get the file.
    const download = await fetch(url)
    expect([await download.text(), download.headers.get('Content-Disposition')]).toEqual([
      'one',
      expect.stringContaining('attachment'),
    ])
    // The restored text "one" has three bytes. Leaving out byte 0 gives "ne", which are bytes 1 to
    // 2 of 3, and the status 206 marks it as a part.
    const part = await fetch(url, { headers: { Range: 'bytes=1-' } })
    expect([part.status, await part.text(), part.headers.get('Content-Range')]).toEqual([
      206,
      'ne',
      'bytes 1-2/3',
    ])

    // Deleting the folder keeps a row for each path: the meta list still names plan.md, marked as
    // deleted, while the tree that people see no longer has the folder.
    await projectsApi.deleteEntry(id, 'old notes')
    const meta = await projectsApi.getFilesMeta(id)
    expect(meta.filter((row) => row.deleted).map((row) => row.path)).toContain('old notes/plan.md')
    expect((await projectsApi.getFiles(id)).map((node) => node.name)).not.toContain('old notes')
  })

  it('take what was attached to a message, and refuse paths that leave the project', async () => {
    const { id } = await projectNamed('Weekly numbers')
    // An upload to the chat belongs to no project yet. It answers with keys, and the key is what
    // later puts the file into a project or attaches it to a message.
    const { keys } = await chatFilesApi.uploadChatFiles([new File(['week'], 'week 15.csv')])
    expect(await (await chatFilesApi.fetchChatFile(keys[0]!)).text()).toBe('week')
    await projectsApi.uploadFromChat(id, keys[0]!, 'data')
    expect(await projectsApi.getFileContent(id, 'data/week 15.csv')).toBe('week')

    const { session_id } = await threadsApi.create(id, { title: 'Numbers', agent_type: 'cloud' })
    const page = await workspace.listen(yara)
    // The text names two attachments, but only the key of week 15.csv goes along in media. That
    // one has to arrive, with an underscore in place of the blank. Naming plan.md alone must not
    // create a file.
    const content =
      'What about <<file:.orvel/attachments/plan.md>> and <<file:.orvel/attachments/week_15.csv>>?'
    page.send({ type: 'subscribe', channel: 'chat', session_id })
    page.send({ type: 'message', session_id, content, media: keys })
    // The socket gives no answer to a sent frame by itself. Waiting for the message to come back
    // makes sure it has been handled before the files are read.
    await page.next('message')
    expect(await projectsApi.getFileContent(id, '.orvel/attachments/week_15.csv')).toBe('week')
    await expect(projectsApi.getFileContent(id, '.orvel/attachments/plan.md')).rejects.toThrow(/not found/i)
    // The path enters a, goes back to the top of the project with the first pair of dots, and
    // leaves it with the second.
    await expect(projectsApi.createFolder(id, 'a/../../b')).rejects.toMatchObject({ status: 400 })
  })

  it('belong to the members of the project', async () => {
    // The id is looked up as yara, before jonas takes over, so the refusal below is about reading
    // the files and not about finding the project. A project he isn't in gives 403, one that
    // doesn't exist 404.
    const { id } = await projectNamed('Hiring')
    as(jonas)
    await expect(projectsApi.getFiles(id)).rejects.toMatchObject({ status: 403 })
    await expect(projectsApi.getFiles('unknown')).rejects.toMatchObject({ status: 404 })
  })
})

describe('a git session', () => {
  it('goes from changed files to a merged pull request', async () => {
    const { id } = await projectNamed('Storefront')
    const { session_id: session } = await threadNamed(id, 'Faster checkout page')
    // Runs one git action in the session of this thread and unwraps its result. The payload may be
    // left out for actions that only read.
    const run = async (action: 'write_file' | 'commit' | 'dirty_diff' | 'file_statuses', payload = {}) =>
      (await projectsApi.projectGitAction(id, { action, session_id: session, payload })).result
    expect(await projectsApi.getGitSession(id, session)).toMatchObject({ branch_name: 'checkout-speed' })
    expect(await run('file_statuses')).toEqual({
      statuses: { 'src/checkout/totals.test.ts': 'added', 'src/checkout/totals.ts': 'modified' },
    })
    expect((await run('dirty_diff'))?.diff_patch).toContain('+function discountsByKind')
    // A pull request is made of commits, so it is refused as long as the two changed files are
    // uncommitted.
    await expect(projectsApi.createSessionPR(id, session)).rejects.toThrow('Commit your changes first')

    await run('commit', { message: 'Look at each item once' })
    // The commit moves the work from one count to the other: no changed files are left, and the
    // branch is one commit ahead.
    expect(await projectsApi.getGitSessionStatus(id, session)).toMatchObject({
      dirty_count: 0,
      ahead_count: 1,
    })
    await projectsApi.createSessionPR(id, session, { title: 'Faster checkout', body: '' })
    expect((await projectsApi.getSessionPRFiles(id, session)).files).toHaveLength(2)
    expect((await projectsApi.getSessionPRCommits(id, session)).commits[0]?.message).toBe(
      'Look at each item once',
    )
    // Only the merge brings the work into the project itself, which is why the file is then read
    // from the project and not from the session.
    expect(await projectsApi.mergeSessionLocal(id, session)).toMatchObject({ status: 'merged' })
    expect(await projectsApi.getFileContent(id, 'src/checkout/totals.ts')).toContain('discountsByKind')
  })

  it('reports what both sides changed instead of losing one of them', async () => {
    const { id } = await projectNamed('Storefront')
    // Writes the thread's title into README.md in that thread's own session, commits it and merges
    // it. Since the title is the content, the file tells afterwards whose version the project has.
    // The count of commits ahead is read after the merge, to see whether the commit went in.
    const merge = async (title: string) => {
      const { session_id } = await threadNamed(id, title)
      const payload = { path: 'README.md', content: title }
      await projectsApi.projectGitAction(id, { action: 'write_file', session_id, payload })
      await projectsApi.projectGitAction(id, { action: 'commit', session_id })
      const answer = await projectsApi.mergeSessionLocal(id, session_id)
      return { ...answer, ahead: (await projectsApi.getGitSessionStatus(id, session_id)).ahead_count }
    }
    await projectsApi.listGitSessions(id)
    expect(await merge('Returns e-mail wording')).toMatchObject({ status: 'merged', ahead: 0 })
    // By now the first merge has changed README.md in the project, and this session has changed it
    // too. The merge answers with the conflict instead of throwing, and the commit stays on its
    // branch, hence still one ahead.
    expect(await merge('Why do pictures load twice?')).toMatchObject({
      status: 'conflict',
      conflicts: ['README.md'],
      error: 'Both sides changed README.md.',
      ahead: 1,
    })
    // The failed merge left the project's file alone: it has the text of the first session,
    // without a trace of the second.
    expect(await projectsApi.getFileContent(id, 'README.md')).toBe('Returns e-mail wording')
  })
})

describe('threads and messages', () => {
  it('reach the other members at once', async () => {
    const { id } = await projectNamed('Storefront')
    // Mina's page has to be listening, and its subscription confirmed, before yara creates the
    // thread. Otherwise the announcement could go out before anybody hears it.
    const page = await workspace.listen(mina)
    page.send({ type: 'subscribe', channel: 'company', project_id: '' })
    await page.next('subscribed')
    const thread = await threadsApi.create(id, { title: 'Gift cards', agent_type: 'cloud' })
    expect(await page.next('thread_created')).toMatchObject({ thread: { id: thread.id } })
    await threadsApi.update(thread.id, { title: 'Gift cards in May' })
    expect(await page.next('thread_renamed')).toMatchObject({ title: 'Gift cards in May' })
    // The fork is made from the thread at the top of the list and has to take that place itself.
    const busiest = (await threadsApi.listByProject(id))[0]!
    const fork = await threadsApi.fork(busiest.id)
    expect((await threadsApi.listByProject(id))[0]).toMatchObject({ id: fork.id })
    // Asked as mina, who did not make the fork. The messages it brings along must not count as
    // unread for her.
    const { body: unread } = await workspace.call('/api/unread', mina)
    expect(unread).toContainEqual(expect.objectContaining({ thread_key: fork.id, unread_count: 0 }))
    await threadsApi.archive(thread.id)
    expect(await page.next('thread_archived')).toMatchObject({ thread: { id: thread.id } })
    // Archived threads are only listed when asked for by that word; the usual list leaves them
    // out. In the call for several projects, an unknown id must not spoil the answer for the known
    // one.
    expect((await threadsApi.listByProject(id, 'archived')).map((one) => one.id)).toContain(thread.id)
    expect((await threadsApi.listByProjects([id, 'unknown']))[id]?.map((one) => one.id)).not.toContain(
      thread.id,
    )
  })

  it('are read page by page, with the steps of the agent', async () => {
    const { id } = await projectNamed('Storefront')
    const thread = await threadNamed(id, 'Tax rates for 2027')
    // The first page holds the newest messages, and its next_before is the mark from which the
    // second page goes further back.
    const newest = await messagesApi.listByThread(thread.id, { limit: 3 })
    const older = await messagesApi.listByThread(thread.id, { limit: 3, before: newest.next_before })
    // Rows of tools are left out, so that only the messages of people and agents are counted. Both
    // pages together have four different ones, the first says that there is more, and the second
    // that there is not.
    const ids = [...older.messages, ...newest.messages].flatMap((row) =>
      row.role === 'tool' ? [] : [row.id],
    )
    expect([newest.has_more, older.has_more, new Set(ids).size]).toEqual([true, false, 4])

    const reply = newest.messages.find((row) => row.tool_calls)!
    const run = await messagesApi.getThreadMessageAgentRun(thread.id, String(reply.id))
    expect(run.steps?.length).toBeGreaterThan(0)
  })

  it('can be edited, answered in a discussion, and forwarded to those who may read them', async () => {
    // Opening a direct conversation with the same person again gives the existing one, so calling
    // this repeatedly does no harm.
    const dm = await dmsApi.createOrOpen([mina.userId])
    expect((await dmsApi.createOrOpen([mina.userId])).id).toBe(dm.id)
    // Yara may change the first message but not the second, which is refused with 403.
    const [first, second] = (await messagesApi.listByThread(dm.id)).messages.map((row) => String(row.id))
    await messagesApi.edit(first!, 'Shall we meet them together?')
    await expect(messagesApi.edit(second!, 'No')).rejects.toMatchObject({ status: 403 })
    expect((await messagesApi.preview(first!)).content).toBe('Shall we meet them together?')

    // A message has at most one discussion: opening it again leads to the same thread, and the
    // conversation lists a single one.
    const discussion = await discussionsApi.open(first!)
    expect((await discussionsApi.open(first!)).thread_id).toBe(discussion.thread_id)
    expect(await discussionsApi.listForThread(dm.id)).toHaveLength(1)

    const launch = (await topicsApi.list()).find((topic) => topic.title === 'launch')!
    // Each target has its own result, in the order in which the targets were given. The unknown
    // thread reports an error while the first forward still goes through.
    const { results } = await messagesApi.forward(
      first!,
      [{ thread_id: launch.id }, { thread_id: 'unknown' }],
      'See',
    )
    expect(results?.map(({ error }) => Boolean(error))).toEqual([false, true])
    // Within a page the newest message comes last, so the forwarded one is at the end.
    const forwarded = (await messagesApi.listTopic(launch.id)).messages.at(-1)!
    expect(forwarded).toMatchObject({ content: 'See', forward: { source_accessible: false } })
    // The source is a private conversation. The whole record is searched as text, because the
    // words must not reach the channel in any field, not only in content.
    expect(JSON.stringify(forwarded)).not.toContain('meet them together')
    as(jonas)
    await expect(messagesApi.preview(first!)).rejects.toMatchObject({ status: 403 })
  })

  it('wait for a decision that only counts once', async () => {
    const { id } = await projectNamed('Storefront')
    const thread = await threadNamed(id, 'Faster checkout page')
    // A call that still offers actions to the viewer is undecided. Deciding empties that list, so
    // this finds nothing afterwards.
    const pending = async () =>
      (await messagesApi.listThreadToolCalls(thread.id)).find((one) => one.viewer_actions.length > 0)
    // The call may not be there yet when the test begins, so the list is asked again until it is.
    await expect.poll(pending).toBeDefined()
    const { tool_call_id = '' } = (await pending()) ?? {}
    // The first decision removes the entry that waits for an answer. The second one finds none and
    // is refused with 409, even though it says the opposite.
    expect(await messagesApi.allowAlwaysToolCall(tool_call_id)).toMatchObject({ viewer_actions: [] })
    await expect(messagesApi.denyToolCall(tool_call_id)).rejects.toMatchObject({ status: 409 })
    const { pool } = await projectToolsApi.getProfile(id)
    expect(pool.filter((tool) => tool.pre_approved).map((tool) => tool.name)).toEqual(['create_deployment'])

    // Allowed for good: the next agent of the project doesn't ask again.
    const next = await threadsApi.create(id, { title: '', agent_type: 'cloud' })
    // The page has to be subscribed before the message is sent, or it could miss the agent_end
    // that tells when the list may be checked.
    const page = await workspace.listen(yara)
    page.send({ type: 'subscribe', channel: 'chat', session_id: next.session_id })
    await page.next('subscribed')
    const content = 'Publish the preview of the gift card page, please'
    page.send({ type: 'message', session_id: next.session_id, content })
    await page.next('agent_end')
    // A tool that runs unasked gets no tool call record, so an empty list shows that nobody was
    // asked.
    expect(await messagesApi.listThreadToolCalls(next.id)).toEqual([])
    // The thread was created with an empty title. It takes one from its first message, which is
    // cut at a word: "please" gives way to the ellipsis.
    expect((await threadsApi.get(next.id)).title).toBe('Publish the preview of the gift card page,…')

    // The same holds for an application of the user's computer.
    const fillIn = { type: 'message', session_id: next.session_id, content: 'Fill in the stock list' }
    page.send(fillIn)
    // The id of the call is only known from this frame. The agent then waits for the decision, so
    // agent_end can't come before it.
    const { data: asked } = await page.next('tool_call_updated')
    await messagesApi.allowAlwaysToolCall(asked.tool_call_id)
    await page.next('agent_end')
    expect((await projectToolsApi.getProfile(id)).computer_apps).toContainEqual({
      bundle_id: 'com.example.numbers',
      app_name: 'Numbers',
    })
    // The same request once more. The list still has the one call from the first time, which shows
    // that the second run did not ask.
    page.send(fillIn)
    await page.next('agent_end')
    expect(await messagesApi.listThreadToolCalls(next.id)).toHaveLength(1)
  })
})

describe('channels', () => {
  it('come and go for their members, and take posts from other tools', async () => {
    const page = await workspace.listen(jonas)
    // Whoever creates a channel is a member without being named: yara and jonas make two.
    const topic = await topicsApi.create({ title: 'parcels', users: [jonas.userId] })
    expect(await page.next('topic_added')).toMatchObject({ thread: { title: 'parcels', member_count: 2 } })
    // Titles are compared without regard to upper and lower case, so "Parcels" is taken by
    // "parcels".
    await expect(topicsApi.create({ title: 'Parcels' })).rejects.toMatchObject({ status: 409 })

    const { url = '' } = await topicWebhooksApi.create(topic, { name: 'Scale' })
    // Posts as an outside tool would, with the address and nothing about an account. The message
    // appears under the name of the webhook, "Scale".
    const post = (text: string) =>
      fetch(url, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify({ text }),
      })
    expect((await post('4.2 kg')).ok).toBe(true)
    expect((await messagesApi.listTopic(topic.id)).messages).toMatchObject([
      { content: '4.2 kg', sender_name: 'Scale' },
    ])
    const [webhook] = await topicWebhooksApi.list(topic)
    // The last part of the address is what lets somebody post. It is handed out on creation, and
    // the list must not repeat it.
    expect(JSON.stringify(webhook)).not.toContain(url.split('/').at(-1))
    // A webhook that is switched off answers 404, and the second weight is not accepted.
    await topicWebhooksApi.update(topic, webhook!.id, { enabled: false })
    expect((await post('4.3 kg')).status).toBe(404)

    await topicsApi.setNotificationPrefs(topic.id, { level: 'mentions', paused_until: null })
    expect((await topicsApi.listNotificationPrefs()).prefs).toHaveLength(1)
    // The given list replaces the members instead of adding to them. Naming only yara therefore
    // removes jonas, and his page is told so.
    await topicsApi.updateMembers(topic.id, { users: [yara.userId], groups: [] })
    expect(await page.next('topic_removed')).toMatchObject({ topic_id: topic.id })
  })
})

describe('a call', () => {
  it('is under way already, which whoever tries the application can join', async () => {
    const [call] = await jamsApi.listActive()
    const present = call?.participants.map((one) => one.user_id)
    expect(present).toHaveLength(2)
    // Nobody who signs in with a sample account may be in the call already, or that person would
    // have nothing to join.
    for (const { email } of workspace.sampleAccounts)
      expect(present).not.toContain((await workspace.signIn(email)).userId)
  })

  it('rings, lets a guest in when somebody says so, and leaves a record', async () => {
    const page = await workspace.listen(mina)
    const dm = await dmsApi.createOrOpen([mina.userId])
    const { jam, livekit } = await jamsApi.startOrJoinDM(dm.id, { video: true })
    expect(livekit.token).not.toBe('')
    // Mina's page has not subscribed to anything so far and still hears about the call. The count
    // is one because only yara, who started it, is in it.
    expect(await page.next('jam_update')).toMatchObject({
      jam_id: jam.id,
      status: 'active',
      participant_count: 1,
    })

    const link = jam.join_token!
    const { request_id } = await jamsApi.guestRequestJoin(link, 'Ann', 'ann@studio.example')
    // Asking is not enough: a guest gets no token until a member has decided. After the decision
    // the same request id works.
    await expect(jamsApi.guestMintToken(link, request_id)).rejects.toMatchObject({ status: 403 })
    await jamsApi.decideJoinRequest(jam.id, request_id, true)
    expect(await jamsApi.guestGetRequest(link, request_id)).toMatchObject({ status: 'admitted' })
    expect(await jamsApi.guestMintToken(link, request_id)).toMatchObject({ jam_id: jam.id })

    page.send({ type: 'subscribe', channel: 'company', project_id: '' })
    await page.next('subscribed')
    // Stands in for yara's voice. What she says has to reach the pages at once and also be kept in
    // the transcript under her user id.
    await workspace.call('/practice/speak', {}, { email: 'yara@northwind.example', text: 'Can you hear me?' })
    expect(await page.next('jam_transcript')).toMatchObject({ jam_id: jam.id, text: 'Can you hear me?' })
    expect(await jamsApi.getTranscript(jam.id)).toMatchObject([{ participant_user_id: yara.userId }])

    as(jonas)
    // The link tells jonas about the call, but also that he isn't a member. Having it opens
    // neither the call nor the transcript to him.
    expect(await jamsApi.resolveLink(link)).toMatchObject({ is_member: false })
    await expect(jamsApi.join(jam.id)).rejects.toMatchObject({ status: 403 })
    await expect(jamsApi.getTranscript(jam.id)).rejects.toMatchObject({ status: 403 })
    as(yara)
    // Ben's request is left undecided on purpose. When yara leaves, the call is over, and a
    // request that is still open has to end as denied instead of waiting forever.
    const late = await jamsApi.guestRequestJoin(link, 'Ben', 'ben@studio.example')
    await jamsApi.leave(jam.id)
    expect(await jamsApi.getDMJam(dm.id)).toBeNull()
    expect(await jamsApi.guestGetRequest(link, late.request_id)).toMatchObject({ status: 'denied' })
    // The end of the call is written into the conversation as its last message, with the data of
    // the record behind this marker.
    expect(String((await messagesApi.listByThread(dm.id)).messages.at(-1)?.content)).toContain(
      '<!-- jam-record:{',
    )
  })

  it('has somebody back whose connection was lost for long', async () => {
    const dm = await dmsApi.createOrOpen([mina.userId])
    const { jam } = await jamsApi.startOrJoinDM(dm.id)
    as(mina)
    await jamsApi.startOrJoinDM(dm.id)
    // Reaches into the media room of the call directly, so that mina's connection can come and go
    // without a browser.
    const room = mediaRooms(workspace.world).open(jam.sfu_room_name)
    const enter = () => {
      const participant = new Participant(room, mina.userId)
      room.add(participant)
      return participant
    }
    const present = async () => (await jamsApi.getDMJam(dm.id))?.participants.map((one) => one.user_id)
    // Mina connects and is gone again at once, which takes her off the list of those present
    // although she never left through the endpoint.
    room.remove(enter())
    expect(await present()).toEqual([yara.userId])
    // Only the media connection is made anew, without another call to startOrJoinDM. That alone
    // has to put her back on the list.
    enter()
    expect(await present()).toEqual([yara.userId, mina.userId])
  })
})

describe('a schedule', () => {
  it('runs when its time has come, as long as it is active', async () => {
    // The workspace asks for the time through a function that reads this variable, so adding to it
    // moves the clock. It starts on a Monday at 06:59 UTC, which is 08:59 in Berlin in summer
    // time, a minute before the schedule is due.
    let now = Date.parse('2026-04-06T06:59:00Z')
    workspace = await startWorkspace({ now: () => new Date(now) })
    // The sign-in from beforeEach belongs to the earlier workspace, so yara needs a new one here
    // before the tables can speak for her.
    yara = await workspace.signIn('yara@northwind.example')
    as(yara)
    const { id: project_id } = await projectNamed('Weekly numbers')
    const fields = {
      schedule_type: 'prompt',
      project_id,
      name: 'Tea',
      message: 'Put the kettle on',
      enabled: true,
    } as const
    const time = { cron_expression: '0 9 * * 1-5', timezone: 'Europe/Berlin' }
    // The 31st of February never comes. The schedule is refused when it is made, instead of being
    // kept without a next run.
    await expect(schedulesApi.create({ ...fields, ...time, cron_expression: '0 9 31 2 *' })).rejects.toThrow(
      'never run',
    )
    const schedule = await schedulesApi.create({ ...fields, ...time })
    expect(schedule).toMatchObject({ next_run_at: '2026-04-06T07:00:00.000Z', last_run_at: null })

    // Leads to Tuesday, 08:59 UTC. Nine o'clock in Berlin, 07:00 UTC, has passed on Monday and on
    // Tuesday, which makes two runs, listed newest first.
    now += 26 * 3_600_000
    expect((await schedulesApi.listRuns(schedule.id)).map((run) => run.started_at)).toEqual([
      '2026-04-07T07:00:00.000Z',
      '2026-04-06T07:00:00.000Z',
    ])
    // While the schedule is off, the clock passes 07:00 UTC on Wednesday and on Thursday.
    // Switching it on again must not make up for these, so there are still two runs at the end.
    await schedulesApi.update(schedule.id, { enabled: false })
    now += 48 * 3_600_000
    await schedulesApi.update(schedule.id, { enabled: true })
    expect(await schedulesApi.listRuns(schedule.id, 1, 1)).toMatchObject([{ prompt: 'Put the kettle on' }])
    expect(await schedulesApi.listRuns(schedule.id)).toHaveLength(2)
  })
})

describe('connections', () => {
  it('are used by those who own them or were let in', async () => {
    as(jonas)
    const preview = (await integrationsApi.list()).find((one) => one.label === 'Preview server')!
    // The sample data already has an open request from jonas, so asking again is a conflict, not a
    // second request.
    expect(preview).toMatchObject({ relationship: 'none', access_request_status: 'pending' })
    await expect(integrationsApi.requestAccess(preview.id)).rejects.toMatchObject({ status: 409 })
    await expect(integrationsApi.delete(preview.id)).rejects.toMatchObject({ status: 403 })

    as(yara)
    const [request] = await integrationsApi.listAccessRequests(preview.id)
    await integrationsApi.decideAccessRequest(preview.id, request!.id, 'approve')
    // Switches off one action of the connection and leaves the others, so exactly one tool is
    // marked as disabled.
    await integrationsApi.patch(preview.id, { disabled_action_ids: ['vercel.create_deployment'] })
    expect((await integrationsApi.get(preview.id)).tools.filter((tool) => tool.disabled)).toHaveLength(1)

    as(jonas)
    // The approval alone puts the connection among those that jonas can use; he does nothing
    // further himself.
    expect((await integrationConnectionsApi.list()).map((one) => one.id)).toContain(preview.id)
  })

  it('are managed by admins, also when they are shared with them', async () => {
    const records = await integrationsApi.list()
    const mail = records.find((one) => one.label === 'hello@northwind.example')!
    expect(mail.relationship).toMatch(/^shared/)
    // An empty list is an answer, not a refusal: yara may see the requests although the connection
    // is only shared with her. Jonas gets 403 for the same question.
    expect(await integrationsApi.listAccessRequests(mail.id)).toEqual([])
    as(jonas)
    await expect(integrationsApi.listAccessRequests(mail.id)).rejects.toMatchObject({ status: 403 })
  })

  it('are made for services that exist', async () => {
    const { data } = await nangoApi.listIntegrations()
    await nangoApi.createConnectSession(data[0]!.unique_key)
    const connection = { provider: 'notion', connection_id: 'n-1', label: 'Handbook' }
    // Recording the same connection again gives back the first record, so a repeated answer from
    // the service makes no duplicate.
    const { id } = await integrationConnectionsApi.record(connection)
    expect((await integrationConnectionsApi.record(connection)).id).toBe(id)
    await expect(integrationConnectionsApi.record({ ...connection, provider: 'none' })).rejects.toMatchObject(
      {
        status: 400,
      },
    )
  })

  it('of MCP servers and Slack go through a sign-in and back', async () => {
    const config = { transport: 'remote', url: 'https://tasks.example/mcp', auth: 'oauth' } as const
    // Follows a sign-in up to the point where it would send the browser back. With redirects left
    // to the caller, the Location header can be read, and its parameters are what the page would
    // receive.
    const comeBack = async (address: string) => {
      const response = await fetch(address, { redirect: 'manual' })
      return new URL(response.headers.get('Location')!).searchParams
    }
    const { authorize_url } = await mcpServersApi.startNewOAuth('tasks', config)
    // The added verdict stands for the person who agrees on the sign-in page.
    const back = await comeBack(`${authorize_url}&verdict=yes`)
    // Kept as a function because the same answer is handed in three times: by mina, by yara, and
    // by yara again.
    const complete = () =>
      mcpServersApi.completeOAuth(back.get('state')!, back.get('code')!, back.get('iss')!)
    as(mina)
    // The sign-in was begun by yara, so mina can't finish it. Her attempt must not use it up
    // either, since yara's succeeds right after. Once it has succeeded, the same state is refused.
    await expect(complete()).rejects.toMatchObject({ status: 400 })
    as(yara)
    await complete()
    await expect(complete()).rejects.toMatchObject({ status: 400 })
    const server = (await mcpServersApi.list()).find((one) => one.name === 'tasks')!
    expect(server.oauth).toMatchObject({ connected: true, source: 'own' })
    const { tools } = await mcpServersApi.tools(server.id)
    expect(tools.map(({ name, read_only }) => [name, read_only])).toEqual([
      ['search_items', true],
      ['create_item', false],
    ])
    // Flows know the server as a provider named "mcp-" and the server's name, and offer the same
    // tools in the same order.
    const inFlows = (await connectedAppsApi.listActions()).find(({ provider }) => provider === 'mcp-tasks')
    expect(inFlows?.actions?.map(({ name }) => name)).toEqual(tools.map(({ name }) => name))
    const { id: flowId } = await flowApi.create('Tasks')
    const step = {
      provider: 'mcp-tasks',
      name: 'create_item',
      connection_id: '',
      input: { title: 'Call Kim' },
    }
    // Testing this step really creates an item, so it is held back until the call says confirmed.
    // The refusal has a code by which the page can tell it from a failure.
    await expect(flowApi.testStep(flowId, step)).rejects.toMatchObject({ code: 'confirm_required' })
    expect(await flowApi.testStep(flowId, { ...step, confirmed: true })).toMatchObject({
      output: 'Created 4. Call Kim',
    })
    await mcpServersApi.trust(server)
    // Trust was given to the server at the first address. A new address could be another server,
    // so the change takes the trust away.
    expect(
      await mcpServersApi.update({ ...server, config: { ...config, url: 'https://other.example' } }),
    ).toMatchObject({
      trusted: false,
    })

    const install_url = await slackApi.getInstallUrl()
    const installed = await comeBack(install_url)
    await slackApi.completeInstall(installed.get('code')!, installed.get('state')!)
    expect(await slackApi.getStatus()).toMatchObject({ connected: true })
  })

  it('of outside apps never lead to an address that is not theirs', async () => {
    const request = { client_id: 'practice-app', redirect_uri: 'https://notes.example/callback', state: 's' }
    const { redirect_to } = await oauthConsentApi.consent({
      ...request,
      company_id: yara.companyId,
      scopes: [],
    })
    // The answer has to begin with the address of the application itself and return its state
    // unchanged, followed by the code.
    expect(redirect_to).toMatch(/^https:\/\/notes\.example\/callback\?state=s&code=/)
    expect(await oauthConsentApi.listGrants()).toHaveLength(3)
    // Only the address differs from the request that worked. It is refused at the preview already,
    // before anybody could agree to it.
    const stolen = { ...request, redirect_uri: 'https://evil.example' }
    await expect(oauthConsentApi.previewConsent(stolen)).rejects.toMatchObject({ status: 400 })
  })
})

describe('a canvas', () => {
  it('asks before it acts, and shares what it has read', async () => {
    const { artifacts } = await canvasesApi.list()
    const { id } = artifacts.find((one) => one.name === 'Returns board')!
    const call = { version: 3, args: {}, confirmed: false, always: false }
    // The part of an error by which these refusals differ; the tests below compare the code and
    // not the wording.
    const refusal = (code: string) => ({ body: { code } })
    await expect(canvasesApi.invoke(id, 'search_messages', call)).rejects.toMatchObject(
      refusal('consent_required'),
    )
    // The grant names the hash of the manifest, so the consent is tied to what that version
    // declares. Until then even the reading action is refused.
    await canvasesApi.grant(id, (await canvasesApi.get(id)).version.manifest_hash)
    expect((await canvasesApi.invoke(id, 'search_messages', call)).data).toHaveProperty('items')
    // The grant covers reading, but sending asks for a confirmation of its own each time, unless
    // somebody has said always.
    await expect(canvasesApi.invoke(id, 'send_message', call)).rejects.toMatchObject(
      refusal('confirmation_required'),
    )
    await canvasesApi.invoke(id, 'send_message', { ...call, confirmed: true, always: true })
    // Still has confirmed set to false, and passes because of the always in the call before. With
    // the search and both messages the activity has three calls; the refused ones are not counted.
    await canvasesApi.invoke(id, 'send_message', call)
    expect((await canvasesApi.activity(id)).calls).toHaveLength(3)

    await canvasesApi.storagePut(id, 'shared', 'seen/1', true)
    expect((await canvasesApi.storageList(id, 'shared', 'seen/')).records).toMatchObject([{ value: true }])
    await expect(canvasesApi.storageGet(id, 'personal', 'x')).rejects.toMatchObject({ status: 400 })

    const expires_at = new Date(Date.now() + 3_600_000).toISOString()
    const { url, share } = await canvasesApi.createShare(id, { expires_at, read_args: {} })
    // The token is the last part of the address and is all that a reader needs. It appears when
    // the share is made, and the list of shares must not contain it.
    const token = url.split('/').at(-1)!
    expect(Object.keys((await canvasSharesApi.get(token)).snapshot.actions)).toEqual([
      'search_messages',
      'send_message',
    ])
    expect(JSON.stringify(await canvasesApi.listShares(id))).not.toContain(token)
    await canvasesApi.revokeShare(id, share.id)
    // A revoked share answers 410 with its own code, so a reader learns that it has ended, not
    // that it never existed.
    await expect(canvasSharesApi.get(token)).rejects.toMatchObject({
      status: 410,
      ...refusal('share_revoked'),
    })
  })
})

it('keeps skills, tasks and memory as people leave them', async () => {
  const copy = await workspaceSkillsApi.fork('marketing/pricing', { name: 'Our prices' })
  // The slug is made from the new name, in lower case and with a hyphen for the blank. Only the
  // copy can be edited; removing the skill it came from is refused.
  expect(copy.slug).toBe('custom/our-prices')
  await workspaceSkillsApi.update(copy.slug, { files: [{ path: 'SKILL.md', content: 'Ask first' }] })
  expect(await workspaceSkillsApi.getFiles(copy.slug)).toMatchObject({
    editable: true,
    files: [{ content: 'Ask first' }],
  })
  await expect(workspaceSkillsApi.remove('marketing/pricing')).rejects.toMatchObject({ status: 403 })

  // Takes the first approval that is open on any task, so the test doesn't depend on which task
  // that is.
  const approval = (await tasksApi.list()).flatMap((task) => task.pending_approvals ?? [])[0]!
  expect(await taskApprovalsApi.decide(approval.id, { status: 'approved' })).toMatchObject({
    status: 'approved',
  })
  // The tasks are read anew, because the list from before the decision would still have the
  // approval in it.
  const task = (await tasksApi.list()).find(({ id }) => id === approval.task_id)
  expect(task?.pending_approvals).toEqual([])

  const hiring = await projectNamed('Hiring')
  const group = await memoryGroupsApi.create({ name: 'People', description: '' })
  await memoryGroupsApi.addProject(group.id, hiring.id)
  as(jonas)
  // Jonas is not a member of the project Hiring. He sees the group and that it has one project,
  // but not which one, and he can't manage it.
  expect((await memoryGroupsApi.list()).find((one) => one.id === group.id)).toMatchObject({
    project_count: 1,
    projects: [],
    can_manage: false,
  })
})
