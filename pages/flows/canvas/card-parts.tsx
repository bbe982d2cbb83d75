/** What the cards of all kinds of steps are made of. */
import { CalendarClock, Check, CircleAlert, Play, Webhook, X, Zap } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { cn } from '@/ui/cn'
import { Spinner } from '@/ui/spinner'
import type { NodeRunStatus, StepRunState } from '../runs/node-run-status'

interface StepTileProps {
  /** Shown on white as soon as it has loaded; the icon stands in for it otherwise. */
  logoUrl?: string | undefined
  /** Classes for the icon's tile. */
  accent: string
  className?: string | undefined
  children: ReactNode
}

/** The square at the head of a card. */
export function StepTile({ logoUrl, accent, className, children }: StepTileProps) {
  // Keeps the address that failed and not a mere flag, so a new logo gets a try of its own. If
  // a.png fails, the icon shows; when logoUrl then becomes b.png, the two differ and the image is
  // rendered again.
  const [failedUrl, setFailedUrl] = useState<string>()
  const tile = cn('grid size-8 shrink-0 place-items-center rounded-[9px]', className)
  if (logoUrl && logoUrl !== failedUrl)
    return (
      <span className={cn(tile, 'bg-white ring-1 ring-border')}>
        <img
          src={logoUrl}
          alt=""
          draggable={false}
          className="size-5 object-contain"
          onError={() => setFailedUrl(logoUrl)}
        />
      </span>
    )
  // Reached without a logo, or with one that has failed. The accent belongs to this tile only, as
  // logos stand on white.
  return <span className={cn(tile, accent)}>{children}</span>
}

const TRIGGER_TILES = {
  webhook: { Icon: Webhook, accent: 'bg-hue-violet/12 text-hue-violet' },
  integration: { Icon: Zap, accent: 'bg-primary-soft text-primary' },
  recurring: { Icon: CalendarClock, accent: 'bg-primary-soft text-primary' },
  manual: { Icon: Play, accent: 'bg-success/12 text-success' },
}

interface TriggerKindIconProps {
  /**
   * Any string is taken here, since the lookup below copes with types it doesn't know.
   */
  type: string | undefined
  logoUrl?: string | undefined
  className?: string
  iconClassName?: string
}

export function TriggerKindIcon({
  type = 'manual',
  logoUrl,
  className,
  iconClassName,
}: TriggerKindIconProps) {
  // Object.hasOwn keeps inherited names out: a type of "toString" would otherwise find a function
  // with no Icon in it. Such a type, like any unknown one, gets the manual tile.
  const { Icon, accent } =
    TRIGGER_TILES[Object.hasOwn(TRIGGER_TILES, type) ? (type as keyof typeof TRIGGER_TILES) : 'manual']
  // A logo given along with any other type is ignored.
  return (
    <StepTile logoUrl={type === 'integration' ? logoUrl : undefined} accent={accent} className={className}>
      <Icon className={iconClassName} />
    </StepTile>
  )
}

const circle =
  'grid size-4 shrink-0 place-items-center rounded-full text-surface-main [&_svg]:size-2.5 [&_svg]:stroke-3'

export function StepRunStatusIcon({ status }: { status: StepRunState | undefined }) {
  // The check and the cross carry no text themselves, so hidden words tell screen readers the
  // outcome.
  switch (status) {
    case undefined:
    case 'idle':
      return null
    case 'running':
      return <Spinner label="Running" className="text-primary" />
    case 'success':
      return (
        <span className={cn(circle, 'bg-success')}>
          <Check />
          <span className="sr-only">Succeeded</span>
        </span>
      )
    case 'failed':
      return (
        <span className={cn(circle, 'bg-danger')}>
          <X />
          <span className="sr-only">Failed</span>
        </span>
      )
    case 'skipped':
      return (
        <span
          title="Not reached"
          className="size-4 shrink-0 rounded-full ring-1 ring-border-control ring-inset"
        />
      )
  }
}

function footerText({ status, error, responsePreview }: Partial<NodeRunStatus>): string | undefined {
  // An empty error also falls back to the general words. A failed step never shows its response
  // preview.
  if (status === 'failed') return error || 'Step failed'
  if (status === 'skipped') return 'Not reached'
  // A preview wins over the running text: a running step with the preview "3 rows" shows that, and
  // "Running…" only while there is none. A step that succeeded without a preview yields undefined,
  // and so no footer.
  return responsePreview ?? (status === 'running' ? 'Running…' : undefined)
}

/** What the last run says of the step. */
export function RunStatusFooter(run: Partial<NodeRunStatus>) {
  // Without a status there is no footer, even if an error or a preview was given. An empty preview
  // leaves it out as well.
  const text = run.status && footerText(run)
  if (!text) return null
  return (
    <span
      className={cn(
        'flex min-h-0 flex-1 items-center rounded-b-[11px] border-t border-border px-3 text-left text-xs',
        run.status === 'failed' ? 'bg-danger/8 text-danger' : 'bg-surface-sunken text-muted-foreground',
      )}
    >
      <span className="line-clamp-2 break-words">{text}</span>
    </span>
  )
}

/**
 * Placed absolutely, half above the card's edge, so it relies on the "relative" in
 * flowNodeCardClass.
 */
export function IncompleteStepBadge({ show }: { show: boolean | undefined }) {
  if (!show) return null
  return (
    <span
      title="This step needs configuration before the flow can run"
      className="absolute -top-2.5 right-3 z-1 flex h-5 items-center gap-1 rounded-full border border-border bg-surface-raised px-1.5 text-2xs font-medium text-foreground"
    >
      <CircleAlert className="size-3 text-warning" />
      Incomplete
    </span>
  )
}

/** The ring and the strength of a card. */
export function nodeCardChrome(status: StepRunState = 'idle', isSelected = false): string {
  const ring = {
    running: 'ring-1 ring-primary/50',
    failed: 'ring-1 ring-danger/50',
    other: 'ring-1 ring-border-strong hover:ring-border-control',
  }
  // Idle, success and skipped share the quiet ring, the only one that reacts to hovering.
  const state = status === 'running' || status === 'failed' ? status : 'other'
  // Selection replaces the ring of the run, so a selected failed card shows its failure by icon
  // and footer only. Fading is separate: a skipped card stays faded when selected.
  return cn(isSelected ? 'ring-2 ring-primary' : ring[state], status === 'skipped' && 'opacity-60')
}

/** The frame of every card. */
export const flowNodeCardClass = (chrome: string, className?: string): string =>
  cn(
    'relative flex h-full w-60 flex-col rounded-xl bg-card text-card-foreground shadow-[shadow:var(--shadow-raised)] transition-shadow',
    chrome,
    className,
  )
