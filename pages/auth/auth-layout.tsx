/** The frame that every page on the way into the workspace shares: a quiet header, and one column below it. */
import { ArrowLeft, ArrowRight } from 'lucide-react'
import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { Link, useNavigate, useSearchParams } from 'react-router'
import { deployment } from '@/core/config'
import { isDesktopApp } from '@/core/desktop/bridge'
import { PageMeta, withTitleSuffix } from '@/core/page-meta'
import { ROUTES } from '@/core/paths'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { FailureNote } from '@/ui/states'
import { FullLogo } from './logo'

interface AuthPageProps {
  /** The page's own name in the browser tab. */
  title: string
  description?: string
  /** Stands at the left of the header; the logo unless given. */
  start?: ReactNode
  /** Where the logo leads. */
  home?: string
  /** Stands at the right of the header. */
  end?: ReactNode
  /** `AuthCard`s. */
  children: ReactNode
}

export function AuthPage({
  title,
  description,
  start,
  home = ROUTES.DASHBOARD,
  end,
  children,
}: AuthPageProps) {
  return (
    <div className="relative isolate flex flex-1 flex-col overflow-clip bg-background">
      <PageMeta title={withTitleSuffix(title)} description={description} noindex />
      <EntryHeader>
        {start || (
          <Link to={home} className="-mx-1 rounded-md px-1">
            <FullLogo />
          </Link>
        )}
        {end && <div className="flex items-center gap-1.5">{end}</div>}
      </EntryHeader>
      {/* Hung from the top, not centred: a step of another height must not move the heading. */}
      <main className="relative mx-auto flex w-full max-w-104 flex-col gap-4 px-4 pt-[clamp(0.5rem,20vh-7rem,7rem)] pb-12">
        <Orbits />
        {children}
      </main>
    </div>
  )
}

/** Holds the logo at one place on every page outside of the workspace. */
export const EntryHeader = ({ children }: { children: ReactNode }) => (
  <header
    className={cn(
      'flex h-16 shrink-0 items-center justify-between gap-4 px-4 text-sm text-muted-foreground sm:px-6',
      // The desktop's window has no title bar of its own here, but the system's buttons in its corner.
      isDesktopApp() &&
        'h-26 pt-10 [-webkit-app-region:drag] [&_a]:[-webkit-app-region:no-drag] [&_button]:[-webkit-app-region:no-drag]',
    )}
  >
    {children}
  </header>
)

/** The dot of the product's mark on wide, thin orbits, around the card unless placed elsewhere. */
export const Orbits = ({ className }: { className?: string }) => (
  <svg
    viewBox="-700 -700 1400 1400"
    aria-hidden
    className={cn(
      'pointer-events-none absolute top-[-26rem] left-1/2 -z-1 size-350 max-w-none -translate-x-1/2 mask-radial-from-50% mask-radial-to-70% text-border-strong',
      className,
    )}
  >
    {[345, 490, 660].map((radius) => (
      <circle key={radius} r={radius} fill="none" stroke="currentColor" opacity={0.6} />
    ))}
    <circle cx="244" cy="-244" r="6" className="fill-primary" />
    <circle cx="-471" cy="134" r="4" fill="currentColor" />
  </svg>
)

/**
 * Brings a page that has just opened into view from its top. Where no form takes the focus it is here, so that
 * screen readers say what has come.
 */
export function PageHeading({ className, children }: { className: string; children: ReactNode }) {
  const heading = useRef<HTMLHeadingElement>(null)
  useLayoutEffect(() => {
    scrollTo(0, 0)
    if (document.activeElement === document.body) heading.current?.focus({ preventScroll: true })
  }, [])
  return (
    <h1
      ref={heading}
      tabIndex={-1}
      className={cn('font-semibold tracking-tight text-balance wrap-anywhere outline-none', className)}
    >
      {children}
    </h1>
  )
}

interface AuthCardProps {
  icon?: ReactNode
  /** A few words above the heading. */
  caption?: string
  heading: ReactNode
  intro?: ReactNode
  children?: ReactNode
}

export function AuthCard({ icon, caption, heading, intro, children }: AuthCardProps) {
  return (
    <section className="rounded-2xl border bg-surface-raised p-6 shadow-raised sm:p-8">
      {icon && <div className="mb-3 [&_.lucide]:size-6">{icon}</div>}
      {caption && (
        <p className="mb-1 text-2xs font-semibold tracking-wider text-faint-foreground uppercase">
          {caption}
        </p>
      )}
      <PageHeading className="text-xl">{heading}</PageHeading>
      {intro && <p className="mt-1 text-muted-foreground">{intro}</p>}
      {children && <div className="mt-6 flex flex-col gap-4">{children}</div>}
    </section>
  )
}

interface AuthFormProps {
  onSubmit: (form: HTMLFormElement) => void | Promise<void>
  children: ReactNode
}

/**
 * A real form, for Enter and for password managers. It opens with the focus on its first control, and
 * the page says beside a field what is wrong, not the browser.
 */
export function AuthForm({ onSubmit, children }: AuthFormProps) {
  const form = useRef<HTMLFormElement>(null)
  // Whose session has ended may be in the middle of a sentence, which is for nobody here.
  const isAskedFor = !useSearchParams()[0].has('ended')
  useLayoutEffect(() => {
    if (isAskedFor) form.current?.querySelector<HTMLElement>('input:not([hidden]), button')?.focus()
  }, [isAskedFor])
  return (
    <form
      ref={form}
      noValidate
      className="flex flex-col gap-4 [&_input]:h-9"
      onSubmit={(event) => {
        event.preventDefault()
        void onSubmit(event.currentTarget)
      }}
    >
      {children}
    </form>
  )
}

interface AuthNoteProps {
  icon: ReactNode
  title: string
  children: ReactNode
}

/** Tells where the user stands, above what there is to do. */
export const AuthNote = ({ icon, title, children }: AuthNoteProps) => (
  <div className="flex gap-3 rounded-lg border bg-surface-sunken p-4">
    <span className="mt-0.5 text-primary">{icon}</span>
    <div className="min-w-0">
      <p className="font-medium" aria-live="polite">
        {title}
      </p>
      <p className="mt-0.5 text-sm break-words text-muted-foreground">{children}</p>
    </div>
  </div>
)

/** What went wrong, when it belongs to no single field; a field says it itself. Draws nothing without a text. */
export const FormError = ({ children }: { children?: ReactNode }) =>
  children && <FailureNote>{children}</FailureNote>

/** The text of a button that leads to the next step. */
export const Onward = ({ children }: { children: ReactNode }) => (
  <>
    {children}
    <ArrowRight />
  </>
)

/** Between two ways to go on. */
export const OrDivider = () => (
  <div className="flex items-center gap-3 text-xs text-faint-foreground before:h-px before:flex-1 before:bg-border after:h-px after:flex-1 after:bg-border">
    Or
  </div>
)

/** To its home, unless there is more to do than that. */
export function BackToWorkspace({ onClick }: { onClick?: () => void }) {
  const navigate = useNavigate()
  const goHome = () => void navigate(ROUTES.DASHBOARD, { replace: true })
  return (
    <Button variant="ghost" icon={<ArrowLeft />} className="-mx-3.5" onClick={onClick ?? goHome}>
      Back to workspace
    </Button>
  )
}

export const authLinkClass = 'rounded-sm font-medium text-primary underline-offset-4 hover:underline'

const quietLinkClass = 'rounded-sm underline underline-offset-2 hover:text-foreground'

export const legalClass = 'text-center text-xs text-balance text-faint-foreground'

/** Links to the terms, which open beside the page. */
export const LegalNote = ({ act }: { act: 'continuing' | 'creating an account' }) => (
  <p className={legalClass}>
    By {act} you agree to Orvel's{' '}
    <a href={deployment.termsUrl} target="_blank" rel="noreferrer" className={quietLinkClass}>
      Terms
    </a>{' '}
    and{' '}
    <a href={deployment.privacyUrl} target="_blank" rel="noreferrer" className={quietLinkClass}>
      Privacy Policy
    </a>
    .
  </p>
)
