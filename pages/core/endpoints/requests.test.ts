// @vitest-environment happy-dom
import { afterEach, beforeAll, describe, expect, it, vi } from 'vitest'

import { storeAccountSession } from '../accounts/sessions'
import { setActiveWorkspaceId } from '../api/workspace'
import { authApi, authApiForToken, profileApi, securityApi } from './account'
import { canvasesApi, canvasSharesApi } from './canvases'
import { chatFilesApi } from './chat-files'
import { discussionsApi } from './discussions'
import { dmsApi } from './dms'
import { gitProvidersApi } from './git-providers'
import { integrationActionsApi, integrationConnectionsApi, integrationsApi } from './integrations'
import { jamsApi } from './jams'
import { mcpServersApi } from './mcp-servers'
import { memoryConnectorsApi, memoryGroupsApi } from './memory'
import { messagesApi } from './messages'
import { isApiKeyProvider, nangoApi } from './nango'
import { notificationsApi } from './notifications'
import { oauthConsentApi } from './oauth-consent'
import { orgsApi } from './organisation'
import { piiApi } from './pii'
import { projectToolsApi } from './project-tools'
import { projectsApi } from './projects'
import { schedulesApi } from './schedules'
import { searchApi } from './search'
import { secretsApi } from './secrets'
import { workspaceSkillsApi } from './skills'
import { slackApi } from './slack'
import { supportApi } from './support'
import { taskApprovalsApi, tasksApi } from './tasks'
import { threadsApi } from './threads'
import { topicsApi, topicWebhooksApi } from './topics'
import { unreadApi } from './unread'
import { auditLogsApi, usageApi } from './usage-logs'
import { usersApi } from './users'

const tables = {
  projectsApi,
  gitProvidersApi,
  projectToolsApi,
  threadsApi,
  unreadApi,
  messagesApi,
  discussionsApi,
  notificationsApi,
  chatFilesApi,
  topicsApi,
  topicWebhooksApi,
  dmsApi,
  jamsApi,
  tasksApi,
  taskApprovalsApi,
  schedulesApi,
  canvasesApi,
  canvasSharesApi,
  authApi,
  authApiForToken,
  orgsApi,
  profileApi,
  securityApi,
  usersApi,
  secretsApi,
  usageApi,
  auditLogsApi,
  searchApi,
  supportApi,
  piiApi,
  integrationsApi,
  integrationActionsApi,
  integrationConnectionsApi,
  nangoApi,
  slackApi,
  mcpServersApi,
  oauthConsentApi,
  workspaceSkillsApi,
  memoryConnectorsApi,
  memoryGroupsApi,
}

const file = new File(['hello'], 'a.txt')
const remote = { transport: 'remote', url: 'https://x.example' }
const server = { id: 's/1', name: 'docs', config: remote, enabled: false, trusted: true }
const git = (action: string, payload?: object) =>
  `POST /projects/p%2F1/git/action ${JSON.stringify({ action, session_id: 's/1', payload })}`

/**
 * What each operation is given and what it sends, by table. Every id holds a slash, which must stay inside its
 * segment. Two requests after one operation are two rows.
 */
const requests: Record<keyof typeof tables, (readonly [name: string, args: unknown[], request: string])[]> = {
  projectsApi: [
    ['list', [], 'GET /projects'],
    ['create', [{ name: 'Shop' }], 'POST /projects {"name":"Shop"}'],
    ['get', ['p/1'], 'GET /projects/p%2F1'],
    ['update', ['p/1', { name: 'Shop' }], 'PUT /projects/p%2F1 {"name":"Shop"}'],
    ['archive', ['p/1'], 'POST /projects/p%2F1/archive {}'],
    ['unarchive', ['p/1'], 'POST /projects/p%2F1/unarchive {}'],
    ['delete', ['p/1'], 'DELETE /projects/p%2F1'],
    ['getInstructions', ['p/1'], 'GET /projects/p%2F1/instructions'],
    ['setInstructions', ['p/1', 'Be kind'], 'PUT /projects/p%2F1/instructions {"instructions":"Be kind"}'],
    ['getMembers', ['p/1'], 'GET /projects/p%2F1/members'],
    ['updateMembers', ['p/1', { users: [] }], 'PUT /projects/p%2F1/members {"users":[]}'],
    ['getFiles', ['p/1'], 'GET /projects/p%2F1/files'],
    ['getFilesMeta', ['p/1'], 'GET /projects/p%2F1/files/meta'],
    [
      'uploadFiles',
      ['p/1', [file, file], 'docs'],
      'POST /projects/p%2F1/files files=a.txt files=a.txt path=docs',
    ],
    ['uploadFiles', ['p/1', [file], ''], 'POST /projects/p%2F1/files files=a.txt'],
    [
      'uploadFromChat',
      ['p/1', 'k/1'],
      'POST /projects/p%2F1/files/from-chat {"s3_key":"k/1","dest_path":""}',
    ],
    ['createFolder', ['p/1', 'a/b'], 'POST /projects/p%2F1/files/folders {"path":"a/b"}'],
    ['moveEntry', ['p/1', 'a', 'b'], 'PATCH /projects/p%2F1/files/entry {"from":"a","to":"b"}'],
    ['deleteEntry', ['p/1', 'a/b'], 'DELETE /projects/p%2F1/files/entry {"path":"a/b"}'],
    ['getFileContent', ['p/1', '/a b//c.md/'], 'GET /projects/p%2F1/files/a%20b/c.md'],
    ['getFileUrl', ['p/1', 'a/ü?.pdf'], 'GET /projects/p%2F1/file-url/a/%C3%BC%3F.pdf'],
    ['getFileBlob', ['p/1', 'a/b.pdf'], 'GET /projects/p%2F1/files/a/b.pdf'],
    ['getFileVersions', ['p/1', 'a b/c'], 'GET /projects/p%2F1/files/entry/versions?path=a%20b%2Fc'],
    ['getFileVersionContent', ['p/1', 'v/1'], 'GET /projects/p%2F1/files/entry/versions/v%2F1'],
    ['restoreFileVersion', ['p/1', 'v/1'], 'POST /projects/p%2F1/files/entry/restore {"versionId":"v/1"}'],
    [
      'recordFileConflictResolution',
      ['p/1', 'm/1', { action: 'keep' }],
      'POST /projects/p%2F1/messages/m%2F1/file-conflicts/resolve {"action":"keep"}',
    ],
    ['getLocalCloneCredentials', ['p/1'], 'POST /projects/p%2F1/git/local-clone-credentials'],
    ['reprovisionGit', ['p/1'], 'POST /projects/p%2F1/git/reprovision'],
    ['projectGitAction', ['p/1', { action: 'push' }], 'POST /projects/p%2F1/git/action {"action":"push"}'],
    ['listGitSessions', ['p/1'], 'GET /projects/p%2F1/git/sessions'],
    ['getGitSession', ['p/1', 's/1'], 'GET /projects/p%2F1/git/sessions/s%2F1'],
    ['getGitSessionStatus', ['p/1', 's/1'], 'GET /projects/p%2F1/git/sessions/s%2F1/status'],
    [
      'renameGitSessionBranch',
      ['p/1', 's/1', { branch_name: 'b' }],
      'PATCH /projects/p%2F1/git/sessions/s%2F1 {"branch_name":"b"}',
    ],
    [
      'draftSessionCommitMessage',
      ['p/1', 's/1'],
      'POST /projects/p%2F1/git/sessions/s%2F1/commit-message/draft {}',
    ],
    ['commitAndPushSession', ['p/1', 's/1'], 'POST /projects/p%2F1/git/sessions/s%2F1/commit-push {}'],
    ['getSessionPR', ['p/1', 's/1'], 'GET /projects/p%2F1/git/sessions/s%2F1/pull-request'],
    ['getSessionPRFiles', ['p/1', 's/1'], 'GET /projects/p%2F1/git/sessions/s%2F1/pull-request/files'],
    ['getSessionPRCommits', ['p/1', 's/1'], 'GET /projects/p%2F1/git/sessions/s%2F1/pull-request/commits'],
    ['draftSessionPR', ['p/1', 's/1'], git('draft_pull_request', {})],
    ['createSessionPR', ['p/1', 's/1', { title: 'T' }], git('create_pull_request', { title: 'T' })],
    ['mergeSessionLocal', ['p/1', 's/1'], git('merge_local', {})],
    ['discardSession', ['p/1', 's/1'], git('discard_session')],
  ],
  gitProvidersApi: [
    ['list', [], 'GET /git-providers'],
    ['listConnections', ['g/1'], 'GET /git-providers/g%2F1/connections'],
    ['listRepositories', ['g/1', 'c/1'], 'GET /git-providers/g%2F1/connections/c%2F1/repositories'],
  ],
  projectToolsApi: [
    ['getMode', ['p/1'], 'GET /projects/p%2F1/mode'],
    ['setMode', ['p/1', 'safe'], 'PUT /projects/p%2F1/mode {"mode":"safe"}'],
    ['getProfile', ['p/1'], 'GET /projects/p%2F1/tools-profile'],
    ['addAllowAlways', ['p/1', 't/1'], 'POST /projects/p%2F1/tools/t%2F1/allow-always'],
    ['revokeAllowAlways', ['p/1', 't/1'], 'DELETE /projects/p%2F1/tools/t%2F1/allow-always'],
    [
      'revokeComputerAppAllowAlways',
      ['p/1', 'a/1'],
      'DELETE /projects/p%2F1/computer-apps/a%2F1/allow-always',
    ],
    [
      'setIntegrationEnabled',
      ['p/1', 'i/1', false],
      'PUT /projects/p%2F1/integrations/i%2F1/enabled {"enabled":false}',
    ],
  ],
  threadsApi: [
    ['listByProject', ['p/1'], 'GET /projects/p%2F1/threads'],
    ['listByProject', ['p/1', 'a&b=c'], 'GET /projects/p%2F1/threads?status=a%26b%3Dc'],
    ['listByProjects', [['p1', 'p2'], 'archived'], 'GET /threads?project_ids=p1%2Cp2&status=archived'],
    ['create', ['p/1', { title: 'T' }], 'POST /projects/p%2F1/threads {"title":"T"}'],
    ['get', ['t/1'], 'GET /threads/t%2F1'],
    ['update', ['t/1', { title: 'T' }], 'PUT /threads/t%2F1 {"title":"T"}'],
    ['archive', ['t/1'], 'POST /threads/t%2F1/archive'],
    ['unarchive', ['t/1'], 'POST /threads/t%2F1/unarchive'],
    ['delete', ['t/1'], 'DELETE /threads/t%2F1'],
    ['fork', ['t/1'], 'POST /threads/t%2F1/fork'],
    ['listPrimaryMembers', ['t/1'], 'GET /threads/t%2F1/primary-members'],
    ['updatePrimaryMembers', ['t/1', ['u1']], 'PUT /threads/t%2F1/primary-members {"user_ids":["u1"]}'],
  ],
  unreadApi: [
    ['summary', [], 'GET /unread'],
    ['summaryForCompany', ['w2', { token: 'other' }], 'other@w2 GET /unread'],
    ['totalUnread', ['w2'], 'mine@w2 GET /unread'],
  ],
  messagesApi: [
    ['list', ['p/1', 't/1'], 'GET /messages/p%2F1/t%2F1'],
    ['listTopic', ['c/1', { limit: 50, before: 'x y' }], 'GET /messages/topics/c%2F1?limit=50&before=x+y'],
    ['listByThread', ['t/1', { limit: 0 }], 'GET /messages/threads/t%2F1'],
    ['toggleReaction', ['m/1', '👍'], 'POST /messages/m%2F1/reactions {"emoji":"👍"}'],
    ['preview', ['m/1'], 'GET /messages/m%2F1/preview'],
    ['getForward', ['m/1'], 'GET /messages/m%2F1/forward'],
    ['edit', ['m/1', 'Hi'], 'PATCH /messages/m%2F1 {"content":"Hi"}'],
    ['forward', ['m/1', [], 'See'], 'POST /messages/m%2F1/forward {"destinations":[],"note":"See"}'],
    ['updateQueued', ['m/1', 'Hi'], 'PATCH /messages/m%2F1/queue {"content":"Hi","media":[]}'],
    ['deleteQueued', ['m/1'], 'DELETE /messages/m%2F1/queue'],
    ['stopRun', ['m/1'], 'POST /messages/m%2F1/stop'],
    ['listMessageSubagents', ['m/1'], 'GET /messages/m%2F1/subagents'],
    ['getThreadMessageAgentRun', ['t/1', 'm/1'], 'GET /messages/threads/t%2F1/messages/m%2F1/agent-run'],
    ['listThreadToolCalls', ['t/1'], 'GET /messages/threads/t%2F1/tool-calls'],
    ['approveToolCall', ['x/1'], 'POST /tool-calls/x%2F1/approve'],
    ['allowAlwaysToolCall', ['x/1'], 'POST /tool-calls/x%2F1/allow-always'],
    ['denyToolCall', ['x/1'], 'POST /tool-calls/x%2F1/deny'],
    ['respondToolCall', ['x/1', { answer: 'Yes' }], 'POST /tool-calls/x%2F1/respond {"answer":"Yes"}'],
  ],
  discussionsApi: [
    ['open', ['m/1'], 'POST /messages/m%2F1/discussion'],
    ['listForThread', ['t/1'], 'GET /threads/t%2F1/discussions'],
    ['get', ['d/1'], 'GET /threads/d%2F1/discussion'],
  ],
  notificationsApi: [
    ['getSession', [], 'GET /notifications/session'],
    ['getApprovalDetails', ['n/1'], 'GET /notifications/n%2F1'],
    ['getApprovalDetails', ['n/1', { toolCallId: 'x/1' }], 'GET /notifications/n%2F1?tool_call_id=x%2F1'],
  ],
  chatFilesApi: [
    ['uploadChatFiles', [[file, file]], 'POST /upload/chat files=a.txt files=a.txt'],
    ['fetchChatFile', ['//chat/my file//a.png'], 'GET /files/chat/my%20file//a.png'],
  ],
  topicsApi: [
    ['list', [], 'GET /topics'],
    ['create', [{ title: 'launch' }], 'POST /topics {"title":"launch"}'],
    ['get', ['c/1'], 'GET /topics/c%2F1'],
    ['update', ['c/1', { title: 'start' }], 'PUT /topics/c%2F1 {"title":"start"}'],
    ['delete', ['c/1'], 'DELETE /topics/c%2F1'],
    ['listMembers', ['c/1'], 'GET /topics/c%2F1/members'],
    ['updateMembers', ['c/1', { users: [] }], 'PUT /topics/c%2F1/members {"users":[]}'],
    ['listNotificationPrefs', [], 'GET /topics/notification-prefs'],
    [
      'setNotificationPrefs',
      ['c/1', { level: 'none' }],
      'PUT /topics/c%2F1/notification-prefs {"level":"none"}',
    ],
  ],
  topicWebhooksApi: [
    ['list', [{ id: 'c/1' }], 'GET /topics/c%2F1/webhooks'],
    ['create', [{ id: 'c/1' }, { name: 'CI' }], 'POST /topics/c%2F1/webhooks {"name":"CI"}'],
    ['update', [{ id: 'c/1' }, 'h/1', { name: 'CI' }], 'PATCH /topics/c%2F1/webhooks/h%2F1 {"name":"CI"}'],
    ['remove', [{ id: 'c/1' }, 'h/1'], 'DELETE /topics/c%2F1/webhooks/h%2F1'],
  ],
  dmsApi: [
    ['list', [], 'GET /dms'],
    ['get', ['d/1'], 'GET /dms/d%2F1'],
    ['createOrOpen', [['u1'], ''], 'POST /dms {"user_ids":["u1"]}'],
    ['createOrOpen', [['u1'], 'Us'], 'POST /dms {"user_ids":["u1"],"title":"Us"}'],
    ['rename', ['d/1', 'Us'], 'PUT /dms/d%2F1 {"title":"Us"}'],
  ],
  jamsApi: [
    ['listActive', [], 'GET /jams/active'],
    ['getTopicJam', ['c/1'], 'GET /topics/c%2F1/jam'],
    ['startOrJoinTopic', ['c/1'], 'POST /topics/c%2F1/jam {}'],
    ['getDMJam', ['d/1'], 'GET /dms/d%2F1/jam'],
    ['startOrJoinDM', ['d/1', { video: true }], 'POST /dms/d%2F1/jam {"video":true}'],
    ['join', ['j/1'], 'POST /jams/j%2F1/join {}'],
    ['leave', ['j/1'], 'POST /jams/j%2F1/leave'],
    ['end', ['j/1'], 'POST /jams/j%2F1/end'],
    ['decline', ['j/1'], 'POST /jams/j%2F1/decline'],
    ['missed', ['j/1'], 'POST /jams/j%2F1/missed'],
    ['ring', ['j/1', ['u1']], 'POST /jams/j%2F1/ring {"user_ids":["u1"]}'],
    ['updateMediaState', ['j/1', { mic: true }], 'PATCH /jams/j%2F1/media-state {"mic":true}'],
    ['getTranscript', ['j/1', { limit: 0 }], 'GET /jams/j%2F1/transcript'],
    ['getTranscript', ['j/1', { limit: 100 }], 'GET /jams/j%2F1/transcript?limit=100'],
    ['resolveLink', ['k/1'], 'GET /jams/link/k%2F1'],
    ['requestJoin', ['j/1'], 'POST /jams/j%2F1/join-requests'],
    ['getJoinRequest', ['j/1', 'r/1'], 'GET /jams/j%2F1/join-requests/r%2F1'],
    ['listJoinRequests', ['j/1'], 'GET /jams/j%2F1/join-requests'],
    [
      'decideJoinRequest',
      ['j/1', 'r/1', false],
      'POST /jams/j%2F1/join-requests/r%2F1/decide {"admit":false}',
    ],
    [
      'guestRequestJoin',
      ['k/1', 'Ann', 'a@x.example'],
      'guest POST /public/jams/link/k%2F1/requests {"name":"Ann","email":"a@x.example"}',
    ],
    ['guestGetRequest', ['k/1', 'r/1'], 'guest GET /public/jams/link/k%2F1/requests/r%2F1'],
    ['guestMintToken', ['k/1', 'r/1'], 'guest POST /public/jams/link/k%2F1/requests/r%2F1/token'],
  ],
  tasksApi: [
    ['list', [], 'GET /tasks'],
    ['create', [{ title: 'T' }], 'POST /tasks {"title":"T"}'],
    ['get', ['k/1'], 'GET /tasks/k%2F1'],
    ['update', ['k/1', { title: 'T' }], 'PUT /tasks/k%2F1 {"title":"T"}'],
    ['updatePosition', ['k/1', 'done', 2], 'PATCH /tasks/k%2F1/position {"status":"done","position":2}'],
    ['delete', ['k/1'], 'DELETE /tasks/k%2F1'],
  ],
  taskApprovalsApi: [
    ['list', ['k/1'], 'GET /tasks/k%2F1/approvals'],
    ['decide', ['a/1', { status: 'approved' }], 'POST /tasks/approvals/a%2F1/decision {"status":"approved"}'],
  ],
  schedulesApi: [
    ['list', [], 'GET /schedules'],
    ['create', [{ name: 'S' }], 'POST /schedules {"name":"S"}'],
    ['get', ['s/1'], 'GET /schedules/s%2F1'],
    ['update', ['s/1', { enabled: false }], 'PUT /schedules/s%2F1 {"enabled":false}'],
    ['delete', ['s/1'], 'DELETE /schedules/s%2F1'],
    ['listRuns', ['s/1', 20, 0], 'GET /schedules/s%2F1/runs?limit=20'],
    ['getRun', ['s/1', 'r/1'], 'GET /schedules/s%2F1/runs/r%2F1'],
    ['getRunAgentRun', ['s/1', 'r/1'], 'GET /schedules/s%2F1/runs/r%2F1/agent-run'],
    ['getRunHistory', ['s/1', 'r/1'], 'GET /schedules/s%2F1/runs/r%2F1/history'],
  ],
  canvasesApi: [
    ['list', [{ archived: false }], 'GET /canvases'],
    ['list', [{ projectId: 'p/1', archived: true }], 'GET /canvases?project_id=p%2F1&archived=true'],
    ['get', ['v/1'], 'GET /canvases/v%2F1'],
    ['update', ['v/1', { archived: true }], 'PATCH /canvases/v%2F1 {"archived":true}'],
    ['versions', ['v/1'], 'GET /canvases/v%2F1/versions'],
    ['bundle', ['v/1', 3], 'GET /canvases/v%2F1/versions/3/bundle'],
    ['grant', ['v/1', 'hash'], 'POST /canvases/v%2F1/grant {"manifest_hash":"hash"}'],
    ['revoke', ['v/1'], 'DELETE /canvases/v%2F1/grant'],
    [
      'setBinding',
      ['v/1', 'b/1', 'c1'],
      'PUT /canvases/v%2F1/bindings/b%2F1 {"integration_connection_id":"c1"}',
    ],
    ['invoke', ['v/1', 'a/1', { version: 3 }], 'POST /canvases/v%2F1/actions/a%2F1 {"version":3}'],
    ['storageList', ['v/1', 'shared'], 'GET /canvases/v%2F1/storage/shared'],
    ['storageList', ['v/1', 'shared', 'a b'], 'GET /canvases/v%2F1/storage/shared?prefix=a%20b'],
    ['storageGet', ['v/1', 'shared', 'a/b'], 'GET /canvases/v%2F1/storage/shared?key=a%2Fb'],
    ['storagePut', ['v/1', 'shared', 'a', 1], 'PUT /canvases/v%2F1/storage/shared {"key":"a","value":1}'],
    ['storageDelete', ['v/1', 'shared', 'a/b'], 'DELETE /canvases/v%2F1/storage/shared?key=a%2Fb'],
    ['activity', ['v/1'], 'GET /canvases/v%2F1/activity'],
    ['activity', ['v/1', true], 'GET /canvases/v%2F1/activity?all=true'],
    ['listShares', ['v/1'], 'GET /canvases/v%2F1/shares'],
    ['createShare', ['v/1', { expires_at: 'x' }], 'POST /canvases/v%2F1/shares {"expires_at":"x"}'],
    ['revokeShare', ['v/1', 's/1'], 'DELETE /canvases/v%2F1/shares/s%2F1'],
  ],
  canvasSharesApi: [
    ['get', ['t/1'], 'guest GET /canvas-shares/t%2F1'],
    ['bundle', ['t/1'], 'guest GET /canvas-shares/t%2F1/bundle'],
  ],
  authApi: [
    ['getCurrentUser', [], 'GET /auth/me'],
    ['getUserOrgs', [], 'GET /auth/orgs'],
    ['getOnboardingStatus', [], 'GET /auth/onboarding/status'],
    ['saveOnboarding', [{ role: 'x' }], 'POST /auth/onboarding {"role":"x"}'],
    ['createDesktopCode', ['c'], 'POST /auth/desktop/code {"challenge":"c"}'],
  ],
  authApiForToken: [
    ['getCurrentUser', ['other'], 'other@ GET /auth/me'],
    ['getUserOrgs', ['other'], 'other@ GET /auth/orgs'],
    ['getOnboardingStatus', ['other'], 'other@ GET /auth/onboarding/status'],
  ],
  orgsApi: [
    ['list', [], 'GET /orgs'],
    ['resolveInvite', ['a&b'], 'guest GET /orgs/invites/resolve?token=a%26b'],
    ['checkOrgOptions', [], 'GET /orgs/check'],
    ['checkOrgOptions', ['a&b'], 'GET /orgs/check?invite=a%26b'],
    ['transferOwnership', ['u1'], 'POST /orgs/ownership/transfer {"user_id":"u1"}'],
    ['joinOrg', ['w2', 'i1'], 'POST /orgs/join {"company_id":"w2","invite_id":"i1"}'],
    ['acceptInvite', ['t1'], 'POST /orgs/join {"token":"t1"}'],
    ['createOrg', ['Northwind', 'n.example'], 'POST /orgs/create {"name":"Northwind","domain":"n.example"}'],
    ['updateOrg', ['Northwind'], 'PATCH /orgs {"name":"Northwind"}'],
    ['uploadWorkspaceImage', [file], 'POST /orgs/image image=a.txt'],
    ['deleteWorkspaceImage', [], 'DELETE /orgs/image'],
    ['createInvite', ['a@x.example'], 'POST /orgs/invites {"email":"a@x.example"}'],
    ['createInvite', [], 'POST /orgs/invites {}'],
    ['listInvites', [], 'GET /orgs/invites'],
    ['deleteInvite', ['i/1'], 'DELETE /orgs/invites/i%2F1'],
    ['logout', ['other'], 'other@w1 POST /auth/logout'],
  ],
  profileApi: [
    ['uploadProfileImage', [file], 'POST /auth/me/profile-image image=a.txt'],
    ['deleteProfileImage', [], 'DELETE /auth/me/profile-image'],
    ['updateProfile', [{ name: 'Ann' }], 'PATCH /auth/me {"name":"Ann"}'],
  ],
  securityApi: [
    ['getOverview', [], 'GET /auth/me/security'],
    ['stepUp', ['pw'], 'POST /auth/me/step-up {"password":"pw"}'],
    ['startPasskeyRegistration', [], 'POST /auth/me/passkeys/start'],
    [
      'verifyPasskeyRegistration',
      ['k1', {}, 'Laptop'],
      'POST /auth/me/passkeys/verify {"passkey_id":"k1","public_key_credential":{},"name":"Laptop"}',
    ],
    ['removePasskey', ['k/1', 'up'], 'DELETE /auth/me/passkeys/k%2F1 step-up=up'],
    ['changePassword', ['pw', 'up'], 'POST /auth/me/password {"password":"pw"} step-up=up'],
  ],
  usersApi: [
    ['list', [], 'GET /users'],
    ['assignRole', ['u/1', 'admin'], 'PUT /users/u%2F1/role {"role":"admin"}'],
    ['assignGroups', ['u/1', ['g1']], 'PUT /users/u%2F1/groups {"group_ids":["g1"]}'],
    ['setDeactivated', ['u/1', true], 'PUT /users/u%2F1/status {"deactivated":true}'],
    ['reinvite', ['u/1'], 'POST /users/u%2F1/reinvite'],
    ['listRoles', [], 'GET /users/roles'],
    ['createRole', [{ name: 'R' }], 'POST /users/roles {"name":"R"}'],
    ['updateRole', ['r/1', { name: 'R' }], 'PUT /users/roles/r%2F1 {"name":"R"}'],
    ['deleteRole', ['r/1'], 'DELETE /users/roles/r%2F1'],
    ['listGroups', [], 'GET /users/groups'],
    ['createGroup', [{ name: 'G' }], 'POST /users/groups {"name":"G"}'],
    ['updateGroup', ['g/1', { name: 'G' }], 'PUT /users/groups/g%2F1 {"name":"G"}'],
    ['deleteGroup', ['g/1'], 'DELETE /users/groups/g%2F1'],
    ['getGroupUsage', ['g/1'], 'GET /users/groups/g%2F1/usage'],
    ['addGroupMembers', ['g/1', ['u1']], 'POST /users/groups/g%2F1/members {"user_ids":["u1"]}'],
    ['removeGroupMembers', ['g/1', ['u1']], 'DELETE /users/groups/g%2F1/members {"user_ids":["u1"]}'],
  ],
  secretsApi: [
    ['list', [], 'GET /keys'],
    ['create', [{ name: 'K', value: 'v' }], 'POST /keys {"name":"K","value":"v"}'],
    ['get', ['k/1'], 'GET /keys/k%2F1'],
    ['getValue', ['k/1'], 'GET /keys/k%2F1/value'],
    ['update', ['k/1', { value: 'v' }], 'PUT /keys/k%2F1 {"value":"v"}'],
    ['delete', ['k/1'], 'DELETE /keys/k%2F1'],
  ],
  usageApi: [['getStats', [], 'GET /usage/stats?days=30']],
  auditLogsApi: [
    ['search', [{ actor_id: '', size: 25, from: 0 }], 'GET /logs/search?size=25&from=0'],
    ['status', [], 'GET /logs/_status'],
    ['repair', [], 'POST /logs/_repair'],
    ['exportCsv', [{ since: 'a b', event_type: 'x' }], 'GET /logs/export?since=a+b&event_type=x'],
  ],
  searchApi: [
    [
      'global',
      ['green parka', { types: ['thread', 'user'], threadType: 'agent' }],
      'GET /search?q=green+parka&types=threads%2Cusers&thread_type=agent',
    ],
  ],
  supportApi: [['sendContact', [{ subject: 'S' }], 'POST /support/contact {"subject":"S"}']],
  piiApi: [['reveal', [['<<email::1>>']], 'POST /pii/reveal {"tokens":["<<email::1>>"]}']],
  integrationsApi: [
    ['list', [], 'GET /integrations'],
    ['get', ['i/1'], 'GET /integrations/i%2F1'],
    ['patch', ['i/1', { label: 'L' }], 'PATCH /integrations/i%2F1 {"label":"L"}'],
    ['delete', ['i/1'], 'DELETE /integrations/i%2F1'],
    ['reassign', ['i/1', 'u1'], 'POST /integrations/i%2F1/reassign {"new_owner_id":"u1"}'],
    ['listShares', ['i/1'], 'GET /integrations/i%2F1/shares'],
    ['createShare', ['i/1', { subject_id: 'u1' }], 'POST /integrations/i%2F1/shares {"subject_id":"u1"}'],
    ['revokeShare', ['i/1', 's/1'], 'DELETE /integrations/i%2F1/shares/s%2F1'],
    ['requestAccess', ['i/1'], 'POST /integrations/i%2F1/access-requests'],
    ['requestAccess', ['i/1', 'v1'], 'POST /integrations/i%2F1/access-requests {"artifact_id":"v1"}'],
    ['listAllAccessRequests', [], 'GET /integrations/access-requests?status=pending'],
    ['listAccessRequests', ['i/1', false], 'GET /integrations/i%2F1/access-requests'],
    [
      'decideAccessRequest',
      ['i/1', 'q/1', 'deny'],
      'POST /integrations/i%2F1/access-requests/q%2F1/decide {"decision":"deny"}',
    ],
    ['install', [{ provider: 'x' }], 'POST /integrations/install {"provider":"x"}'],
    ['installOauth', [{ provider: 'x' }], 'POST /integrations/install/oauth {"provider":"x"}'],
  ],
  integrationActionsApi: [['listByProvider', ['a b'], 'GET /integration-actions?provider=a%20b']],
  integrationConnectionsApi: [
    ['list', [], 'GET /integration-connections'],
    ['record', [{ provider: 'x' }], 'POST /integration-connections {"provider":"x"}'],
    ['update', ['c/1', { label: 'L' }], 'PUT /integration-connections/c%2F1 {"label":"L"}'],
  ],
  nangoApi: [
    ['listIntegrations', [], 'GET /nango/integrations'],
    ['getIntegration', ['k/1'], 'GET /nango/integrations/k%2F1'],
    ['listConnections', [], 'GET /nango/connections'],
    ['createConnectSession', ['k/1'], 'POST /nango/connect {"integration_key":"k/1"}'],
    ['importConnection', [{ client_id: 'c' }], 'POST /nango/connections/import {"client_id":"c"}'],
  ],
  slackApi: [
    ['getInstallUrl', [], 'GET /slack/install'],
    ['getStatus', [], 'GET /slack/status'],
    ['disconnect', [], 'DELETE /slack'],
    ['completeInstall', ['c', 's'], 'POST /slack/oauth/complete {"code":"c","state":"s"}'],
    ['getLink', ['k/1'], 'GET /slack/link/k%2F1'],
    ['confirmLink', ['k/1'], 'POST /slack/link/k%2F1'],
  ],
  mcpServersApi: [
    ['list', [], 'GET /mcp-servers'],
    ['tools', ['s/1'], 'GET /mcp-servers/s%2F1/tools'],
    ['create', ['docs', {}], 'POST /mcp-servers {"name":"docs","config":{},"enabled":false}'],
    ['test', ['docs', {}], 'POST /mcp-servers/test {"name":"docs","config":{}}'],
    [
      'update',
      [server],
      `PUT /mcp-servers/s%2F1 {"name":"docs","config":${JSON.stringify(remote)},"enabled":false}`,
    ],
    ['remove', ['s/1'], 'DELETE /mcp-servers/s%2F1'],
    ['trust', [server], `POST /mcp-servers/s%2F1/trust {"name":"docs","config":${JSON.stringify(remote)}}`],
    ['oauthRedirectUri', [], 'GET /mcp-servers/oauth/redirect-uri'],
    ['startOAuth', ['s/1'], 'POST /mcp-servers/s%2F1/oauth/start'],
    [
      'startNewOAuth',
      ['docs', {}],
      'POST /mcp-servers/oauth/start {"name":"docs","config":{},"enabled":true}',
    ],
    ['completeOAuth', ['s', 'c', 'i'], 'POST /mcp-oauth/complete {"state":"s","code":"c","iss":"i"}'],
    ['disconnectOAuth', ['s/1'], 'DELETE /mcp-servers/s%2F1/oauth'],
    ['listOAuthShares', ['s/1'], 'GET /mcp-servers/s%2F1/oauth/shares'],
    [
      'createOAuthShare',
      ['s/1', { subject_id: 'u1' }],
      'POST /mcp-servers/s%2F1/oauth/shares {"subject_id":"u1"}',
    ],
    ['revokeOAuthShare', ['s/1', 'h/1'], 'DELETE /mcp-servers/s%2F1/oauth/shares/h%2F1'],
  ],
  oauthConsentApi: [
    ['previewConsent', [{ client_id: 'c' }], 'POST /oauth/consent/preview {"client_id":"c"}'],
    ['consent', [{ approve: true }], 'POST /oauth/consent {"approve":true}'],
    ['listGrants', [], 'GET /oauth/grants'],
    ['revokeGrant', ['g/1'], 'DELETE /oauth/grants/g%2F1'],
  ],
  workspaceSkillsApi: [
    ['list', [], 'GET /workspace-skills'],
    ['create', [{ name: 's' }], 'POST /workspace-skills {"name":"s"}'],
    ['fork', ['writing/mail', { name: 's' }], 'POST /workspace-skills/writing%2Fmail/fork {"name":"s"}'],
    ['update', ['writing/mail', { files: [] }], 'PUT /workspace-skills/writing%2Fmail {"files":[]}'],
    ['remove', ['writing/mail'], 'DELETE /workspace-skills/writing%2Fmail'],
    ['getContent', ['writing/mail'], 'GET /workspace-skills/writing%2Fmail/content'],
    ['getFiles', ['writing/mail'], 'GET /workspace-skills/writing%2Fmail/files'],
  ],
  memoryConnectorsApi: [
    ['listConnectors', [], 'GET /memory/connectors'],
    ['createConnector', [{ name: 'N' }], 'POST /memory/connectors {"name":"N"}'],
    ['getConnectorStatus', ['n/1'], 'GET /memory/connectors/n%2F1/status'],
    ['syncConnector', ['n/1'], 'POST /memory/connectors/n%2F1/sync'],
    ['deleteConnector', ['n/1'], 'DELETE /memory/connectors/n%2F1'],
  ],
  memoryGroupsApi: [
    ['list', [], 'GET /memory/groups'],
    ['create', [{ name: 'G' }], 'POST /memory/groups {"name":"G"}'],
    ['update', ['g/1', { name: 'G' }], 'PUT /memory/groups/g%2F1 {"name":"G"}'],
    ['delete', ['g/1'], 'DELETE /memory/groups/g%2F1'],
    ['addProject', ['g/1', 'p/1'], 'PUT /memory/groups/g%2F1/projects/p%2F1'],
    ['removeProject', ['g/1', 'p/1'], 'DELETE /memory/groups/g%2F1/projects/p%2F1'],
  ],
}

/** What went over the wire; "account@workspace" stands before a request that isn't the active account's. */
const sent: string[] = []
let answer: () => Response = () => Response.json({ ok: true })

const bodyText = (body: BodyInit): string => {
  if (!(body instanceof FormData)) return body as string
  return [...body].map(([name, value]) => `${name}=${value instanceof File ? value.name : value}`).join(' ')
}

const record = async (url: string, init: RequestInit): Promise<Response> => {
  const headers = new Headers(init.headers)
  const token = headers.get('Authorization')?.replace('Bearer ', '')
  const sender = token ? `${token}@${headers.get('X-Orvel-Company-Id') ?? ''}` : 'guest'
  const stepUp = headers.get('X-Step-Up-Token')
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

type Operation = (...args: unknown[]) => Promise<unknown>
const operation = (table: string, name: string): Operation =>
  (tables as unknown as Record<string, Record<string, Operation>>)[table]![name]!

beforeAll(() => {
  vi.stubGlobal('fetch', record)
  storeAccountSession({
    token: 'mine',
    expiresAt: 0,
    user: { sub: 'ann', email: 'ann@x.example', name: 'Ann' },
  })
  setActiveWorkspaceId('w1')
})

afterEach(() => {
  sent.length = 0
  answer = () => Response.json({ ok: true })
  delete globalThis.desktopBridge
})

const rowsOfAll = Object.entries(requests).flatMap(([table, rows]) =>
  rows.map(([name, args, request]) => ({ table, name, args, request })),
)

it.each(Object.entries(requests))('%s sends what the workspace service expects', async (table, rows) => {
  for (const [name, args] of rows) await operation(table, name)(...args).catch(() => undefined)
  expect(sent).toEqual(rows.map(([, , request]) => request))
})

it('has a row above for every operation', () => {
  const names = Object.entries(tables).flatMap(([table, operations]) =>
    Object.keys(operations).map((name) => `${table}.${name}`),
  )
  expect(names.filter((name) => !rowsOfAll.some((row) => `${row.table}.${row.name}` === name))).toEqual([])
})

it('sends nothing for an id that would lead elsewhere', async () => {
  for (const { table, name, args, request } of rowsOfAll) {
    for (const [place, id] of args.entries()) {
      const isSegment =
        typeof id === 'string' && id.includes('/') && request.includes(`/${encodeURIComponent(id)}`)
      for (const hostile of isSegment ? ['', '.', '..'] : []) {
        const answered = operation(table, name)(...args.with(place, hostile))
        await expect(answered).rejects.toMatchObject({ status: 404 })
      }
    }
  }
  expect(sent).toEqual([])
})

it('refuses a stored file whose path climbs out of its folder', async () => {
  await expect(projectsApi.getFileContent('p1', '../../auth/me')).rejects.toMatchObject({ status: 404 })
  await expect(projectsApi.getFileUrl('p1', '/')).rejects.toMatchObject({ status: 404 })
  await expect(chatFilesApi.fetchChatFile('/a/./b')).rejects.toMatchObject({ status: 404 })
  expect(sent).toEqual([])
})

it('marks a sign-in that starts on the desktop', async () => {
  globalThis.desktopBridge = {} as typeof globalThis.desktopBridge
  await slackApi.getInstallUrl()
  await mcpServersApi.startOAuth('s1')
  await mcpServersApi.startNewOAuth('docs', { transport: 'remote', url: 'x' })
  expect(sent.map((request) => request.split(' ')[1])).toEqual([
    '/slack/install?client=desktop',
    '/mcp-servers/s1/oauth/start?client=desktop',
    '/mcp-servers/oauth/start?client=desktop',
  ])
})

describe('answers', () => {
  it('gives a file that is served as plain bytes the type of its name', async () => {
    const blobOf = async (path: string, type: string) => {
      answer = () => new Response('x', { headers: { 'Content-Type': type } })
      return (await projectsApi.getFileBlob('p1', path)).type
    }
    expect(await blobOf('a.PDF', 'application/octet-stream')).toBe('application/pdf')
    expect(await blobOf('a.png', 'text/plain; charset=utf-8')).toBe('image/png')
    expect(await blobOf('a.pdf', 'application/x-special')).toBe('application/x-special')
    expect(await blobOf('a.unknown', 'text/plain')).toBe('text/plain')
  })

  it('unwraps a git action, or fails with its sentence', async () => {
    answer = () => Response.json({ ok: true, result: { number: 7 } })
    expect(await projectsApi.createSessionPR('p1', 's1')).toEqual({ number: 7 })
    answer = () => Response.json({ ok: false, error: '' })
    await expect(projectsApi.createSessionPR('p1', 's1')).rejects.toThrow('Failed to create pull request')
    await expect(projectsApi.mergeSessionLocal('p1', 's1')).rejects.toThrow('Merge failed')
    answer = () => Response.json({ ok: false, error: 'Push first.' })
    await expect(projectsApi.discardSession('p1', 's1')).rejects.toThrow('Push first.')
  })

  it('answers merge conflicts in place of failing', async () => {
    const merge = () => projectsApi.mergeSessionLocal('p1', 's1')
    const body = { ok: false, result: { conflicts: ['a.ts', 'b.ts'] }, error: 'Two files differ.' }
    answer = () => Response.json(body, { status: 409 })
    expect(await merge()).toEqual({
      status: 'conflict',
      conflicts: ['a.ts', 'b.ts'],
      error: 'Two files differ.',
    })
    answer = () => new Response('', { status: 409 })
    expect(await merge()).toEqual({ status: 'conflict', conflicts: [], error: undefined })
    answer = () => new Response('', { status: 403 })
    await expect(merge()).rejects.toMatchObject({ status: 403 })
  })

  it('hands on the record of a decided tool call, and announces warnings that came with it', async () => {
    const announced: unknown[] = []
    addEventListener('orvel:tool-call-warnings', (event) => announced.push((event as CustomEvent).detail))
    const snapshot = { tool_call_id: 'x1', status: 'executing' }
    for (const body of [snapshot, { snapshot, warnings: [] }, { snapshot, warnings: ['Slow today'] }]) {
      answer = () => Response.json(body)
      expect(await messagesApi.allowAlwaysToolCall('x1')).toEqual(snapshot)
    }
    expect(announced).toEqual([{ action: 'allow_always', toolCallID: 'x1', warnings: ['Slow today'] }])
  })

  it('adds up what is unread', async () => {
    answer = () => Response.json([3, -1, 2].map((unread_count) => ({ unread_count })))
    expect(await unreadApi.totalUnread('w2')).toBe(5)
  })

  it('tells whether the search was a reduced one', async () => {
    expect((await searchApi.global('x')).degraded).toBe(false)
    answer = () => Response.json({}, { headers: { 'X-Search-Degraded': 'true' } })
    expect((await searchApi.global('x')).degraded).toBe(true)
  })

  it('saves the audit log under the name that the service gives it', async () => {
    const names: string[] = []
    const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function click(
      this: HTMLAnchorElement,
    ) {
      names.push(this.download)
    })
    await auditLogsApi.exportCsv()
    answer = () =>
      new Response('a', { headers: { 'Content-Disposition': 'attachment; filename="March report.csv"' } })
    await auditLogsApi.exportCsv()
    expect(names).toEqual(['orvel-audit.csv', 'March report.csv'])
    expect(document.querySelector('a')).toBeNull()
    click.mockRestore()
  })

  it('signs out quietly when the service cannot be reached', async () => {
    answer = () => new Response('', { status: 500 })
    await expect(orgsApi.logout('mine')).resolves.toBeUndefined()
  })
})

it('knows which services are connected by keys', () => {
  expect(['twitter-api-keys', 'twitter', 'constructor'].map(isApiKeyProvider)).toEqual([true, false, false])
})
