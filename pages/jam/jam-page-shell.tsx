import type { ReactNode } from 'react'
import { FullLogo } from '@/auth/logo'
import { cn } from '@/ui/cn'

const tones = {
  brand: { ring: 'bg-primary-soft text-primary', chip: 'bg-primary-soft text-primary' },
  waiting: { ring: 'bg-primary-soft text-primary', chip: 'bg-primary-soft text-primary' },
  danger: { ring: 'bg-danger/12 text-danger', chip: 'bg-danger/12 text-danger' },
  neutral: { ring: 'bg-muted text-muted-foreground', chip: 'bg-muted text-muted-foreground' },
}

interface JamPageShellProps {
  tone?: keyof typeof tones
  icon: ReactNode
  /** A few words above the title. */
  eyebrow?: string
  title: string
  description?: ReactNode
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
  return (
    <div className="relative isolate flex min-h-dvh flex-1 flex-col overflow-clip bg-background">
      <Glows />
      <header className="flex h-20 shrink-0 items-center px-6">
        <FullLogo />
      </header>
      <main className="flex min-h-[calc(100dvh-5rem)] items-center justify-center px-4 pb-20">
        <div
          className={cn(
            'grid w-full gap-6',
            aside ? 'max-w-240 lg:grid-cols-[1.4fr_1fr] lg:items-center' : 'max-w-104',
          )}
        >
          <section className="rounded-2xl border bg-surface-raised p-8 text-center shadow-raised lg:order-2">
            <span
              className={cn(
                'mx-auto grid size-16 place-items-center rounded-full [&_.lucide]:size-7',
                tones[tone].ring,
              )}
            >
              {icon}
            </span>
            {eyebrow && (
              <p
                className={cn(
                  'mt-5 inline-block rounded-full px-2.5 py-0.5 text-xs font-medium',
                  tones[tone].chip,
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
          {aside && <div className="min-w-0 lg:order-1">{aside}</div>}
          <p className="order-3 text-center text-xs text-faint-foreground lg:col-span-full">
            Powered by Orvel
          </p>
        </div>
      </main>
    </div>
  )
}

const glowClass = 'pointer-events-none absolute -z-1 size-160 rounded-full bg-primary/10 blur-3xl'

const Glows = () => (
  <>
    <span aria-hidden className={cn(glowClass, '-top-80 -left-60')} />
    <span aria-hidden className={cn(glowClass, '-right-60 -bottom-90')} />
  </>
)
