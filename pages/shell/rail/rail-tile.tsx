/*
 * Draws the two kinds of rail tile, a link and a button, with the same shape, content and tooltip.
 * The label is given to the tooltip and also stands in the tile, as tiny text or, when the tile is
 * narrow, for screen readers only.
 */
import type { ComponentProps, ReactNode } from 'react'
import { Link, type LinkProps } from 'react-router'
import { cn } from '@/ui/cn'
import { DrawnImage } from '@/ui/drawn-image'
import { tinyTextClass } from '@/ui/text-styles'
import { Tooltip } from '@/ui/tooltip'

/** The name of everything in the rail shows beside it, at once. */
export const RailTooltip = (props: Omit<ComponentProps<typeof Tooltip>, 'side' | 'delay'>) => (
  <Tooltip {...props} side="right" delay={0} />
)

export const UnreadMark = ({ className }: { className?: string }) => (
  <DrawnImage
    label="Unread messages"
    className={cn('size-2 rounded-full bg-primary ring-2 ring-surface-chrome', className)}
  />
)

interface RailTileProps {
  label: string
  icon: ReactNode
  /** Without room for its name a tile is its icon alone. */
  isNarrow?: boolean
  isActive?: boolean
  /** At the icon's corner. */
  mark?: ReactNode
}

/**
 * Narrowness changes the width alone, 40 pixels instead of 64; the height stays at 40.
 */
const tileClass = (isNarrow: boolean, isActive: boolean): string =>
  cn(
    'flex h-[40px] shrink-0 flex-col items-center justify-center gap-0.5 rounded-lg font-medium transition-colors select-none',
    isNarrow ? 'w-[40px]' : 'w-[64px]',
    isActive ? 'bg-selected text-foreground' : 'text-muted-foreground hover:bg-hover hover:text-foreground',
  )

/**
 * The icon's wrapper is positioned, so a mark with absolute classes sits at the icon's corner and
 * not at the tile's.
 */
const TileContent = ({ label, icon, isNarrow, mark }: RailTileProps) => (
  <>
    <span className="relative flex">
      {icon}
      {mark}
    </span>
    <span className={isNarrow ? 'sr-only' : cn(tinyTextClass, 'leading-3')}>{label}</span>
  </>
)

/** A section of the application. */
export function RailLink({
  to,
  className,
  ...tile
}: RailTileProps & Pick<LinkProps, 'to'> & { className?: string | undefined }) {
  // `tile` stays whole because TileContent takes all of it; the defaults here serve the classes
  // and `aria-current`.
  const { label, isNarrow = false, isActive = false } = tile
  return (
    <RailTooltip label={label}>
      <Link
        to={to}
        aria-current={isActive ? 'page' : undefined}
        className={cn(tileClass(isNarrow, isActive), className)}
      >
        <TileContent {...tile} />
      </Link>
    </RailTooltip>
  )
}

/** Opens something beside the rail. */
export function RailButton({
  label,
  icon,
  isActive = false,
  ...button
}: Omit<RailTileProps, 'isNarrow' | 'mark'> & ComponentProps<'button'>) {
  // The caller's props come after `type` but before `className`, so an `aria-label` or a handler
  // passes through while the tile keeps its own look. The button is drawn narrow in both its
  // classes and its content.
  return (
    <RailTooltip label={label}>
      <button type="button" {...button} className={tileClass(true, isActive)}>
        <TileContent label={label} icon={icon} isNarrow />
      </button>
    </RailTooltip>
  )
}
