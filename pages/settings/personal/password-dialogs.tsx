/** Changes of how somebody signs in take the present password, which gives a token for one change. */
import { useState } from 'react'
import { isStrongPassword, PasswordChecklist } from '@/auth/new-password-field'
import { updateActiveSessionToken } from '@/core/accounts/sessions'
import { securityApi } from '@/core/endpoints/account'
import { messageOf } from '@/core/message-of'
import { Field } from '@/ui/field'
import { PasswordInput } from '@/ui/password-input'
import { FormDialog } from '@/ui/form-dialog'

interface ConfirmPasswordDialogProps {
  onConfirmed: (stepUpToken: string) => void
  onClose: () => void
}

export function ConfirmPasswordDialog({ onConfirmed, onClose }: ConfirmPasswordDialogProps) {
  const [password, setPassword] = useState('')
  const [isBusy, setIsBusy] = useState(false)
  const [error, setError] = useState<string>()
  const confirm = async () => {
    if (!password) return
    setIsBusy(true)
    setError(undefined)
    try {
      const { step_up_token } = await securityApi.stepUp(password)
      onClose()
      onConfirmed(step_up_token)
    } catch (failure) {
      setError(messageOf(failure, 'Incorrect password'))
      setIsBusy(false)
    }
  }
  return (
    <FormDialog
      size="sm"
      title="Confirm password"
      description="Enter your current password to continue."
      submitLabel="Confirm"
      isBusy={isBusy}
      onSubmit={() => void confirm()}
      onClose={onClose}
    >
      <Field label="Password" error={error}>
        <PasswordInput
          autoComplete="current-password"
          value={password}
          onChange={({ target }) => setPassword(target.value)}
        />
      </Field>
    </FormDialog>
  )
}

interface ChangePasswordDialogProps {
  onChanged: () => void
  onClose: () => void
}

export function ChangePasswordDialog({ onChanged, onClose }: ChangePasswordDialogProps) {
  const [current, setCurrent] = useState('')
  const [next, setNext] = useState('')
  const [repeated, setRepeated] = useState('')
  const [isBusy, setIsBusy] = useState(false)
  const [error, setError] = useState<string>()

  const change = async () => {
    setIsBusy(true)
    setError(undefined)
    try {
      const { step_up_token } = await securityApi.stepUp(current)
      const renewed = await securityApi.changePassword(next, step_up_token)
      // Some services let the session go on as it is.
      if (renewed?.token) updateActiveSessionToken(renewed.token, renewed.refresh_token)
      onClose()
      onChanged()
    } catch (failure) {
      setError(messageOf(failure, 'Failed to change password'))
      setIsBusy(false)
    }
  }
  return (
    <FormDialog
      size="sm"
      title="Change password"
      description="Enter your current password, then choose a new one."
      submitLabel="Save"
      isBusy={isBusy}
      canSubmit={current !== '' && isStrongPassword(next) && repeated === next}
      error={error}
      onSubmit={() => void change()}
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
