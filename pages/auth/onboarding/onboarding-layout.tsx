/** The frame of every step between a new account and its workspace. */
import { ArrowLeft, Check, LogOut } from 'lucide-react'
import { type ReactNode, useEffect } from 'react'
import { Link, useLocation, useNavigate } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { deployment } from '@/core/config'
import { isDesktopApp } from '@/core/desktop/bridge'
import { resumeCompanyIdForPath, saveOnboardingResume } from '@/core/onboarding-resume'
import { PageMeta, withTitleSuffix } from '@/core/page-meta'
import { ROUTES } from '@/core/paths'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { authLinkClass, Onward, Orbits, PageHeading } from '../auth-layout'
import { FullLogo } from '../logo'

/**
 * The order counts: it numbers the steps, fills the progress bar and decides which ones appear as
 * done. It does not control navigation; each page names its own successor, so moving an entry here
 * means changing those pages too. `as const` keeps the ids as literal types.
 */
const ONBOARDING_STEPS = [
  { id: 'org', name: 'Workspace' },
  { id: 'role', name: 'Your Role' },
  { id: 'source', name: 'Referral Source' },
  { id: 'goals', name: 'Goals' },
  { id: 'invite', name: 'Invite Team' },
] as const

interface OnboardingLayoutProps {
  /**
   * Derived from the list above, so a page that names an unknown step fails to compile.
   */
  currentStep: (typeof ONBOARDING_STEPS)[number]['id']
  /**
   * The visible heading. The browser's title uses the step's name from the list instead.
   */
  title: string
  subtitle?: string
  children: ReactNode
}

export function OnboardingLayout({ currentStep, title, subtitle, children }: OnboardingLayoutProps) {
  // Called in the frame, so a page gets its resume point simply by using this layout.
  useResumePoint()
  // Counts from 0. For "source" it is 2, which shows as "Step 3 of 5" with the bar at 3 / 5 = 60%.
  const index = ONBOARDING_STEPS.findIndex(({ id }) => id === currentStep)
  // The `!` holds because the type of `currentStep` admits only ids from the list, so the search
  // cannot return -1.
  const { name } = ONBOARDING_STEPS[index]!
  // Wide windows get the sidebar with all steps, narrow ones the header with a progress bar; CSS
  // hides the other, so both are always rendered. In the desktop app a fixed strip at the top
  // serves to drag the window, and on narrow windows the padding of the same height keeps the
  // header out from under it.
  return (
    <div className={cn('flex flex-1 bg-surface-main max-lg:flex-col', isDesktopApp() && 'max-lg:pt-8')}>
      <PageMeta title={withTitleSuffix(name)} noindex />
      {isDesktopApp() && <div className="fixed inset-x-0 top-0 h-8 [-webkit-app-region:drag]" />}
      <aside className="sticky top-0 isolate flex h-dvh w-96 flex-col items-start overflow-clip border-r bg-surface-chrome p-8 max-lg:hidden">
        <Orbits className="top-auto bottom-[-50rem] left-full" />
        <FullLogo />
        <StepList current={index} />
        <div className="mt-auto flex w-full flex-col gap-4">
          <SwitchWorkspace />
          <Help />
        </div>
      </aside>
      <header className="flex flex-col gap-2 px-4 pt-5 lg:hidden">
        <p className="flex justify-between text-sm text-muted-foreground">
          <span>
            Step {index + 1} of {ONBOARDING_STEPS.length}
          </span>
          <span className="font-medium text-foreground">{name}</span>
        </p>
        <div className="h-1 overflow-hidden rounded-full bg-border">
          <div
            className="h-full rounded-full bg-primary"
            style={{ width: `${((index + 1) / ONBOARDING_STEPS.length) * 100}%` }}
          />
        </div>
        <SwitchWorkspace />
      </header>
      {/* Hung from the top, not centred: the heading stays in its place from step to step. */}
      <main className="mx-auto flex w-full max-w-128 flex-col px-4 pt-[clamp(2rem,11vh,8rem)] pb-12">
        <PageHeading className="text-center text-2xl">{title}</PageHeading>
        {subtitle && <p className="mt-1 text-center text-balance text-muted-foreground">{subtitle}</p>}
        <div className="mt-8 flex flex-col gap-4">{children}</div>
      </main>
    </div>
  )
}

/** Lets a reload or a new window continue on this page. */
function useResumePoint(): void {
  const { dbUser, activeWorkspaceId } = useAuth()
  const { pathname, search } = useLocation()
  // The effect depends on the id, not on the user object, so a reloaded object for the same user
  // does not save again.
  const userId = dbUser?.id
  useEffect(() => {
    // Resume points belong to a user. While none is loaded nothing is saved, and the effect runs
    // again as soon as the id is there.
    if (!userId) return
    // The query is part of the saved address: "?mode=add-workspace" has to survive, or the resumed
    // page would act as if this were the first workspace.
    saveOnboardingResume(userId, pathname + search, resumeCompanyIdForPath(pathname, activeWorkspaceId))
  }, [userId, activeWorkspaceId, pathname, search])
}

/**
 * On "goals", with index 3, the first three steps show a check mark, the fourth is highlighted
 * with its number and the fifth stays muted.
 */
const StepList = ({ current }: { current: number }) => (
  <ol className="mt-12">
    {ONBOARDING_STEPS.map(({ id, name }, index) => {
      // Judged by position alone: every step before the current one counts as done, whether or not
      // its answer was saved.
      const isDone = index < current
      // Also sets `aria-current`, so screen readers hear which step is active and don't depend on
      // the colours.
      const isCurrent = index === current
      return (
        <li
          key={id}
          aria-current={isCurrent ? 'step' : undefined}
          className={cn(
            'flex items-center gap-3 text-muted-foreground',
            // The line to the next step.
            'relative pb-6 last:pb-0 not-last:before:absolute not-last:before:top-8 not-last:before:bottom-1 not-last:before:left-3.5 not-last:before:w-px not-last:before:bg-border-strong',
            isDone && 'not-last:before:bg-primary',
            (isDone || isCurrent) && 'text-foreground',
            isCurrent && 'font-medium',
          )}
        >
          <span
            className={cn(
              'grid size-7 place-items-center rounded-full border border-border-strong text-sm tabular-nums',
              isDone && 'border-primary bg-primary text-primary-foreground',
              isCurrent && 'border-primary bg-primary-soft text-primary ring-2 ring-primary/20',
            )}
          >
            {isDone ? <Check aria-label="Done" /> : index + 1}
          </span>
          {name}
        </li>
      )
    })}
  </ol>
)

/** For whoever has another workspace to go to. */
function SwitchWorkspace() {
  // With fewer than two there is nothing to switch to, and the link disappears from both the
  // sidebar and the narrow header.
  if (useAuth().workspaces.length < 2) return null
  return (
    <Link
      to={`${ROUTES.SELECT_WORKSPACE}?from=add-workspace`}
      className="flex items-center gap-1.5 self-start rounded-sm text-sm text-muted-foreground hover:text-foreground"
    >
      <ArrowLeft className="size-3.5" />
      Switch workspace
    </Link>
  )
}

/**
 * Stands only in the sidebar, so narrow windows show neither the support address nor the logout
 * button.
 */
function Help() {
  // Logging out is a route of its own; the button just goes there and leaves the work to that
  // page.
  const navigate = useNavigate()
  return (
    <div className="flex w-full items-center justify-between rounded-lg border bg-surface-raised py-2 pr-2 pl-4">
      <p className="text-sm text-muted-foreground">
        Need help?{' '}
        <a href={`mailto:${deployment.supportEmail}`} className={authLinkClass}>
          Contact support
        </a>
      </p>
      <IconButton label="Logout" onClick={() => void navigate(ROUTES.LOGOUT)}>
        <LogOut />
      </IconButton>
    </div>
  )
}

/** Sends the step's form. */
export const ContinueButton = ({ disabled, busy }: { disabled: boolean; busy?: boolean }) => (
  <Button type="submit" variant="primary" size="lg" disabled={disabled} busy={busy}>
    {busy ? 'Saving...' : <Onward>Continue</Onward>}
  </Button>
)
