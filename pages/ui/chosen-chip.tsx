import { X } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from './cn'

interface ChosenChipProps {
  /** A face, or an icon. */
  lead?: ReactNode
  name: string
  /** Without it, the choice stays. */
  onRemove?: () => void
}

/** Somebody or something that was chosen, in the field where more can be. */
export const ChosenChip = ({ lead, name, onRemove }: ChosenChipProps) => (
  <span
    className={cn(
      'flex h-6 max-w-56 min-w-0 items-center gap-1 rounded-md bg-selected text-sm',
      lead ? 'pl-0.5' : 'pl-1.5',
      !onRemove && 'pr-1.5',
    )}
  >
    {lead}
    <span title={name} className="truncate">
      {name}
    </span>
    {onRemove && (
      <button
        type="button"
        aria-label={`Remove ${name}`}
        title={`Remove ${name}`}
        onClick={(event) => {
          event.stopPropagation()
          onRemove()
        }}
        className="grid size-5 shrink-0 place-items-center rounded-md text-muted-foreground hover:text-foreground"
      >
        <X className="size-3" />
      </button>
    )}
  </span>
)
