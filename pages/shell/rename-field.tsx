import { type ReactNode, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { messageOf } from '@/core/message-of'
import { InlineNameInput } from '@/projects/inline-name-input'

interface RenameFieldProps {
  name: string
  /** What the name is of: "Thread name". */
  label: string
  leading: ReactNode
  errorIndent: number
  /** Rejects with the reason when the name is refused. */
  onRename: (name: string) => Promise<void>
  /** For a refusal that gives no reason. */
  failure: string
  onDone: () => void
}

/** Takes a row's place while the row is renamed, and stays until the new name holds or the user gives up. */
export function RenameField({ name, label, onRename, failure, onDone, ...field }: RenameFieldProps) {
  const [isSubmitting, setSubmitting] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const rename = async (newName: string) => {
    setSubmitting(true)
    setError(null)
    try {
      await onRename(newName)
      onDone()
    } catch (reason) {
      setError(messageOf(reason, failure))
      setSubmitting(false)
    }
  }
  return (
    <InlineNameInput
      {...field}
      initialName={name}
      label={label}
      placeholder={label}
      isSubmitting={isSubmitting}
      error={error}
      onSubmit={rename}
      onCancel={onDone}
    />
  )
}

/** For a row that gives its place to a `RenameField` and then takes it back, with the focus that the field had. */
export function useRenaming() {
  const row = useRef<HTMLDivElement>(null)
  const [isRenaming, setRenaming] = useState(false)
  const endRenaming = () => {
    const focused = document.activeElement
    flushSync(() => setRenaming(false))
    if (!focused?.isConnected) row.current?.querySelector('button')?.focus()
  }
  return { row, isRenaming, startRenaming: () => setRenaming(true), endRenaming }
}
