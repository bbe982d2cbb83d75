/** Addresses at which other tools post into a channel. */
import type { TopicWebhook } from '@/core/endpoints/topics'

import { del, get, patch, post, publicPost, Refusal, text } from '../http/call'
import type { CallContext } from '../http/call'
import { addMessage, requireConversation } from '../talks/conversations'
import { accountOf } from '../people/people'
import { isoNow, newId, worldPart } from '../world'

/**
 * `thread_id` is the id of the channel. `secret` ends the posting address and is what the public
 * route looks a webhook up by; `last_used_at` stays null until a first post is accepted.
 */
interface Webhook {
  id: string
  thread_id: string
  secret: string
  name: string
  icon_emoji: string
  icon_url: string
  notify_members: boolean
  enabled: boolean
  last_used_at: string | null
  created_by_name: string
}

/**
 * Keyed by id, which the managing routes use; the posting route knows only the secret and has to
 * search the values.
 */
const webhooks = worldPart(() => new Map<string, Webhook>())

const requireTopic = (context: CallContext) => requireConversation(context, context.params.topicId, ['topic'])

function requireWebhook(context: CallContext): Webhook {
  const webhook = webhooks(context.world).get(context.params.id ?? '')
  // A webhook of another channel gets the same 404 as an unknown id, so an id can't be used
  // through the wrong channel's path.
  if (!webhook || webhook.thread_id !== requireTopic(context).id)
    throw new Refusal(404, 'There is no such webhook.')
  return webhook
}

/** The secret part of its address shows only once; afterwards its last letters tell which one it is. */
const recordOf = ({ secret, ...webhook }: Webhook) => ({ ...webhook, secret_suffix: secret.slice(-4) })

/**
 * Changes only the fields that were sent, which lets creation and later edits share it: creation
 * starts from defaults, an edit from the stored webhook.
 */
function applySettings(webhook: Webhook, settings: Readonly<Record<string, unknown>>): void {
  const { name, icon_emoji, icon_url, notify_members, enabled } = settings
  // A blank name keeps the former one. On creation the former one is empty, so it stays empty and
  // the route refuses it afterwards.
  if (name !== undefined) webhook.name = text(name).trim() || webhook.name
  if (icon_emoji !== undefined) webhook.icon_emoji = text(icon_emoji)
  if (icon_url !== undefined) webhook.icon_url = text(icon_url).trim()
  // Nothing but a real `true` switches it on; the string "true" switches it off. The same holds
  // for `enabled`.
  if (notify_members !== undefined) webhook.notify_members = notify_members === true
  if (enabled !== undefined) webhook.enabled = enabled === true
}

export const topicWebhooks = [
  get<{ webhooks: TopicWebhook[] }>('/topics/:topicId/webhooks', (context) => {
    const { id } = requireTopic(context)
    const own = [...webhooks(context.world).values()].filter((one) => one.thread_id === id)
    return { webhooks: own.map(recordOf) }
  }),

  post<Record<string, unknown>>('/topics/:topicId/webhooks', (context) => {
    const { world, userId, headers, body } = context
    // Filled with defaults first and not yet stored, so a refusal below leaves no trace.
    const webhook: Webhook = {
      id: newId(),
      thread_id: requireTopic(context).id,
      secret: newId(),
      name: '',
      icon_emoji: '',
      icon_url: '',
      notify_members: false,
      enabled: true,
      last_used_at: null,
      created_by_name: accountOf(world, userId).name,
    }
    applySettings(webhook, body)
    // Has to come after the settings, which bring the name, and before the webhook is stored.
    if (!webhook.name) throw new Refusal(400, 'The webhook needs a name.')
    webhooks(world).set(webhook.id, webhook)
    // The reply to creation is the one place where the full secret goes out. Other replies pass
    // through `recordOf`, which leaves just the last four characters: `ab12cd34` shows as `cd34`.
    return { ...recordOf(webhook), url: `http://${headers.host}/api/hooks/${webhook.secret}` }
  }),

  patch<{ webhook: TopicWebhook }>('/topics/:topicId/webhooks/:id', (context) => {
    const webhook = requireWebhook(context)
    applySettings(webhook, context.body)
    return { webhook: recordOf(webhook) }
  }),
  del('/topics/:topicId/webhooks/:id', (context) => {
    webhooks(context.world).delete(requireWebhook(context).id)
  }),

  publicPost('/hooks/:secret', ({ world, params, body }) => {
    // No user is known here; the secret in the path alone picks the webhook, and through it the
    // channel.
    const webhook = [...webhooks(world).values()].find((one) => one.secret === params.secret)
    const topic = webhook && world.conversations.get(webhook.thread_id)
    // An unknown secret, a disabled webhook and a vanished channel share one answer. The channel
    // needs its own test because deleting one doesn't remove its webhooks.
    if (!webhook?.enabled || !topic) throw new Refusal(404, 'This address takes no posts.')
    const content = text(body.text).trim()
    if (!content) throw new Refusal(400, 'The field "text" is missing.')
    // Stamped after the checks, so a refused post doesn't count as use.
    webhook.last_used_at = isoNow(world)
    // A name or icon sent with the post applies to this message only; what is missing comes from
    // the webhook's settings.
    addMessage(world, topic, {
      role: 'user',
      content,
      sender_name: text(body.username) || webhook.name,
      metadata: {
        icon_emoji: text(body.icon_emoji) || webhook.icon_emoji,
        icon_url: text(body.icon_url) || webhook.icon_url,
      },
    })
  }),
]
