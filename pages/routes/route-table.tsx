/**
 * Every path and its page. Only the pages of signing in load with the application; every other one is fetched
 * when its route first shows. A path that is not here shows an empty area.
 */
import type { ComponentType, ReactNode } from 'react'
import { Navigate, type RouteObject } from 'react-router'
import { AuthCallbackPage } from '@/auth/auth-callback-page'
import { DesktopSignIn } from '@/auth/desktop-sign-in'
import { LoginPage } from '@/auth/login-page'
import { LogoutPage } from '@/auth/logout-page'
import { later } from '@/ui/later'
import { ROUTES } from '@/core/paths'
import { CompanyParamSwitch, RequireAppAccess, RequireAuth } from './guards'
import { LegacyCanvasRedirect, LegacySettingsTabRedirect, SecretsRedirect } from './route-elements'

/**
 * Name is inferred from the text and must be a key of the loaded module, so a misspelt export
 * fails in the type check and not when the route opens. Each import() below is written out with a
 * literal path, which lets a bundler give the page a chunk of its own.
 */
const page = <Name extends string, Props extends object>(
  load: () => Promise<Record<Name, ComponentType<Props>>>,
  name: Name,
) => later(load, name, { isExpected: false })

/** Comes next after many a sign-in, and stands beside the shell. */
export const SelectWorkspacePage = later(() => import('@/auth/select-workspace-page'), 'SelectWorkspacePage')
/**
 * None of the pages from here to InviteTeam is a child of the layout route, so they are drawn
 * without the shell and don't cause its code to be fetched.
 */
const Register = page(() => import('@/auth/register'), 'Register')
const DesktopAuth = page(() => import('@/auth/desktop-auth'), 'DesktopAuth')
const InviteLanding = page(() => import('@/auth/invite-landing'), 'InviteLanding')
const ResetPassword = page(() => import('@/auth/reset-password'), 'ResetPassword')
const OAuthConsent = page(() => import('@/auth/oauth-consent'), 'OAuthConsent')
const OrgCheck = page(() => import('@/auth/onboarding/org-check'), 'OrgCheck')
const CreateOrg = page(() => import('@/auth/onboarding/create-org'), 'CreateOrg')
/**
 * RoleSelect and HowHeard come from one module: whoever has opened the first has the code of the
 * second too.
 */
const RoleSelect = page(() => import('@/auth/onboarding/one-answer-steps'), 'RoleSelect')
const HowHeard = page(() => import('@/auth/onboarding/one-answer-steps'), 'HowHeard')
const Goals = page(() => import('@/auth/onboarding/goals'), 'Goals')
const InviteTeam = page(() => import('@/auth/onboarding/invite-team'), 'InviteTeam')

/**
 * Wraps Dashboard in the layout route, so every page of the workspace needs both of them before it
 * can show.
 */
const NovuNotificationProvider = page(
  () => import('@/notifications/novu-notification-provider'),
  'NovuNotificationProvider',
)
const Dashboard = page(() => import('@/shell/dashboard'), 'Dashboard')
/**
 * The page at the root path, drawn inside Dashboard. fetchShell takes it along for that path
 * alone; for another one the third entry is false, which Promise.all passes through like a settled
 * value.
 */
const DashboardHome = page(() => import('@/shell/home/dashboard-home'), 'DashboardHome')
/** For whoever knows that the shell will show before its route does. */
export const fetchShell = (path: string) =>
  Promise.all([
    NovuNotificationProvider.fetch(),
    Dashboard.fetch(),
    path === ROUTES.DASHBOARD && DashboardHome.fetch(),
  ])

const GettingStartedPage = page(() => import('@/shell/getting-started-page'), 'GettingStartedPage')
const CompanyMemory = page(() => import('@/shell/company-memory'), 'CompanyMemory')
const Notifications = page(() => import('@/notifications/notifications'), 'Notifications')
/**
 * Goes to `later` directly, as do the two chats below: `page` fixes its options and has no way to
 * pass hasField.
 */
const ProjectThread = later(() => import('@/conversations/project-thread'), 'ProjectThread', {
  hasField: true,
})
/**
 * Stands on two routes, THREAD_CHAT and TOPIC_CHAT, so it has to cope with the parameters of
 * either pattern.
 */
const ThreadChat = later(() => import('@/conversations/topics/conversation-page'), 'ThreadChat', {
  hasField: true,
})
const DmChat = later(() => import('@/conversations/dms/dm-page'), 'DmChat', { hasField: true })
const NewTopicRoute = page(() => import('@/conversations/new-topic-route'), 'NewTopicRoute')
const Approvals = page(() => import('@/conversations/approvals'), 'Approvals')
const SettingsPage = page(() => import('@/settings/settings-page'), 'SettingsPage')
/**
 * Has no route of its own. It is handed to SettingsPage as a prop, and so its code stays apart
 * from that of the settings.
 */
const NotificationsTab = page(() => import('@/notifications/notifications-tab'), 'NotificationsTab')
const Logging = page(() => import('@/settings/logging'), 'Logging')
const Integrations = page(() => import('@/integrations/integrations'), 'Integrations')
const SlackLink = page(() => import('@/integrations/slack/slack-link'), 'SlackLink')
/**
 * This path and that of McpOAuthCallback are the two for which desktopOAuthReturnUrl can give a
 * deep link. A flow that began in the browser is finished by these pages.
 */
const SlackCallback = page(() => import('@/integrations/slack/slack-callback'), 'SlackCallback')
const McpOAuthCallback = page(() => import('@/integrations/mcp/mcp-oauth-callback'), 'McpOAuthCallback')
const Skills = page(() => import('@/skills/skills'), 'Skills')
/**
 * SkillDetail and EditSkillPage each stand on two patterns, one with a category and a name, the
 * other with a single slug.
 */
const SkillDetail = page(() => import('@/skills/skill-detail'), 'SkillDetail')
const EditSkillPage = page(() => import('@/skills/edit-skill-page'), 'EditSkillPage')
const Flows = page(() => import('@/flows/flows'), 'Flows')
const FlowBuilderPage = page(() => import('@/flows/flow-builder-page'), 'FlowBuilderPage')
const Schedules = page(() => import('@/schedules/schedules'), 'Schedules')
const CanvasesPage = page(() => import('@/canvas/canvases-page'), 'CanvasesPage')
const CanvasPage = page(() => import('@/canvas/canvas-page'), 'CanvasPage')
const CanvasViewPage = page(() => import('@/canvas/canvas-view-page'), 'CanvasViewPage')
const SharedCanvasPage = page(() => import('@/canvas/shared-canvas-page'), 'SharedCanvasPage')
/**
 * Used twice on one route: as the page itself, and with isGuest for signed-in people who don't
 * belong to the workspace that the address names.
 */
const JamLinkPage = page(() => import('@/jam/jam-link-page'), 'JamLinkPage')
const JamPopupPage = page(() => import('@/jam/jam-popup-page'), 'JamPopupPage')
const IncomingJamCallPopup = page(() => import('@/jam/incoming-jam-call-popup'), 'IncomingJamCallPopup')
const JamMiniWindow = page(() => import('@/jam/jam-mini-window'), 'JamMiniWindow')

/** Paths are texts of this application, so their case counts. */
const at = (path: string, element: ReactNode): RouteObject => ({ path, element, caseSensitive: true })
/**
 * The target is fixed, so a query on the old address is dropped: /dashboard?a=1 leads to the plain
 * root path. A path that must carry something over needs an element of its own, as SecretsRedirect
 * is.
 */
const redirect = (path: string, to: string) => at(path, <Navigate replace to={to} />)
/**
 * Asks for an account but for no workspace. The workspace choice is among these pages, and
 * RequireAppAccess sends people there who have none active; behind that same guard they could be
 * sent on again instead of seeing the page.
 */
const signedIn = (path: string, element: ReactNode) => at(path, <RequireAuth>{element}</RequireAuth>)
/**
 * The order matters. While the user is being moved to the workspace in the address, the switch
 * renders a waiting state in place of its children, so the access check doesn't decide by the
 * workspace that is being left. Somebody who is signed out passes the switch with the whole query,
 * and the sign-in link can keep the `company` parameter.
 */
const InWorkspace = ({ children }: { children: ReactNode }) => (
  <CompanyParamSwitch>
    <RequireAppAccess>{children}</RequireAppAccess>
  </CompanyParamSwitch>
)
/**
 * For a single page outside the shell. The pages in workspacePages share one InWorkspace on their
 * layout route instead, and so don't need a guard each.
 */
const inWorkspace = (path: string, element: ReactNode) => at(path, <InWorkspace>{element}</InWorkspace>)

/** The workspace's layout stays in place while the user moves between these. */
const workspacePages: RouteObject[] = [
  redirect('/dashboard', ROUTES.DASHBOARD),
  at(ROUTES.DASHBOARD, <DashboardHome />),
  redirect(ROUTES.LEGACY_AGENTS, ROUTES.DASHBOARD),
  redirect(ROUTES.LEGACY_DISCUSS, ROUTES.DASHBOARD),
  redirect('/users', ROUTES.USERS),
  redirect(ROUTES.SETTINGS, '/settings/account'),
  redirect('/settings/workspace', '/settings/workspace-details'),
  at('/settings/:tab', <SettingsPage notifications={<NotificationsTab />} />),
  redirect('/preferences', '/settings/account'),
  at('/preferences/:tab', <LegacySettingsTabRedirect />),
  redirect('/workspace-settings', '/settings/workspace-details'),
  at('/workspace-settings/:tab', <LegacySettingsTabRedirect />),
  at(ROUTES.INTEGRATIONS, <Integrations />),
  at(ROUTES.SLACK_LINK, <SlackLink />),
  at(ROUTES.SLACK_CALLBACK, <SlackCallback />),
  at(ROUTES.MCP_OAUTH_CALLBACK, <McpOAuthCallback />),
  at('/secrets', <SecretsRedirect />),
  at(ROUTES.PROJECT_THREAD, <ProjectThread />),
  at(ROUTES.THREAD_CHAT, <ThreadChat />),
  at(ROUTES.NOTIFICATIONS, <Notifications />),
  at('/notifications/:notificationId', <Notifications />),
  at(ROUTES.NEW_TOPIC, <NewTopicRoute />),
  at(ROUTES.GETTING_STARTED, <GettingStartedPage />),
  at(ROUTES.TOPIC_CHAT, <ThreadChat />),
  at(ROUTES.DM_CHAT, <DmChat />),
  at(ROUTES.APPROVALS, <Approvals />),
  at(ROUTES.COMPANY_MEMORY, <CompanyMemory />),
  at(ROUTES.LOGS, <Logging />),
  at(ROUTES.FLOWS, <Flows />),
  at(ROUTES.FLOW_BUILDER, <FlowBuilderPage />),
  at(ROUTES.CANVASES, <CanvasesPage />),
  at(ROUTES.CANVAS, <CanvasPage />),
  at(ROUTES.SCHEDULES, <Schedules />),
  at(ROUTES.SKILLS, <Skills />),
  at('/skills/:category/:name/edit', <EditSkillPage />),
  at('/skills/:skillSlug/edit', <EditSkillPage />),
  at('/skills/:category/:name', <SkillDetail />),
  at('/skills/:skillSlug', <SkillDetail />),
]

/**
 * The order of the entries doesn't decide between patterns of different shape: React Router ranks
 * them, so /topics/new wins over /topics/:topicId wherever it stands. The layout route has no path
 * and matches just together with one of its children. The former canvas paths need no guard, as
 * they merely lead to routes that have one. On the desktop, sign-in and registration show the same
 * element.
 */
export const routeTable = (onDesktop: boolean): RouteObject[] => [
  at(ROUTES.LOGIN, onDesktop ? <DesktopSignIn /> : <LoginPage />),
  at(ROUTES.LOGOUT, <LogoutPage />),
  at(ROUTES.REGISTER, onDesktop ? <DesktopSignIn /> : <Register />),
  at(ROUTES.DESKTOP_AUTH, <DesktopAuth />),
  at(ROUTES.INVITE, <InviteLanding />),
  at(ROUTES.RESET_PASSWORD, <ResetPassword />),
  at(ROUTES.AUTH_CALLBACK, <AuthCallbackPage />),
  at(ROUTES.SHARED_CANVAS, <SharedCanvasPage />),
  at(
    ROUTES.JAM_LINK,
    <CompanyParamSwitch outside={<JamLinkPage isGuest />}>
      <JamLinkPage />
    </CompanyParamSwitch>,
  ),
  signedIn(ROUTES.SELECT_WORKSPACE, <SelectWorkspacePage />),
  signedIn(ROUTES.OAUTH_CONSENT, <OAuthConsent />),
  signedIn(ROUTES.ONBOARDING, <OrgCheck />),
  signedIn(ROUTES.ONBOARDING_CREATE_ORG, <CreateOrg />),
  signedIn(ROUTES.ONBOARDING_ROLE, <RoleSelect />),
  signedIn(ROUTES.ONBOARDING_SOURCE, <HowHeard />),
  signedIn(ROUTES.ONBOARDING_GOALS, <Goals />),
  signedIn(ROUTES.ONBOARDING_INVITE, <InviteTeam />),
  inWorkspace(ROUTES.CANVAS_VIEW, <CanvasViewPage />),
  at(ROUTES.LEGACY_CANVASES, <LegacyCanvasRedirect />),
  at(ROUTES.LEGACY_CANVAS, <LegacyCanvasRedirect />),
  {
    element: (
      <InWorkspace>
        <NovuNotificationProvider>
          <Dashboard />
        </NovuNotificationProvider>
      </InWorkspace>
    ),
    children: workspacePages,
  },
  inWorkspace(ROUTES.TOPIC_JAM, <JamPopupPage anchorType="topic" />),
  inWorkspace(ROUTES.TOPIC_JAM_CALL, <IncomingJamCallPopup anchorType="topic" />),
  inWorkspace(ROUTES.DM_JAM, <JamPopupPage anchorType="dm" />),
  inWorkspace(ROUTES.DM_JAM_CALL, <IncomingJamCallPopup anchorType="dm" />),
  at(ROUTES.JAM_MINI, <JamMiniWindow />),
]
