// @vitest-environment happy-dom
import { afterEach, beforeAll, describe, expect, it, vi } from 'vitest'

import { authState } from '../accounts/auth-state'
import { storeAccountSession } from '../accounts/sessions'
import type { CurrentUser } from '../records'
import { canvasesApi, canvasSharesApi } from './canvases'
import { chatFilesApi } from './chat-files'
import { discussionsApi } from './discussions'
import { dmsApi } from './dms'
import { flowApi } from './flows'
import { integrationsApi } from './integrations'
import { jamsApi } from './jams'
import { memoryConnectorsApi } from './memory'
import { mcpServersApi } from './mcp-servers'
import { messagesApi } from './messages'
import { isApiKeyProvider } from './nango'
import { orgsApi } from './organisation'
import { projectToolsApi } from './project-tools'
import { projectsApi } from './projects'
import { schedulesApi } from './schedules'
import { searchApi } from './search'
import { workspaceSkillsApi } from './skills'
import { slackApi } from './slack'
import { callWith, operations } from './testing'
import { threadsApi } from './threads'
import { topicsApi } from './topics'
import { unreadApi } from './unread'
import { auditLogsApi } from './usage-logs'
import { usersApi } from './users'

/**
 * Its name is what shows up in the expected requests, since bodyText writes a file by its name and
 * not its content.
 */
const file = new File(['hello'], 'a.txt')
const remote = { transport: 'remote', url: 'https://x.example' }
/**
 * Holds more than update and trust may send: the expected bodies leave out the id and "trusted",
 * and that of trust leaves out "enabled" too.
 */
const server = { id: 's1', name: 'docs', config: remote, enabled: false, trusted: true }
/**
 * Builds the expected line of a git action. The order of the keys has to match the order in which
 * the code under test writes them, as the lines are compared as text. An undefined payload
 * vanishes from the JSON, as it does in the real request.
 */
const git = (action: string, payload?: object) =>
  `POST /projects/p1/git/action ${JSON.stringify({ action, session_id: 's1', payload })}`

/**
 * What operations send that do more than hand on what they are given. Where a key or a token holds a slash, it must
 * stay inside its segment.
 */
const requests: (readonly [operation: string, args: unknown[], request: string])[] = [
  [
    'projectsApi.setInstructions',
    ['p1', 'Be kind'],
    'PUT /projects/p1/instructions {"instructions":"Be kind"}',
  ],
  [
    'projectsApi.uploadFiles',
    ['p1', [file, file], 'docs'],
    'POST /projects/p1/files files=a.txt files=a.txt path=docs',
  ],
  ['projectsApi.uploadFiles', ['p1', [file], ''], 'POST /projects/p1/files files=a.txt'],
  [
    'projectsApi.uploadFromChat',
    ['p1', 'k1'],
    'POST /projects/p1/files/from-chat {"s3_key":"k1","dest_path":""}',
  ],
  ['projectsApi.createFolder', ['p1', 'a/b'], 'POST /projects/p1/files/folders {"path":"a/b"}'],
  ['projectsApi.moveEntry', ['p1', 'a', 'b'], 'PATCH /projects/p1/files/entry {"from":"a","to":"b"}'],
  ['projectsApi.deleteEntry', ['p1', 'a/b'], 'DELETE /projects/p1/files/entry {"path":"a/b"}'],
  ['projectsApi.getFileContent', ['p1', '/a b//c.md/'], 'GET /projects/p1/files/a%20b/c.md'],
  ['projectsApi.getFileUrl', ['p1', 'a/ü?.pdf'], 'GET /projects/p1/file-url/a/%C3%BC%3F.pdf'],
  ['projectsApi.getFileBlob', ['p1', 'a/b.pdf'], 'GET /projects/p1/files/a/b.pdf'],
  ['projectsApi.getFileVersions', ['p1', 'a b/c'], 'GET /projects/p1/files/entry/versions?path=a%20b%2Fc'],
  [
    'projectsApi.restoreFileVersion',
    ['p1', 'v1'],
    'POST /projects/p1/files/entry/restore {"versionId":"v1"}',
  ],
  ['projectsApi.draftSessionPR', ['p1', 's1'], git('draft_pull_request', {})],
  ['projectsApi.createSessionPR', ['p1', 's1', { title: 'T' }], git('create_pull_request', { title: 'T' })],
  ['projectsApi.mergeSessionLocal', ['p1', 's1'], git('merge_local', {})],
  ['projectsApi.discardSession', ['p1', 's1'], git('discard_session')],
  ['projectToolsApi.setMode', ['p1', 'safe'], 'PUT /projects/p1/mode {"mode":"safe"}'],
  [
    'projectToolsApi.setIntegrationEnabled',
    ['p1', 'i/1', false],
    'PUT /projects/p1/integrations/i%2F1/enabled {"enabled":false}',
  ],
  ['threadsApi.listByProject', ['p1', 'a&b=c'], 'GET /projects/p1/threads?status=a%26b%3Dc'],
  [
    'threadsApi.listByProjects',
    [['p1', 'p2'], 'archived'],
    'GET /threads?project_ids=p1%2Cp2&status=archived',
  ],
  ['threadsApi.updatePrimaryMembers', ['t1', ['u1']], 'PUT /threads/t1/primary-members {"user_ids":["u1"]}'],
  ['unreadApi.summaryForCompany', ['w2', { token: 'other' }], 'other@w2 GET /unread'],
  ['unreadApi.totalUnread', ['w2'], 'mine@w2 GET /unread'],
  [
    'messagesApi.listTopic',
    ['c1', { limit: 50, before: 'x y' }],
    'GET /messages/topics/c1?limit=50&before=x+y',
  ],
  ['messagesApi.listByThread', ['t1', { limit: 0 }], 'GET /messages/threads/t1'],
  ['messagesApi.toggleReaction', ['m1', '👍'], 'POST /messages/m1/reactions {"emoji":"👍"}'],
  ['messagesApi.edit', ['m1', 'Hi'], 'PATCH /messages/m1 {"content":"Hi"}'],
  ['messagesApi.forward', ['m1', [], 'See'], 'POST /messages/m1/forward {"destinations":[],"note":"See"}'],
  ['messagesApi.updateQueued', ['m1', 'Hi'], 'PATCH /messages/m1/queue {"content":"Hi","media":[]}'],
  [
    'notificationsApi.getApprovalDetails',
    ['n1', { toolCallId: 'x1' }],
    'GET /notifications/n1?tool_call_id=x1',
  ],
  ['chatFilesApi.uploadChatFiles', [[file, file]], 'POST /upload/chat files=a.txt files=a.txt'],
  ['chatFilesApi.fetchChatFile', ['//chat/my file//a.png'], 'GET /files/chat/my%20file//a.png'],
  ['topicWebhooksApi.list', [{ id: 'c1' }], 'GET /topics/c1/webhooks'],
  ['topicWebhooksApi.create', [{ id: 'c1' }, { name: 'CI' }], 'POST /topics/c1/webhooks {"name":"CI"}'],
  [
    'topicWebhooksApi.update',
    [{ id: 'c1' }, 'h1', { name: 'CI' }],
    'PATCH /topics/c1/webhooks/h1 {"name":"CI"}',
  ],
  ['topicWebhooksApi.remove', [{ id: 'c1' }, 'h1'], 'DELETE /topics/c1/webhooks/h1'],
  ['dmsApi.createOrOpen', [['u1'], ''], 'POST /dms {"user_ids":["u1"]}'],
  ['dmsApi.createOrOpen', [['u1'], 'Us'], 'POST /dms {"user_ids":["u1"],"title":"Us"}'],
  ['dmsApi.rename', ['d1', 'Us'], 'PUT /dms/d1 {"title":"Us"}'],
  ['jamsApi.ring', ['j1', ['u1']], 'POST /jams/j1/ring {"user_ids":["u1"]}'],
  ['jamsApi.getTranscript', ['j1', { limit: 0 }], 'GET /jams/j1/transcript'],
  ['jamsApi.getTranscript', ['j1', { limit: 100 }], 'GET /jams/j1/transcript?limit=100'],
  ['jamsApi.decideJoinRequest', ['j1', 'r1', false], 'POST /jams/j1/join-requests/r1/decide {"admit":false}'],
  [
    'jamsApi.guestRequestJoin',
    ['k/1', 'Ann', 'a@x.example'],
    'guest POST /public/jams/link/k%2F1/requests {"name":"Ann","email":"a@x.example"}',
  ],
  ['jamsApi.guestGetRequest', ['k/1', 'r1'], 'guest GET /public/jams/link/k%2F1/requests/r1'],
  ['jamsApi.guestMintToken', ['k/1', 'r1'], 'guest POST /public/jams/link/k%2F1/requests/r1/token'],
  ['tasksApi.updatePosition', ['k1', 'done', 2], 'PATCH /tasks/k1/position {"status":"done","position":2}'],
  ['schedulesApi.listRuns', ['s1', 20, 0], 'GET /schedules/s1/runs?limit=20'],
  ['canvasesApi.list', [{ archived: false }], 'GET /canvases'],
  ['canvasesApi.list', [{ projectId: 'p1', archived: true }], 'GET /canvases?project_id=p1&archived=true'],
  ['canvasesApi.bundle', ['v1', 3], 'GET /canvases/v1/versions/3/bundle'],
  ['canvasesApi.grant', ['v1', 'hash'], 'POST /canvases/v1/grant {"manifest_hash":"hash"}'],
  [
    'canvasesApi.setBinding',
    ['v1', 'b/1', 'c1'],
    'PUT /canvases/v1/bindings/b%2F1 {"integration_connection_id":"c1"}',
  ],
  ['canvasesApi.storageList', ['v1', 'shared'], 'GET /canvases/v1/storage/shared'],
  ['canvasesApi.storageList', ['v1', 'shared', 'a b'], 'GET /canvases/v1/storage/shared?prefix=a%20b'],
  ['canvasesApi.storageGet', ['v1', 'shared', 'a/b'], 'GET /canvases/v1/storage/shared?key=a%2Fb'],
  [
    'canvasesApi.storagePut',
    ['v1', 'shared', 'a', 1],
    'PUT /canvases/v1/storage/shared {"key":"a","value":1}',
  ],
  ['canvasesApi.storageDelete', ['v1', 'shared', 'a/b'], 'DELETE /canvases/v1/storage/shared?key=a%2Fb'],
  ['canvasesApi.activity', ['v1', true], 'GET /canvases/v1/activity?all=true'],
  ['canvasSharesApi.get', ['t/1'], 'guest GET /canvas-shares/t%2F1'],
  ['canvasSharesApi.bundle', ['t/1'], 'guest GET /canvas-shares/t%2F1/bundle'],
  ['authApi.createDesktopCode', ['c'], 'POST /auth/desktop/code {"challenge":"c"}'],
  ['authApiForToken.getCurrentUser', ['other'], 'other@ GET /auth/me'],
  ['authApiForToken.getUserOrgs', ['other'], 'other@ GET /auth/orgs'],
  ['authApiForToken.getOnboardingStatus', ['other'], 'other@ GET /auth/onboarding/status'],
  ['orgsApi.resolveInvite', ['a&b'], 'guest GET /orgs/invites/resolve?token=a%26b'],
  ['orgsApi.checkOrgOptions', ['a&b'], 'GET /orgs/check?invite=a%26b'],
  ['orgsApi.transferOwnership', ['u1'], 'POST /orgs/ownership/transfer {"user_id":"u1"}'],
  ['orgsApi.joinOrg', ['w2', 'i1'], 'POST /orgs/join {"company_id":"w2","invite_id":"i1"}'],
  ['orgsApi.acceptInvite', ['t1'], 'POST /orgs/join {"token":"t1"}'],
  [
    'orgsApi.createOrg',
    ['Northwind', 'n.example'],
    'POST /orgs/create {"name":"Northwind","domain":"n.example"}',
  ],
  ['orgsApi.updateOrg', ['Northwind'], 'PATCH /orgs {"name":"Northwind"}'],
  ['orgsApi.uploadWorkspaceImage', [file], 'POST /orgs/image image=a.txt'],
  ['orgsApi.createInvite', ['a@x.example'], 'POST /orgs/invites {"email":"a@x.example"}'],
  ['orgsApi.logout', ['other'], 'other@w1 POST /auth/logout'],
  ['profileApi.uploadProfileImage', [file], 'POST /auth/me/profile-image image=a.txt'],
  ['securityApi.stepUp', ['pw'], 'POST /auth/me/step-up {"password":"pw"}'],
  [
    'securityApi.verifyPasskeyRegistration',
    ['k1', {}, 'Laptop'],
    'POST /auth/me/passkeys/verify {"passkey_id":"k1","public_key_credential":{},"name":"Laptop"}',
  ],
  ['securityApi.removePasskey', ['k/1', 'up'], 'DELETE /auth/me/passkeys/k%2F1 step-up=up'],
  ['securityApi.changePassword', ['pw', 'up'], 'POST /auth/me/password {"password":"pw"} step-up=up'],
  ['usersApi.assignRole', ['u1', 'admin'], 'PUT /users/u1/role {"role":"admin"}'],
  ['usersApi.assignGroups', ['u1', ['g1']], 'PUT /users/u1/groups {"group_ids":["g1"]}'],
  ['usersApi.setDeactivated', ['u1', true], 'PUT /users/u1/status {"deactivated":true}'],
  ['usersApi.addGroupMembers', ['g1', ['u1']], 'POST /users/groups/g1/members {"user_ids":["u1"]}'],
  ['usersApi.removeGroupMembers', ['g1', ['u1']], 'DELETE /users/groups/g1/members {"user_ids":["u1"]}'],
  ['usageApi.getStats', [], 'GET /usage/stats?days=30'],
  ['auditLogsApi.search', [{ actor_id: '', size: 25, from: 0 }], 'GET /logs/search?size=25&from=0'],
  ['auditLogsApi.exportCsv', [{ since: 'a b', event_type: 'x' }], 'GET /logs/export?since=a+b&event_type=x'],
  [
    'searchApi.global',
    ['green parka', { types: ['thread', 'user'], threadType: 'agent' }],
    'GET /search?q=green+parka&types=threads%2Cusers&thread_type=agent',
  ],
  ['piiApi.reveal', [['<<email::1>>']], 'POST /pii/reveal {"tokens":["<<email::1>>"]}'],
  ['integrationsApi.reassign', ['i1', 'u1'], 'POST /integrations/i1/reassign {"new_owner_id":"u1"}'],
  [
    'integrationsApi.requestAccess',
    ['i1', 'v1'],
    'POST /integrations/i1/access-requests {"artifact_id":"v1"}',
  ],
  ['integrationsApi.listAllAccessRequests', [], 'GET /integrations/access-requests?status=pending'],
  ['integrationsApi.listAccessRequests', ['i1', false], 'GET /integrations/i1/access-requests'],
  [
    'integrationsApi.decideAccessRequest',
    ['i1', 'q1', 'deny'],
    'POST /integrations/i1/access-requests/q1/decide {"decision":"deny"}',
  ],
  ['integrationActionsApi.listByProvider', ['a b'], 'GET /integration-actions?provider=a%20b'],
  ['nangoApi.createConnectSession', ['k1'], 'POST /nango/connect {"integration_key":"k1"}'],
  [
    'workspaceSkillsApi.update',
    ['learned/notes', { description: 'd', content: 'c' }],
    'PUT /workspace-skills/learned%2Fnotes {"description":"d","content":"c"}',
  ],
  ['slackApi.completeInstall', ['c', 's'], 'POST /slack/oauth/complete {"code":"c","state":"s"}'],
  ['mcpServersApi.create', ['docs', {}], 'POST /mcp-servers {"name":"docs","config":{},"enabled":false}'],
  ['mcpServersApi.test', ['docs', {}], 'POST /mcp-servers/test {"name":"docs","config":{}}'],
  [
    'mcpServersApi.update',
    [server],
    `PUT /mcp-servers/s1 {"name":"docs","config":${JSON.stringify(remote)},"enabled":false}`,
  ],
  [
    'mcpServersApi.trust',
    [server],
    `POST /mcp-servers/s1/trust {"name":"docs","config":${JSON.stringify(remote)}}`,
  ],
  [
    'mcpServersApi.startNewOAuth',
    ['docs', {}],
    'POST /mcp-servers/oauth/start {"name":"docs","config":{},"enabled":true}',
  ],
  [
    'mcpServersApi.completeOAuth',
    ['s', 'c', 'i'],
    'POST /mcp-oauth/complete {"state":"s","code":"c","iss":"i"}',
  ],
]

/** What went over the wire; "account@workspace" stands before a request that isn't the active account's. */
const sent: string[] = []
/**
 * Called anew for each request, because the body of a Response can be read only once. Tests
 * replace it to play another service, and afterEach puts this one back.
 */
let answer: () => Response | Promise<Response> = () => Response.json({ ok: true })

/**
 * A body that is no form is taken to be a string already. A form becomes its fields in order,
 * joined by spaces: two files and a folder read "files=a.txt files=a.txt path=docs".
 */
const bodyText = (body: BodyInit): string => {
  if (!(body instanceof FormData)) return body as string
  return [...body].map(([name, value]) => `${name}=${value instanceof File ? value.name : value}`).join(' ')
}

/**
 * Stands in for fetch: notes the request as one line of text, then answers with whatever the
 * current test has set up. It ignores the abort signal.
 */
const record = async (url: string, init: RequestInit): Promise<Response> => {
  const headers = new Headers(init.headers)
  const token = headers.get('Authorization')?.replace('Bearer ', '')
  // A request without a token is a guest's. One with a token but no workspace keeps the bare "@",
  // as in "other@", so that a missing workspace shows in the comparison.
  const sender = token ? `${token}@${headers.get('X-Orvel-Company-Id') ?? ''}` : 'guest'
  const stepUp = headers.get('X-Step-Up-Token')
  // The order is sender, method, path, body and step-up token, with absent parts left out. The
  // sender is dropped for "mine@w1", the active account in its active workspace, which keeps the
  // usual line short. The path begins after "/api" and keeps its query, so the host does not
  // matter.
  sent.push(
    [
      ...(sender === 'mine@w1' ? [] : [sender]),
      init.method,
      url.slice(url.indexOf('/api') + '/api'.length),
      ...(init.body ? [bodyText(init.body)] : []),
      ...(stepUp ? [`step-up=${stepUp}`] : []),
    ].join(' '),
  )
  return answer()
}

// Runs once for the whole file. The stored token "mine" and the workspace "w1" together make the
// sender that record leaves out, so changing either here changes what the table of requests has to
// say.
beforeAll(() => {
  vi.stubGlobal('fetch', record)
  storeAccountSession({
    token: 'mine',
    expiresAt: 0,
    user: { sub: 'ann', email: 'ann@x.example', name: 'Ann' },
  })
  authState.setState({ activeWorkspaceId: 'w1' })
})

afterEach(() => {
  // Emptied in place, since record and the tests share this one constant array.
  sent.length = 0
  answer = () => Response.json({ ok: true })
  // A bridge left behind would mark the sign-ins of later tests as started on the desktop.
  delete globalThis.desktopBridge
})

it('sends what the workspace service expects', async () => {
  // One at a time, so that the lines in "sent" follow the order of the table. The plain answer
  // does not suit what some operations expect, and their failure is swallowed because the request
  // alone counts here. A name in the table that no operation has still fails the test, as calling
  // undefined throws before the catch is attached.
  for (const [name, args] of requests) await operations.get(name)!(...args).catch(() => undefined)
  // The whole lists are compared, so each row must lead to exactly one request. An operation that
  // reads its record again after a change would put a second line in between and shift the rest.
  expect(sent).toEqual(requests.map(([, , request]) => request))
})

// Put into a path unencoded, these would lead to another address: an empty id leaves a doubled
// slash, "." drops out, and ".." takes the segment before it away. The test runs each registered
// operation, so a new one is covered without a row of its own.
it.each(['', '.', '..'])('sends nothing elsewhere for the id "%s"', async (hostile) => {
  for (const run of operations.values()) await callWith(hostile, run)
  // Without this, the test would also pass if no operation sent anything and there were no paths
  // to look at.
  expect(sent.length).toBeGreaterThan(0)
  // Takes the text from the first slash up to a space or a question mark, so that neither the
  // sender, the body nor the query is searched for the id.
  const paths = sent.map((request) => /\/[^ ?]*/.exec(request)![0])
  // The leading slash is cut off first, as splitting would otherwise yield an empty first segment
  // and match the empty id on each path. "/projects//files" still gives "projects", "" and
  // "files", and so would be caught.
  expect(paths.filter((path) => path.slice(1).split('/').includes(hostile))).toEqual([])
})

// Ids that would climb, split the path, begin a query or fragment, or smuggle in an encoded slash.
// They are refused outright and not encoded, unlike the keys and tokens in the table that may hold
// a slash.
it.each(['../projects/p1', 'a\\b', 'a?b', 'a#b', 'a%2fb'])('takes "%s" for no id', async (hostile) => {
  const calls = [
    topicsApi.listMembers(hostile),
    projectsApi.updateMembers(hostile, { users: [], groups: [] }),
    threadsApi.create(hostile, { title: 'Task', agent_type: 'cloud' }),
    messagesApi.approveToolCall(hostile),
  ]
  // The 404 is made on this side: nothing was sent, as the next check shows, so callers see the
  // same status as for a record that does not exist.
  for (const call of calls) await expect(call).rejects.toMatchObject({ status: 404 })
  expect(sent).toEqual([])
})

it('ends the request of a file that nobody waits for any more', async () => {
  // A promise that never settles leaves the abort as the one thing that can end these reads.
  answer = () => new Promise(() => {})
  const ending = new AbortController()
  // The controller itself serves as the options, because it has the "signal" property that they
  // are read for.
  const reads = [
    projectsApi.getFileBlob('p1', 'a.pdf', ending),
    projectsApi.getFileContent('p1', 'a.txt', ending),
    chatFilesApi.fetchChatFile('a.png', ending),
    messagesApi.listByThread('t1', ending),
  ]
  ending.abort()
  // As record pays no heed to the signal, the rejection has to come from the code that waits for
  // fetch.
  for (const read of reads) await expect(read).rejects.toMatchObject({ name: 'AbortError' })
})

it('refuses a stored file whose path climbs out of its folder', async () => {
  // Three ways to name no file: climbing with "..", a path that holds no names at all, and a "."
  // in the middle. Each is refused with 404 before a request goes out.
  await expect(projectsApi.getFileContent('p1', '../../auth/me')).rejects.toMatchObject({ status: 404 })
  await expect(projectsApi.getFileUrl('p1', '/')).rejects.toMatchObject({ status: 404 })
  await expect(chatFilesApi.fetchChatFile('/a/./b')).rejects.toMatchObject({ status: 404 })
  expect(sent).toEqual([])
})

it('marks a sign-in that starts on the desktop', async () => {
  // An empty object will do, since the mere presence of the bridge makes the difference here.
  globalThis.desktopBridge = {} as typeof globalThis.desktopBridge
  await slackApi.getInstallUrl()
  await mcpServersApi.startOAuth('s1')
  await mcpServersApi.startNewOAuth('docs', { transport: 'remote', url: 'x' })
  // The second word is the path, because the requests come from the active account and their lines
  // start with the method.
  expect(sent.map((request) => request.split(' ')[1])).toEqual([
    '/slack/install?client=desktop',
    '/mcp-servers/s1/oauth/start?client=desktop',
    '/mcp-servers/oauth/start?client=desktop',
  ])
})

describe('answers', () => {
  it('gives a file that is served as plain bytes the type of its name', async () => {
    // The blob gets its type from the header of the answer, so each call plays a service that
    // labels the same content in its own way.
    const blobOf = async (path: string, type: string) => {
      answer = () => new Response('x', { headers: { 'Content-Type': type } })
      return (await projectsApi.getFileBlob('p1', path)).type
    }
    // The ending of a name is matched whatever its case.
    expect(await blobOf('a.PDF', 'application/octet-stream')).toBe('application/pdf')
    expect(await blobOf('a.png', 'text/plain; charset=utf-8')).toBe('image/png')
    // A type that is not on the generic list is kept, even though the name says PDF.
    expect(await blobOf('a.pdf', 'application/x-special')).toBe('application/x-special')
    // No type belongs to this ending, so the generic one stays.
    expect(await blobOf('a.unknown', 'text/plain')).toBe('text/plain')
  })

  it('unwraps a git action, or fails with its sentence', async () => {
    answer = () => Response.json({ ok: true, result: { number: 7 } })
    expect(await projectsApi.createSessionPR('p1', 's1')).toEqual({ number: 7 })
    // Status 200 with "ok" false: the failure is told in the body alone. The empty error shows
    // that each action falls back to its own sentence.
    answer = () => Response.json({ ok: false, error: '' })
    await expect(projectsApi.createSessionPR('p1', 's1')).rejects.toThrow('Failed to create pull request')
    await expect(projectsApi.mergeSessionLocal('p1', 's1')).rejects.toThrow('Merge failed')
    // A text from the service goes before the fixed sentence.
    answer = () => Response.json({ ok: false, error: 'Push first.' })
    await expect(projectsApi.discardSession('p1', 's1')).rejects.toThrow('Push first.')
  })

  it('answers merge conflicts in place of failing', async () => {
    const merge = () => projectsApi.mergeSessionLocal('p1', 's1')
    // The result names the paths but no status, so the "conflict" in the expected answer is the
    // default.
    const body = { ok: false, result: { conflicts: ['a.ts', 'b.ts'] }, error: 'Two files differ.' }
    answer = () => Response.json(body, { status: 409 })
    expect(await merge()).toEqual({
      status: 'conflict',
      conflicts: ['a.ts', 'b.ts'],
      error: 'Two files differ.',
    })
    // A 409 without a readable body is still a conflict, only with no paths to show.
    answer = () => new Response('', { status: 409 })
    expect(await merge()).toEqual({ status: 'conflict', conflicts: [], error: undefined })
    // Any other status has to stay a failure, or a refused merge would pass for one with
    // conflicts.
    answer = () => new Response('', { status: 403 })
    await expect(merge()).rejects.toMatchObject({ status: 403 })
  })

  it('knows a new thread whole, also from a service that answers with its id alone', async () => {
    // Used up in turn: the first answers the creation with an id alone, the second the reading
    // that follows it.
    const answers = [{ id: 't1' }, { id: 't1', title: 'New agent', session_id: 's1' }]
    answer = () => Response.json(answers.shift())
    const made = await threadsApi.create('p1', { title: 'New agent', agent_type: 'cloud' })
    // Neither answer names the project or the agent type; both come from what the call was given.
    // The session id is found only in the second answer.
    const whole = { id: 't1', project_id: 'p1', title: 'New agent', agent_type: 'cloud', session_id: 's1' }
    expect(made).toEqual(whole)
  })

  it('reads what was changed by a service that says no more than yes', async () => {
    // Projects and threads are changed by different modules but are held to the same rule.
    const changes = [
      () => projectsApi.update('x1', { name: 'New' }),
      () => projectsApi.archive('x1'),
      () => projectsApi.unarchive('x1'),
      () => threadsApi.archive('x1'),
      () => threadsApi.unarchive('x1'),
    ]
    for (const change of changes)
      for (const word of [null, { ok: true }]) {
        // The first answer goes to the change, the second to the reading after it. The record has
        // both a name and a title so that it can serve for a project as well as for a thread.
        const answers = [word, { id: 'x1', name: 'New', title: 'New' }]
        answer = () => Response.json(answers.shift())
        expect(await change()).toMatchObject({ id: 'x1' })
      }
  })

  it('hands on the record of a decided tool call, and announces warnings that came with it', async () => {
    const announced: unknown[] = []
    // Warnings travel as a window event beside the returned value, so the test has to listen
    // before the first call.
    addEventListener('orvel:tool-call-warnings', (event) => announced.push((event as CustomEvent).detail))
    const snapshot = { tool_call_id: 'x1', status: 'executing' }
    // Three shapes of answer: the bare record, the record wrapped with no warnings, and wrapped
    // with one. All three return the same snapshot.
    for (const body of [snapshot, { snapshot, warnings: [] }, { snapshot, warnings: ['Slow today'] }]) {
      answer = () => Response.json(body)
      expect(await messagesApi.allowAlwaysToolCall('x1')).toEqual(snapshot)
    }
    // One event for three calls: a missing or empty list of warnings announces nothing.
    expect(announced).toEqual([{ action: 'allow_always', toolCallID: 'x1', warnings: ['Slow today'] }])
  })

  it('reads a list that is answered bare like one beside facts about it', async () => {
    const items = [{ slug: 'learned/notes' }]
    // The bare list and the wrapped one have to come out alike. Facts beside the list, such as the
    // total, are tolerated by the loose comparison.
    for (const body of [items, { items, total: 1 }]) {
      answer = () => Response.json(body)
      expect(await workspaceSkillsApi.list()).toMatchObject({ items })
    }
    const discussions = [{ anchor_message_id: 'm1', reply_count: 2 }]
    for (const body of [discussions, { discussions }]) {
      answer = () => Response.json(body)
      expect(await discussionsApi.listForThread('t1')).toEqual(discussions)
    }
    // Null and a skill without a slug are dropped, while the sound row after them survives. The
    // comparison is loose about fields but not about the length of the list, so a leftover row
    // would fail it.
    answer = () => Response.json([null, { name: 'Nowhere' }, ...items])
    expect(await workspaceSkillsApi.list()).toMatchObject({ items })
    // An answer without any body counts as an empty list as well.
    answer = () => new Response(null, { status: 204 })
    expect(await workspaceSkillsApi.list()).toEqual({ items: [] })
  })

  it('knows a new workspace and a new invitation, bare or within a record', async () => {
    // Both operations share the step that looks for the workspace under "company" first and
    // otherwise takes the answer itself.
    for (const body of [{ company: { id: 'w3' } }, { id: 'w3' }]) {
      answer = () => Response.json(body)
      expect((await orgsApi.createOrg('New')).company.id).toBe('w3')
      expect((await orgsApi.acceptInvite('t1')).company.id).toBe('w3')
    }
    for (const body of [{ invite: { id: 'i1' } }, { id: 'i1' }]) {
      // In the bare shape the link lies among the fields of the invitation, so the returned invite
      // carries it too. The loose comparison lets that pass.
      answer = () => Response.json({ ...body, invite_url: 'https://x.example/i' })
      expect(await orgsApi.createInvite()).toMatchObject({
        invite: { id: 'i1' },
        invite_url: 'https://x.example/i',
      })
    }
  })

  it('has joined a workspace also where an invitation was used up by an attempt whose answer got lost', async () => {
    const joinWith = async (memberships: Response) => {
      // The first answer refuses the joining, the second tells the memberships that joinOrg asks
      // for after a refusal.
      const answers = [Response.json({ error: 'Expired' }, { status: 404 }), memberships]
      answer = () => answers.shift()!
      await orgsApi.joinOrg('w3', 'i1')
    }
    // The account is a member after all, so the refusal is swallowed and the call resolves. A
    // membership that does not mention deactivation counts as active.
    await joinWith(Response.json([{ company_id: 'w3' }]))
    // A deactivated membership, one in another workspace, and a list that could not be read. In
    // each case the first error, "Expired", must come through, and not the 500 of the second
    // request.
    for (const memberships of [
      Response.json([{ company_id: 'w3', deactivated: true }]),
      Response.json([{ company_id: 'w1' }]),
      new Response(null, { status: 500 }),
    ])
      await expect(joinWith(memberships)).rejects.toMatchObject({ message: 'Expired' })
  })

  it('takes an empty list that the service calls null for one', async () => {
    // A function and not a value, so that the requests are made after the answer has been set.
    // They share one answer, which is built afresh for each.
    const lists = () =>
      Promise.all([
        jamsApi.listActive(),
        projectsApi.getFiles('p1'),
        schedulesApi.listRuns('s1'),
        threadsApi.listPrimaryMembers('t1'),
        topicsApi.listMembers('c1'),
        unreadApi.summary(),
      ])
    answer = () => Response.json(null)
    expect(await lists()).toEqual([[], [], [], [], [], []])
    // From here on the shape around the list matters: null still has to give the record that
    // callers take apart, with an empty list inside, a count of 0, or no groups at all.
    expect(await projectsApi.listGitSessions('p1')).toEqual({ sessions: [] })
    expect(await projectsApi.getFileVersions('p1', 'a.txt')).toEqual({ versions: [] })
    expect(await unreadApi.totalUnread('w2')).toBe(0)
    expect(await threadsApi.listByProjects(['p1'])).toEqual({})
    // Null can also stand within a record that is otherwise there, and is mended in the same way.
    answer = () => Response.json({ prefs: null })
    expect(await topicsApi.listNotificationPrefs()).toEqual({ prefs: [] })
    answer = () => Response.json({ threads: null, messages: null, users: null, total: 0 })
    expect((await searchApi.global('x')).data).toEqual({ threads: [], messages: [], users: [], total: 0 })
    // The reason for the missing tools has to survive the mending, or nobody would learn why the
    // list is empty.
    answer = () => Response.json({ tools: null, unavailable: 'Still starting' })
    expect(await mcpServersApi.tools('s1')).toEqual({ tools: [], unavailable: 'Still starting' })
  })

  it('loses no list to a row that is none, and takes no other answer for an empty list', async () => {
    // Called below without their objects, so these functions must not depend on "this".
    const lists = [
      jamsApi.listActive,
      memoryConnectorsApi.listConnectors,
      topicsApi.listNotificationPrefs,
      unreadApi.summary,
    ]
    for (const list of lists) {
      answer = () => Response.json([null, 7, { id: 'x1' }])
      // Works on the text because some of these lists come bare and some within a record. After
      // the row "x1" no further brace may open before the list closes, so null and 7 must be gone,
      // while fields added to the sound row do no harm.
      expect(JSON.stringify(await list())).toMatch(/\[\{"id":"x1"[^{]*\]/)
      // A text is neither a list nor null. Taking it for an empty list would hide an outage from
      // the user, so the call has to fail.
      answer = () => Response.json('Maintenance')
      await expect(list()).rejects.toThrow('no list')
    }
  })

  it('tells of a schedule that is off, also where the service leaves out what is false', async () => {
    // "enabled" is absent from the answer and must come out as false, not undefined.
    answer = () => Response.json([{ id: 's1', name: 'Briefing' }])
    expect(await schedulesApi.list()).toEqual([{ id: 's1', name: 'Briefing', enabled: false }])
  })

  it('lists canvases, their calls and links, whatever the service leaves out of them', async () => {
    answer = () => Response.json({ artifacts: [{ id: 'v1', name: null }, null] })
    expect(await canvasesApi.list()).toEqual({ artifacts: [{ id: 'v1', name: 'Untitled canvas' }] })
    // A missing duration becomes 0, and one that is sent as text becomes a number: "12" gives 12.
    answer = () => Response.json({ calls: [{ id: 'a' }, { id: 'b', duration_ms: '12' }] })
    expect((await canvasesApi.activity('v1')).calls.map((call) => call.duration_ms)).toEqual([0, 12])
    answer = () => Response.json({ shares: [{ id: 's' }] })
    expect(await canvasesApi.listShares('v1')).toEqual({ shares: [{ id: 's', view_count: 0 }] })
    // The name is mended for a shared canvas too, although that one is read through another API.
    answer = () => Response.json({ artifact: { id: 'v1' }, snapshot: {} })
    expect((await canvasSharesApi.get('k')).artifact.name).toBe('Untitled canvas')
  })

  // A queued run is told as a running one, while "CANCELLED" and "FAILED" pass unchanged. The
  // output is missing from all three answers and has to come out as an empty list.
  it.each([
    [{ status: 'QUEUED' }, 'RUNNING'],
    [{ status: 'CANCELLED', finished_at: '2026-03-02T08:00:00Z' }, 'CANCELLED'],
    [{ status: 'FAILED' }, 'FAILED'],
  ])('a run of a flow told as %j is %s', async (run, status) => {
    answer = () => Response.json({ id: 'r', ...run })
    expect(await flowApi.getRun('f1', 'r')).toMatchObject({ status, output: [] })
  })

  it('adds up what is unread', async () => {
    // Counts as a service might send them: negative, as text, null, or absent, since JSON drops
    // what is undefined.
    answer = () => Response.json([3, -1, '2', null, undefined].map((unread_count) => ({ unread_count })))
    // The sum is 3 + 2: the text counts as a number, and the negative count takes nothing away
    // from the others.
    expect(await unreadApi.totalUnread('w2')).toBe(5)
    // The summary itself turns the counts into numbers but keeps the -1; only the total leaves it
    // out.
    expect((await unreadApi.summary()).map(({ unread_count }) => unread_count)).toEqual([3, -1, 2, 0, 0])
  })

  it('knows people of whose groups and role the service tells by half', async () => {
    // The first user has a null among the groups and a group without a name, the second has no
    // groups at all. Neither has a role, for which "member" is filled in.
    answer = () => Response.json([{ id: 'u1', groups: [null, { id: 'g1', name: null }] }, { id: 'u2' }])
    const users = await usersApi.list()
    expect(users.map(({ groups }) => groups)).toEqual([[{ id: 'g1', name: 'Untitled group' }], []])
    expect(users.map(({ role }) => role)).toEqual(['member', 'member'])
  })

  it('has forwarded a message also for a service that says no more than yes', async () => {
    // The answer has no body, yet callers get a record they can read fields from.
    answer = () => new Response(null, { status: 204 })
    expect(await messagesApi.forward('m1', [{ thread_id: 't1' }])).toEqual({})
  })

  it('takes what a service leaves out for "no"', async () => {
    const tool = (integration_action_id: string, fields = {}) => ({ integration_action_id, ...fields })
    // A tool can be off in two ways: by its own flag, as "c" is, or by being listed beside the
    // tools, as "b" is. Both end up in the one field "disabled", and "a", of which nothing is
    // said, gets false.
    answer = () =>
      Response.json({
        tools: [tool('a'), tool('b'), tool('c', { disabled: true })],
        disabled_action_ids: ['b'],
      })
    const { tools, shares } = await integrationsApi.get('i1')
    expect([tools.map(({ disabled }) => disabled), shares]).toEqual([[false, true, true], []])
    // Trust must never be assumed: a server that says nothing about it counts as not trusted, and
    // as not enabled.
    answer = () => Response.json([{ id: 's1', name: 'docs', config: remote }])
    expect(await mcpServersApi.list()).toMatchObject([{ enabled: false, trusted: false }])
  })

  it('calls a conversation between people something where the service names none', async () => {
    // The display name comes first, then the title, and a fixed text only where both are lacking.
    answer = () =>
      Response.json([
        { id: 'd1', display_name: null },
        { id: 'd2', title: 'Lunch' },
      ])
    expect((await dmsApi.list()).map(({ display_name }) => display_name)).toEqual(['Direct message', 'Lunch'])
  })

  it('knows the user among those who talk, whichever of their ids the service names', async () => {
    // The user has two ids here. This state stays set for the tests that follow, because afterEach
    // does not touch it.
    authState.setState({ dbUser: { id: 'me', zitadel_user_id: 'z-me' } as CurrentUser })
    answer = () => Response.json([{ id: 'd', participant_user_ids: ['z-me', 'ann'] }])
    // The second id is replaced by the first, so that comparing with the user's own id works.
    // Other people's ids and the order stay as they were.
    expect((await dmsApi.list())[0]!.participant_user_ids).toEqual(['me', 'ann'])
  })

  it('has a text where a fork or a connection has no name', async () => {
    // A null title becomes an empty string and not a made-up name, so that code which handles it
    // as text does not break.
    answer = () => Response.json({ id: 't2', thread: { id: 't2', title: null } })
    expect(await threadsApi.fork('t1')).toEqual({ id: 't2', thread: { id: 't2', title: '' } })
    answer = () => Response.json([null, { id: 'i1', provider: null }])
    // The missing provider is an empty string here, whereas the tools profile of a project calls
    // it "Other".
    expect(await integrationsApi.list()).toEqual([{ id: 'i1', provider: '' }])
  })

  it('has a place for the tools of a service without a name', async () => {
    // The mode and the computer apps are absent as a whole, the other three lists hold rows with
    // gaps. The comparison is strict, so it also shows that no further fields are added.
    answer = () =>
      Response.json({ pool: [{ name: 'x' }], integrations: [{ id: 'i' }], mcp_servers: [{ id: 'm' }] })
    expect(await projectToolsApi.getProfile('p1')).toEqual({
      mode: 'auto',
      pool: [{ name: 'x', provider: 'Other', pre_approved: false }],
      integrations: [{ id: 'i', provider: 'Other' }],
      mcp_servers: [{ id: 'm', name: '' }],
      computer_apps: [],
    })
  })

  it('keeps what was found without its record', async () => {
    // The highlight is all that is known of this hit. It must be kept, with an empty source put in
    // so that reading a field of the source cannot throw.
    const hit = { id: 't1', highlight: { title: ['<em>Plan</em>'] } }
    answer = () => Response.json({ threads: [hit, { id: 't2', source: { title: 'Plans' } }] })
    const { threads } = (await searchApi.global('plan')).data
    expect(threads).toEqual([
      { ...hit, source: {} },
      { id: 't2', source: { title: 'Plans' } },
    ])
  })

  it('tells whether the search was a reduced one', async () => {
    // The usual answer carries no such header, which has to read as false.
    expect((await searchApi.global('x')).degraded).toBe(false)
    answer = () => Response.json({}, { headers: { 'X-Search-Degraded': 'true' } })
    expect((await searchApi.global('x')).degraded).toBe(true)
  })

  it('saves the audit log under the name that the service gives it', async () => {
    const names: string[] = []
    // Replaces the click that starts the download and notes the file name instead. An ordinary
    // function is needed, because "this" is the link that was clicked.
    const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function click(
      this: HTMLAnchorElement,
    ) {
      names.push(this.download)
    })
    // The usual answer names no file, so the built-in name is used. The second export takes the
    // name out of the header, without its quotes.
    await auditLogsApi.exportCsv()
    answer = () =>
      new Response('a', { headers: { 'Content-Disposition': 'attachment; filename="March report.csv"' } })
    await auditLogsApi.exportCsv()
    expect(names).toEqual(['orvel-audit.csv', 'March report.csv'])
    // The link serves for one download and must not stay behind in the page.
    expect(document.querySelector('a')).toBeNull()
    // The spy sits on the prototype that links share, so leaving it would disable clicks in later
    // tests.
    click.mockRestore()
  })

  it('signs out quietly when the service cannot be reached', async () => {
    // A failing answer goes the same way as a good one: logout maps both to undefined, so the
    // caller can clear the account from the device without catching anything.
    answer = () => new Response('', { status: 500 })
    await expect(orgsApi.logout('mine')).resolves.toBeUndefined()
  })
})

it('knows which services are connected by keys', () => {
  // "constructor" is a property that plain objects inherit, so a careless lookup by key would find
  // something under that name and take it for a known service.
  expect(['twitter-api-keys', 'twitter', 'constructor'].map(isApiKeyProvider)).toEqual([true, false, false])
})
