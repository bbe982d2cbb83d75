/** Names a new connection, and asks for what the service needs to know first. */
import { type ComponentProps, useState } from 'react'
import { API_KEY_CONNECTION_SCHEMAS, isApiKeyProvider } from '@/core/endpoints/nango'
import { lookUp } from '@/core/look-up'
import type { NangoCatalogEntry } from '@/core/records'
import { cn } from '@/ui/cn'
import { Field } from '@/ui/field'
import { FormDialog } from '@/ui/form-dialog'
import { Input } from '@/ui/input'
import { PasswordInput } from '@/ui/password-input'
import { isNonBlank } from './connection-helpers'
import {
  clampConnectionLabel,
  CONNECTION_LABEL_MAX,
  type CredentialFieldSpec,
  type CredentialSpecs,
  defaultCredentialSchema,
  hiddenCredentialDefaults,
  visibleCredentialFields,
} from './credential-fields'

/**
 * The field holds no state of its own: value comes from the record of its group, and each change
 * goes back there as plain text.
 */
interface CredentialFieldProps {
  fieldKey: string
  spec: CredentialFieldSpec
  value: string
  onChange: (text: string) => void
}

/**
 * The border and the rounding are left out on the side that touches the input, and CredentialField
 * squares the same corners of the input, so that both look like one box.
 */
const Affix = ({ text, isFirst = false }: { text: string; isFirst?: boolean }) => (
  <span
    className={cn(
      'flex h-8 shrink-0 items-center border border-border-control bg-surface-sunken px-2.5 text-sm text-muted-foreground',
      isFirst ? 'rounded-l-lg border-r-0' : 'rounded-r-lg border-l-0',
    )}
  >
    {text}
  </span>
)

function CredentialField({ fieldKey, spec, value, onChange }: CredentialFieldProps) {
  const { secret, format, example, optional, prefix, suffix, pattern, description } = spec
  // An empty title falls back to the field's key as well, not just a missing one. The placeholder
  // is made from the result: without an example, "API Key" gives "Enter api key".
  const title = spec.title || fieldKey
  // Shared by the password and the text input, so that both behave alike. The pattern is left to
  // the input itself; isFilled below looks at blankness alone.
  const props = {
    name: fieldKey,
    value,
    required: !optional,
    placeholder: example || `Enter ${title.toLowerCase()}`,
    ...(pattern && { pattern }),
    className: cn(prefix && 'rounded-l-none', suffix && 'rounded-r-none'),
    onChange: ({ target }: { target: HTMLInputElement }) => onChange(target.value),
  }
  return (
    <Field label={optional ? `${title} (optional)` : title} hint={description}>
      <div className="flex [&>div]:flex-1">
        {prefix && <Affix text={prefix} isFirst />}
        {secret ? (
          <PasswordInput {...props} autoComplete="off" />
        ) : (
          <Input {...props} type={format === 'email' ? 'email' : 'text'} autoComplete="on" />
        )}
        {suffix && <Affix text={suffix} />}
      </div>
    </Field>
  )
}

/**
 * Text by the name of its field. A field that nobody has touched has no entry, so readers fall
 * back to empty text.
 */
type Values = Readonly<Record<string, string>>

interface FieldGroupProps {
  /** Only where there is another group. */
  heading: string | false
  fields: readonly [name: string, spec: CredentialFieldSpec][]
  values: Values
  onChange: (values: Values) => void
}

/**
 * Draws nothing for an empty list. A change passes on a copy of the whole record with one entry
 * replaced, so the dialog can give its state setter directly as onChange.
 */
const FieldGroup = ({ heading, fields, values, onChange }: FieldGroupProps) =>
  fields.length > 0 && (
    <section className="flex flex-col gap-4">
      {heading && <h3 className="text-sm font-semibold">{heading}</h3>}
      {fields.map(([name, spec]) => (
        <CredentialField
          key={name}
          fieldKey={name}
          spec={spec}
          value={values[name] ?? ''}
          onChange={(text) => onChange({ ...values, [name]: text })}
        />
      ))}
    </section>
  )

/**
 * Picks the first source that has something to ask: the built-in schema for the service's own key,
 * then the one for its provider, then the catalogue's credentials, then the default for the
 * sign-in mode. An empty credentials object counts as none, so API_KEY with {} still asks for
 * apiKey.
 */
const credentialSpecsOf = ({
  unique_key,
  provider,
  credentials,
  auth_mode,
}: NangoCatalogEntry): CredentialSpecs => {
  const known = lookUp(API_KEY_CONNECTION_SCHEMAS, unique_key) ?? lookUp(API_KEY_CONNECTION_SCHEMAS, provider)
  if (known) return known
  return credentials && Object.keys(credentials).length > 0 ? credentials : defaultCredentialSchema(auth_mode)
}

/**
 * These four props belong to the surrounding FormDialog and reach it untouched through the rest
 * parameter.
 */
interface CredentialFormDialogProps extends Pick<
  ComponentProps<typeof FormDialog>,
  'isBusy' | 'isCancellable' | 'error' | 'onClose'
> {
  integration: NangoCatalogEntry
  initialLabel: string
  onSubmit: (credentials: Values, params: Values, label: string) => void
}

/** Whoever opens it for another service gives it that service's key, so that nothing typed for one goes to the other. */
export function CredentialFormDialog({
  integration,
  initialLabel,
  onSubmit,
  ...state
}: CredentialFormDialogProps) {
  // The initial label is read on the first render alone. A later change of the prop doesn't
  // replace what has been typed; a new key on the dialog does.
  const [label, setLabel] = useState(initialLabel)
  const [credentials, setCredentials] = useState<Values>({})
  const [settings, setSettings] = useState<Values>({})
  const { unique_key, display_name, connection_config } = integration
  const name = display_name || unique_key
  // Worked out anew on each render from the entry, so the fields shown and the check for readiness
  // use the same lists.
  const credentialFields = visibleCredentialFields(credentialSpecsOf(integration))
  const settingFields = visibleCredentialFields(connection_config)
  // An optional field passes whatever it holds; a required one needs more than blanks. An empty
  // list passes, so a service without fields needs nothing but a label.
  const isFilled = (fields: FieldGroupProps['fields'], values: Values) =>
    fields.every(([field, { optional }]) => optional || isNonBlank(values[field] ?? ''))
  const isReady =
    isNonBlank(label) && isFilled(credentialFields, credentials) && isFilled(settingFields, settings)

  // Typed values are spread last and win over a default of the same name. An untouched optional
  // field is left out, while one that was typed in and then cleared goes along as empty text. The
  // label is trimmed and cut to 255 characters here, after isReady has made sure that it isn't
  // blank.
  const submit = () =>
    onSubmit(
      { ...hiddenCredentialDefaults(integration.credentials), ...credentials },
      { ...hiddenCredentialDefaults(connection_config), ...settings },
      clampConnectionLabel(label),
    )
  // With a single group the headings would tell nothing apart, so both are false then.
  const hasBoth = credentialFields.length > 0 && settingFields.length > 0
  return (
    <FormDialog
      {...state}
      title={`Connect ${name}`}
      description={
        credentialFields.length + settingFields.length > 0
          ? `Name this connection and enter the details for ${name}.`
          : `Name this connection, then continue to ${name} to authorize access.`
      }
      submitLabel="Connect"
      busyLabel="Connecting…"
      canSubmit={isReady}
      validates
      onSubmit={submit}
    >
      {isApiKeyProvider(unique_key) && (
        <p className="rounded-lg bg-surface-sunken px-3 py-2 text-sm text-muted-foreground">
          Access tokens expire after about two hours. Include a refresh token issued with the{' '}
          <code className="font-mono">offline.access</code> scope so Nango can refresh automatically.
        </p>
      )}
      <Field
        label="Connection name"
        hint="Required. Use a name that distinguishes this account from other connections."
      >
        <Input
          required
          maxLength={CONNECTION_LABEL_MAX}
          placeholder="e.g. Work account, Personal"
          value={label}
          onChange={({ target }) => setLabel(target.value)}
        />
      </Field>
      <FieldGroup
        heading={hasBoth && 'Connection settings'}
        fields={settingFields}
        values={settings}
        onChange={setSettings}
      />
      <FieldGroup
        heading={hasBoth && 'Credentials'}
        fields={credentialFields}
        values={credentials}
        onChange={setCredentials}
      />
    </FormDialog>
  )
}
