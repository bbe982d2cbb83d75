/*
 * Asks for one or more secrets in a form and creates them one after another. The rows hold what is
 * typed, and missing holds the names still waited for. A submit trims and checks the rows, sends
 * them in order and counts the successes. That count then decides which names are reported, which
 * rows remain and whether the dialog closes.
 */
import { Plus, TriangleAlert } from 'lucide-react'
import { useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { secretsApi, type SecretValue } from '@/core/endpoints/secrets'
import { messageOf } from '@/core/message-of'
import { outdateAfter } from '@/core/query/other-windows'
import { queryKeys } from '@/core/query/query-keys'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { FormDialog } from '@/ui/form-dialog'
import { Input } from '@/ui/input'
import { PasswordInput } from '@/ui/password-input'
import { SettingsNotice } from '@/ui/settings-rows'

interface Row extends SecretValue {
  /**
   * Keeps the React identity of a row when one above it is removed. Further rows take the last key
   * plus one, which is free because the keys rise down the list.
   */
  key: number
}

/**
 * With no names it still gives one blank row, so that the form is never without fields at the
 * start.
 */
const rowsFor = (names: readonly string[]): Row[] =>
  (names.length > 0 ? names : ['']).map((name, key) => ({ key, name, value: '' }))

/**
 * Expects trimmed rows without the wholly blank ones, as create passes them. A row then lacks at
 * most one half, and the message names that half.
 */
const faultOf = (rows: readonly Row[]): string | undefined => {
  if (rows.length === 0) return 'At least one secret is required'
  const faulty = rows.find(({ name, value }) => !name || !value)
  return faulty && `${faulty.name ? 'Value' : 'Name'} is required for all secrets`
}

interface AddSecretsDialogProps {
  /** The names of those that something else waits for. */
  missing: readonly string[]
  /**
   * Gets the names that were created, also when a later one failed, and is called before onClose.
   */
  onCreated?: (names: readonly string[]) => void
  onClose: () => void
}

/** Stays until every missing secret is there. */
export function AddSecretsDialog({ missing: asked, onCreated, onClose }: AddSecretsDialogProps) {
  const { activeWorkspaceId } = useAuth()
  // Starts as the names asked for and shrinks with each submit. Later changes of the prop are not
  // taken over.
  const [missing, setMissing] = useState(asked)
  const [rows, setRows] = useState(() => rowsFor(asked))
  const [isBusy, setIsBusy] = useState(false)
  const [error, setError] = useState<string>()
  // Copies the row and the list, so the state before stays untouched. The place must be inside the
  // list, as with() throws a RangeError otherwise.
  const change = (place: number, changes: Partial<SecretValue>) =>
    setRows(rows.with(place, { ...rows[place]!, ...changes }))

  const create = async () => {
    // Wholly blank rows are dropped, half-filled ones stay to be reported. The keys are kept so
    // that rows left after a failure are still the same fields.
    const filled = rows
      .map(({ key, name, value }) => ({ key, name: name.trim(), value: value.trim() }))
      .filter(({ name, value }) => name || value)
    const fault = faultOf(filled)
    setError(fault)
    if (fault) return

    setIsBusy(true)
    // Counted outside createAll so that the number survives when it throws. If the third of four
    // fails, created is 2: the first two names are reported, and the third and fourth rows remain.
    let created = 0
    let failure: string | undefined
    const createAll = async () => {
      // One at a time, because the slices below rely on the successes being the first ones in the
      // list.
      for (const { name, value } of filled) {
        await secretsApi.create({ name, value })
        created += 1
      }
    }
    try {
      // Not after each one: a page that goes to another workspace during a read would send the next one there.
      await outdateAfter(createAll(), queryKeys.secrets.list(activeWorkspaceId))
    } catch (thrown) {
      failure = messageOf(thrown, 'Failed to create secret')
    }
    const names = filled.slice(0, created).map(({ name }) => name)
    if (created > 0) onCreated?.(names)
    // Compares exact names: a secret entered under another spelling leaves the missing one in the
    // list.
    const stillMissing = missing.filter((name) => !names.includes(name))
    // Success alone does not close the dialog. Asked for A and B with only A filled in and B's row
    // removed, it creates A and then shows a new row for B.
    if (!failure && stillMissing.length === 0) {
      onClose()
      return
    }
    setMissing(stillMissing)
    // Those before the failure are there: sent again, they would be refused.
    setRows(failure ? filled.slice(created) : rowsFor(stillMissing))
    // Clears an earlier message too, since failure is undefined when all went well.
    setError(failure)
    setIsBusy(false)
  }

  return (
    <FormDialog
      size="sm"
      title="Add Secret"
      submitLabel="Add Secret"
      submitIcon={<Plus />}
      busyLabel="Creating..."
      isBusy={isBusy}
      error={error}
      onSubmit={() => void create()}
      onClose={onClose}
    >
      {missing.length > 0 && (
        <SettingsNotice
          icon={<TriangleAlert />}
          title={
            <>
              Missing keys: <span className="font-mono text-sm wrap-anywhere">{missing.join(', ')}</span>
            </>
          }
        />
      )}
      {rows.map(({ key, name, value }, place) => (
        <div
          key={key}
          className="flex flex-col gap-3 border-b pb-4 last-of-type:border-b-0 last-of-type:pb-0"
        >
          <Field
            label="Name"
            hint="Use uppercase with underscores (e.g., MY_SECRET_KEY)"
            aside={
              rows.length > 1 && (
                <button
                  type="button"
                  className="text-primary hover:underline"
                  onClick={() => setRows(rows.toSpliced(place, 1))}
                >
                  Remove
                </button>
              )
            }
          >
            <Input
              placeholder="e.g., GOOGLE_API_KEY"
              autoComplete="off"
              spellCheck={false}
              className="font-mono"
              value={name}
              onChange={({ target }) => change(place, { name: target.value })}
            />
          </Field>
          <Field label="Value" hint="Your secret will be encrypted before storage">
            <PasswordInput
              placeholder="Enter secret value..."
              autoComplete="off"
              className="font-mono"
              value={value}
              onChange={({ target }) => change(place, { value: target.value })}
            />
          </Field>
        </div>
      ))}
      <Button
        variant="ghost"
        icon={<Plus />}
        className="self-start"
        onClick={() => setRows([...rows, { key: rows.at(-1)!.key + 1, name: '', value: '' }])}
      >
        Add another secret
      </Button>
    </FormDialog>
  )
}
