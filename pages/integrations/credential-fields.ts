/** What has to be asked before an outside service can be connected: a name, settings and keys. */
import { isApiKeyProvider } from '@/core/endpoints/nango'
import { isRecord } from '@/core/json-record'
import { lookUp } from '@/core/look-up'

export interface CredentialFieldSpec {
  title?: string | null
  description?: string | null
  secret?: boolean | null
  format?: string | null
  example?: string | null
  optional?: boolean | null
  prefix?: string | null
  suffix?: string | null
  pattern?: string | null
  order?: number | null
  /** Neither hidden nor automated fields are asked for; they are sent with their default. */
  hidden?: boolean | null
  automated?: boolean | null
  default_value?: string | null
}

/** By the name of the field. The connect service writes them. */
export type CredentialSpecs = Readonly<Record<string, unknown>> | null | undefined

const PASSWORD = { title: 'Password', secret: true }

const DEFAULT_SCHEMAS: Readonly<Record<string, Readonly<Record<string, CredentialFieldSpec>>>> = {
  API_KEY: { apiKey: { title: 'API Key', secret: true } },
  BASIC: { username: { title: 'Username' }, password: PASSWORD },
  TWO_STEP: { username: { title: 'Username' }, password: PASSWORD },
  JWT: { privateKey: { title: 'Private Key / Secret', secret: true } },
  OAUTH2_CC: { client_id: { title: 'Client ID' }, client_secret: { title: 'Client Secret', secret: true } },
}

/** For a service that doesn't say which keys it takes. */
export const defaultCredentialSchema = (
  authMode: string | null | undefined,
): Readonly<Record<string, CredentialFieldSpec>> =>
  lookUp(DEFAULT_SCHEMAS, authMode?.toUpperCase() ?? '') ?? {}

export const needsCredentialForm = (authMode: string | null | undefined, integrationKey: string): boolean =>
  isApiKeyProvider(integrationKey) || Object.keys(defaultCredentialSchema(authMode)).length > 0

const fieldsOf = (specs: CredentialSpecs): [name: string, spec: CredentialFieldSpec][] =>
  Object.entries(specs ?? {}).filter((entry): entry is [string, CredentialFieldSpec] => isRecord(entry[1]))

const isAsked = ({ hidden, automated }: CredentialFieldSpec): boolean => !hidden && !automated

const LAST = 999

export const visibleCredentialFields = (
  specs: CredentialSpecs,
): [name: string, spec: CredentialFieldSpec][] =>
  fieldsOf(specs)
    .filter(([, spec]) => isAsked(spec))
    .sort(([, a], [, b]) => (a.order ?? LAST) - (b.order ?? LAST))

export const hiddenCredentialDefaults = (specs: CredentialSpecs): Record<string, string> =>
  Object.fromEntries(
    fieldsOf(specs).flatMap(([name, spec]) =>
      isAsked(spec) || !spec.default_value ? [] : [[name, spec.default_value]],
    ),
  )

export const CONNECTION_LABEL_MAX = 255

export const clampConnectionLabel = (label: string | null | undefined): string =>
  (label ?? '').trim().slice(0, CONNECTION_LABEL_MAX)
