/*
 * Shows a person's own profile and time zone for editing, with two separate ways of saving. The
 * name and time zone live in the form passed in by the caller and are stored only through the save
 * bar. The photo bypasses that form: uploading or removing it calls the profile API at once and
 * then refreshes the account data. Email, organization and language are shown as plain text.
 */
import { useId, useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { timeZoneLabel, timeZoneOptions } from '@/core/time-zone-options'
import { profileApi } from '@/core/endpoints/account'
import { UserAvatar } from '@/ui/avatar'
import { Input } from '@/ui/input'
import { Select, SelectItems } from '@/ui/select'
import {
  SettingsCard,
  SettingsRow,
  SettingsSaveBar,
  SettingsSection,
  SettingsSectionStack,
  SettingsValueText,
} from '@/ui/settings-rows'
import { FailureLine } from '@/ui/states'
import { type Saving, useAccountRefresh, useDraft } from '../forms'
import type { useAccountForm } from '../forms'
import { usePictureButtons } from '../picture-buttons'

/**
 * Both are owned by the caller, so the typed values and the state of the save don't depend on this
 * component's own state.
 */
interface AccountTabProps {
  form: ReturnType<typeof useAccountForm>
  saving: Saving
}

export function AccountTab({ form, saving }: AccountTabProps) {
  const { dbUser, company } = useAuth()
  const { afterProfile } = useAccountRefresh()
  // Starts from the stored picture, with an empty string standing for no picture. Setting it
  // directly lets the avatar and the remove button react without waiting for the account refresh.
  const [photo, setPhoto] = useDraft(dbUser?.profile_image_url ?? '')
  // Ties the row's label to the input, so that a click on "Display name" focuses the field.
  const nameId = useId()
  // It can be chosen again after a look at others.
  const [firstZone] = useState(form.timeZone)
  // Returns the buttons and the error text as separate pieces: the buttons sit beside the avatar,
  // while the error goes below the whole card.
  const pictureButtons = usePictureButtons({
    hasPicture: photo !== '',
    changeLabel: 'Change photo',
    name: 'profile image',
    // The photo changes only if the answer carries an address for it; otherwise the old one stays
    // until the refresh. The refresh runs in both cases, and is skipped if the upload throws.
    upload: async (file) => {
      const uploaded = await profileApi.uploadProfileImage(file)
      if (uploaded?.profile_image_url) setPhoto(uploaded.profile_image_url)
      await afterProfile()
    },
    // The deletion comes first, so a failed request leaves the photo on screen. Once it is
    // cleared, hasPicture turns false.
    remove: async () => {
      await profileApi.deleteProfileImage()
      setPhoto('')
      await afterProfile()
    },
  })

  // The avatar's label follows the name as it is typed, before any save, and falls back to
  // "Profile" when the name is empty or only spaces. The list of time zones is built from both the
  // zone the tab opened with and the one chosen now, so it is worked out again with each choice.
  return (
    <SettingsSectionStack>
      <SettingsSection title="Profile">
        <SettingsCard>
          <SettingsRow label="Photo" description="Shown next to your name">
            <div className="flex items-center gap-2">
              <UserAvatar label={form.name.trim() || 'Profile'} userId={dbUser?.id} imageKey={photo} />
              {pictureButtons.change}
              {pictureButtons.remove}
            </div>
          </SettingsRow>
          <SettingsRow
            wide
            label="Display name"
            htmlFor={nameId}
            description={`How you appear in ${company?.name || 'this workspace'}. Your other workspaces are unaffected.`}
          >
            <Input
              id={nameId}
              placeholder="Enter your name"
              autoComplete="name"
              value={form.name}
              onChange={({ target }) => form.setName(target.value)}
            />
          </SettingsRow>
          <SettingsRow wide label="Email address" description="Contact support to change your email">
            <SettingsValueText>{form.email}</SettingsValueText>
          </SettingsRow>
          <SettingsRow wide label="Organization">
            <SettingsValueText>{company?.name || 'Not assigned'}</SettingsValueText>
          </SettingsRow>
        </SettingsCard>
        <FailureLine>{pictureButtons.error}</FailureLine>
      </SettingsSection>
      <SettingsSection title="Language and time">
        <SettingsCard>
          <SettingsRow wide label="Language">
            <SettingsValueText>English (US)</SettingsValueText>
          </SettingsRow>
          <SettingsRow wide label="Timezone" description="Used to show dates and times">
            <Select
              label="Timezone"
              placeholder="Select timezone"
              value={form.timeZone.trim()}
              onValueChange={form.setTimeZone}
            >
              <SelectItems
                of={timeZoneOptions(firstZone, form.timeZone).map((zone) => [zone, timeZoneLabel(zone)])}
              />
            </Select>
          </SettingsRow>
        </SettingsCard>
      </SettingsSection>
      <SettingsSaveBar
        status={saving.status}
        error={saving.error}
        canSave={form.hasChanged}
        onSave={() => void saving.save(form.save, 'Failed to save changes')}
      />
    </SettingsSectionStack>
  )
}
