import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'

interface ChoiceRowProps {
  icon: ReactNode
  hint?: ReactNode
  /** Stands at the end: what a press does, or whether the row is chosen. */
  mark?: ReactNode
  highlighted?: boolean
  /** For a row that can be chosen beside others. */
  pressed?: boolean
  /** For what is not within reach yet. */
  faded?: boolean
  onClick: () => void
  children: ReactNode
}

/** One of the ways that a page of the sign-in offers, in a frame of its own. */
export const ChoiceRow = ({
  icon,
  hint,
  mark,
  highlighted,
  pressed,
  faded,
  onClick,
  children,
}: ChoiceRowProps) => (
  <button
    type="button"
    aria-pressed={pressed}
    onClick={onClick}
    className={cn(
      'flex min-h-12 w-full items-center gap-3 rounded-lg border border-border-strong px-3 py-2 text-left transition-colors select-none hover:bg-hover',
      highlighted && 'border-primary bg-primary-soft hover:bg-primary-soft',
      faded && 'border-dashed text-muted-foreground',
    )}
  >
    <span className="text-muted-foreground">{icon}</span>
    <span className="min-w-0 flex-1">
      <span className="block truncate font-medium">{children}</span>
      {hint && <span className="block truncate text-sm text-muted-foreground">{hint}</span>}
    </span>
    <span className="text-muted-foreground">{mark}</span>
  </button>
)
