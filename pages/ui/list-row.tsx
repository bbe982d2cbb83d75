import { type ComponentProps, type ReactNode, useState } from 'react'
import { cn } from './cn'
import { rowMark, useRowButton } from './row-list'
import { skipSecondPress } from './second-press'
import { navItemActiveClass, navItemIdleClass } from './text-styles'

interface ListRowProps extends ComponentProps<'div'> {
  icon?: ReactNode
  /** Stands at the end: an age, an `UnreadCount`, a mark. */
  trailing?: ReactNode
  /** Buttons that take the trailing part's place while the row is pointed at or is focused with the keyboard. */
  actions?: ReactNode
  subtitle?: ReactNode
  /** Higher, for a list with room for it. With a subtitle it is no higher: that may come and go. */
  roomy?: boolean
  selected?: boolean
  unread?: boolean
  disabled?: boolean
  onClick: () => void
}

/** A row of a sidebar or a list. Wrap it in a `ContextMenu` to give it a menu. */
export function ListRow({
  icon,
  trailing,
  actions,
  subtitle,
  roomy,
  selected,
  unread,
  disabled,
  onClick,
  className,
  title,
  children,
  ...props
}: ListRowProps) {
  // Most rows of a long list are never reached, and buttons with tooltips are dear.
  const [isReached, setReached] = useState(false)
  const reach = () => setReached(true)
  return (
    <div
      {...rowMark}
      {...props}
      onClickCapture={skipSecondPress}
      className={cn(
        'group/row relative flex items-center rounded-md contain-content has-disabled:opacity-50',
        selected
          ? navItemActiveClass
          : cn(
              navItemIdleClass,
              'has-[>button:active]:bg-selected data-[state=open]:bg-hover',
              !unread && 'text-muted-foreground',
            ),
        unread && 'font-semibold',
        className,
      )}
    >
      <button
        type="button"
        {...useRowButton()}
        title={title}
        disabled={disabled}
        onClick={onClick}
        onPointerEnter={reach}
        onFocus={reach}
        aria-current={selected || undefined}
        className={cn(
          'flex min-h-7 min-w-0 flex-1 items-center gap-2 rounded-md px-2 py-1 text-left select-none focus-visible:-outline-offset-2',
          roomy && 'min-h-10 py-0.5',
        )}
      >
        {icon}
        <span className="min-w-0 flex-auto">
          <span className="block truncate">{children}</span>
          {subtitle && (
            <span className="block truncate text-xs font-normal text-muted-foreground">{subtitle}</span>
          )}
        </span>
        {trailing && (
          <span
            className={cn(
              // Its parts stand beside the title, so that one which may shrink does so before the title.
              'contents text-xs font-normal whitespace-nowrap',
              selected
                ? 'text-muted-foreground'
                : 'text-faint-foreground group-hover/row:text-muted-foreground',
              actions &&
                'group-hover/row:sr-only group-hover/row:block group-has-focus-visible/row:sr-only group-has-focus-visible/row:block',
            )}
          >
            {trailing}
          </span>
        )}
      </button>
      {actions && isReached && (
        // Never quite hidden, or the Tab key would lose its way from the row to them.
        <div className="sr-only shrink-0 group-hover/row:not-sr-only group-has-focus-visible/row:not-sr-only">
          <div className="flex items-center pr-1">{actions}</div>
        </div>
      )}
    </div>
  )
}
