/*
 * Provides the dialogs for creating a webhook, showing its address and editing it. None of them
 * calls the service: they hand settings to callbacks and leave requests to the parent. Creating
 * and editing share the same fields and trim the settings on the way out. Creating works on plain
 * local state, while editing goes through a shared form that reads the record again and tells of
 * changes made by others.
 */
import { useState } from 'react'
import type { TopicWebhook } from '@/core/endpoints/topics'
import { useSharedForm } from '@/core/use-shared-edit'
import { Button } from '@/ui/button'
import { ChangedElsewhereNotes } from '@/ui/changed-elsewhere'
import { Switch } from '@/ui/choice'
import { CopySnippet } from '@/ui/copy-snippet'
import { Dialog } from '@/ui/dialog'
import { Field } from '@/ui/field'
import { FormDialog } from '@/ui/form-dialog'
import { Input } from '@/ui/input'
import { WebhookAvatarField } from './webhook-avatar-field'
import { trimmedSettings, type WebhookSettings, webhookSettingsOf } from './webhook-settings'

/**
 * `isBusy` and `error` describe the parent's mutation and go straight to the form along with
 * `onClose`.
 */
interface AddWebhookDialogProps {
  isBusy: boolean
  error: string | undefined
  onClose: () => void
  onCreate: (settings: Omit<WebhookSettings, 'enabled'>) => void
}

export function AddWebhookDialog({ onCreate, ...state }: AddWebhookDialogProps) {
  // React calls the function without an argument, so the form starts with the settings of a
  // webhook that has no record: empty texts, no notification, enabled. They last while the dialog
  // is mounted, so a failed creation doesn't lose what was typed.
  const [settings, setSettings] = useState(webhookSettingsOf)
  return (
    <FormDialog
      {...state}
      title="Add incoming webhook"
      description="Messages posted to the URL appear in this channel under this name."
      submitLabel="Create webhook"
      canSubmit={settings.name.trim() !== ''}
      validates
      onSubmit={() => {
        // `enabled` is taken out because creation doesn't accept it; this form has no switch for
        // it either.
        const { enabled: _isAlwaysOn, ...wanted } = trimmedSettings(settings)
        onCreate(wanted)
      }}
    >
      <WebhookSettingsFields
        settings={settings}
        onChange={(change) => setSettings({ ...settings, ...change })}
        isTopic
      />
    </FormDialog>
  )
}

/**
 * Every way of closing runs `onClose`, which makes the parent forget the URL, so it can't be
 * brought back from here.
 */
export const NewAddressDialog = ({ url, onClose }: { url: string; onClose: () => void }) => (
  <Dialog
    open
    onOpenChange={onClose}
    title="Webhook created"
    description="Copy the URL now. It won't be shown again; anyone with it can post here."
    footer={
      <Button variant="primary" onClick={onClose}>
        Done
      </Button>
    }
  >
    <CopySnippet label="Webhook URL" value={url} />
    <p className="mt-4 mb-1 text-sm font-medium">Try it</p>
    <CopySnippet
      label="curl example"
      value={`curl -X POST -H 'Content-Type: application/json' -d '{"text":"Hello from a webhook"}' ${url}`}
    />
  </Dialog>
)

/**
 * Typed by the keys of the settings: a new setting doesn't compile until it has a name here for
 * the notes on conflicts.
 */
const MEMBER_NAMES: Readonly<Record<keyof WebhookSettings, string>> = {
  name: 'the name',
  icon_emoji: 'the emoji',
  icon_url: 'the picture',
  notify_members: 'whether it notifies members',
  enabled: 'whether it is active',
}

interface EditWebhookDialogProps {
  webhook: TopicWebhook
  /** As others have left it. */
  read: () => Promise<TopicWebhook | undefined>
  onSave: (settings: WebhookSettings) => Promise<unknown>
  onClose: () => void
}

/**
 * Can be submitted only with a name that isn't blank and at least one change. In the notes on
 * conflicts, switches read Yes or No and other values appear as text.
 */
export function EditWebhookDialog({ webhook, read, onSave, onClose }: EditWebhookDialogProps) {
  const { value, change, hasChanges, conflicts, isBusy, error, submit } = useSharedForm({
    saved: webhookSettingsOf(webhook),
    // A webhook that is no longer listed gives undefined; the form then goes on with the record it
    // was opened with.
    read: async () => webhookSettingsOf((await read()) ?? webhook),
    // Trimmed only on writing, so spaces can be typed freely in the fields.
    write: (settings) => onSave(trimmedSettings(settings)),
    onSaved: onClose,
    unexplained: 'Failed to save the webhook',
  })
  // A record without a creator simply loses that part of the description.
  const { secret_suffix: suffix = '', created_by_name: creator } = webhook
  return (
    <FormDialog
      title="Edit webhook"
      description={`URL ending …${suffix}${creator ? ` · Created by ${creator}` : ''}`}
      submitLabel="Save changes"
      isBusy={isBusy}
      error={error}
      canSubmit={value.name.trim() !== '' && hasChanges}
      validates
      onSubmit={() => submit()}
      onClose={onClose}
    >
      <ChangedElsewhereNotes
        conflicts={conflicts}
        names={MEMBER_NAMES}
        textOf={(_, value) => (value === true ? 'Yes' : value === false ? 'No' : String(value))}
      />
      <WebhookSettingsFields
        settings={value}
        onChange={change}
        isTopic={Boolean(webhook.thread_id)}
        showEnabled
      />
    </FormDialog>
  )
}

interface WebhookSettingsFieldsProps {
  settings: WebhookSettings
  /**
   * Gets just the members that changed; the parent merges them into the rest.
   */
  onChange: (change: Partial<WebhookSettings>) => void
  /** It posts where members can be notified. */
  isTopic: boolean
  showEnabled?: boolean
}

/**
 * The frame around the switches is drawn only if there is one to show. The add dialog shows just
 * the one for notifying, and editing a webhook without a `thread_id` shows just the one for being
 * active.
 */
function WebhookSettingsFields({ settings, onChange, isTopic, showEnabled }: WebhookSettingsFieldsProps) {
  return (
    <>
      <Field label="Name">
        <Input
          maxLength={80}
          placeholder="e.g. GitHub Actions"
          value={settings.name}
          onChange={({ target }) => onChange({ name: target.value })}
        />
      </Field>
      <WebhookAvatarField
        id="webhook-icon-url"
        iconEmoji={settings.icon_emoji}
        iconUrl={settings.icon_url}
        onChange={onChange}
        help="Pick an emoji or paste an image link. A post can still set its own."
      />
      {(isTopic || showEnabled) && (
        <div className="flex flex-col gap-3 rounded-lg border p-3">
          {isTopic && (
            <Switch
              hint="Notify everyone in this channel about each post. Mentioned people are always notified."
              checked={settings.notify_members}
              onCheckedChange={(notify_members) => onChange({ notify_members })}
            >
              Notify members
            </Switch>
          )}
          {showEnabled && (
            <Switch
              hint="When paused, the URL rejects new posts."
              checked={settings.enabled}
              onCheckedChange={(enabled) => onChange({ enabled })}
            >
              Active
            </Switch>
          )}
        </div>
      )}
    </>
  )
}
