/*
 * Shows a small form that gives a thread, or whatever entityLabel names, a new name. The typed
 * text lives here, while useRenaming does the saving and supplies the latest name, the busy state
 * and the error.
 */
import { useState } from 'react'
import { type RenamingProps, useRenaming } from '@/projects/rename-field'
import { Field } from '@/ui/field'
import { FormDialog } from '@/ui/form-dialog'
import { Input } from '@/ui/input'

interface RenameThreadDialogProps extends RenamingProps {
  /** What is being named. */
  entityLabel?: string
}

export function RenameThreadDialog({ entityLabel = 'thread', ...renaming }: RenameThreadDialogProps) {
  const { latest, isSubmitting, error, rename } = useRenaming(renaming)
  // Only the first render reads the given name, so a later change of it doesn't overwrite what the
  // user is typing.
  const [name, setName] = useState(renaming.name)
  // “ Mine ” is saved as “Mine”, and spaces alone can't be submitted.
  const wanted = name.trim()
  return (
    <FormDialog
      size="sm"
      title={`Rename ${entityLabel}`}
      description={<span className="sr-only">Choose a new name for this {entityLabel}.</span>}
      submitLabel="Save"
      busyLabel="Saving..."
      isBusy={isSubmitting}
      // The name that could not be given may be there, though the answer got lost.
      canSubmit={wanted !== '' && (wanted !== latest || error !== undefined)}
      error={error}
      onSubmit={() => rename(wanted)}
      onClose={renaming.onDone}
    >
      <Field label="Name">
        <Input
          placeholder={`${entityLabel} name`}
          value={name}
          onChange={({ target }) => setName(target.value)}
        />
      </Field>
    </FormDialog>
  )
}
