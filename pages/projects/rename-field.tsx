import { type ReactNode, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { type MemberEdit, NamedElsewhere } from '@/core/shared-edit'
import { useWork } from '@/ui/use-work'
import { InlineNameInput } from './inline-name-input'

/** Rejects with the reason when the name is refused, as where somebody else has given another one meanwhile. */
export type Rename = (name: MemberEdit<string>) => Promise<void>

export interface RenamingProps {
  name: string
  onRename: Rename
  /** For a refusal that gives no reason. */
  failure: string
  onFailure?: (reason: unknown) => void
  onDone: () => void
}

/** Tries names until one holds. `latest` is the one that the user knows of, also when somebody else has given it. */
export function useRenaming({ name, onRename, failure, onFailure, onDone }: RenamingProps) {
  const { running, failure: error, run } = useWork()
  const [madeFrom, setMadeFrom] = useState<readonly [string, ...string[]]>([name])
  const rename = (mine: string) => {
    const step = async (isStillHere: () => boolean) => {
      try {
        await onRename({ mine, madeFrom })
      } catch (reason) {
        const isNamedElsewhere = reason instanceof NamedElsewhere
        setMadeFrom(isNamedElsewhere ? [reason.latest] : [...madeFrom, mine])
        if (!isNamedElsewhere) onFailure?.(reason)
        if (!isStillHere()) onDone()
        throw reason
      }
      onDone()
    }
    void run('rename', step, failure)
  }
  return { latest: madeFrom[0], isSubmitting: running !== undefined, error, rename }
}

interface RenameFieldProps extends RenamingProps {
  /** What the name is of: "Thread name". */
  label: string
  leading?: ReactNode
}

/** Takes the place of a name while that is changed, and stays until the new name holds or the user gives up. */
export function RenameField({ label, leading, ...renaming }: RenameFieldProps) {
  const { latest, rename, ...state } = useRenaming(renaming)
  return (
    <InlineNameInput
      {...state}
      leading={leading}
      initialName={latest}
      label={label}
      placeholder={label}
      onSubmit={rename}
      onCancel={renaming.onDone}
    />
  )
}

/** For a row that gives its place to a `RenameField` and then takes it back, with the focus that the field had. */
export function useRenamedRow() {
  const row = useRef<HTMLDivElement>(null)
  const [isRenaming, setRenaming] = useState(false)
  const endRenaming = () => {
    const focused = document.activeElement
    flushSync(() => setRenaming(false))
    if (!focused?.isConnected) row.current?.querySelector('button')?.focus()
  }
  return { row, isRenaming, startRenaming: () => setRenaming(true), endRenaming }
}
