/** Changes of how somebody signs in take the present password, which gives a token for one change. */
import { useState } from 'react'
import { isStrongPassword, PasswordChecklist } from '@/auth/new-password-field'
import { updateActiveSessionToken } from '@/core/accounts/sessions'
import { securityApi } from '@/core/endpoints/account'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import { Field } from '@/ui/field'
import { PasswordInput } from '@/ui/password-input'
import { FormDialog } from '@/ui/form-dialog'

/**
 * onConfirmed receives the token that the server gave for the password; the dialog keeps no copy,
 * so the caller must use it or hold on to it.
 */
interface ConfirmPasswordDialogProps {
  onConfirmed: (stepUpToken: string) => void
  onClose: () => void
}

export function ConfirmPasswordDialog({ onConfirmed, onClose }: ConfirmPasswordDialogProps) {
  const [password, setPassword] = useState('')
  // A failure leaves the dialog open with the typed password in place, and its text appears at the
  // password field.
  const { isPending, failure, mutate } = useCachedMutation({
    mutationFn: () => securityApi.stepUp(password),
    // Closing comes before handing over the token, so if onConfirmed opens a next step, the
    // closing can't undo it.
    onSuccess: ({ step_up_token }) => {
      onClose()
      onConfirmed(step_up_token)
    },
    unexplained: 'Incorrect password',
  })
  // An empty password sends nothing, because the && stops before mutate.
  return (
    <FormDialog
      size="sm"
      title="Confirm password"
      description="Enter your current password to continue."
      submitLabel="Confirm"
      isBusy={isPending}
      onSubmit={() => password && mutate()}
      onClose={onClose}
    >
      <Field label="Password" error={failure}>
        <PasswordInput
          autoComplete="current-password"
          value={password}
          onChange={({ target }) => setPassword(target.value)}
        />
      </Field>
    </FormDialog>
  )
}

/**
 * onChanged is called only after a successful change, whereas onClose is also called when the
 * dialog is dismissed.
 */
interface ChangePasswordDialogProps {
  onChanged: () => void
  onClose: () => void
}

export function ChangePasswordDialog({ onChanged, onClose }: ChangePasswordDialogProps) {
  const [current, setCurrent] = useState('')
  const [next, setNext] = useState('')
  const [repeated, setRepeated] = useState('')
  // Both requests run inside one mutation, so isPending covers the pair and either failure ends up
  // in the same error on the form.
  const { isPending, failure, mutate } = useCachedMutation({
    async mutationFn() {
      // The current password is exchanged for a token first. If it is wrong, this throws, and no
      // change is requested.
      const { step_up_token } = await securityApi.stepUp(current)
      const renewed = await securityApi.changePassword(next, step_up_token)
      // Some services let the session go on as it is.
      if (renewed?.token) updateActiveSessionToken(renewed.token, renewed.refresh_token)
      // Reached only when both requests have succeeded and any new session token is in place, so
      // whatever onChanged loads can already use it.
      onClose()
      onChanged()
    },
    unexplained: 'Failed to change password',
  })
  // Saving needs a current password, a new one that passes the strength check and an exact repeat,
  // with no trimming of spaces. The mismatch message waits until something is typed in the last
  // field, and the checklist until there is a new password to judge.
  return (
    <FormDialog
      size="sm"
      title="Change password"
      description="Enter your current password, then choose a new one."
      submitLabel="Save"
      isBusy={isPending}
      canSubmit={current !== '' && isStrongPassword(next) && repeated === next}
      error={failure}
      onSubmit={mutate}
      onClose={onClose}
    >
      <Field label="Current password">
        <PasswordInput
          autoComplete="current-password"
          value={current}
          onChange={({ target }) => setCurrent(target.value)}
        />
      </Field>
      <div>
        <Field label="New password">
          <PasswordInput
            autoComplete="new-password"
            value={next}
            onChange={({ target }) => setNext(target.value)}
          />
        </Field>
        {next && <PasswordChecklist password={next} />}
      </div>
      <Field
        label="Confirm new password"
        error={repeated !== '' && repeated !== next && "Passwords don't match"}
      >
        <PasswordInput
          autoComplete="new-password"
          value={repeated}
          onChange={({ target }) => setRepeated(target.value)}
        />
      </Field>
    </FormDialog>
  )
}
