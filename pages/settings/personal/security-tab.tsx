/** How the account is protected: its passkeys and its password. */
import { Fingerprint, KeyRound, Trash2 } from 'lucide-react'
import { useRef, useState } from 'react'
import { createPasskeyCredential } from '@/auth/passkeys'
import { isWebAuthnSupported } from '@/core/accounts/web-authn'
import { securityApi } from '@/core/endpoints/account'
import { messageOf } from '@/core/message-of'
import { outdate } from '@/core/query/other-windows'
import { queryKeys } from '@/core/query/query-keys'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'
import { useKeptFocus } from '@/ui/kept-focus'
import {
  SettingsCard,
  SettingsRow,
  SettingsRowIcon,
  SettingsSection,
  SettingsSectionStack,
} from '@/ui/settings-rows'
import { ChangePasswordDialog, ConfirmPasswordDialog } from './password-dialogs'
import { FormDialog } from '@/ui/form-dialog'
import { FailureNote } from '@/ui/states'
import { LoadingTab } from '../tab-states'
import { useSectionQuery } from '../use-section-query'

const NO_PASSKEYS: Awaited<ReturnType<typeof securityApi.getOverview>>['passkeys'] = []

export function SecurityTab() {
  const overview = useSectionQuery({
    queryKey: queryKeys.account.security,
    queryFn: securityApi.getOverview,
  })
  const passkeys = overview.data?.passkeys ?? NO_PASSKEYS
  const [failure, setFailure] = useState<string>()
  const [isAdding, setIsAdding] = useState(false)
  const [removedId, setRemovedId] = useState<string>()
  const [dialog, setDialog] = useState<'name passkey' | 'change password'>()
  const [hasNewPassword, setHasNewPassword] = useState(false)
  const addButton = useRef<HTMLButtonElement>(null)
  // While the first passkey is added, nothing but a spinner shows.
  const keptFocus = useKeptFocus(() => addButton.current?.focus())
  const isBusy = overview.isLoading || isAdding
  const error = failure ?? (overview.error && messageOf(overview.error, 'Failed to load passkeys'))

  const change = async (work: () => Promise<unknown>, otherwise: string) => {
    setFailure(undefined)
    try {
      await work()
      await outdate(queryKeys.account.security())
    } catch (error) {
      setFailure(messageOf(error, otherwise))
    }
  }
  const add = async (name: string) => {
    if (!isWebAuthnSupported()) {
      setFailure('Passkeys not supported in this browser')
      return
    }
    setDialog(undefined)
    setIsAdding(true)
    await change(async () => {
      const start = await securityApi.startPasskeyRegistration()
      const credential = await createPasskeyCredential(start.public_key_credential_creation_options)
      await securityApi.verifyPasskeyRegistration(start.passkey_id, credential, name.trim() || 'Passkey')
    }, 'Failed to register passkey')
    setIsAdding(false)
  }

  if (isBusy && passkeys.length === 0) return <LoadingTab />
  return (
    <SettingsSectionStack {...keptFocus}>
      {error && <FailureNote>{error}</FailureNote>}
      <SettingsSection
        title="Passkeys"
        description="Sign in with your face, fingerprint, or device PIN."
        action={
          <Button
            ref={addButton}
            icon={<Fingerprint />}
            busy={isBusy}
            onClick={() => setDialog('name passkey')}
          >
            Add a passkey
          </Button>
        }
      >
        <SettingsCard>
          {passkeys.length === 0 && <SettingsRow label={overview.data ? 'No passkeys yet' : '—'} />}
          {passkeys.map(({ id, name }) => (
            <SettingsRow
              key={id}
              label={name}
              lead={
                <SettingsRowIcon>
                  <Fingerprint />
                </SettingsRowIcon>
              }
            >
              <IconButton label={`Remove ${name}`} tooltip="Remove" onClick={() => setRemovedId(id)}>
                <Trash2 />
              </IconButton>
            </SettingsRow>
          ))}
        </SettingsCard>
      </SettingsSection>
      <SettingsSection title="Password" description="Update the password you use to sign in.">
        <SettingsCard>
          <SettingsRow label={<span className="text-muted-foreground">••••••••••</span>}>
            <Button
              icon={<KeyRound />}
              onClick={() => {
                setHasNewPassword(false)
                setDialog('change password')
              }}
            >
              Change
            </Button>
          </SettingsRow>
        </SettingsCard>
        <output className="text-sm text-success empty:hidden">
          {hasNewPassword && 'Password changed successfully.'}
        </output>
      </SettingsSection>

      {dialog === 'name passkey' && (
        <NamePasskeyDialog
          isBusy={isBusy}
          onSubmit={(name) => void add(name)}
          onClose={() => setDialog(undefined)}
        />
      )}
      {dialog === 'change password' && (
        <ChangePasswordDialog
          onChanged={() => setHasNewPassword(true)}
          onClose={() => setDialog(undefined)}
        />
      )}
      {removedId && (
        <ConfirmPasswordDialog
          onConfirmed={(stepUpToken) =>
            void change(() => securityApi.removePasskey(removedId, stepUpToken), 'Failed to remove passkey')
          }
          onClose={() => setRemovedId(undefined)}
        />
      )}
    </SettingsSectionStack>
  )
}

interface NamePasskeyDialogProps {
  isBusy: boolean
  onSubmit: (name: string) => void
  onClose: () => void
}

function NamePasskeyDialog({ onSubmit, ...dialog }: NamePasskeyDialogProps) {
  const [name, setName] = useState('')
  return (
    <FormDialog
      {...dialog}
      size="sm"
      title="Name your passkey"
      description="Give this passkey a name to help you identify it later."
      submitLabel="Continue"
      onSubmit={() => onSubmit(name)}
    >
      <Field label="Passkey Name">
        <Input
          placeholder="e.g. Work Laptop, Personal Phone"
          value={name}
          onChange={({ target }) => setName(target.value)}
        />
      </Field>
    </FormDialog>
  )
}
