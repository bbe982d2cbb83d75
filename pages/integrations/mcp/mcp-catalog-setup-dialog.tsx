/** Asks for what a tool server of the catalogue needs before it can be connected. */
import { ExternalLink, Lock } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { messageOf } from '@/core/message-of'
import { ROUTES } from '@/core/paths'
import { buttonClass } from '@/ui/button'
import { Field } from '@/ui/field'
import { FormDialog } from '@/ui/form-dialog'
import { Input } from '@/ui/input'
import { Select, SelectItems } from '@/ui/select'
import { FailureNote } from '@/ui/states'
import { IntegrationLogo } from '../integration-logo'
import type { McpCatalogEntry, McpCatalogSetup } from '../mcp-catalog'
import { buildMcpServerConfig, humanizeEnvLabel, SECRET_NAME_PATTERN } from './mcp-config'
import { MCP_NAME_PATTERN } from './mcp-draft'
import { type SecretEntry, SecretControl, type SecretField, UNTOUCHED_SECRET } from './mcp-secret-control'
import { DEFAULT_MCP_INSTANCE, mcpInstanceName } from '@/core/integrations/mcp-names'

/**
 * Holds the value itself, as typed and trimmed. Everything else in a submission refers to secrets
 * by name.
 */
interface NamedSecret {
  name: string
  value: string
}

/**
 * What `submissionOf` hands over. A row without a setup, or with one that only asks for an
 * address, fills `url` and leaves out the fields and secrets.
 */
export interface McpSetupSubmission {
  /** Empty unless the user has to say where the server is. */
  url: string
  /** By the key of the field: what was entered, and the name of the secret for each that is one. */
  fields?: Readonly<Record<string, string>>
  /**
   * To be created. Their names are neither in the workspace yet nor used twice in this list.
   */
  newSecrets?: readonly NamedSecret[]
  /**
   * Secrets the workspace already has, picked from the list and given a new value. Anything else
   * that uses such a secret gets the new value too.
   */
  replacedSecrets?: readonly NamedSecret[]
  /** Of a further connection. */
  name?: string
}

/** As it stands in the form. */
export interface McpSetupText {
  /**
   * Used only by a setup of the kind `url`; an address that is one of several fields lives in
   * `values`.
   */
  url: string
  /**
   * As typed. The name of the connection is derived from it on each render.
   */
  label: string
  /** By the key of the field. */
  values: Readonly<Record<string, string>>
  /**
   * By the key of the field. A field nobody has touched has no entry, and `UNTOUCHED_SECRET`
   * stands in for it.
   */
  secrets: Readonly<Record<string, SecretEntry>>
}

/**
 * Splits only where a full stop is followed by a space and a capital, so "Open the AI integrations
 * in Coupler.io. Copy the server URL…" gives two sentences and the dot inside the name stays. The
 * full stop remains with its sentence.
 */
const sentencesOf = (help: string): string[] => help.split(/(?<=\.)\s+(?=[A-Z])/)

/**
 * An empty label gets no message, since nobody has done anything wrong yet; `isReady` asks for a
 * usable name separately.
 */
function labelErrorOf(entryId: string, label: string, taken: readonly string[]): string | undefined {
  if (label.trim() === '') return undefined
  const name = mcpInstanceName(entryId, label)
  if (!name) return 'Use letters or numbers in the label.'
  // The first connection has the bare id as its name, and `mcpInstanceSuffix` calls it "default".
  // A server named `github_default` would get the same suffix as `github`.
  if (name === `${entryId}_${DEFAULT_MCP_INSTANCE}`)
    return "default is the first connection's label. Choose another."
  // Compares derived names, not labels, so two labels that differ only in case or punctuation can
  // clash.
  if (taken.includes(name)) return 'This label is already used. Choose another.'
  return MCP_NAME_PATTERN.test(name) ? undefined : 'This label is too long.'
}

const consoleLabelOf = (name: string, setup: McpCatalogSetup): string => {
  if (setup.kind === 'url') return `Open ${name} MCP console`
  // A local server without fields needs no key, so its link leads to something to read, not to a
  // place to create one.
  return setup.kind === 'stdio' && setup.fields.length === 0 ? `About ${name}` : `Open ${name}`
}

interface McpCatalogSetupDialogProps {
  entry: McpCatalogEntry
  /** For a further connection: the names that it can't have. */
  askName?: { taken: readonly string[] }
  /**
   * The names of the workspace's secrets: offered in the list, and refused for a new one.
   */
  secretNames: readonly string[]
  /**
   * Held by the parent. Each change goes out through `onType` as a whole new object, so a parent
   * that doesn't pass it back freezes the inputs.
   */
  typed: McpSetupText
  busy: boolean
  error: string | null
  /**
   * Whether `error` comes from the connection test; it brings up "Connect anyway".
   */
  testFailed: boolean
  onType: (typed: McpSetupText) => void
  onClose: () => void
  /**
   * `skipTest` is true only from "Connect anyway".
   */
  onSubmit: (submission: McpSetupSubmission, skipTest: boolean) => void
}

/**
 * The form for one row, used for its first connection and, with `askName`, for further ones. What
 * is typed lives in the parent; this component adds the defaults, checks it all on submit and
 * keeps only the message of a failed check.
 */
export function McpCatalogSetupDialog({
  entry,
  askName,
  secretNames,
  typed,
  busy,
  error,
  testFailed,
  onType,
  onClose,
  onSubmit,
}: McpCatalogSetupDialogProps) {
  const { id, name, logo, description, setup } = entry
  const fields = setup && setup.kind !== 'url' ? setup.fields : []
  const { url, label, secrets } = typed
  // Secrets are left out because they have entries of their own. An untouched select counts as its
  // first option, which is also the one shown, so what is sent matches the screen.
  const values = Object.fromEntries(
    fields.flatMap((field) => {
      if (field.type === 'secret') return []
      const untouched = field.type === 'select' ? (field.options[0]?.value ?? '') : ''
      return [[field.key, typed.values[field.key] ?? untouched]]
    }),
  )
  const [localError, setLocalError] = useState<string | null>(null)

  const instance = askName && mcpInstanceName(id, label)
  const labelError = askName && labelErrorOf(id, label, askName.taken)
  // Covers only the address and the label. Empty fields and secrets don't block the button;
  // `submissionOf` names the one that is missing.
  const isReady =
    (setup?.kind !== 'url' || url.trim() !== '') && (!askName || (instance !== undefined && !labelError))

  /** The user's word, else what the form proposes: a new connection of the same service gets secrets of its own. */
  const secretOf = ({ key, secretName }: SecretField) => {
    const entered = secrets[key] ?? UNTOUCHED_SECRET
    // For the connection `intercom_work` the suffix is "_WORK", so the proposed name is
    // INTERCOM_ACCESS_TOKEN_WORK.
    const suffix = instance ? `_${instance.slice(id.length + 1).toUpperCase()}` : ''
    // A further connection never starts with the known secret picked, as it would then quietly
    // share the first one's key.
    const isKnown = !askName && secretNames.includes(secretName)
    // An empty `choice` means a new secret. `??` keeps it when the user picked that on purpose;
    // `||` would jump back to the known secret.
    return {
      ...entered,
      choice: entered.choice ?? (isKnown ? secretName : ''),
      name: entered.name ?? secretName + suffix,
    }
  }

  /** Its errors are sentences for the user. */
  const submissionOf = (): McpSetupSubmission => {
    const named = instance ? { name: instance } : {}
    if (!setup || setup.kind === 'url') return { url: url.trim(), ...named }
    // A copy, because the names of the secrets are added to it below.
    const entered = { ...values }
    const newSecrets: NamedSecret[] = []
    const replacedSecrets: NamedSecret[] = []
    for (const field of fields) {
      if (field.type !== 'secret') continue
      const secret = secretOf(field)
      const value = secret.value.trim()
      entered[field.key] = secret.choice || secret.name.trim()
      if (secret.choice) {
        // An existing secret that isn't being replaced is used as it is, so no value is asked for.
        if (!secret.replace) continue
        if (!value) throw new Error(`Enter the new ${field.label}.`)
        replacedSecrets.push({ name: secret.choice, value })
        continue
      }
      const secretName = secret.name.trim()
      if (!SECRET_NAME_PATTERN.test(secretName)) {
        throw new Error(
          `${field.label}: the secret name must start with a letter or _ and use only letters, numbers and _.`,
        )
      }
      // The second half catches two fields of this form that were given the same name, which the
      // workspace's list can't know yet.
      if (secretNames.includes(secretName) || newSecrets.some((other) => other.name === secretName)) {
        throw new Error(
          `A secret named ${secretName} already exists. Pick it from the list to use or replace it, or choose another name.`,
        )
      }
      if (!value) throw new Error(`Enter the ${field.label}.`)
      newSecrets.push({ name: secretName, value })
    }
    // The result is dropped: the call is here because it throws for values that don't fit, such as
    // an address without HTTPS, before anything is handed to the parent.
    buildMcpServerConfig(entry, entered)
    return { url: '', fields: entered, newSecrets, replacedSecrets, ...named }
  }

  const submit = (skipTest: boolean) => {
    // The button is also enabled while busy, and "Connect anyway" doesn't go through `canSubmit`,
    // so the check is repeated here.
    if (!isReady) return
    // A message left from an earlier try would hide the parent's `error`, as `shownError` prefers
    // the local one.
    setLocalError(null)
    try {
      onSubmit(submissionOf(), skipTest)
    } catch (failure) {
      setLocalError(messageOf(failure, 'Check the values above.'))
    }
  }

  // Every label is passed along with each one, so that a shared beginning can go: CLICKHOUSE_PORT
  // next to CLICKHOUSE_HOST reads "Port".
  const captions = fields.map((field) => field.label)
  // Takes the focus when the dialog opens. With `askName` the label has it instead, and two fields
  // must not both claim it.
  const firstTyped = askName ? undefined : fields.find(({ type }) => type !== 'select')
  const shownError = localError ?? error
  return (
    <FormDialog
      lead={logo && <IntegrationLogo src={logo} />}
      title={askName ? `Add another ${name} connection` : `Set up ${name}`}
      description={
        askName
          ? `${name} is already connected as "default". Give this one a label, like "work", so you and your agents can tell them apart.`
          : description
      }
      submitLabel="Connect"
      busyLabel="Connecting…"
      isBusy={busy}
      isCancellable
      canSubmit={busy || isReady}
      onSubmit={() => submit(false)}
      onClose={onClose}
    >
      {askName && (
        <Field
          label="Label"
          error={labelError}
          hint={
            instance && (
              <>
                Agents see it as <code className="font-mono wrap-anywhere">{instance}</code>.
              </>
            )
          }
        >
          <Input
            data-autofocus
            maxLength={64}
            placeholder="work"
            value={label}
            onChange={({ target }) => onType({ ...typed, label: target.value })}
          />
        </Field>
      )}
      {setup && <Guidance name={name} setup={setup} />}
      {setup?.kind === 'url' && (
        <Field label="MCP URL">
          <Input
            data-autofocus={!askName || undefined}
            inputMode="url"
            placeholder={setup.placeholder}
            value={url}
            onChange={({ target }) => onType({ ...typed, url: target.value })}
          />
        </Field>
      )}
      {fields.map((field) => {
        const caption = humanizeEnvLabel(field.label, captions)
        const isFirst = field === firstTyped
        if (field.type === 'secret') {
          return (
            <SecretControl
              key={field.key}
              {...{ field, caption, secretNames, isFirst }}
              entry={secretOf(field)}
              onChange={(change) => {
                // Starts from the stored entry, not from `secretOf`. Otherwise the proposed name
                // would be saved as the user's own with the first key typed and would no longer
                // follow the label.
                const entered = { ...(secrets[field.key] ?? UNTOUCHED_SECRET), ...change }
                onType({ ...typed, secrets: { ...secrets, [field.key]: entered } })
              }}
            />
          )
        }
        // Spreads the completed `values`, so the first edit also stores the defaults of the
        // selects.
        const set = (value: string) => onType({ ...typed, values: { ...values, [field.key]: value } })
        return (
          <Field key={field.key} label={caption}>
            {field.type === 'select' ? (
              <ChoiceControl options={field.options} value={values[field.key] ?? ''} onChange={set} />
            ) : (
              <Input
                data-autofocus={isFirst || undefined}
                placeholder={field.placeholder}
                value={values[field.key] ?? ''}
                onChange={({ target }) => set(target.value)}
              />
            )}
          </Field>
        )
      })}
      {fields.some(({ type }) => type === 'secret') && (
        <p className="flex items-start gap-2 text-sm text-muted-foreground">
          <Lock aria-hidden className="mt-0.5 size-3.5 shrink-0" />
          <span>
            Saved encrypted in workspace{' '}
            <Link to={ROUTES.SECRETS} className="text-foreground underline underline-offset-2">
              Secrets
            </Link>
            . Agents get them only when they connect.
          </span>
        </p>
      )}
      {shownError && (
        <FailureNote
          action={
            !localError && testFailed && !busy && { label: 'Connect anyway', onClick: () => submit(true) }
          }
        >
          {shownError}
        </FailureNote>
      )}
    </FormDialog>
  )
}

/**
 * Each sentence is also its React key, so a help text must not repeat one.
 */
const Guidance = ({ name, setup }: { name: string; setup: McpCatalogSetup }) => (
  <section className="flex flex-col items-start gap-1.5 rounded-lg bg-surface-sunken px-3 py-2.5 text-sm">
    <h3 className="font-medium">How to connect</h3>
    {sentencesOf(setup.help).map((sentence) => (
      <p key={sentence} className="text-muted-foreground">
        {sentence}
      </p>
    ))}
    {setup.consoleUrl && (
      <a
        href={setup.consoleUrl}
        target="_blank"
        rel="noreferrer"
        className={buttonClass({ variant: 'secondary', size: 'sm' })}
      >
        {consoleLabelOf(name, setup)}
        <ExternalLink aria-hidden className="size-3" />
      </a>
    )}
  </section>
)

/** A list can't hold an empty value, and some choices are one. */
const ChoiceControl = ({
  options,
  value,
  onChange,
}: {
  options: readonly { label: string; value: string }[]
  /**
   * The list works with places in `options` instead, as text: for `REGION` the empty value is "0"
   * and "eu." is "1". A value that is no option gives "-1", which selects nothing.
   */
  value: string
  onChange: (value: string) => void
}) => (
  <Select
    value={String(options.findIndex((option) => option.value === value))}
    onValueChange={(place) => onChange(options[Number(place)]?.value ?? '')}
  >
    <SelectItems of={options.map(({ label }, place) => [String(place), label])} />
  </Select>
)
