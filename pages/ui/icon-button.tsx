import type { ComponentProps, MouseEvent } from 'react'
import { Link } from 'react-router'
import { cn } from './cn'
import { useRowButton } from './row-list'
import { Tooltip } from './tooltip'

const sizes = { sm: 'size-6 rounded-md', md: 'size-7 rounded-lg', lg: 'size-8 rounded-lg' }

/** A disabled button still says why: it keeps its tooltip and its place among the stops of the Tab key. */
const inert = {
  'aria-disabled': true,
  onClick: (event: MouseEvent) => event.preventDefault(),
  onPointerDown: undefined,
  onKeyDown: undefined,
}

const lookClass = cn(
  'inline-flex shrink-0 items-center justify-center text-muted-foreground transition-colors',
  'not-aria-disabled:hover:bg-hover not-aria-disabled:hover:text-foreground aria-disabled:opacity-40',
  'not-aria-disabled:active:bg-selected aria-pressed:bg-selected aria-pressed:text-foreground',
  'data-[state=open]:bg-selected data-[state=open]:text-foreground',
)

interface IconButtonProps extends ComponentProps<'button'> {
  /** What it does: its accessible name, and its tooltip unless `tooltip` says more. */
  label: string
  tooltip?: string
  tooltipSide?: ComponentProps<typeof Tooltip>['side']
  size?: keyof typeof sizes
  /** For a button that stays in or out. */
  pressed?: boolean
}

export function IconButton({
  label,
  tooltip = label,
  tooltipSide,
  size = 'md',
  pressed,
  disabled,
  className,
  ...props
}: IconButtonProps) {
  return (
    <Tooltip label={tooltip} side={tooltipSide}>
      <button
        type="button"
        aria-label={label}
        aria-pressed={pressed}
        {...useRowButton()}
        {...props}
        {...(disabled && inert)}
        className={cn(lookClass, sizes[size], className)}
      />
    </Tooltip>
  )
}

interface IconLinkProps extends Pick<IconButtonProps, 'label' | 'children'> {
  to: string
  onClick?: () => void
}

/** Leads to a page, and stands among icon buttons. */
export const IconLink = ({ label, ...props }: IconLinkProps) => (
  <Tooltip label={label}>
    <Link {...props} aria-label={label} className={cn(lookClass, sizes.md)} />
  </Tooltip>
)
