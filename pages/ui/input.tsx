import { CalendarDays } from 'lucide-react'
import { type ComponentProps, type ReactNode, useContext } from 'react'
import { cn } from './cn'
import { FormIsSent, useFieldControl } from './field'

/** The frame that every control with a value shares. */
export const controlClass = cn(
  // Scrolled into view it brings its label and its note along.
  'w-full scroll-my-16 rounded-lg border border-border-control bg-surface-main text-base text-foreground transition-colors',
  'disabled:bg-surface-sunken disabled:text-muted-foreground aria-invalid:border-danger',
  'focus-visible:border-ring focus-visible:outline-1 focus-visible:outline-offset-0',
  'aria-invalid:focus-visible:border-danger aria-invalid:focus-visible:outline-danger',
)

interface InputProps extends ComponentProps<'input'> {
  /** Drawn inside, before the text. */
  icon?: ReactNode
  /** Stands inside, after the text: a small button or a unit. */
  trailing?: ReactNode
}

/** A press anywhere opens the calendar. */
const dateClass = cn(
  'peer [&::-webkit-calendar-picker-indicator]:absolute [&::-webkit-calendar-picker-indicator]:inset-0',
  '[&::-webkit-calendar-picker-indicator]:size-full [&::-webkit-calendar-picker-indicator]:opacity-0',
)

export function Input({ icon, trailing, className, ...props }: InputProps) {
  const isDate = props.type === 'date' || props.type === 'datetime-local'
  // Browsers show a pattern of letters in place of what an empty one is for.
  const isUnnamed = isDate && props.placeholder && !props.value
  const lead = icon ?? (isDate && <CalendarDays />)
  return (
    <div className="relative flex items-center">
      {lead && <span className="pointer-events-none absolute left-2.5 text-muted-foreground">{lead}</span>}
      <input
        readOnly={useContext(FormIsSent)}
        {...useFieldControl()}
        {...props}
        className={cn(
          controlClass,
          'h-8 px-2.5',
          lead && 'pl-8.5',
          trailing && 'pr-9',
          isDate && dateClass,
          isUnnamed && 'not-focus:text-transparent',
          className,
        )}
      />
      {isUnnamed && (
        <span
          aria-hidden
          className="pointer-events-none absolute left-8.5 text-faint-foreground peer-focus:hidden"
        >
          {props.placeholder}
        </span>
      )}
      {trailing && <span className="absolute right-1 flex items-center">{trailing}</span>}
    </div>
  )
}

/** Grows with its text, from two lines on. */
export function TextArea({ className, ...props }: ComponentProps<'textarea'>) {
  return (
    <textarea
      rows={2}
      readOnly={useContext(FormIsSent)}
      {...useFieldControl()}
      {...props}
      className={cn(
        controlClass,
        'field-sizing-content max-h-80 min-h-14 resize-none px-2.5 py-1.5',
        className,
      )}
    />
  )
}
