/*
 * Derives the editable settings from a webhook's record, with defaults for what it lacks, and
 * trims them for sending.
 */
import type { TopicWebhook } from '@/core/endpoints/topics'

/** What a webhook's user may change. */
export interface WebhookSettings {
  name: string
  icon_emoji: string
  icon_url: string
  notify_members: boolean
  enabled: boolean
}

/** Those of a new one without a record. */
export const webhookSettingsOf = (webhook?: TopicWebhook): WebhookSettings => ({
  name: webhook?.name ?? '',
  icon_emoji: webhook?.icon_emoji ?? '',
  icon_url: webhook?.icon_url ?? '',
  notify_members: webhook?.notify_members ?? false,
  enabled: webhook?.enabled ?? true,
})

/**
 * Returns a copy and keeps the type of what it is given. " Build " becomes "Build"; spaces inside
 * stay.
 */
export const trimmedSettings = <Settings extends Pick<WebhookSettings, 'name' | 'icon_url'>>(
  settings: Settings,
): Settings => ({ ...settings, name: settings.name.trim(), icon_url: settings.icon_url.trim() })
