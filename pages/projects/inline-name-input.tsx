import {
  type FocusEvent,
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useId,
  useRef,
  useState,
} from 'react'
import { awaitField, focusedElement } from '@/core/waiting-keys'
import { controlClass } from '@/ui/input'

interface InlineNameInputProps {
  initialName?: string
  /** Stands before the field, as the icon does in the row whose place it takes. */
  leading?: ReactNode
  label: string
  placeholder: string
  isSubmitting?: boolean
  /** Why the last name was refused. */
  error?: string | null
  /** What is wrong with a name, in a sentence. */
  validate?: (name: string) => string | undefined
  /** Gets a new name, without blanks around it. */
  onSubmit: (name: string) => void
  onCancel: () => void
}

/** Names something in the place where the name stands. Leaving the field keeps a new name. */
export function InlineNameInput({
  initialName = '',
  leading,
  label,
  placeholder,
  isSubmitting = false,
  error,
  validate,
  onSubmit,
  onCancel,
}: InlineNameInputProps) {
  const [name, setName] = useState(initialName)
  const invalid = validate?.(name)
  const message = invalid ?? error
  const errorId = useId()

  const field = useRef<HTMLInputElement>(null)
  useEffect(() => {
    let before: Element | null = null
    const end = awaitField()
    // A menu that has just closed gives the focus back first.
    const timer = setTimeout(() => {
      before = focusedElement()
      field.current?.focus()
      field.current?.select()
      end()
    })
    return () => {
      clearTimeout(timer)
      end()
      if (document.activeElement === document.body && before instanceof HTMLElement) before.focus()
    }
  }, [])

  const submit = () => {
    if (isSubmitting || invalid) return
    const trimmed = name.trim()
    if (trimmed && trimmed !== initialName.trim()) onSubmit(trimmed)
    else onCancel()
  }

  const leave = ({ currentTarget }: FocusEvent) => {
    const isWindowLeft = document.activeElement === currentTarget
    if (isSubmitting || isWindowLeft) return
    if (message) onCancel()
    else submit()
  }

  const press = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Enter') submit()
    else if (event.key === 'Escape' && !isSubmitting) onCancel()
    else return
    event.preventDefault()
    event.stopPropagation()
  }

  return (
    <div
      onContextMenu={(event) => event.stopPropagation()}
      className="grid grid-cols-[auto_minmax(0,1fr)] items-center pr-1 pl-2"
    >
      {/* The field's text stands where the name stood. */}
      <span className={leading ? 'mr-0.75 flex' : undefined}>{leading}</span>
      <input
        ref={field}
        value={name}
        onChange={(event) => setName(event.target.value)}
        onKeyDown={press}
        onBlur={leave}
        readOnly={isSubmitting}
        aria-busy={isSubmitting}
        aria-label={label}
        aria-invalid={message ? true : undefined}
        aria-describedby={message ? errorId : undefined}
        placeholder={placeholder}
        className={`${controlClass} my-0.5 h-6 rounded-md px-1 read-only:text-muted-foreground`}
      />
      {message && (
        <p id={errorId} role="alert" className="col-start-2 px-1.25 py-1 text-xs wrap-anywhere text-danger">
          {message}
        </p>
      )}
    </div>
  )
}
