/*
 * Draws the state of a step as a small icon with a label: a spinner while it runs, a cross for
 * failure, a check for the rest. One factory builds both exported components, which differ only in
 * their tints.
 */
import { CircleCheck, CircleX } from 'lucide-react'
import { cn } from '@/ui/cn'
import { DrawnImage } from '@/ui/drawn-image'
import { Spinner } from '@/ui/spinner'
import type { policyStepStatus } from '../engine/message/policy'

export type StepStatus = ReturnType<typeof policyStepStatus>

const statusIcon =
  (runningTint: string, completedTint: string) =>
  ({ status }: { status: StepStatus }) => {
    if (status === 'running') return <Spinner label="Running" className={cn('size-3.5', runningTint)} />
    // Failure has the same colour in both variants; only the running and completed tints are
    // passed in.
    const [Glyph, label, tint] =
      status === 'failed' ? [CircleX, 'Failed', 'text-danger'] : [CircleCheck, 'Completed', completedTint]
    return (
      <DrawnImage label={label} className={cn('inline-flex shrink-0', tint)}>
        <Glyph className="size-3.5" />
      </DrawnImage>
    )
  }

/** How far a tool call has come. */
export const StepStatusIcon = statusIcon('text-muted-foreground', 'text-success')

/** The same of one that is held for somebody. */
export const PolicyStatusIcon = statusIcon('text-primary', 'text-primary')
