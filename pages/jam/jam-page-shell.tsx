/*
 * Draws a full-height page with the logo on top and one centred card, in which a badge, a title
 * and optional texts and controls stand below each other. The caller's tone picks one pair of
 * colours, which badge and pill share. Something given as `aside` widens the page to two columns
 * on larger screens. It keeps no state and asks for nothing, so what shows depends on the props
 * alone.
 */
import type { ReactNode } from 'react'
import { EntryHeader } from '@/auth/auth-layout'
import { FullLogo } from '@/auth/logo'
import { cn } from '@/ui/cn'

/** Of the badge and the pill. */
const tones = {
  brand: 'bg-primary-soft text-primary',
  waiting: 'bg-primary-soft text-primary',
  danger: 'bg-danger/12 text-danger',
  neutral: 'bg-muted text-muted-foreground',
}

interface JamPageShellProps {
  /**
   * Takes its choices from the keys of the table, so a new tone needs just an entry there.
   */
  tone?: keyof typeof tones
  icon: ReactNode
  /** A few words above the title. */
  eyebrow?: string
  title: string
  description?: ReactNode
  /**
   * Usually the buttons or a form. Like the other optional parts it brings its own spacing, so
   * leaving it out leaves no gap.
   */
  children?: ReactNode
  /** Stands beside the card where there is room, and below it otherwise. */
  aside?: ReactNode
}

/** The page around everything that has to do with a call and isn't one. */
export function JamPageShell({
  tone = 'brand',
  icon,
  eyebrow,
  title,
  description,
  children,
  aside,
}: JamPageShellProps) {
  // In the markup the card comes before the aside, which is the order on a narrow screen. From the
  // md width on, the order classes put the aside in the left column and the card in the right one,
  // with the last line below across both.
  return (
    <div className="relative isolate flex min-h-dvh flex-1 flex-col overflow-clip bg-background">
      <Glows />
      <EntryHeader>
        <FullLogo />
      </EntryHeader>
      <main className="flex flex-1 items-center justify-center px-4 pb-16">
        <div
          className={cn(
            'grid w-full max-w-104 gap-6',
            aside && 'md:max-w-240 md:grid-cols-[1.4fr_1fr] md:items-center',
          )}
        >
          <section className="rounded-2xl border bg-surface-raised p-6 text-center shadow-raised sm:p-8 md:order-2">
            <span
              className={cn(
                'mx-auto grid size-16 place-items-center rounded-full [&_.lucide]:size-7',
                tones[tone],
              )}
            >
              {icon}
            </span>
            {eyebrow && (
              <p
                className={cn(
                  'mt-5 inline-block rounded-full px-2.5 py-0.5 text-xs font-medium',
                  tones[tone],
                )}
              >
                {eyebrow}
              </p>
            )}
            <h1 className="mt-4 text-xl font-semibold tracking-tight text-balance wrap-anywhere">{title}</h1>
            {description && (
              <p className="mx-auto mt-1.5 max-w-88 text-balance wrap-anywhere text-muted-foreground">
                {description}
              </p>
            )}
            {children && <div className="mt-6">{children}</div>}
          </section>
          {aside && <div className="min-w-0 md:order-1">{aside}</div>}
          <p className="order-3 text-center text-xs text-faint-foreground md:col-span-full">
            Powered by Orvel
          </p>
        </div>
      </main>
    </div>
  )
}

/**
 * The negative layer puts the glows behind the content. It relies on `isolate` on the page's outer
 * element: without that they would slip behind its background and vanish. They also let clicks
 * through.
 */
const glowClass = 'pointer-events-none absolute -z-1 size-160 rounded-full bg-primary/10 blur-3xl'

/**
 * Each circle measures 40rem and hangs partly over a corner; -top-80 moves it up by 20rem, half
 * its height. The page clips the rest, so they cause no scrolling.
 */
const Glows = () => (
  <>
    <span aria-hidden className={cn(glowClass, '-top-80 -left-60')} />
    <span aria-hidden className={cn(glowClass, '-right-60 -bottom-90')} />
  </>
)
