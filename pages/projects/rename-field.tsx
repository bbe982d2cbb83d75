import { type ReactNode, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { type MemberEdit, NamedElsewhere } from '@/core/shared-edit'
import { useWork } from '@/ui/use-work'
import { InlineNameInput } from './inline-name-input'

/** Rejects with the reason when the name is refused, as where somebody else has given another one meanwhile. */
export type Rename = (name: MemberEdit<string>) => Promise<void>

interface RenameFieldProps {
  name: string
  /** What the name is of: "Thread name". */
  label: string
  leading?: ReactNode
  errorIndent?: number
  onRename: Rename
  /** For a refusal that gives no reason. */
  failure: string
  onDone: () => void
}

/** Takes the place of a name while that is changed, and stays until the new name holds or the user gives up. */
export function RenameField({ name, label, onRename, failure, onDone, ...field }: RenameFieldProps) {
  const { running, failure: error, run } = useWork()
  const [madeFrom, setMadeFrom] = useState<readonly [string, ...string[]]>([name])
  const rename = (mine: string) => {
    const step = async (isStillHere: () => boolean) => {
      try {
        await onRename({ mine, madeFrom })
      } catch (reason) {
        setMadeFrom(reason instanceof NamedElsewhere ? [reason.latest] : [...madeFrom, mine])
        if (!isStillHere()) onDone()
        throw reason
      }
      onDone()
    }
    void run('rename', step, failure)
  }
  return (
    <InlineNameInput
      {...field}
      initialName={madeFrom[0]}
      label={label}
      placeholder={label}
      isSubmitting={running !== undefined}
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
