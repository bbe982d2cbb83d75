/*
 * Draws the mark for the state of a run or a step: a spinner, a filled circle with a sign, or a
 * hollow ring. The states that get a spinner or a sign also carry a text for screen readers.
 */
import { Check, X } from 'lucide-react'
import { cn } from '@/ui/cn'
import { Spinner } from '@/ui/spinner'
import type { StepRunState } from './node-run-status'

const circle =
  'grid size-4 shrink-0 place-items-center rounded-full text-surface-main [&_svg]:size-2.5 [&_svg]:stroke-3'

export function StepRunStatusIcon({ status }: { status: StepRunState | 'ended' | undefined }) {
  switch (status) {
    // Nothing is drawn for these two, so a caller that needs a placeholder, as RunStepRow does for
    // "idle", brings its own.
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
    // Both look alike; the title alone tells them apart.
    case 'skipped':
    case 'ended':
      return (
        <span
          title={status === 'ended' ? 'Ended' : 'Not reached'}
          className="size-4 shrink-0 rounded-full ring-1 ring-border-control ring-inset"
        />
      )
  }
}
