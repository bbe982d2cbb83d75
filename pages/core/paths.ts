/**
 * The path of every screen. On the desktop the current path lives in the URL's fragment, in a browser it is
 * the URL's path; the texts are the same. The host's menu and tray open some of these paths by name.
 */
export const ROUTES = {
  LOGIN: '/login',
  LOGOUT: '/logout',
  REGISTER: '/register',
  RESET_PASSWORD: '/reset-password',
  INVITE: '/invite',
  SELECT_WORKSPACE: '/select-workspace',
  OAUTH_CONSENT: '/oauth/consent',
  AUTH_CALLBACK: '/auth/callback',
  DESKTOP_AUTH: '/auth/desktop',
  ONBOARDING: '/onboarding',
  ONBOARDING_CREATE_ORG: '/onboarding/create-org',
  ONBOARDING_ROLE: '/onboarding/role',
  ONBOARDING_SOURCE: '/onboarding/source',
  ONBOARDING_GOALS: '/onboarding/goals',
  ONBOARDING_INVITE: '/onboarding/invite',
  DASHBOARD: '/',
  LEGACY_AGENTS: '/agents',
  LEGACY_DISCUSS: '/discuss',
  USERS: '/settings/team-members',
  SETTINGS_GROUPS: '/settings/groups',
  SETTINGS: '/settings',
  INTEGRATIONS: '/app/integrations',
  SLACK_LINK: '/app/slack/link/:token',
  SLACK_CALLBACK: '/app/integrations/slack/callback',
  MCP_OAUTH_CALLBACK: '/app/integrations/mcp/callback',
  MESSAGING: '/p/:projectId/:threadId',
  SECRETS: '/settings/secrets',
  APPROVALS: '/approvals',
  NOTIFICATIONS: '/notifications',
  COMPANY_MEMORY: '/company-memory',
  LOGS: '/logs',
  FLOWS: '/flows',
  FLOW_BUILDER: '/flows/:flowId',
  CANVASES: '/canvas',
  CANVAS: '/canvas/:canvasId',
  CANVAS_VIEW: '/canvas/:canvasId/view',
  LEGACY_CANVASES: '/artifacts',
  LEGACY_CANVAS: '/artifacts/:canvasId',
  SHARED_CANVAS: '/shared/apps/:token',
  SCHEDULES: '/schedules',
  SKILLS: '/skills',
  BROWSERS: '/browsers',
  BROWSER_PROFILE: '/browsers/:profileId',
  THREAD_CHAT: '/threads/:threadId',
  GETTING_STARTED: '/getting-started',
  NEW_TOPIC: '/topics/new',
  TOPIC_CHAT: '/topics/:topicId',
  DM_CHAT: '/dms/:dmId',
  TOPIC_JAM: '/jam/topics/:topicId',
  TOPIC_JAM_CALL: '/jam/topics/:topicId/call',
  DM_JAM: '/jam/dms/:dmId',
  DM_JAM_CALL: '/jam/dms/:dmId/call',
  JAM_LINK: '/j/:token',
  JAM_MINI: '/jam/mini',
  PROJECT_THREAD: '/p/:projectId/:threadId',
} as const

const ROUTE_GROUPS = {
  PUBLIC: [
    ROUTES.LOGIN,
    ROUTES.LOGOUT,
    ROUTES.REGISTER,
    ROUTES.RESET_PASSWORD,
    ROUTES.INVITE,
    ROUTES.AUTH_CALLBACK,
    ROUTES.DESKTOP_AUTH,
    ROUTES.SHARED_CANVAS,
  ],
  AUTH: [ROUTES.LOGIN, ROUTES.REGISTER, ROUTES.AUTH_CALLBACK],
  SELECT_WORKSPACE: [ROUTES.SELECT_WORKSPACE],
  ONBOARDING: [
    ROUTES.ONBOARDING,
    ROUTES.ONBOARDING_CREATE_ORG,
    ROUTES.ONBOARDING_ROLE,
    ROUTES.ONBOARDING_SOURCE,
    ROUTES.ONBOARDING_GOALS,
    ROUTES.ONBOARDING_INVITE,
  ],
  DASHBOARD: [
    ROUTES.DASHBOARD,
    ROUTES.GETTING_STARTED,
    ROUTES.USERS,
    ROUTES.INTEGRATIONS,
    ROUTES.MESSAGING,
    ROUTES.SECRETS,
    ROUTES.APPROVALS,
    ROUTES.NOTIFICATIONS,
    ROUTES.COMPANY_MEMORY,
    ROUTES.LOGS,
    ROUTES.FLOWS,
    ROUTES.CANVASES,
    ROUTES.SCHEDULES,
    ROUTES.SKILLS,
    ROUTES.BROWSERS,
    ROUTES.BROWSER_PROFILE,
    ROUTES.THREAD_CHAT,
    ROUTES.TOPIC_CHAT,
    ROUTES.DM_CHAT,
    ROUTES.PROJECT_THREAD,
    ROUTES.SETTINGS,
  ],
} as const satisfies Record<string, readonly string[]>

/** Sections that have a page of their own beside the home screen; the shell hides its sidebar there. */
const STANDALONE_SECTION_PATHS = [ROUTES.FLOWS, ROUTES.SCHEDULES, ROUTES.INTEGRATIONS, ROUTES.SKILLS] as const

export const projectThreadPath = (projectId: string, threadId: string): string =>
  `/p/${projectId}/${threadId}`

interface FlowRunsOptions {
  /** Opens this run. */
  runId?: string
}

/** With options, even empty ones, the builder opens at the flow's runs. */
export function flowBuilderPath(flowId: string, runs?: FlowRunsOptions): string {
  const path = `${ROUTES.FLOWS}/${encodeURIComponent(flowId)}`
  if (!runs) return path
  return `${path}?panel=history${runs.runId ? `&run=${encodeURIComponent(runs.runId)}` : ''}`
}

const COMPANY_PARAMETER = 'company='

/** The path of a page in that workspace: whoever opens it gets there, whichever workspace is active. */
export const pathInCompany = (path: string, companyId: string | null | undefined): string =>
  companyId
    ? `${path}${path.includes('?') ? '&' : '?'}${COMPANY_PARAMETER}${encodeURIComponent(companyId)}`
    : path

/** Takes the workspace out of an address's query. */
export function parseCompany(search: string): { companyId: string | null; search: string } {
  const companyId = new URLSearchParams(search).get('company') || null
  const others = search
    .slice(1)
    .split('&')
    .filter((part) => part !== '' && !part.startsWith(COMPANY_PARAMETER))
  return { companyId, search: others.length > 0 ? `?${others.join('&')}` : '' }
}

export const canvasPath = (canvasId: string): string => `/canvas/${encodeURIComponent(canvasId)}`

export const canvasViewPath = (canvasId: string, companyId: string): string =>
  pathInCompany(`${canvasPath(canvasId)}/view`, companyId)

export interface MessageLinkTarget {
  kind: 'topic' | 'thread' | 'dm'
  id: string
}

/** "/topics/…", "/threads/…" or "/dms/…". */
export const conversationPath = ({ kind, id }: MessageLinkTarget): string => `/${kind}s/${id}`

/** Opens the conversation at one message. */
export const messageLinkPath = (target: MessageLinkTarget, messageId: string): string =>
  `${conversationPath(target)}?messageId=${messageId}`

/** Whether the path is the pattern's own or lies below it; a ":name" segment stands for any one segment. */
const isAtOrBelow = (path: string, pattern: string): boolean => {
  if (pattern === '/') return path === '/'
  const segments = path.split('/')
  return pattern
    .split('/')
    .every((expected, at) => (expected.startsWith(':') ? Boolean(segments[at]) : segments[at] === expected))
}

export const isInRouteGroup = (path: string, group: keyof typeof ROUTE_GROUPS): boolean =>
  ROUTE_GROUPS[group].some((pattern) => isAtOrBelow(path, pattern))

export const projectIdFromPath = (path: string): string | null => /^\/p\/([^/]+)/.exec(path)?.[1] ?? null

export const isProjectThreadPath = (path: string): boolean => /^\/p\/[^/]+\/[^/]+$/.test(path)

/** Calls have windows of their own. */
export const isCallPath = (path: string): boolean => path.startsWith('/jam/')

export const isOnboardingPath = (path: string): boolean => path.startsWith(ROUTES.ONBOARDING)

const isConversationPath = (path: string): boolean => /^\/(threads|topics|dms)\//.test(path)

/** The shell keeps its Home entry marked on these. */
export const isHomeSectionPath = (path: string): boolean =>
  path === ROUTES.DASHBOARD ||
  path === ROUTES.GETTING_STARTED ||
  path.startsWith('/p/') ||
  isConversationPath(path)

export const isStandaloneSectionPath = (path: string): boolean =>
  STANDALONE_SECTION_PATHS.some((section) => isAtOrBelow(path, section))

/** Pages that scroll inside themselves, so the shell's content area must not. */
export const isFullHeightPagePath = (path: string): boolean =>
  path === ROUTES.DASHBOARD ||
  path === ROUTES.SCHEDULES ||
  /^\/flows\/[^/]/.test(path) ||
  isProjectThreadPath(path) ||
  isConversationPath(path)
