/** The frame of everything that an agent asks of a person. */
import { type ReactNode, useId } from 'react'
import { cn } from '@/ui/cn'
import { Spinner } from '@/ui/spinner'
import { FailureLine } from '@/ui/states'

/** The tint of the icon's tile. */
const ASK_CARD_TONES = {
  approval: 'bg-warning/10 text-warning',
  question: 'bg-primary-soft text-primary',
  app: 'bg-hue-violet/10 text-hue-violet',
  secret: 'bg-hue-teal/10 text-hue-teal',
}

/** Agents write as much as they like: what is long scrolls, so that the buttons stay in sight. */
export const longTextClass = 'max-h-60 overflow-y-auto'

/** For a note that needs nobody. */
export const AtWork = ({ children }: { children: string }) => (
  <>
    <Spinner className="size-3.5" />
    {children}
  </>
)

interface AskCardShellProps {
  tone?: keyof typeof ASK_CARD_TONES
  icon: ReactNode
  title?: ReactNode
  subtitle?: ReactNode
  /** A short text at the end of the title's line. */
  aside?: ReactNode
  progress?: { current: number; total: number } | undefined
  error?: string | null | undefined
  /** What happens until somebody decides. */
  note?: ReactNode
  /** It waits for the viewer or for somebody else. */
  waiting?: boolean
  /** The buttons, the one that changes nothing first. */
  actions?: ReactNode
  children?: ReactNode
}

const segmentTint = (place: number, current: number): string => {
  if (place === current) return 'bg-primary'
  return place < current ? 'bg-primary/50' : 'bg-selected'
}

const MOST_GAPS = 50

const Progress = ({ current, total }: { current: number; total: number }) => (
  <div aria-hidden className={cn('mb-3 flex overflow-hidden', total <= MOST_GAPS && 'gap-1')}>
    {Array.from({ length: total }, (_, place) => (
      <span key={place} className={cn('h-0.75 flex-1 rounded-full', segmentTint(place, current))} />
    ))}
  </div>
)

export function AskCardShell({
  tone = 'approval',
  icon,
  title,
  subtitle,
  aside,
  progress,
  error,
  note,
  waiting = false,
  actions,
  children,
}: AskCardShellProps) {
  const titleId = useId()
  return (
    <section
      aria-labelledby={title ? titleId : undefined}
      className="min-w-0 rounded-xl border border-border bg-surface-raised p-3.5 text-base shadow-raised"
    >
      {progress && <Progress {...progress} />}
      <header className="flex items-start gap-3">
        <span
          aria-hidden
          className={cn('grid size-8 shrink-0 place-items-center rounded-lg', ASK_CARD_TONES[tone])}
        >
          {icon}
        </span>
        <div className={cn('min-w-0 flex-1 wrap-anywhere', !subtitle && 'self-center')}>
          {title && (
            // The focus of a mention in it is drawn around it.
            <div id={titleId} className={cn('-m-1 p-1 font-semibold whitespace-pre-line', longTextClass)}>
              {title}
            </div>
          )}
          {subtitle && <div className={cn('text-sm text-muted-foreground', longTextClass)}>{subtitle}</div>}
        </div>
        {aside && <span className="shrink-0 text-xs text-muted-foreground tabular-nums">{aside}</span>}
      </header>
      {children}
      <FailureLine className="mt-3">{error}</FailureLine>
      {(note || actions) && (
        <footer className="mt-3 flex min-h-7 flex-wrap items-center gap-x-3 gap-y-2">
          {note && (
            <span className="flex min-w-0 flex-1 basis-40 items-center gap-1.5 text-xs text-muted-foreground">
              {waiting && <span aria-hidden className="size-1.5 shrink-0 rounded-full bg-warning" />}
              {note}
            </span>
          )}
          {actions && <div className="ml-auto flex flex-wrap items-center justify-end gap-2">{actions}</div>}
        </footer>
      )}
    </section>
  )
}
