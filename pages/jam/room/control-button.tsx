/*
 * Gives the controls of a call one look: a button with an icon above a short label, inside a
 * tooltip. The class is also exported as a function, so that elements other than this button can
 * match it in size and tone.
 */
import type { ComponentProps, ReactNode } from 'react'
import { cn } from '@/ui/cn'
import { Tooltip } from '@/ui/tooltip'

const tones = {
  neutral: 'text-muted-foreground hover:bg-hover hover:text-foreground',
  /** A control that is on. */
  active: 'bg-primary-soft text-primary hover:brightness-110',
  /** Others hear or see nothing of the user. */
  off: 'bg-danger/12 text-danger hover:bg-danger/18',
  /** Others hear the user at this moment. */
  speaking: 'bg-success/12 text-success hover:bg-success/18',
  danger: 'text-danger hover:bg-danger/12',
  end: 'bg-danger text-danger-foreground hover:brightness-110',
}

/**
 * Follows the keys of `tones`, so a new entry there is at once a valid tone everywhere.
 */
export type ControlTone = keyof typeof tones

interface ControlButtonProps extends ComponentProps<'button'> {
  icon: ReactNode
  /** Stands below the icon. */
  label: string
  tooltip?: string
  tone?: ControlTone
}

export const callControlClass = (tone: ControlTone = 'neutral'): string =>
  cn(
    'flex h-11 min-w-13 shrink-0 cursor-default flex-col items-center justify-center gap-0.5 rounded-lg px-1.5 text-2xs font-medium whitespace-nowrap transition',
    'disabled:opacity-50 data-[state=open]:bg-selected data-[state=open]:text-foreground [&_.lucide]:size-4.5',
    tones[tone],
  )

/**
 * The tooltip doubles as the accessible name and falls back to the label, which is itself hidden
 * from screen readers to avoid a second reading. `type` and `aria-label` stand before the spread,
 * so a caller can override them; `className` is merged after it, so a caller can add to the tone
 * but not drop it.
 */
export const ControlButton = ({
  icon,
  label,
  tooltip = label,
  tone,
  className,
  ...props
}: ControlButtonProps) => (
  <Tooltip label={tooltip} side="top">
    <button type="button" aria-label={tooltip} {...props} className={cn(callControlClass(tone), className)}>
      {icon}
      <span aria-hidden>{label}</span>
    </button>
  </Tooltip>
)
