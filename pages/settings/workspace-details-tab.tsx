/*
 * Shows the workspace's icon and name for editing, with two separate ways of saving. A chosen or
 * removed icon goes to the service at once, and the account data is then refreshed. The name lives
 * in the form that the caller passes in and is sent only with the save bar. The heading follows
 * the typed name, so it previews a change before it is saved.
 */
import { useId } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { orgsApi } from '@/core/endpoints/organisation'
import { WorkspaceAvatar } from '@/ui/avatar'
import { ChangedElsewhereNotes } from '@/ui/changed-elsewhere'
import { Input } from '@/ui/input'
import { SettingsCard, SettingsRow, SettingsSaveBar } from '@/ui/settings-rows'
import { type Saving, useAccountRefresh, useDraft } from './forms'
import type { useWorkspaceForm } from './forms'
import { usePictureButtons } from './picture-buttons'
import { FailureLine } from '@/ui/states'

/**
 * Both come from outside, so the typed name and the progress of saving don't depend on this
 * component's own state.
 */
interface WorkspaceDetailsTabProps {
  form: ReturnType<typeof useWorkspaceForm>
  saving: Saving
}

export function WorkspaceDetailsTab({ form, saving }: WorkspaceDetailsTabProps) {
  const { company } = useAuth()
  const { afterWorkspace } = useAccountRefresh()
  // An empty text stands for no icon; the buttons' wording and whether there is a picture to
  // remove both hang on it.
  const [icon, setIcon] = useDraft(company?.image_url ?? '')
  const nameId = useId()
  // Blanks alone count as no name, so the heading and the avatar never go empty while the field is
  // being cleared.
  const shownName = form.name.trim() || 'Workspace'
  const pictureButtons = usePictureButtons({
    hasPicture: icon !== '',
    changeLabel: icon ? 'Change icon' : 'Upload icon',
    name: 'workspace image',
    upload: async (file) => {
      const uploaded = await orgsApi.uploadWorkspaceImage(file)
      // The new address is shown before the refresh ends. If the answer has none, the old icon
      // stays until the refresh brings the workspace's data.
      if (uploaded?.image_url) setIcon(uploaded.image_url)
      await afterWorkspace()
    },
    remove: async () => {
      // The icon is cleared only after the service has deleted it; if that fails, the picture
      // remains on view.
      await orgsApi.deleteWorkspaceImage()
      setIcon('')
      await afterWorkspace()
    },
  })

  // A picture error takes the place of the hint on formats, whereas an error in saving the name
  // appears in the save bar.
  return (
    <SettingsCard>
      <div className="flex flex-wrap items-center gap-4 border-b p-4">
        <WorkspaceAvatar
          companyId={company?.id ?? ''}
          name={shownName}
          imageKey={icon}
          size="lg"
          imageClassName="bg-surface-main object-contain p-1"
        />
        <div className="min-w-40 flex-1">
          <p className="truncate text-md font-semibold">{shownName}</p>
          {pictureButtons.error ? (
            <FailureLine>{pictureButtons.error}</FailureLine>
          ) : (
            <p className="text-sm text-muted-foreground">
              JPG, PNG, GIF or WebP, up to 5MB. Square images work best.
            </p>
          )}
        </div>
        <div className="flex items-center gap-2">
          {pictureButtons.remove}
          {pictureButtons.change}
        </div>
      </div>
      <SettingsRow
        wide
        label="Workspace name"
        htmlFor={nameId}
        description="Appears in the sidebar, workspace switcher, and member invitations"
      >
        <Input
          id={nameId}
          placeholder="Enter workspace name"
          maxLength={100}
          value={form.name}
          onChange={({ target }) => form.setName(target.value)}
        />
      </SettingsRow>
      {form.conflicts.length > 0 && (
        <div className="border-b p-4">
          <ChangedElsewhereNotes conflicts={form.conflicts} names={{ name: 'the name' }} />
        </div>
      )}
      <SettingsSaveBar
        className="rounded-b-lg bg-muted px-4 py-2.5"
        hint="Changes are visible to everyone in this workspace."
        status={saving.status}
        error={saving.error}
        canSave={form.hasChanged}
        onSave={() => void saving.save(form.save, 'Failed to update workspace')}
      />
    </SettingsCard>
  )
}
