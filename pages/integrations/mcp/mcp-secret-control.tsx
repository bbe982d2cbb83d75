/** One secret of a set-up form: a new one, or one that the workspace has, whose value can be replaced. */
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { PasswordInput } from '@/ui/password-input'
import { Select, SelectItem, SelectItems } from '@/ui/select'
import type { McpSetupField } from '../mcp-catalog'

/**
 * Draws one secret in one of three states: a new secret with a name and a value, an existing one
 * that is used as it is, or an existing one whose value is being replaced. `choice` and `replace`
 * select the state. Nothing is kept in here: each action sends a partial change through
 * `onChange`, and the owner of the entry has to merge it and pass the result back.
 */
export type SecretField = Extract<McpSetupField, { type: 'secret' }>

/** What the user has done with a secret's field. */
export interface SecretEntry {
  /** The existing secret to use; empty for a new one. Absent until the user has chosen. */
  choice?: string
  /** Of the new secret, once the user has named it. */
  name?: string
  /**
   * Choosing another secret leaves this text alone, so it can still hold what was typed for a new
   * one. Starting or ending a replacement empties it.
   */
  value: string
  replace: boolean
}

/**
 * Stands in for the empty `choice` inside the list only; `onValueChange` turns it back into an
 * empty string before it reaches the entry.
 */
const NEW_SECRET_CHOICE = '__new_secret__'
export const UNTOUCHED_SECRET: SecretEntry = { value: '', replace: false }

interface SecretControlProps {
  field: SecretField
  caption: string
  /**
   * Complete here, unlike an untouched entry: the caller must have settled a default choice and
   * name first.
   */
  entry: Required<SecretEntry>
  secretNames: readonly string[]
  isFirst: boolean
  onChange: (change: Partial<SecretEntry>) => void
}

/**
 * Kept outside the component so that the ref stays the same function between renders. React then
 * calls it when the input appears, and not at each keystroke. On removal it gets null, hence the
 * `?.`.
 */
const takeFocus = (input: HTMLInputElement | null) => input?.focus()

const LinkButton = ({ onClick, children }: { onClick: () => void; children: string }) => (
  <button type="button" onClick={onClick} className="text-foreground underline underline-offset-2">
    {children}
  </button>
)

export function SecretControl({ field, caption, entry, secretNames, isFirst, onChange }: SecretControlProps) {
  const { choice, name, value, replace } = entry
  const isNew = choice === ''
  const ValueInput = field.plain ? Input : PasswordInput
  // With no secrets in the workspace there is nothing to choose from, so the chooser is left out.
  const chooser = secretNames.length > 0 && (
    <Select
      variant="ghost"
      label={`Secret for ${caption}`}
      className="-my-1.5 -mr-2 max-w-56 font-normal"
      value={choice || NEW_SECRET_CHOICE}
      onValueChange={(next) => onChange({ choice: next === NEW_SECRET_CHOICE ? '' : next, replace: false })}
    >
      <SelectItem value={NEW_SECRET_CHOICE}>New secret</SelectItem>
      <SelectItems of={secretNames.map((known) => [known, `Use ${known}`])} />
    </Select>
  )
  const existing = <code className="font-mono wrap-anywhere">{choice}</code>
  // An existing secret shows no input until the user asks to replace it. The input is therefore
  // mounted at that moment, which is when `takeFocus` runs.
  if (!isNew && !replace) {
    return (
      <div className="flex flex-col gap-1.5 text-sm">
        <div className="flex items-baseline justify-between gap-2">
          <span className="font-medium">{caption}</span>
          {chooser}
        </div>
        <p className="text-muted-foreground">
          Uses the secret {existing}.{' '}
          <LinkButton onClick={() => onChange({ replace: true, value: '' })}>Replace its value</LinkButton>
        </p>
      </div>
    )
  }
  const placeholder = field.placeholder ?? `Paste your ${caption}`
  return (
    <Field
      label={caption}
      aside={chooser}
      hint={
        isNew ? (
          <span className="flex items-baseline gap-1.5">
            Saved as
            <input
              aria-label={`Secret name for ${caption}`}
              title="Rename the secret"
              spellCheck={false}
              maxLength={128}
              value={name}
              onChange={({ target }) => onChange({ name: target.value })}
              className="field-sizing-content max-w-full min-w-[8ch] rounded-sm border-b border-dashed border-border-control bg-transparent font-mono text-xs text-foreground"
            />
          </span>
        ) : (
          <>
            Replaces {existing} for every connection that uses it.{' '}
            <LinkButton onClick={() => onChange({ replace: false, value: '' })}>
              Keep the current value
            </LinkButton>
          </>
        )
      }
    >
      <ValueInput
        ref={replace ? takeFocus : null}
        data-autofocus={isFirst || undefined}
        autoComplete="off"
        placeholder={isNew ? placeholder : `Paste the new ${caption}`}
        value={value}
        onChange={({ target }) => onChange({ value: target.value })}
      />
    </Field>
  )
}
