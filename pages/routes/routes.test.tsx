// @vitest-environment happy-dom
import { act, cleanup, render, renderHook, screen } from '@testing-library/react'
import { Suspense } from 'react'
import { flushSync } from 'react-dom'
import { Link, matchRoutes, MemoryRouter, useLocation, useNavigate, useRoutes } from 'react-router'
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { AuthContext, type AuthContextValue } from '@/core/accounts/auth-provider'
import { saveKnownAccount } from '@/core/accounts/known-accounts'
import {
  clearSigningInMarker,
  hasSigningInMarker,
  setSigningInMarker,
} from '@/core/accounts/signing-in-marker'
import { saveOnboardingResume } from '@/core/onboarding-resume'
import { ROUTES } from '@/core/paths'
import { saveLastThreadId } from '@/core/threads'
import { ThemeModeProvider } from '@/core/theme/theme-mode'
import { TooltipProvider } from '@/ui/tooltip'
import { useShownLocation } from './app-routes-view'
import { CompanyParamSwitch, RequireAppAccess, RequireAuth } from './guards'
import { reportedPath } from './route-change-reporter'
import { routeTable } from './route-table'

/** The shell has tests of its own; here it is only the place of its pages, which need more of it to be drawn. */
vi.mock('@/shell/dashboard', async () => ({ Dashboard: (await import('react-router')).Outlet }))
// The tests of the table look at the address, so these pages may draw nothing. A factory stands
// for its whole module: an export that it doesn't name is missing for whoever imports it.
vi.mock('@/shell/home/dashboard-home', () => ({ DashboardHome: () => null }))
vi.mock('@/settings/settings-page', () => ({ SettingsPage: () => null }))
vi.mock('@/conversations/agent-chat', () => ({ AgentChat: () => null }))

/**
 * Lets a test name just the facts it is about. `at` casts them to the full value, so a field that
 * a component reads and the test leaves out is undefined at run time, without a word from the
 * compiler.
 */
type Facts = Partial<AuthContextValue>

const company = (id: string, deactivated = false) =>
  ({ company_id: id, deactivated }) as AuthContextValue['workspaces'][number]

const signedOut: Facts = {
  isLoading: false,
  isAuthenticated: false,
  accountSessions: [],
  workspaces: [],
  activeWorkspaceId: null,
}
/**
 * The plain case: onboarded, with one workspace, which is active. Tests spread it and change the
 * fact in question.
 */
const member: Facts = {
  isLoading: false,
  isAuthenticated: true,
  isSuperAdmin: false,
  isSwitchingWorkspace: false,
  dbUser: { id: 'ada' } as AuthContextValue['dbUser'],
  company: null,
  workspaces: [company('w1')],
  activeWorkspaceId: 'w1',
  onboardingStatus: { onboarding_completed: true, is_org_creator: false },
}

/**
 * Prints the location of the memory router, which is separate from window.location. It stands
 * outside the guards, so it still shows a `company` parameter that CompanyParamSwitch hides from
 * the page.
 */
function Address() {
  const { pathname, search } = useLocation()
  return <address>{pathname + search}</address>
}
const address = () => document.querySelector('address')?.textContent

/**
 * MemoryRouter reads initialEntries when it mounts. Rendering this again with other facts
 * therefore changes the account and leaves the user where they are.
 */
const at = (path: string, facts: Facts, page: React.ReactNode) => (
  <AuthContext value={facts as AuthContextValue}>
    <MemoryRouter initialEntries={[path]}>
      <Address />
      <ThemeModeProvider>
        <TooltipProvider>
          <Suspense>{page}</Suspense>
        </TooltipProvider>
      </ThemeModeProvider>
    </MemoryRouter>
  </AuthContext>
)
const show = (...page: Parameters<typeof at>) => render(at(...page))

// Sessions and records that one test has saved could otherwise change the redirects of the next.
beforeEach(() => {
  localStorage.clear()
  sessionStorage.clear()
  clearSigningInMarker()
})
// address() takes the first match in the document, so a tree left over from an earlier test would
// answer for the current one.
afterEach(cleanup)

it('shows the page before until one outside of the shell is fetched', () => {
  const wrapper = ({ children }: { children: React.ReactNode }) => (
    <MemoryRouter initialEntries={['/topics/1']} useTransitions={false}>
      {children}
    </MemoryRouter>
  )
  const { result } = renderHook(() => ({ navigate: useNavigate(), shown: useShownLocation() }), { wrapper })
  const path = () => result.current.shown.location.pathname
  act(() => {
    // flushSync commits each step at once, so the line below sees the state between the navigation
    // and the deferred work that act finishes at its end. By then the step to /topics/2 shows,
    // while /login is still held back.
    for (const next of ['/topics/2', '/login']) flushSync(() => void result.current.navigate(next))
    expect(path()).toBe('/topics/2')
  })
  expect(path()).toBe('/login')
})

describe('the route table', () => {
  const found = (path: string) => {
    // The last match is the page itself. For /topics/t1 the one before it is the layout route,
    // which has no path to compare.
    const match = matchRoutes(routeTable(false), path)?.at(-1)
    return match ? [match.route.path, match.params] : null
  }

  // A fixed segment wins over a parameter: /skills/x/edit also fits /skills/:category/:name, yet
  // opens the editor. An encoded slash doesn't split a segment, and the parameter arrives decoded,
  // so a%2Fb gives 'a/b'.
  it.each([
    ['/topics/new', '/topics/new', {}],
    ['/topics/t1', '/topics/:topicId', { topicId: 't1' }],
    ['/settings/workspace', '/settings/workspace', {}],
    ['/settings/account', '/settings/:tab', { tab: 'account' }],
    ['/skills/x', '/skills/:skillSlug', { skillSlug: 'x' }],
    ['/skills/a%2Fb', '/skills/:skillSlug', { skillSlug: 'a/b' }],
    ['/skills/x/edit', '/skills/:skillSlug/edit', { skillSlug: 'x' }],
    ['/skills/a/b/edit', '/skills/:category/:name/edit', { category: 'a', name: 'b' }],
    ['/jam/mini', '/jam/mini', {}],
  ])('%s opens %s', (path, pattern, params) => {
    expect(found(path)).toEqual([pattern, params])
  })

  // /Login and /FLOWS differ from real paths in case alone, so they fail here if `at` loses
  // caseSensitive.
  it.each(['/p/a', '/browsers', '/browsers/p1', '/Login', '/FLOWS', '/nowhere'])(
    '%s opens nothing',
    (path) => {
      expect(found(path)).toBeNull()
    },
  )

  it('has a page for every path of the application but those of the browser', () => {
    // Each pattern serves as its own sample address, since ':topicId' is a valid value for the
    // parameter topicId. A new entry in ROUTES without a route thus makes this test fail.
    const missing = Object.values(ROUTES).filter((path) => !found(path))
    expect(missing).toEqual([ROUTES.BROWSERS, ROUTES.BROWSER_PROFILE])
  })

  const Table = () => useRoutes(routeTable(false))

  // The former canvas path is redirected first and meets the guard at its new place. Its %20 is
  // then encoded once more inside `next`, where the percent sign becomes %25: hence c%25201. The
  // last two rows stay where they are, as no guard on them asks for an account.
  it.each([
    ['/select-workspace?invite=abc', '/login?next=%2Fselect-workspace%3Finvite%3Dabc'],
    ['/', '/login'],
    ['/dms/d1', '/login?next=%2Fdms%2Fd1'],
    ['/jam/topics/t1/call', '/login?next=%2Fjam%2Ftopics%2Ft1%2Fcall'],
    ['/artifacts/c%201', '/login?next=%2Fcanvas%2Fc%25201'],
    ['/j/abc', '/j/abc'],
    ['/jam/mini', '/jam/mini'],
  ])('signed out, %s leads to %s', async (path, end) => {
    // The guard redirects in a deferred second render, so act has to finish that work before the
    // address is read.
    await act(async () => show(path, signedOut, <Table />))
    expect(address()).toBe(end)
  })

  it('asks for the account whose session has ended', async () => {
    // The active session's id has to equal the sessionId saved below: that is how the email gets
    // into the sign-in link.
    sessionStorage.setItem('orvel_active_auth_session', 'ada')
    saveKnownAccount({ sessionId: 'ada', email: 'ada@x.org', name: 'Ada', workspaces: [] })
    await act(async () => show('/dms/1?x=2', signedOut, <Table />))
    expect(address()).toBe('/login?ended=1&email=ada%40x.org&next=%2Fdms%2F1%3Fx%3D2')
  })

  it.each([
    ['/dms/1', '/login?next=%2Fdms%2F1%3Fcompany%3Dacme'],
    ['/dms/1?company=b', '/login?next=%2Fdms%2F1%3Fcompany%3Db'],
    ['/', '/login'],
  ])('comes back from the sign-in to %s in its workspace, whoever goes on', async (path, end) => {
    // Plays the browser's address, which the memory router never touches. A path without a
    // workspace takes 'acme' from here, one with its own `company` keeps 'b', and home gets none.
    history.replaceState(null, '', '?company=acme')
    // Runs after a failed expectation too, so 'acme' can't leak into the links of later tests.
    onTestFinished(() => history.replaceState(null, '', '?'))
    await act(async () => show(path, signedOut, <Table />))
    expect(address()).toBe(end)
  })

  it.each([
    ['/dashboard', '/'],
    ['/preferences/workspace', '/settings/workspace-details'],
    ['/preferences/notifications', '/settings/notifications'],
    ['/workspace-settings', '/settings/workspace-details'],
    ['/secrets?tab=a', '/settings/secrets?tab=a'],
    ['/artifacts', '/canvas'],
    ['/artifacts/c%201', '/canvas/c%201'],
    ['/p/x/main', '/p/x/new'],
    ['/p/y/main', '/p/y/t7'],
  ])('signed in, %s leads to %s', async (path, end) => {
    // The last two rows depend on these records: 't7' is opened again for project y, while 'main'
    // for project x leads to a new thread.
    saveLastThreadId('x', 'main')
    saveLastThreadId('y', 't7')
    await act(async () => show(path, member, <Table />))
    // Pages are loaded by import(), so a redirect made by the page itself may come after act has
    // returned.
    await expect.poll(address).toBe(end)
  })
})

describe('guards', () => {
  const inside = () => screen.queryByText('inside') !== null

  // In the first two rows the address stays at /flows: the guard waits and doesn't redirect on
  // facts it lacks. A super administrator passes without an onboarding status, for which a member
  // has to wait.
  it.each<[string, Facts, boolean, string]>([
    ['waits for the account', { ...member, isLoading: true }, false, '/flows'],
    ['waits for the onboarding status', { ...member, onboardingStatus: null }, false, '/flows'],
    [
      'lets a super administrator in',
      { ...member, isSuperAdmin: true, onboardingStatus: null },
      true,
      '/flows',
    ],
    ['lets a member in', member, true, '/flows'],
    ['has a workspace chosen first', { ...member, activeWorkspaceId: null }, false, '/select-workspace'],
  ])('RequireAppAccess %s', (_case, facts, passes, end) => {
    show('/flows', facts, <RequireAppAccess>inside</RequireAppAccess>)
    expect([inside(), address()]).toEqual([passes, end])
  })

  it('does not move the user on when only the resume record changes', () => {
    const creator = { ...member, onboardingStatus: { onboarding_completed: true, is_org_creator: true } }
    const page = (facts: Facts) => at('/', facts, <RequireAppAccess>inside</RequireAppAccess>)
    const { rerender } = render(page(creator))
    saveOnboardingResume('ada', '/onboarding/role?mode=add-workspace', 'w1')
    // The changed fact makes the guard render again but isn't among those its decision depends on,
    // so the new record goes unread. The fresh mount below has no earlier decision, reads the
    // record and leaves the page.
    rerender(page({ ...creator, isSwitchingWorkspace: true }))
    expect(inside()).toBe(true)
    cleanup()
    render(page(creator))
    expect(inside()).toBe(false)
  })

  it('says that a sign-in is completing, and ends that once a page shows', async () => {
    setSigningInMarker()
    // A page that is still waiting doesn't mount the clearer, so the marker outlives this tree.
    const { unmount } = show('/flows', { ...member, isLoading: true }, <RequireAuth>inside</RequireAuth>)
    expect(screen.getByText('Signing you in')).toBeTruthy()
    unmount()
    expect(hasSigningInMarker()).toBe(true)
    show('/flows', member, <RequireAuth>inside</RequireAuth>)
    expect(inside()).toBe(true)
    // The marker goes in an animation frame after the page has shown, hence the poll.
    await expect.poll(hasSigningInMarker).toBe(false)
  })

  describe('a page whose address names a workspace', () => {
    const Inside = () => (
      <p>
        inside, at {useLocation().search} <Link to="/flows?a=1#b">Flows</Link>
      </p>
    )
    // switchWorkspace is a mock and moves nobody: a test plays the finished switch by passing a
    // new activeWorkspaceId to goOn, which keeps the same router and so the same location key.
    const open = (wanted: string, changes: Facts = {}) => {
      const switchWorkspace = vi.fn<AuthContextValue['switchWorkspace']>()
      const facts = {
        ...member,
        workspaces: [company('w1'), company('w2'), company('gone', true)],
        accountSessions: [],
        refreshWorkspaces: async () => {},
        switchWorkspace,
      }
      const page = (changes: Facts) =>
        at(
          `/canvas/c?a=1&company=${wanted}&b=%20`,
          { ...facts, ...changes },
          <CompanyParamSwitch>
            <Inside />
          </CompanyParamSwitch>,
        )
      const { rerender } = render(page(changes))
      return { switchWorkspace, goOn: (changes: Facts) => rerender(page(changes)) }
    }
    const text = () => document.body.textContent

    it('opens there, and lets the user go on to another one', () => {
      const { switchWorkspace, goOn } = open('w2')
      expect(switchWorkspace.mock.calls).toEqual([['w2']])
      expect(text()).not.toContain('inside')
      goOn({ activeWorkspaceId: 'w2' })
      expect(text()).toContain('inside, at ?a=1&b=%20')
      expect(screen.getByRole('link').getAttribute('href')).toBe('/flows?a=1&company=w2#b')
      // The address still names w2, but the user has arrived under this location key once. So
      // going on to w1 must not call switchWorkspace a second time.
      goOn({ activeWorkspaceId: 'w1' })
      expect(text()).toContain('inside')
      expect(switchWorkspace).toHaveBeenCalledOnce()
    })

    // 'gone' is in the list but deactivated, 'unknown' isn't in it at all; both count as outside.
    it.each(['gone', 'unknown'])('says so to somebody who is outside of it: %s', (wanted) => {
      const { switchWorkspace } = open(wanted)
      expect(text()).toContain('This page is in another workspace')
      expect(switchWorkspace).not.toHaveBeenCalled()
    })

    it('keeps its whole address for somebody who has to sign in first', () => {
      open('w2', { isAuthenticated: false, workspaces: [] })
      expect(text()).toContain('company=w2')
    })
  })
})

// A path with a token is reported as its pattern; /topics/t1 holds none and passes unchanged.
it.each([
  ['/j/secret', '/j/:token'],
  ['/shared/apps/secret', '/shared/apps/:token'],
  ['/app/slack/link/secret', '/app/slack/link/:token'],
  ['/topics/t1', '/topics/t1'],
])('%s is reported as %s', (path, reported) => {
  expect(reportedPath(path)).toBe(reported)
})
