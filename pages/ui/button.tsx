import type { ComponentProps, ReactNode } from 'react'
import { cn } from './cn'
import { Spinner } from './spinner'

const variants = {
  primary: 'bg-primary text-primary-foreground hover:brightness-110 forced-colors:border',
  secondary: 'border border-border-strong bg-surface-main text-foreground hover:bg-surface-sunken',
  soft: 'bg-primary-soft text-primary hover:brightness-95 active:brightness-90 dark:hover:brightness-125 forced-colors:border',
  /** Steps back behind its neighbours, and is still a button at first sight: for the choice that changes nothing. */
  quiet: 'bg-hover text-foreground hover:bg-selected active:bg-selected forced-colors:border',
  ghost: 'text-muted-foreground hover:bg-hover hover:text-foreground active:bg-selected',
  danger: 'bg-danger text-danger-foreground hover:brightness-110 forced-colors:border',
}

const sizes = {
  sm: 'h-6 px-2 text-xs',
  md: 'h-7 px-3.5 text-sm',
  lg: 'h-9 px-4 text-base',
}

interface ButtonLook {
  variant?: keyof typeof variants
  size?: keyof typeof sizes
}

/** The look of a button, for a link that stands among buttons. */
export const buttonClass = ({ variant = 'secondary', size = 'md' }: ButtonLook = {}): string =>
  cn(
    'inline-flex shrink-0 items-center justify-center gap-1.5 rounded-lg font-medium whitespace-nowrap select-none cursor-default',
    'transition active:brightness-95 disabled:pointer-events-none disabled:opacity-50',
    variants[variant],
    sizes[size],
  )

interface ButtonProps extends ComponentProps<'button'>, ButtonLook {
  /** Drawn before the text; a spinner takes its place while busy. */
  icon?: ReactNode
  /** Work that this button started is going on: it keeps the focus and takes no second press. */
  busy?: boolean
}

export function Button({
  variant,
  size,
  icon,
  busy = false,
  className,
  children,
  onClick,
  ...props
}: ButtonProps) {
  return (
    <button
      type="button"
      {...props}
      className={cn(buttonClass({ variant, size }), className)}
      aria-busy={busy || undefined}
      aria-disabled={busy || undefined}
      onClick={busy ? (event) => event.preventDefault() : onClick}
    >
      {busy ? <Spinner /> : icon}
      {children}
    </button>
  )
}
