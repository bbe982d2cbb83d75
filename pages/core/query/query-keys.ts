/**
 * The keys of all cached server reads. A key's first word is its resource; where data belongs to a workspace,
 * the workspace id stands second. So [word, workspace id] names everything of that word in that workspace, and
 * each further element narrows it down: an entity, then a part of it.
 */
export const queryKeys = {
  account: {
    /** With its workspaces. The account provider keeps it, not the cache. */
    user: () => ['account', 'user'],
    security: () => ['account', 'security'],
  },
  oauth: {
    grants: () => ['oauth', 'grants'],
    consent: (clientId: string, redirectUri: string) => ['oauth', 'consent', clientId, redirectUri],
  },
  projects: {
    all: (workspace: Id) => ['projects', workspace],
    detail: (workspace: Id, project: Id) => ['projects', workspace, project],
    members: (workspace: Id, project: Id) => ['projects', workspace, project, 'members'],
    threads: (workspace: Id, project: Id) => ['projects', workspace, project, 'threads'],
    thread: (workspace: Id, thread: Id) => ['projects', workspace, 'thread', thread],
    mode: (workspace: Id, project: Id) => ['projects', workspace, project, 'mode'],
    instructions: (workspace: Id, project: Id) => ['projects', workspace, project, 'instructions'],
    gitSessions: (workspace: Id, project: Id) => ['projects', workspace, project, 'git-sessions'],
    toolsProfile: (workspace: Id, project: Id) => ['projects', workspace, project, 'tools-profile'],
    files: (workspace: Id, project: Id) => ['projects', workspace, project, 'files'],
    fileUrl: (workspace: Id, project: Id, path: string, revision: string | number | null | undefined) => [
      'projects',
      workspace,
      project,
      'files',
      'url',
      path,
      revision,
    ],
  },
  org: {
    users: (workspace: Id) => ['org', workspace, 'users'],
    groups: (workspace: Id) => ['org', workspace, 'groups'],
    groupUsage: (workspace: Id, group: Id) => ['org', workspace, 'groups', group, 'usage'],
    invites: (workspace: Id) => ['org', workspace, 'invites'],
    invitation: (token: string) => ['invitation', token],
  },
  discuss: {
    topics: (workspace: Id) => ['topics', workspace],
    topic: (workspace: Id, topic: Id) => ['topics', workspace, topic],
    topicNotificationPrefs: (workspace: Id) => ['topic-notification-prefs', workspace],
    dms: (workspace: Id) => ['dms', workspace],
    members: (workspace: Id, kind: string, conversation: Id) => [
      'conversation-members',
      workspace,
      kind,
      conversation,
    ],
    dm: (workspace: Id, dm: Id) => ['dms', workspace, dm],
    allWebhooks: (workspace: Id) => ['webhooks', workspace],
    webhooks: (workspace: Id, topic: Id) => ['webhooks', workspace, 'topic', topic],
    discussions: (workspace: Id, thread: Id) => ['discussions', workspace, 'thread', thread],
    discussion: (workspace: Id, message: Id) => ['discussions', workspace, 'message', message],
    conversationAccess: (workspace: Id, kind: string, conversation: Id) => [
      'conversation-access',
      workspace,
      kind,
      conversation,
    ],
  },
  messages: {
    subagents: (workspace: Id, message: Id) => ['messages', workspace, message, 'subagents'],
    preview: (workspace: Id, message: Id) => ['messages', workspace, message, 'preview'],
  },
  integrations: {
    catalog: () => ['integrations', 'catalog'],
    mine: (workspace: Id) => ['integrations', workspace, 'mine'],
    connections: (workspace: Id) => ['integrations', workspace, 'connections'],
    connection: (workspace: Id, connection: Id) => ['integrations', workspace, 'connection', connection],
    accessRequests: (workspace: Id) => ['integrations', workspace, 'access-requests'],
    connectionAccessRequests: (workspace: Id, connection: Id) => [
      'integrations',
      workspace,
      'access-requests',
      connection,
    ],
    actions: (workspace: Id, provider: string) => ['integrations', workspace, 'actions', provider],
    slack: (workspace: Id) => ['integrations', workspace, 'slack'],
    slackInstall: (workspace: Id, variant: string) => ['integrations', workspace, 'slack-install', variant],
    mcpOAuthComplete: (workspace: Id, state: string) => ['integrations', workspace, 'mcp-oauth', state],
    mcpServers: (workspace: Id) => ['integrations', workspace, 'mcp-servers'],
    mcpTools: (workspace: Id, server: Id) => ['integrations', workspace, 'mcp-servers', server, 'tools'],
    mcpOAuthRedirectUri: (workspace: Id) => ['integrations', workspace, 'mcp-oauth-redirect-uri'],
    mcpOAuthShares: (workspace: Id, server: Id) => ['integrations', workspace, 'mcp-oauth-shares', server],
    slackLink: (token: string) => ['integrations', 'slack-link', token],
    connectedActions: (workspace: Id) => ['flow-integration-actions', workspace],
    connectedTriggers: (workspace: Id) => ['flow-integration-triggers', workspace],
  },
  skills: {
    list: (workspace: Id) => ['workspace-skills', workspace],
    files: (workspace: Id, slug: string) => ['workspace-skill-files', workspace, slug],
  },
  schedules: {
    all: (workspace: Id) => ['schedules', workspace],
    detail: (workspace: Id, schedule: Id) => ['schedules', workspace, schedule],
    runs: (workspace: Id, schedule: Id) => ['schedules', workspace, schedule, 'runs'],
  },
  canvases: {
    all: (workspace: Id) => ['canvases', workspace],
    lists: (workspace: Id) => ['canvases', workspace, 'list'],
    list: (workspace: Id, filter?: unknown) => ['canvases', workspace, 'list', filter || 'all'],
    detail: (workspace: Id, canvas: Id) => ['canvases', workspace, canvas],
    bundle: (workspace: Id, canvas: Id, version: unknown) => [
      'canvases',
      workspace,
      canvas,
      'bundle',
      version,
    ],
    versions: (workspace: Id, canvas: Id) => ['canvases', workspace, canvas, 'versions'],
    activity: (workspace: Id, canvas: Id) => ['canvases', workspace, canvas, 'activity'],
    shares: (workspace: Id, canvas: Id) => ['canvases', workspace, canvas, 'shares'],
  },
  sharedCanvas: {
    detail: (token: string) => ['shared-canvas', token],
    bundle: (token: string) => ['shared-canvas', token, 'bundle'],
  },
  flows: {
    all: (workspace: Id) => ['flows', workspace],
    detail: (workspace: Id, flow: Id) => ['flows', workspace, flow],
    runs: (workspace: Id, flow: Id) => ['flows', workspace, flow, 'runs'],
    aiThread: (workspace: Id, flow: Id) => ['flows', workspace, flow, 'ai-thread'],
    /** The copy that the builder begins with: nothing that happens to the lists may replace what is edited there. */
    opened: (flow: Id) => ['flow', flow],
    webhook: (flow: Id) => ['flow-webhook', flow],
  },
  secrets: {
    list: (workspace: Id) => ['secrets', workspace],
    records: (workspace: Id) => ['secrets', workspace, 'records'],
  },
  usage: { stats: (workspace: Id, days: string) => ['usage', workspace, days] },
  audit: { pipeline: (workspace: Id) => ['audit', workspace, 'pipeline'] },
  approvals: { tasks: (workspace: Id) => ['approvals', workspace, 'tasks'] },
  agent: { activeHosts: (workspace: Id) => ['agent', workspace, 'active-hosts'] },
  search: {
    global: (workspace: Id, query: string, filters: unknown) => ['global-search', workspace, query, filters],
  },
  memory: {
    connectors: (workspace: Id) => ['memory', workspace, 'connectors'],
    groups: (workspace: Id) => ['memory', workspace, 'groups'],
  },
  pii: {
    reveal: (workspace: Id, joinedTokens: string) => ['pii', workspace, 'reveal', joinedTokens],
  },
  notifications: {
    all: (workspace: Id) => ['notifications', workspace],
    details: (workspace: Id, ids: readonly string[]) => ['notifications', workspace, 'details', ids],
    item: (workspace: Id, notification: Id) => ['notifications', workspace, 'item', notification],
    preferences: (workspace: Id) => ['notification-preferences', workspace],
    /** How the user is known to the inbox service. It stays when the notifications are read anew. */
    session: (workspace: Id, user: Id) => ['inbox-session', workspace, user],
  },
  jams: {
    active: (workspace: Id) => ['jams', workspace, 'active'],
    link: (token: string) => ['jams', 'link', token],
  },
} satisfies Record<string, Record<string, (...parts: never[]) => unknown[]>>

/** Empty or absent while it isn't known yet; such a query stays disabled. */
type Id = string | null | undefined
