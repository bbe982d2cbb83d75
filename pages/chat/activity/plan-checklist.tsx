/*
 * Shows an agent's plan as a headed list with a count and a progress bar. The whole view is
 * derived from the plan passed in, with no state of its own: completedPlanItems gives the number
 * used by both the count and the bar, and each item's status picks its icon, its text colour and a
 * spoken prefix. A missing or empty plan shows nothing.
 */
import { Circle, CircleCheck } from 'lucide-react'
import { Progress } from 'radix-ui'
import { useId } from 'react'
import { cn } from '@/ui/cn'
import { Spinner } from '@/ui/spinner'
import type { PlanItem } from '../engine/message/chat-message'
import { completedPlanItems } from '../engine/message/plan'

const stateOf = ({ status }: PlanItem) => {
  switch (status) {
    case 'completed':
      return {
        prefix: 'Done: ',
        mark: <CircleCheck aria-hidden className="text-success" />,
        tone: 'text-muted-foreground',
      }
    case 'in_progress':
      return {
        prefix: 'In progress: ',
        mark: <Spinner className="text-primary" />,
        tone: 'font-medium text-foreground',
      }
    // Any status other than the two above falls in here, so an unfamiliar one reads as not
    // started.
    default:
      return {
        prefix: 'Not started: ',
        mark: <Circle aria-hidden className="text-faint-foreground/60" />,
        tone: 'text-foreground',
      }
  }
}

function PlanChecklistItem({ item }: { item: PlanItem }) {
  const { prefix, mark, tone } = stateOf(item)
  // The icon and the colour carry the state for the eye only. Screen readers get it from the
  // hidden prefix, and aria-current marks the step in progress.
  return (
    <li aria-current={item.status === 'in_progress' ? 'step' : undefined} className="flex gap-2">
      <span className="flex h-5 items-center">{mark}</span>
      <span className={cn('min-w-0 wrap-anywhere', tone)}>
        <span className="sr-only">{prefix}</span>
        {item.content}
      </span>
    </li>
  )
}

/** The steps that an agent has set itself for its turn. */
export function PlanChecklist({ plan }: { plan: readonly PlanItem[] | undefined }) {
  // Called before the early return, because React needs the same hooks in the same order on every
  // render.
  const headingId = useId()
  // This also keeps the width of the bar from being divided by zero. With 3 of 4 steps done it
  // comes to 75%.
  if (!plan || plan.length === 0) return null
  const done = completedPlanItems(plan)
  return (
    <section
      aria-labelledby={headingId}
      data-testid="plan-checklist"
      className="rounded-lg border border-border bg-surface-raised px-3 py-2.5"
    >
      <header className="flex items-baseline justify-between gap-3">
        <h4 id={headingId} className="font-medium">
          Plan
        </h4>
        <span className="text-xs text-muted-foreground tabular-nums">
          {done} of {plan.length} done
        </span>
      </header>
      <Progress.Root
        aria-label="Plan progress"
        value={done}
        max={plan.length}
        className="mt-2 h-1 overflow-hidden rounded-full bg-selected"
      >
        <Progress.Indicator
          className="h-full rounded-full bg-success transition-[width] duration-200 ease-out"
          style={{ width: `${(done / plan.length) * 100}%` }}
        />
      </Progress.Root>
      <ol className="mt-2.5 flex flex-col gap-1.5">
        {plan.map((item, position) => (
          // oxlint-disable-next-line react/no-array-index-key -- the agent sends its plan anew, and a step is its place
          <PlanChecklistItem key={position} item={item} />
        ))}
      </ol>
    </section>
  )
}
