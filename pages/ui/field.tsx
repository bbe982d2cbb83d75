import { createContext, type ReactNode, useContext, useId } from 'react'
import { cn } from './cn'

interface FieldProps {
  label: string
  /** The control's id, where something outside knows it. */
  id?: string
  /** Keeps the label for screen readers alone, where the place explains the field to the eye. */
  hideLabel?: boolean
  /** Stands at the end of the label's line, such as a link that helps. */
  aside?: ReactNode
  hint?: ReactNode
  /** What is wrong with the value, in a sentence; it takes the hint's place. */
  error?: ReactNode
  className?: string
  /** One control of the kit: it finds its name, its hint and its error by itself. */
  children: ReactNode
}

interface FieldControl {
  id: string
  'aria-labelledby': string
  'aria-describedby': string | undefined
  'aria-invalid': boolean
}

const FieldContext = createContext<FieldControl | null>(null)

/** What ties a control to the field around it; nothing outside a field. */
export const useFieldControl = (): Partial<FieldControl> => useContext(FieldContext) ?? {}

/** For what floats over a field: its controls have names of their own. */
export const OutsideField = ({ children }: { children: ReactNode }) => (
  <FieldContext value={null}>{children}</FieldContext>
)

/** While a form is being sent: what is typed then would be in nothing that is saved. */
export const FormIsSent = createContext(false)

/** Browsers lead from a label to controls of their own alone. */
function focusEditable(id: string): void {
  const control = document.getElementById(id)
  if (control?.isContentEditable) control.focus()
}

export function Field({ label, id: given, hideLabel, aside, hint, error, className, children }: FieldProps) {
  const own = useId()
  const id = given ?? own
  const note = error || hint
  const control: FieldControl = {
    id,
    // By ids of its own: one that is given may hold spaces, and would read as several.
    'aria-labelledby': `${own}-label`,
    'aria-describedby': note ? `${own}-note` : undefined,
    // Without a word on it, a required field that is still empty is announced as wrong.
    'aria-invalid': Boolean(error),
  }
  return (
    <div className={cn('flex flex-col gap-1.5', className)}>
      <div className={cn('flex items-baseline justify-between text-sm', hideLabel && 'sr-only')}>
        {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions, jsx-a11y/click-events-have-key-events -- whoever uses keys comes to the control itself */}
        <label id={`${own}-label`} htmlFor={id} onClick={() => focusEditable(id)} className="font-medium">
          {label}
        </label>
        {aside}
      </div>
      <FieldContext value={control}>{children}</FieldContext>
      {note && (
        <div
          // An element of its own: screen readers speak an alert when it appears.
          key={error ? 'error' : 'hint'}
          id={`${own}-note`}
          role={error ? 'alert' : undefined}
          className={cn('text-sm', error ? 'text-danger' : 'text-muted-foreground')}
        >
          {note}
        </div>
      )}
    </div>
  )
}
