/*
 * Manages secrets under `/keys`, keeping names apart from values. The listed and single records
 * are typed without a value, which `getValue` fetches from an address of its own.
 */
import { kindOf } from '../sound-records'
import { at, del, get, post, put } from './operation'

/** A secret as it is listed: never with its value. */
export interface Secret {
  id: string
  name: string
  created_at?: string
  last_used_at?: string | null
}

export interface SecretValue {
  name: string
  value: string
}

const soundSecret = kindOf<Secret>({ name: 'Untitled secret' })

export const secretsApi = {
  list: () => get(at`/keys`).then(soundSecret.list),
  create: (secret: SecretValue) => post<Secret>(at`/keys`, secret),
  get: (secretId: string) => get<Secret>(at`/keys/${secretId}`),
  getValue: (secretId: string) => get<{ value: string }>(at`/keys/${secretId}/value`),
  // Either field may be left out, so a rename need not carry the value.
  update: (secretId: string, changes: Partial<SecretValue>) => put(at`/keys/${secretId}`, changes),
  delete: (secretId: string) => del(at`/keys/${secretId}`),
}
