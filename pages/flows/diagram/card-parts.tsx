/** What the cards of all kinds of steps are made of. */
import { CircleAlert } from 'lucide-react'
import { cn } from '@/ui/cn'
import type { NodeRunStatus, StepRunState } from '../runs/node-run-status'

/**
 * The order decides: a failed step never shows its preview, and a skipped one shows neither error
 * nor preview. An empty error falls back to "Step failed" because of `||`, while an empty preview
 * is kept by `??`, so a running step with '' gets no "Running…" and no footer.
 */
function footerText({ status, error, responsePreview }: Partial<NodeRunStatus>): string | undefined {
  if (status === 'failed') return error || 'Step failed'
  if (status === 'skipped') return 'Not reached'
  return responsePreview ?? (status === 'running' ? 'Running…' : undefined)
}

/** What the last run says of the step. */
export function RunStatusFooter(run: Partial<NodeRunStatus>) {
  // Without a status there is no footer, even if a preview is there.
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
  // Keyed by look, not by status: whatever is neither running nor failed shares the ring that
  // reacts to the pointer.
  const ring = {
    running: 'ring-1 ring-primary/50',
    failed: 'ring-1 ring-danger/50',
    other: 'ring-1 ring-border-strong hover:ring-border-control',
  }
  const state = status === 'running' || status === 'failed' ? status : 'other'
  // Selection replaces the ring of the status, so a selected failed card has no red ring, but a
  // skipped one stays faded when selected.
  return cn(isSelected ? 'ring-2 ring-primary' : ring[state], status === 'skipped' && 'opacity-60')
}

/** The frame of every card. */
export const flowNodeCardClass = (chrome: string, className?: string): string =>
  cn(
    'relative flex h-full w-60 flex-col rounded-xl bg-card text-card-foreground shadow-[shadow:var(--shadow-raised)] transition-shadow',
    chrome,
    className,
  )
