/*
 * Draws the heading of a sidebar section that folds: a button with the title and a chevron, and an
 * optional add button beside it. The caller keeps whether the section is open; a press only calls
 * `onToggle`, and the new `open` comes back as a prop. The add button is a sibling of the toggle,
 * so a press on it does not fold the section too.
 */
import { ChevronRight, Plus } from 'lucide-react'
import type { ReactElement, ReactNode } from 'react'
import { cn } from './cn'
import { IconButton } from './icon-button'

interface SidebarSectionHeadingProps {
  title: string
  open: boolean
  onToggle: () => void
  /** An add button. */
  action?: {
    label: string
    /** The tooltip, where it says more than the label. */
    title?: string
    disabled?: boolean
    onClick?: () => void
    /** Puts the button inside a menu or a popover, which then opens with it. */
    wrap?: (button: ReactElement) => ReactNode
  }
}

export function SidebarSectionHeading({ title, open, onToggle, action }: SidebarSectionHeadingProps) {
  const add = action && (
    <IconButton
      size="sm"
      label={action.label}
      tooltip={action.title}
      disabled={action.disabled}
      onClick={action.onClick}
      className="text-faint-foreground"
    >
      <Plus />
    </IconButton>
  )
  // With a fine pointer, the chevron of an open section shows only while the heading is hovered or
  // holds the focus; a closed section keeps it in sight.
  return (
    <div className="group/heading mt-1.5 flex h-7 items-center pr-1 pl-2">
      <button
        type="button"
        aria-expanded={open}
        onClick={onToggle}
        className="flex min-w-0 flex-1 items-center gap-1 rounded-sm text-left text-xs font-semibold text-faint-foreground select-none hover:text-foreground"
      >
        <span className="truncate">{title}</span>
        <ChevronRight
          className={cn(
            'size-3 transition',
            open &&
              'rotate-90 pointer-fine:opacity-0 pointer-fine:group-focus-within/heading:opacity-100 pointer-fine:group-hover/heading:opacity-100',
          )}
        />
      </button>
      {add && (action.wrap ? action.wrap(add) : add)}
    </div>
  )
}
