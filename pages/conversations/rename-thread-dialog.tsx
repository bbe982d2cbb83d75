import { useSharedForm } from '@/core/use-shared-edit'
import { ChangedElsewhereNotes } from '@/ui/changed-elsewhere'
import { Field } from '@/ui/field'
import { FormDialog } from '@/ui/form-dialog'
import { Input } from '@/ui/input'

interface RenameThreadDialogProps {
  /** What is being named. */
  entityLabel?: string
  /** As it is known now. */
  name: string
  /** Reads it again, and has `name` show it. */
  read: () => Promise<string>
  write: (name: string) => Promise<unknown>
  /** What to say of a failure that doesn't explain itself. */
  unexplained: string
  onFailure?: (failure: unknown) => void
  onClose: () => void
}

export function RenameThreadDialog({
  entityLabel = 'thread',
  name,
  read,
  write,
  onClose,
  ...failing
}: RenameThreadDialogProps) {
  const edit = useSharedForm({
    ...failing,
    saved: { name },
    read: async () => ({ name: await read() }),
    write: (value) => write(value.name.trim()),
    onSaved: onClose,
  })
  return (
    <FormDialog
      size="sm"
      title={`Rename ${entityLabel}`}
      description={<span className="sr-only">Choose a new name for this {entityLabel}.</span>}
      submitLabel="Save"
      busyLabel="Saving..."
      isBusy={edit.isBusy}
      canSubmit={edit.hasChanges && edit.value.name.trim() !== ''}
      error={edit.error}
      onSubmit={edit.submit}
      onClose={onClose}
    >
      <ChangedElsewhereNotes conflicts={edit.conflicts} names={{ name: 'the name' }} />
      <Field label="Name">
        <Input
          placeholder={`${entityLabel} name`}
          value={edit.value.name}
          onChange={({ target }) => edit.change({ name: target.value })}
        />
      </Field>
    </FormDialog>
  )
}
