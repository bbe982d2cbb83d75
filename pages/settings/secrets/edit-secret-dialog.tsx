/*
 * Lets a user rename a secret or replace its value without ever showing the current value. The
 * form state lives in `useSharedForm`, which compares what was typed with what is saved, reads the
 * list again to find changes made by others, and writes what differs. `save` stands before it and
 * stops a submission that has no name or nothing to send. A successful save closes the dialog.
 */
import { useState } from 'react'
import type { Secret, SecretValue } from '@/core/endpoints/secrets'
import { useSharedForm } from '@/core/use-shared-edit'
import { ChangedElsewhereNotes } from '@/ui/changed-elsewhere'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { PasswordInput } from '@/ui/password-input'
import { FormDialog } from '@/ui/form-dialog'
import { useRefusal } from '../use-section-query'

interface EditSecretDialogProps {
  secret: Secret
  /** All of them, as others have left them. */
  read: () => Promise<readonly Secret[]>
  /**
   * Gets the changed members alone: after a mere renaming there is no `value` in it.
   */
  update: (changes: Partial<SecretValue>) => Promise<unknown>
  onClose: () => void
}

export function EditSecretDialog({ secret, read, update, onClose }: EditSecretDialogProps) {
  const edit = useSharedForm({
    onSaved: onClose,
    unexplained: 'Failed to update secret',
    onFailure: useRefusal(),
    saved: { name: secret.name, value: '' },
    // The list carries no values, so `value` is empty here as in `saved`, and a value replaced
    // elsewhere cannot show as a conflict. A secret that is gone from the list falls back to the
    // name the dialog was given.
    read: async () => {
      const latest = (await read()).find(({ id }) => id === secret.id)
      return { name: (latest ?? secret).name, value: '' }
    },
    // Trims what is sent while the fields keep what was typed: a name changed to " ROUTES " goes
    // out as `{ name: 'ROUTES' }`.
    write: (_, changes) =>
      update(Object.fromEntries(Object.entries(changes).map(([member, text]) => [member, text.trim()]))),
  })
  const { name, value } = edit.value
  /** Why there is nothing to send. */
  const [fault, setFault] = useState<string>()

  const save = () => {
    // After a failure there may be none because they have arrived all the same.
    const isIdle = !edit.hasChanges && !edit.error
    // A missing name comes first, even if nothing else changed. An untouched "MAPS" gives "No
    // changes to save"; "ROUTES" gives false, which is stored as undefined and lets the form
    // submit.
    const fault = name.trim() ? isIdle && 'No changes to save' : 'Name is required'
    setFault(fault || undefined)
    if (!fault) edit.submit()
  }
  return (
    <FormDialog
      size="sm"
      title="Edit Secret"
      submitLabel="Save Changes"
      busyLabel="Saving..."
      isBusy={edit.isBusy}
      error={fault ?? edit.error}
      onSubmit={save}
      onClose={onClose}
    >
      <ChangedElsewhereNotes conflicts={edit.conflicts} names={{ name: 'the name', value: 'the value' }} />
      <Field label="Name">
        <Input
          spellCheck={false}
          autoComplete="off"
          className="font-mono"
          value={name}
          onChange={({ target }) => edit.change({ name: target.value })}
        />
      </Field>
      <Field label="New Value (leave empty to keep current)">
        <PasswordInput
          placeholder="Enter new value to update..."
          autoComplete="off"
          className="font-mono"
          value={value}
          onChange={({ target }) => edit.change({ value: target.value })}
        />
      </Field>
    </FormDialog>
  )
}
