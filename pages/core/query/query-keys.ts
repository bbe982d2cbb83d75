/*
 * Builds the keys under which server reads are cached, and ties to most of them the type of the
 * data they hold. `answer` takes that type from an endpoint's operation, `data` has it written
 * out, and a bare array carries none. At run time both helpers just return their parts, and all
 * imports are types, so no endpoint code is loaded from here. Nothing is stored: equal arguments
 * give a new array with equal elements. Which keys one prefix covers follows from the order of the
 * elements alone, so moving or renaming one changes what is reached together.
 */
import type { securityApi } from '../endpoints/account'
import type { canvasSharesApi, canvasesApi } from '../endpoints/canvases'
import type { discussionsApi } from '../endpoints/discussions'
import type { dmsApi } from '../endpoints/dms'
import type { flowApi } from '../endpoints/flows'
import type { integrationActionsApi, integrationsApi } from '../endpoints/integrations'
import type { jamsApi } from '../endpoints/jams'
import type { mcpServersApi } from '../endpoints/mcp-servers'
import type { MemoryConnector, memoryGroupsApi } from '../endpoints/memory'
import type { MessagePreview, messagesApi } from '../endpoints/messages'
import type { InboxItemDetails } from '../endpoints/notifications'
import type { oauthConsentApi } from '../endpoints/oauth-consent'
import type { orgsApi } from '../endpoints/organisation'
import type { piiApi } from '../endpoints/pii'
import type { projectToolsApi } from '../endpoints/project-tools'
import type { projectsApi } from '../endpoints/projects'
import type { schedulesApi } from '../endpoints/schedules'
import type { searchApi } from '../endpoints/search'
import type { secretsApi } from '../endpoints/secrets'
import type { workspaceSkillsApi } from '../endpoints/skills'
import type { slackApi } from '../endpoints/slack'
import type { tasksApi } from '../endpoints/tasks'
import type { threadsApi } from '../endpoints/threads'
import type { topicWebhooksApi, topicsApi } from '../endpoints/topics'
import type { auditLogsApi } from '../endpoints/usage-logs'
import type { GroupUsage, usersApi } from '../endpoints/users'
import type {
  GitSession,
  IntegrationConnection,
  Jam,
  NangoCatalogEntry,
  TopicNotificationPref,
} from '../records'
import type { KeyOf, QueryKey } from './query-engine'

/**
 * Parameters of type `never` let a function with any parameter list fit, so that only the promised
 * result counts.
 */
type Operation = (...parameters: never[]) => Promise<unknown>

/** A key under which lies what this operation of the backend answers. */
const answer = <Asked extends Operation>(...parts: unknown[]): KeyOf<Awaited<ReturnType<Asked>>> => parts

/** A key of what the pages make of an answer. */
const data = <Data>(...parts: unknown[]): KeyOf<Data> => parts

/**
 * The keys of all cached server reads. A key's first word is its resource; where data belongs to a workspace,
 * the workspace id stands second. So [word, workspace id] names everything of that word in that workspace, and
 * each further element narrows it down: an entity, then a part of it.
 */
export const queryKeys = {
  account: {
    /** With its workspaces. The account provider keeps it, not the cache. */
    user: () => ['account', 'user'],
    /** How old that is. */
    rights: (workspace: Id) => data<true>('account', workspace, 'rights'),
    // No workspace here: 'security' takes the second place, so the entry is the same whichever
    // workspace is open.
    security: () => answer<typeof securityApi.getOverview>('account', 'security'),
  },
  oauth: {
    grants: () => answer<typeof oauthConsentApi.listGrants>('oauth', 'grants'),
    // Both arguments are in the key, so one client asking with two redirect URIs gets two entries.
    consent: (clientId: string, redirectUri: string) =>
      answer<typeof oauthConsentApi.previewConsent>('oauth', 'consent', clientId, redirectUri),
  },
  projects: {
    // The shortest key of the family, and so a prefix of every other one in it: ['projects', 'w1']
    // also reaches the members, files and threads of each project in w1.
    all: (workspace: Id) => answer<typeof projectsApi.list>('projects', workspace),
    // Also the prefix of what belongs to this project: ['projects', 'w1', 'p1'] begins
    // ['projects', 'w1', 'p1', 'files'].
    detail: (workspace: Id, project: Id) => answer<typeof projectsApi.get>('projects', workspace, project),
    members: (workspace: Id, project: Id) =>
      answer<typeof projectsApi.getMembers>('projects', workspace, project, 'members'),
    threads: (workspace: Id, project: Id) =>
      answer<typeof threadsApi.listByProject>('projects', workspace, project, 'threads'),
    // Needs no project id: the word 'thread' stands in its place. The entry therefore lies under
    // the workspace's prefix but not under that of the thread's project.
    thread: (workspace: Id, thread: Id) =>
      answer<typeof threadsApi.get>('projects', workspace, 'thread', thread),
    mode: (workspace: Id, project: Id) =>
      answer<typeof projectToolsApi.getMode>('projects', workspace, project, 'mode'),
    // Holds the plain text, which is why the type is written out and not taken from an operation.
    instructions: (workspace: Id, project: Id) =>
      data<string>('projects', workspace, project, 'instructions'),
    gitSessions: (workspace: Id, project: Id) =>
      data<readonly GitSession[]>('projects', workspace, project, 'git-sessions'),
    toolsProfile: (workspace: Id, project: Id) =>
      answer<typeof projectToolsApi.getProfile>('projects', workspace, project, 'tools-profile'),
    // Prefix of `fileUrl` and `fileVersions`, so whatever is done to all keys that begin with this
    // one takes in the URLs and version lists too.
    files: (workspace: Id, project: Id) =>
      answer<typeof projectsApi.getFiles>('projects', workspace, project, 'files'),
    // The revision is part of the key, so a new revision gets an entry of its own and never the
    // URL kept for an older one: ['projects', 'w1', 'p1', 'files', 'url', 'a.md', 3] against the
    // same with 4.
    fileUrl: (workspace: Id, project: Id, path: string, revision: string | number | null | undefined) =>
      answer<typeof projectsApi.getFileUrl>('projects', workspace, project, 'files', 'url', path, revision),
    // The word 'versions' keeps this apart from `fileUrl`, which has the same path in the same
    // place.
    fileVersions: (workspace: Id, project: Id, path: string) =>
      answer<typeof projectsApi.getFileVersions>('projects', workspace, project, 'files', 'versions', path),
  },
  org: {
    users: (workspace: Id) => answer<typeof usersApi.list>('org', workspace, 'users'),
    groups: (workspace: Id) => answer<typeof usersApi.listGroups>('org', workspace, 'groups'),
    // Lies below `groups`, so that the prefix of the list covers the usage of each group as well.
    groupUsage: (workspace: Id, group: Id) => data<GroupUsage>('org', workspace, 'groups', group, 'usage'),
    invites: (workspace: Id) => answer<typeof orgsApi.listInvites>('org', workspace, 'invites'),
    // The token alone names an invitation. It has a first word of its own and stays outside
    // ['org', workspace].
    invitation: (token: string) => answer<typeof orgsApi.resolveInvite>('invitation', token),
  },
  discuss: {
    topics: (workspace: Id) => answer<typeof topicsApi.list>('topics', workspace),
    topic: (workspace: Id, topic: Id) => answer<typeof topicsApi.get>('topics', workspace, topic),
    // Its own first word keeps the preferences out of the prefix ['topics', workspace], so they
    // have to be addressed separately.
    topicNotificationPrefs: (workspace: Id) =>
      data<readonly TopicNotificationPref[]>('topic-notification-prefs', workspace),
    dms: (workspace: Id) => answer<typeof dmsApi.list>('dms', workspace),
    // The kind comes before the id, so conversations of different kinds don't share an entry even
    // if their ids are equal.
    members: (workspace: Id, kind: string, conversation: Id) => [
      'conversation-members',
      workspace,
      kind,
      conversation,
    ],
    dm: (workspace: Id, dm: Id) => answer<typeof dmsApi.get>('dms', workspace, dm),
    // Only a prefix of the `webhooks` keys, for reaching those of every topic in the workspace at
    // once.
    allWebhooks: (workspace: Id) => ['webhooks', workspace],
    webhooks: (workspace: Id, topic: Id) =>
      answer<typeof topicWebhooksApi.list>('webhooks', workspace, 'topic', topic),
    // The word before the id tells what the id belongs to: here a thread, in `discussion` a
    // message.
    discussions: (workspace: Id, thread: Id) =>
      answer<typeof discussionsApi.listForThread>('discussions', workspace, 'thread', thread),
    discussion: (workspace: Id, message: Id) =>
      answer<typeof discussionsApi.open>('discussions', workspace, 'message', message),
    conversationAccess: (workspace: Id, kind: string, conversation: Id) => [
      'conversation-access',
      workspace,
      kind,
      conversation,
    ],
  },
  messages: {
    // The parts of a message follow its id, so ['messages', workspace, message] is the common
    // prefix of its subagents, run and preview.
    subagents: (workspace: Id, message: Id) =>
      answer<typeof messagesApi.listMessageSubagents>('messages', workspace, message, 'subagents'),
    agentRun: (workspace: Id, message: Id) =>
      answer<typeof messagesApi.getThreadMessageAgentRun>('messages', workspace, message, 'agent-run'),
    preview: (workspace: Id, message: Id) =>
      data<MessagePreview | null>('messages', workspace, message, 'preview'),
  },
  integrations: {
    // One catalog for all workspaces: 'catalog' stands where the others have the id, so the prefix
    // ['integrations', workspace] doesn't cover it.
    catalog: () => data<readonly NangoCatalogEntry[]>('integrations', 'catalog'),
    mine: (workspace: Id) => answer<typeof integrationsApi.list>('integrations', workspace, 'mine'),
    connections: (workspace: Id) =>
      data<readonly IntegrationConnection[]>('integrations', workspace, 'connections'),
    // 'connection' and 'connections' are different elements, so the key of the list is no prefix
    // of this one. What changes a connection has to address both, or the whole workspace prefix.
    connection: (workspace: Id, connection: Id) =>
      answer<typeof integrationsApi.get>('integrations', workspace, 'connection', connection),
    accessRequests: (workspace: Id) =>
      answer<typeof integrationsApi.listAllAccessRequests>('integrations', workspace, 'access-requests'),
    // Extends the key of `accessRequests` by the connection, so that key reaches this entry too,
    // while each keeps its own answer.
    connectionAccessRequests: (workspace: Id, connection: Id) =>
      answer<typeof integrationsApi.listAccessRequests>(
        'integrations',
        workspace,
        'access-requests',
        connection,
      ),
    actions: (workspace: Id, provider: string) =>
      answer<typeof integrationActionsApi.listByProvider>('integrations', workspace, 'actions', provider),
    slack: (workspace: Id) => answer<typeof slackApi.getStatus>('integrations', workspace, 'slack'),
    // Not below `slack`, since 'slack-install' is another element; each variant has its own entry.
    slackInstall: (workspace: Id, variant: string) => ['integrations', workspace, 'slack-install', variant],
    mcpOAuthComplete: (workspace: Id, state: string) => ['integrations', workspace, 'mcp-oauth', state],
    mcpServers: (workspace: Id) =>
      answer<typeof mcpServersApi.list>('integrations', workspace, 'mcp-servers'),
    // Lies below `mcpServers`, so the prefix of the server list takes in the tools of each server.
    mcpTools: (workspace: Id, server: Id) =>
      answer<typeof mcpServersApi.tools>('integrations', workspace, 'mcp-servers', server, 'tools'),
    mcpOAuthRedirectUri: (workspace: Id) => data<string>('integrations', workspace, 'mcp-oauth-redirect-uri'),
    // Unlike the tools, the shares aren't below 'mcp-servers' and have to be addressed by their
    // own word.
    mcpOAuthShares: (workspace: Id, server: Id) =>
      answer<typeof mcpServersApi.listOAuthShares>('integrations', workspace, 'mcp-oauth-shares', server),
    slackLink: (token: string) => answer<typeof slackApi.getLink>('integrations', 'slack-link', token),
    // This and the triggers have first words of their own: ['integrations', workspace] reaches
    // neither of them.
    connectedActions: (workspace: Id) => ['flow-integration-actions', workspace],
    connectedTriggers: (workspace: Id) => ['flow-integration-triggers', workspace],
  },
  skills: {
    list: (workspace: Id) => answer<typeof workspaceSkillsApi.list>('workspace-skills', workspace),
    // The first word differs from that of `list`, so the key of the list doesn't reach the files
    // of a skill.
    files: (workspace: Id, slug: string) =>
      answer<typeof workspaceSkillsApi.getFiles>('workspace-skill-files', workspace, slug),
  },
  schedules: {
    // Prefix of the whole family: ['schedules', 'w1'] begins the key of each schedule in w1 and of
    // its runs.
    all: (workspace: Id) => answer<typeof schedulesApi.list>('schedules', workspace),
    detail: (workspace: Id, schedule: Id) =>
      answer<typeof schedulesApi.get>('schedules', workspace, schedule),
    runs: (workspace: Id, schedule: Id) =>
      answer<typeof schedulesApi.listRuns>('schedules', workspace, schedule, 'runs'),
  },
  canvases: {
    all: (workspace: Id) => ['canvases', workspace],
    // Prefix of the lists under every filter, without the details, bundles or other parts of
    // single canvases.
    lists: (workspace: Id) => ['canvases', workspace, 'list'],
    // Any falsy filter becomes 'all', so `list('w1')`, `list('w1', null)` and `list('w1', 'all')`
    // share ['canvases', 'w1', 'list', 'all'].
    list: (workspace: Id, filter?: unknown) =>
      answer<typeof canvasesApi.list>('canvases', workspace, 'list', filter || 'all'),
    // Ends in 'detail', so unlike `projects.detail` it is no prefix of the canvas's other parts
    // and can be addressed without them.
    detail: (workspace: Id, canvas: Id) =>
      answer<typeof canvasesApi.get>('canvases', workspace, canvas, 'detail'),
    // Each version has its own entry, so switching between versions doesn't overwrite a bundle.
    bundle: (workspace: Id, canvas: Id, version: unknown) =>
      answer<typeof canvasesApi.bundle>('canvases', workspace, canvas, 'bundle', version),
    versions: (workspace: Id, canvas: Id) => ['canvases', workspace, canvas, 'versions'],
    activity: (workspace: Id, canvas: Id) =>
      answer<typeof canvasesApi.activity>('canvases', workspace, canvas, 'activity'),
    shares: (workspace: Id, canvas: Id) =>
      answer<typeof canvasesApi.listShares>('canvases', workspace, canvas, 'shares'),
  },
  sharedCanvas: {
    // The share token replaces the workspace and the canvas id. This key is also a prefix of the
    // `bundle` below it.
    detail: (token: string) => answer<typeof canvasSharesApi.get>('shared-canvas', token),
    bundle: (token: string) => answer<typeof canvasSharesApi.bundle>('shared-canvas', token, 'bundle'),
  },
  flows: {
    // Because of the closing 'all' this names the list alone; the prefix of everything about flows
    // is ['flows', workspace].
    all: (workspace: Id) => answer<typeof flowApi.list>('flows', workspace, 'all'),
    detail: (workspace: Id, flow: Id) => answer<typeof flowApi.get>('flows', workspace, flow, 'record'),
    // A separate entry for the bare name, beside the full record of `detail`; writing one doesn't
    // change the other.
    name: (workspace: Id, flow: Id) => data<string>('flows', workspace, flow, 'name'),
    runs: (workspace: Id, flow: Id) => answer<typeof flowApi.listRuns>('flows', workspace, flow, 'runs'),
    /** Null as long as nobody has written to the agent. */
    aiThread: (workspace: Id, flow: Id) =>
      data<Awaited<ReturnType<typeof flowApi.aiThread>> | null>('flows', workspace, flow, 'ai-thread'),
    /** The copy that the builder begins with: nothing that happens to the lists may replace what is edited there. */
    opened: (flow: Id) => ['flow', flow],
    // Has the flow id but no workspace, and a first word of its own, so no prefix made of 'flows'
    // reaches it.
    webhook: (flow: Id) => answer<typeof flowApi.getWebhook>('flow-webhook', flow),
  },
  secrets: {
    // A prefix of `records`, though the two hold different shapes: strings here, the endpoint's
    // answer there.
    list: (workspace: Id) => data<string[]>('secrets', workspace),
    records: (workspace: Id) => answer<typeof secretsApi.list>('secrets', workspace, 'records'),
  },
  usage: { stats: (workspace: Id, days: string) => ['usage', workspace, days] },
  audit: {
    pipeline: (workspace: Id) => answer<typeof auditLogsApi.status>('audit', workspace, 'pipeline'),
    // The search text is part of the key, so each text has its own result.
    newest: (workspace: Id, search: string) =>
      answer<typeof auditLogsApi.search>('audit', workspace, 'newest', search),
  },
  approvals: { tasks: (workspace: Id) => answer<typeof tasksApi.list>('approvals', workspace, 'tasks') },
  agent: { activeHosts: (workspace: Id) => ['agent', workspace, 'active-hosts'] },
  search: {
    global: (workspace: Id, query: string, filters: unknown) =>
      answer<typeof searchApi.global>('global-search', workspace, query, filters),
  },
  memory: {
    connectors: (workspace: Id) => data<readonly MemoryConnector[]>('memory', workspace, 'connectors'),
    groups: (workspace: Id) => answer<typeof memoryGroupsApi.list>('memory', workspace, 'groups'),
  },
  pii: {
    reveal: (workspace: Id, joinedTokens: string) =>
      answer<typeof piiApi.reveal>('pii', workspace, 'reveal', joinedTokens),
  },
  notifications: {
    all: (workspace: Id) => ['notifications', workspace],
    // The ids go in as one nested array, not spread, so the key has four elements however many
    // there are.
    details: (workspace: Id, ids: readonly string[]) =>
      data<ReadonlyMap<string, InboxItemDetails>>('notifications', workspace, 'details', ids),
    item: (workspace: Id, notification: Id) =>
      data<InboxItemDetails>('notifications', workspace, 'item', notification),
    // Outside the prefix ['notifications', workspace], so what is done to the notifications leaves
    // the preferences alone.
    preferences: (workspace: Id) => ['notification-preferences', workspace],
    /** How the user is known to the inbox service. It stays when the notifications are read anew. */
    session: (workspace: Id, user: Id) => ['inbox-session', workspace, user],
  },
  jams: {
    active: (workspace: Id) => answer<typeof jamsApi.listActive>('jams', workspace, 'active'),
    /** The call of one conversation, if there is one. */
    running: (workspace: Id, kind: Jam['anchor_type'], id: Id): KeyOf<{ jam: Jam | null }> => [
      'jams',
      workspace,
      'running',
      kind,
      id,
    ],
    requests: (workspace: Id, jam: string) =>
      answer<typeof jamsApi.listJoinRequests>('jams', workspace, 'requests', jam),
    transcript: (workspace: Id, jam: string) =>
      answer<typeof jamsApi.getTranscript>('jams', workspace, 'transcript', jam),
    // A link is looked up by token before any workspace is given, so 'link' stands in the second
    // place.
    link: (token: string) => answer<typeof jamsApi.resolveLink>('jams', 'link', token),
  },
} satisfies Record<string, Record<string, (...parts: never[]) => QueryKey>>

/** Empty or absent while it isn't known yet; such a query stays disabled. */
type Id = string | null | undefined
