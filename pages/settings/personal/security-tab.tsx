/** How the account is protected: its passkeys and its password. */
import { Fingerprint, KeyRound, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { registerPasskey } from '@/auth/passkeys'
import { isWebAuthnSupported } from '@/core/accounts/web-authn'
import { securityApi } from '@/core/endpoints/account'
import { outdate } from '@/core/query/other-windows'
import { queryKeys } from '@/core/query/query-keys'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'
import { LoadedList } from '@/ui/loaded-list'
import {
  SettingsCard,
  SettingsRow,
  SettingsRowIcon,
  SettingsSection,
  SettingsSectionStack,
} from '@/ui/settings-rows'
import { ChangePasswordDialog, ConfirmPasswordDialog } from './password-dialogs'
import { FormDialog } from '@/ui/form-dialog'
import { Skeleton } from '@/ui/skeleton'
import { FailureNote } from '@/ui/states'
import { useWork } from '@/ui/use-work'
import { useSectionQuery } from '../use-section-query'

/**
 * Passkeys come from the overview query, and the dialogs hang on local state: `dialog` for naming
 * and for the password, `removedId` for a removal. Adding and removing share one `useWork`, so a
 * failure of either shows in the same note above the sections.
 */
export function SecurityTab() {
  const overview = useSectionQuery({
    queryKey: queryKeys.account.security,
    queryFn: securityApi.getOverview,
  })
  // Empty while loading and after a failed load as well; `LoadedList` gets the query itself to
  // tell these from an account without passkeys.
  const passkeys = overview.data?.passkeys ?? []
  const { running, failure, setFailure, run } = useWork<'add' | 'remove'>()
  // Holds the passkey to remove and at the same time keeps the password dialog open. Undefined
  // means that no removal has been asked for.
  const [removedId, setRemovedId] = useState<string>()
  const [dialog, setDialog] = useState<'name passkey' | 'change password'>()
  const [hasNewPassword, setHasNewPassword] = useState(false)
  // Covers the first load and a registration under way, but not a removal, so the button for
  // adding stays usable during one.
  const isBusy = overview.isLoading || running === 'add'

  // Support is checked first, so in a browser without passkeys nothing is started and the naming
  // dialog stays open.
  const add = (name: string) => {
    if (!isWebAuthnSupported()) {
      setFailure('Passkeys not supported in this browser')
      return
    }
    // Closed before the registration begins, so a later failure shows in the section and not in
    // the dialog. A name of blanks alone, such as "  ", is trimmed to nothing and becomes
    // "Passkey".
    setDialog(undefined)
    void run('add', () => registerPasskey(name.trim() || 'Passkey'), 'Failed to register passkey')
  }

  return (
    <SettingsSectionStack>
      {failure && <FailureNote>{failure}</FailureNote>}
      <SettingsSection
        title="Passkeys"
        description="Sign in with your face, fingerprint, or device PIN."
        action={
          <Button icon={<Fingerprint />} busy={isBusy} onClick={() => setDialog('name passkey')}>
            Add a passkey
          </Button>
        }
      >
        <LoadedList
          query={overview}
          name="passkeys"
          failure="Failed to load passkeys"
          items={passkeys}
          loading={<Skeleton className="h-14" />}
          empty={
            <SettingsCard>
              <SettingsRow label="No passkeys yet" />
            </SettingsCard>
          }
        >
          <SettingsCard>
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
        </LoadedList>
      </SettingsSection>
      <SettingsSection title="Password" description="Update the password you use to sign in.">
        <SettingsCard>
          <SettingsRow label={<span className="text-muted-foreground">••••••••••</span>}>
            <Button
              icon={<KeyRound />}
              onClick={() => {
                // Takes away the success text of an earlier change, which would otherwise stand
                // beside a new attempt that may fail or be cancelled.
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
        <NamePasskeyDialog isBusy={isBusy} onSubmit={add} onClose={() => setDialog(undefined)} />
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
            void run(
              'remove',
              async () => {
                // The id is the one this render closed over, so the request keeps it even when
                // `onClose` clears `removedId` meanwhile. The token comes from the password just
                // confirmed and serves this one removal.
                await securityApi.removePasskey(removedId, stepUpToken)
                // Comes after the removal, since a list read again earlier could still contain the
                // passkey. If the removal fails this line is not reached, and `run` reports the
                // failure.
                await outdate(queryKeys.account.security())
              },
              'Failed to remove passkey',
            )
          }
          onClose={() => setRemovedId(undefined)}
        />
      )}
    </SettingsSectionStack>
  )
}

/**
 * `isBusy` and `onClose` go to `FormDialog` as they are; `onSubmit` alone is wrapped, to add the
 * name.
 */
interface NamePasskeyDialogProps {
  isBusy: boolean
  onSubmit: (name: string) => void
  onClose: () => void
}

/**
 * Hands over the name as typed. Trimming and the name for an empty field are left to `add`, so an
 * empty field can be submitted.
 */
function NamePasskeyDialog({ onSubmit, ...dialog }: NamePasskeyDialogProps) {
  // The dialog is mounted only while it is open, so each opening starts with an empty name.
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
