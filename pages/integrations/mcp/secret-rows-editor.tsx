/** Headers and environment variables, whose values come from the workspace's secrets. */
import { Plus, X } from 'lucide-react'
import { useRef, useState } from 'react'
import { Link } from 'react-router'
import { useSecrets } from '@/core/data/secrets'
import { ROUTES } from '@/core/paths'
import { Button } from '@/ui/button'
import { Checkbox } from '@/ui/choice'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'
import { Select, SelectItem, SelectItems } from '@/ui/select'
import { AddSecretsDialog } from '../add-secrets-dialog'
import { isAuthorizationHeader, type McpVariableRow, renameHeaderRow } from './mcp-config'

/**
 * Edits a list of name and secret pairs that the caller owns; each edit hands back a new array.
 * `SecretRowsEditor` draws the rows and gives each a `SecretNameSelect`, or a plain input if the
 * row has a literal value. What is chosen is the name of a secret, not its value. `useRowKeys` is
 * the only state tied to the rows, and it must follow every removal.
 */
interface SecretNameSelectProps {
  label: string
  /** Empty while none is chosen. */
  value: string
  secretNames: readonly string[]
  /** For a secret that can be left out. */
  noneLabel?: string
  /**
   * Gets an empty string when the user picks the entry for none.
   */
  onChange: (name: string) => void
}

/** No secret can have these names, and a list can't hold an empty one. */
const NONE = '-'
const NEW = '+'

/**
 * Shows a chosen name even if the list lacks it, so the select doesn't look empty while the row
 * still refers to a secret. The entry for a new secret opens the dialog and leaves the value alone
 * until one has been created; the first name created is then chosen.
 */
export function SecretNameSelect({ label, value, secretNames, noneLabel, onChange }: SecretNameSelectProps) {
  const [isAdding, setIsAdding] = useState(false)
  // Until the secrets have been read, a missing name proves nothing, so "None yet" and "(not in
  // Secrets)" wait for this.
  const { isSuccess: isRead } = useSecrets(true)
  return (
    <>
      <Select
        label={label}
        value={value || (noneLabel ? NONE : undefined)}
        placeholder={isRead && secretNames.length === 0 ? 'None yet' : 'Select…'}
        onValueChange={(name) => (name === NEW ? setIsAdding(true) : onChange(name === NONE ? '' : name))}
      >
        {noneLabel && <SelectItem value={NONE}>{noneLabel}</SelectItem>}
        {value && !secretNames.includes(value) && (
          <SelectItem value={value}>{isRead ? `${value} (not in Secrets)` : value}</SelectItem>
        )}
        <SelectItems of={secretNames} />
        <SelectItem value={NEW}>New secret…</SelectItem>
      </Select>
      {isAdding && (
        <AddSecretsDialog
          missing={NOTHING}
          onCreated={([name = '']) => onChange(name)}
          onClose={() => setIsAdding(false)}
        />
      )}
    </>
  )
}

/**
 * One array for all renders, so the dialog gets the same reference each time.
 */
const NOTHING: string[] = []

interface SecretRowsEditorProps {
  kind: 'header' | 'variable'
  rows: readonly McpVariableRow[]
  secretNames: readonly string[]
  /** The last row can't be removed. */
  keepLast?: boolean
  onChange: (rows: McpVariableRow[]) => void
}

const KINDS = {
  header: { word: 'Header', example: 'X-Api-Key' },
  variable: { word: 'Variable', example: 'API_KEY' },
}

export function SecretRowsEditor({
  kind,
  rows,
  secretNames,
  keepLast = false,
  onChange,
}: SecretRowsEditorProps) {
  const { word, example } = KINDS[kind]
  // With `keepLast`, a single row has no remove button, and the grid below drops the column for
  // it.
  const isRemovable = !keepLast || rows.length > 1
  const rowKeys = useRowKeys(rows.length)
  const columns = cn('grid items-center gap-2', isRemovable ? 'grid-cols-[1fr_1fr_1.75rem]' : 'grid-cols-2')
  // Copies the list and swaps the row at one place; the caller's array stays as it is.
  const change = (place: number, row: McpVariableRow) =>
    onChange(rows.map((known, at) => (at === place ? row : known)))
  return (
    <div className="flex flex-col gap-2">
      {rows.length > 0 && (
        <div className={cn(columns, 'text-sm text-muted-foreground')}>
          <span>{word}</span>
          <span>Secret</span>
        </div>
      )}
      {rows.map((row, place) => {
        // A row without a name still needs a label for its controls, such as "Remove header".
        const name = row.key || word.toLowerCase()
        return (
          <div key={rowKeys.of(place)} className="flex flex-col gap-1.5">
            <div className={columns}>
              <Input
                aria-label={`${word} name`}
                placeholder={example}
                spellCheck={false}
                value={row.key}
                onChange={({ target: { value } }) =>
                  change(place, kind === 'header' ? renameHeaderRow(row, value) : { ...row, key: value })
                }
              />
              {row.literal === undefined ? (
                <SecretNameSelect
                  label={`Secret for ${name}`}
                  value={row.secret}
                  secretNames={secretNames}
                  onChange={(secret) => change(place, { ...row, secret })}
                />
              ) : (
                <Input
                  aria-label={`Value for ${name}`}
                  inputMode="numeric"
                  value={row.literal}
                  onChange={({ target }) => change(place, { ...row, literal: target.value })}
                />
              )}
              {isRemovable && (
                <IconButton
                  label={`Remove ${name}`}
                  onClick={() => {
                    // Has to come with the removal of the row. Otherwise the next render would
                    // only cut off the last key, and the fields of the last row would vanish
                    // instead of those of the removed one.
                    rowKeys.remove(place)
                    onChange(rows.filter((_, at) => at !== place))
                  }}
                >
                  <X />
                </IconButton>
              )}
            </div>
            {kind === 'header' && (
              <HeaderPrefix row={row} onChange={(prefix) => change(place, { ...row, prefix })} />
            )}
          </div>
        )
      })}
      <div className="flex items-center justify-between gap-2 text-sm">
        <Button
          size="sm"
          icon={<Plus />}
          onClick={() => onChange([...rows, { key: '', secret: '', prefix: '' }])}
        >
          {`Add ${word.toLowerCase()}`}
        </Button>
        <Link to={ROUTES.SECRETS} className="text-muted-foreground underline underline-offset-2">
          Manage secrets
        </Link>
      </div>
    </div>
  )
}

/** Rows have no id, and two can be alike: each keeps a number, so that a removed one takes its own fields along. */
function useRowKeys(count: number) {
  // A ref, because the keys are brought up to date during render and must not cause another one.
  const state = useRef({ keys: [] as number[], next: 0 })
  const keys = () => {
    const { current } = state
    // Numbers are not used again: keys 0, 1, 2 become 0, 2 when the middle row goes, and a row
    // added after that gets 3.
    while (current.keys.length < count) current.keys.push(current.next++)
    // Covers a list that the caller has shortened without `remove`, for example by a reset: keys
    // are then dropped from the end.
    current.keys.length = count
    return current.keys
  }
  return { of: (place: number) => keys()[place], remove: (place: number) => keys().splice(place, 1) }
}

function HeaderPrefix({ row, onChange }: { row: McpVariableRow; onChange: (prefix: string) => void }) {
  const { key, prefix, literal } = row
  // A literal has no prefix, and other headers get the checkbox only if they already have one. An
  // `X-Api-Key` with `Bearer ` shows it ticked, and unticking makes it disappear.
  if (literal !== undefined || (!prefix && !isAuthorizationHeader(key))) return null
  // A different prefix, such as `Token `, is shown but can't be changed here; a checkbox would
  // overwrite it.
  if (prefix && prefix !== 'Bearer ')
    return <p className="text-sm text-muted-foreground">Sent after “{prefix.trim()}”</p>
  return (
    <Checkbox checked={prefix !== ''} onCheckedChange={(isBearer) => onChange(isBearer ? 'Bearer ' : '')}>
      Send as a Bearer token
    </Checkbox>
  )
}
