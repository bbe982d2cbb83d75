import type { ComponentProps } from 'react'
import { cn } from './cn'
import { Tooltip } from './tooltip'

const sizes = { sm: 'size-6 rounded-md', md: 'size-7 rounded-lg', lg: 'size-8 rounded-lg' }

interface IconButtonProps extends ComponentProps<'button'> {
  /** What it does: its accessible name, and its tooltip unless `tooltip` says more. */
  label: string
  tooltip?: string
  shortcut?: string
  size?: keyof typeof sizes
  /** For a button that stays in or out. */
  pressed?: boolean
}

export function IconButton({
  label,
  tooltip = label,
  shortcut,
  size = 'md',
  pressed,
  className,
  ...props
}: IconButtonProps) {
  return (
    <Tooltip label={tooltip} shortcut={shortcut}>
      <button
        type="button"
        aria-label={label}
        aria-pressed={pressed}
        {...props}
        className={cn(
          'inline-flex shrink-0 items-center justify-center text-muted-foreground transition-colors',
          'hover:bg-hover hover:text-foreground disabled:pointer-events-none disabled:opacity-40',
          'aria-pressed:bg-selected aria-pressed:text-foreground',
          'data-[state=open]:bg-selected data-[state=open]:text-foreground',
          sizes[size],
          className,
        )}
      />
    </Tooltip>
  )
}
