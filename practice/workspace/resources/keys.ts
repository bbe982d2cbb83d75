/** The workspace's secrets. Their values leave the service only one by one, on request. */
import type { Secret } from '@/core/endpoints/secrets'

import { del, get, post, put, Refusal, text, withId } from '../http/call'
import type { CallContext } from '../http/call'
import { omit } from '../fields'
import { ownRecords, requireAdmin } from '../people/people'
import { DAY, isoAgo, isoNow, newId, stableId, worldPart } from '../world'
import type { World } from '../world'

/**
 * The form kept in the store, with the value in plain text. Use secretRecord before a secret goes
 * into an answer.
 */
interface StoredSecret {
  id: string
  company_id: string
  name: string
  value: string
  created_by: string
  created_at: string
  last_used_at: string | null
}

/**
 * Secrets of all workspaces share this map, keyed by id, so reads have to go through ownRecords to
 * stay within one company.
 */
const secrets = worldPart((world) => {
  const daysAgo = (days: number) => isoAgo(world, days * DAY)
  // Ids come from the name and thus stay the same between runs. Leaving out usedDays means never
  // used: the first entry was made 212 days ago and used 1 day ago, the last one has null.
  const add = (name: string, days: number, usedDays?: number): [string, StoredSecret] => {
    const id = stableId(`secret ${name}`)
    return [
      id,
      {
        id,
        company_id: stableId('workspace northwind'),
        name,
        value: `practice-${id.slice(0, 8)}-${name.toLowerCase()}`,
        created_by: stableId('user yara'),
        created_at: daysAgo(days),
        last_used_at: usedDays === undefined ? null : daysAgo(usedDays),
      },
    ]
  }
  return new Map([
    add('PAYMENTS_API_KEY', 212, 1),
    add('SHIPPING_WEBHOOK_TOKEN', 96, 4),
    add('NEWSLETTER_SENDER', 11),
  ])
})

const secretRecord = (secret: StoredSecret) => omit(secret, 'company_id', 'created_by', 'value')

const secretsOf = (context: CallContext): StoredSecret[] => ownRecords(context, secrets(context.world))

const requireSecret = (context: CallContext): StoredSecret =>
  withId(secretsOf(context), context.params.id, 'secret')

/** People may take back what they have made themselves. */
function requireOwnSecret(context: CallContext): StoredSecret {
  const secret = requireSecret(context)
  // The creator passes without further check; for others requireAdmin decides. Changing and
  // deleting go through here, while reading a value needs only requireSecret.
  if (secret.created_by !== context.userId) requireAdmin(context)
  return secret
}

/** With the values of the secrets that the texts name. */
export const withSecretValues = (
  world: World,
  companyId: string,
  texts: Readonly<Record<string, string>>,
): Record<string, string> => {
  // Looking up by name works because requireFreeName keeps names unique within a workspace.
  const values = new Map(ownRecords({ companyId }, secrets(world)).map((one) => [one.name, one.value]))
  // With API_KEY stored as abc, "Bearer ${API_KEY}" becomes "Bearer abc"; a name without a secret
  // is replaced by nothing. The text is gone through once, so a ${...} inside a value is not
  // filled in turn, and using a function keeps dollar signs in values literal.
  const fill = (value: string) =>
    value.replaceAll(/\$\{(\w+)\}/g, (_, name: string) => values.get(name) ?? '')
  return Object.fromEntries(Object.entries(texts).map(([name, value]) => [name, fill(value)]))
}

function requireFreeName(context: CallContext, name: string): void {
  if (!name) throw new Refusal(400, 'A secret needs a name.')
  // The secret being changed may keep its own name. On creation the path has no id, so every
  // secret of the workspace is compared.
  if (secretsOf(context).some((secret) => secret.name === name && secret.id !== context.params.id))
    throw new Refusal(409, 'There is already a secret with this name.')
}

export const keys = [
  get<Secret[]>('/keys', (context) => secretsOf(context).map(secretRecord)),

  post<Secret>('/keys', (context) => {
    const name = text(context.body.name).trim()
    // Unlike the name, the value is not trimmed, since spaces at its ends may belong to it.
    const value = text(context.body.value)
    requireFreeName(context, name)
    const secret: StoredSecret = {
      id: newId(),
      company_id: context.companyId,
      name,
      value,
      created_by: context.userId,
      created_at: isoNow(context.world),
      last_used_at: null,
    }
    secrets(context.world).set(secret.id, secret)
    return secretRecord(secret)
  }),

  get<{ value: string }>('/keys/:id/value', (context) => {
    const secret = requireSecret(context)
    // Handing out the value counts as use; filling texts through withSecretValues leaves this time
    // alone.
    secret.last_used_at = isoNow(context.world)
    return { value: secret.value }
  }),

  put('/keys/:id', (context) => {
    const secret = requireOwnSecret(context)
    const { name, value } = context.body
    // The name is checked before anything is written, so a refused name leaves the value unchanged
    // too.
    if (name !== undefined) {
      requireFreeName(context, text(name).trim())
      secret.name = text(name).trim()
    }
    // An empty value keeps the stored one, which lets a client rename a secret without knowing its
    // value.
    if (value) secret.value = text(value)
    return secretRecord(secret)
  }),

  del('/keys/:id', (context) => {
    secrets(context.world).delete(requireOwnSecret(context).id)
  }),
]
