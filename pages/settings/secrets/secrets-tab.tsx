/** The named values that agents and tools of the workspace use, such as keys of other services. */
import { Check, Copy, Eye, EyeOff, KeyRound, Pencil, Plus, Trash2 } from 'lucide-react'
import { useCallback, useEffect, useRef, useState } from 'react'
import { useLocation } from 'react-router'
import { type Secret, secretsApi } from '@/core/endpoints/secrets'
import { messageOf } from '@/core/message-of'
import { ROUTES } from '@/core/paths'
import { usePermissions } from '@/core/permissions'
import { onOutdatedElsewhere, outdate, outdateAfter } from '@/core/query/other-windows'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { formatDate, formatDateTime } from '@/core/time-text'
import { AddSecretsDialog } from '@/integrations/add-secrets-dialog'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { ConfirmDialog } from '@/ui/confirm-dialog'
import { IconButton } from '@/ui/icon-button'
import { LoadedList } from '@/ui/loaded-list'
import { SettingsTable } from '@/ui/settings-rows'
import { Spinner } from '@/ui/spinner'
import { EmptyList, FailureNote } from '@/ui/states'
import { useCopied } from '@/ui/use-copied'
import { SettingsHeaderActions } from '../header-actions'
import { EditSecretDialog } from './edit-secret-dialog'
import { useRefusal, useSectionQuery } from '../use-section-query'

/** The same for every value, so that it tells nothing of its length. */
const HIDDEN_VALUE = '•'.repeat(16)

/** Places that miss secrets lead here with their names. */
const namesIn = (search: string): string[] =>
  (new URLSearchParams(search).get('keys') ?? '')
    .split(',')
    .map((name) => name.trim())
    .filter(Boolean)

/**
 * Undefined means that no dialog is open. `missing` is empty when the user opens the form without
 * the address naming any secrets.
 */
type SecretDialog =
  | { kind: 'add'; missing: readonly string[] }
  | { kind: 'edit' | 'delete'; secret: Secret }
  | undefined

/** The dialog that shows. The address opens one, again whenever it asks for something else. */
function useSecretDialog() {
  // `answered` remembers the address that was last dealt with, so one address opens its dialog
  // once. With "?keys=A,B" the form opens for A and B; closing it leaves `answered` as it is, and
  // further renders do not open it again. A later "?keys=C" differs and opens the form for C.
  const { pathname, search } = useLocation()
  // The query string of another page is not meant for this one and counts as asking for nothing.
  const asked = pathname === ROUTES.SECRETS ? search : ''
  const openFor = (search: string): SecretDialog => {
    const missing = namesIn(search)
    return missing.length > 0 ? { kind: 'add', missing } : undefined
  }
  const [{ dialog, answered }, setState] = useState(() => ({ dialog: openFor(asked), answered: asked }))
  // Setting state while rendering makes React render again at once, before the outdated dialog is
  // shown. The comparison keeps this from looping, as `answered` then equals `asked`. An address
  // that names no secrets leaves an open dialog as it is.
  if (answered !== asked) setState({ dialog: openFor(asked) ?? dialog, answered: asked })
  return [dialog, (dialog: SecretDialog) => setState({ dialog, answered: asked })] as const
}

/**
 * Rows get no value until one is revealed. `fetchValue` keeps what it fetched in `values`, and
 * `revealedId` picks the one that shows, so revealing a second row masks the first. Whatever may
 * have changed a value ends in `forgetValues`, and changes to the list end in marking `listed` as
 * outdated.
 */
export function SecretsTab() {
  const mayCreate = usePermissions().can('canCreateSecrets')
  const {
    companyId,
    queryKey,
    data = [],
    ...query
  } = useSectionQuery({
    queryKey: queryKeys.secrets.records,
    queryFn: secretsApi.list,
  })
  const [dialog, setDialog] = useSecretDialog()
  const [failure, setFailure] = useState<string>()
  /** Fetched one by one, on request, and gone with the section. */
  const [values, setValues] = useState<ReadonlyMap<string, string>>(new Map())
  // Kept apart from `values`: hiding a row clears this alone, so showing it again needs no
  // request.
  const [revealedId, setRevealedId] = useState<string>()
  // The row whose deletion is under way; its button is disabled and shows a spinner.
  const [deletedId, setDeletedId] = useState<string>()
  const noteRefusal = useRefusal()

  // The key marked as outdated after writes from this page and after a value was revealed.
  const listed = queryKeys.secrets.list(companyId)
  const reload = () => outdate(listed)
  /** Rises when a value may have changed: one that was asked for before is old. */
  const changes = useRef(0)
  // Drops the held values and masks the row that shows. The counter rises first, which tells
  // requests still under way that their answers may be old. The edit dialog calls this after
  // failed updates too, since the service may have stored the value before the answer was lost.
  // Its stable identity keeps the effect below from subscribing anew at each render.
  const forgetValues = useCallback(() => {
    changes.current++
    setValues(new Map())
    setRevealedId(undefined)
  }, [])
  // Another window may have replaced a value that shows here.
  useEffect(
    () => onOutdatedElsewhere(([resource]) => resource === 'secrets' && forgetValues()),
    [forgetValues],
  )
  // Resolves to the value, held or fetched, or to undefined after putting the failure on the page.
  // It does not reject, which `SecretValue` relies on. Used both for showing and for copying, so
  // either one saves the other a request.
  const fetchValue = async (id: string, otherwise: string): Promise<string | undefined> => {
    const known = values.get(id)
    if (known !== undefined) return known
    // Must be read before the request starts. If it is 0 here and `forgetValues` makes it 1 during
    // the request, the answer is dropped and the value is asked for again.
    const changesBefore = changes.current
    try {
      const { value } = await secretsApi.getValue(id)
      // The repeated call still sees the `values` of the same render, in which this id was absent,
      // so it goes to the service and cannot return a stale copy.
      if (changes.current !== changesBefore) return fetchValue(id, otherwise)
      // Starts from the latest map, not the one of this render, so two fetches that overlap keep
      // both values. The new `Map` is needed because React compares state by identity.
      setValues((values) => new Map(values).set(id, value))
      return value
    } catch (error) {
      setFailure(messageOf(error, otherwise))
      return undefined
    }
  }
  // Starts with marking the row and ends with clearing the mark, whatever the service answers. A
  // failure is shown on the page, because the question has been closed by then.
  const remove = async (id: string) => {
    setDeletedId(id)
    try {
      await secretsApi.delete(id)
      // Left out when the deletion fails, so a value on show stays readable then.
      forgetValues()
    } catch (error) {
      noteRefusal(error)
      setFailure(messageOf(error, 'Failed to delete secret'))
    }
    // Also after a failure: somebody else may have deleted it.
    await reload()
    // Comes after the reload, so that the button of a deleted secret is not offered again while
    // the old list still shows.
    setDeletedId(undefined)
  }
  // An empty list of names opens the form without any asked for.
  const add = () => setDialog({ kind: 'add', missing: [] })
  const close = () => setDialog(undefined)

  return (
    <div className="flex flex-col gap-4">
      {mayCreate && (
        <SettingsHeaderActions>
          <Button variant="primary" icon={<Plus />} onClick={add}>
            Add secret
          </Button>
        </SettingsHeaderActions>
      )}
      {failure && (
        <FailureNote action={{ label: 'Dismiss', onClick: () => setFailure(undefined) }}>
          {failure}
        </FailureNote>
      )}
      <LoadedList
        query={query}
        name="secrets"
        failure="Failed to load secrets"
        items={data}
        empty={
          <EmptyList
            icon={<KeyRound />}
            title="No secrets yet"
            description="Store environment variables like API keys and credentials securely for your workspace."
            action={
              mayCreate && (
                <Button variant="primary" icon={<Plus />} onClick={add}>
                  Add your first secret
                </Button>
              )
            }
          />
        }
      >
        <SettingsTable
          className="max-lg:min-w-0"
          columns={{
            Name: 'w-[30%] max-lg:w-[42%]',
            Value: '',
            Created: 'w-26 max-lg:hidden',
            'Last used': 'w-26 max-lg:hidden',
            Actions: 'w-21 *:sr-only',
          }}
        >
          {data.map((secret) => (
            <SecretRow
              key={secret.id}
              secret={secret}
              name={secret.name}
              value={secret.id === revealedId ? values.get(secret.id) : undefined}
              isBeingDeleted={secret.id === deletedId}
              onReveal={async () => {
                // True if the service has to be asked. A value that is already held is shown
                // without a request, so its "Last used" date does not change and the list need not
                // be read again.
                const isNew = !values.has(secret.id)
                const value = await fetchValue(secret.id, 'Failed to reveal secret')
                // After a failure the row stays masked, and a value revealed in another row goes
                // on showing.
                if (value !== undefined) setRevealedId(secret.id)
                // It has just been used.
                if (isNew) void reload()
              }}
              onHide={() => setRevealedId(undefined)}
              onRead={() => fetchValue(secret.id, 'Failed to copy secret')}
              onOpen={setDialog}
            />
          ))}
        </SettingsTable>
      </LoadedList>

      {dialog?.kind === 'add' && (
        <AddSecretsDialog key={dialog.missing.join()} missing={dialog.missing} onClose={close} />
      )}
      {dialog?.kind === 'edit' && (
        <EditSecretDialog
          secret={data.find(({ id }) => id === dialog.secret.id) ?? dialog.secret}
          read={() => queryClient.readAgain({ queryKey, queryFn: secretsApi.list })}
          update={(changes) =>
            outdateAfter(secretsApi.update(dialog.secret.id, changes), listed).finally(forgetValues)
          }
          onClose={close}
        />
      )}
      {dialog?.kind === 'delete' && (
        <ConfirmDialog
          open
          danger
          title={`Delete ${dialog.secret.name}?`}
          description="Are you sure you want to delete this secret? This action cannot be undone."
          confirmLabel="Delete"
          onConfirm={() => void remove(dialog.secret.id)}
          onOpenChange={close}
        />
      )}
    </div>
  )
}

/**
 * Extends the props of the value cell, so the row can pass those on without knowing them.
 */
interface SecretRowProps extends SecretValueProps {
  secret: Secret
  isBeingDeleted: boolean
  onOpen: (dialog: SecretDialog) => void
}

/**
 * Takes out what the row needs itself and hands the rest to `SecretValue` in one piece. A prop
 * added to `SecretValueProps` therefore reaches the cell without a change here.
 */
function SecretRow({ secret, isBeingDeleted, onOpen, ...value }: SecretRowProps) {
  const { name, created_at, last_used_at } = secret
  // Editing and deleting are separate permissions, so a row may show both buttons, one or none.
  const { can } = usePermissions()
  return (
    <tr>
      <td title={name}>
        <span className="line-clamp-2 font-mono text-sm wrap-anywhere">{name}</span>
      </td>
      <td>
        <SecretValue {...value} />
      </td>
      <td title={formatDateTime(created_at)} className="text-muted-foreground max-lg:hidden">
        {formatDate(created_at)}
      </td>
      <td title={formatDateTime(last_used_at)} className="text-muted-foreground max-lg:hidden">
        {formatDate(last_used_at) || 'Never'}
      </td>
      <td className="text-right whitespace-nowrap">
        {can('canEditSecrets') && (
          <IconButton label={`Edit ${name}`} tooltip="Edit" onClick={() => onOpen({ kind: 'edit', secret })}>
            <Pencil />
          </IconButton>
        )}
        {can('canDeleteSecrets') && (
          <IconButton
            label={`Delete ${name}`}
            tooltip="Delete"
            disabled={isBeingDeleted}
            onClick={() => onOpen({ kind: 'delete', secret })}
          >
            {isBeingDeleted ? <Spinner /> : <Trash2 />}
          </IconButton>
        )}
      </td>
    </tr>
  )
}

interface SecretValueProps {
  name: string
  /** Only while it is shown. */
  value: string | undefined
  onReveal: () => Promise<void>
  onHide: () => void
  /**
   * Resolves to undefined when the value could not be read. The failure has been reported by then,
   * so the cell has nothing more to say.
   */
  onRead: () => Promise<string | undefined>
}

/**
 * Holds no value of its own. Whether it shows depends on `value` alone, which the tab sets for one
 * row at a time; the state here covers just the spinner and the tick after copying.
 */
function SecretValue({ name, value, onReveal, onHide, onRead }: SecretValueProps) {
  const [isFetching, setIsFetching] = useState(false)
  const [isCopied, copy] = useCopied()
  // Compared with undefined and not by truthiness, so that an empty string would count as shown
  // and not as masked.
  const isShown = value !== undefined

  // Locks both buttons while the work runs, so a value is not asked for twice from one row. The
  // work must not reject, or the buttons would stay locked; `onReveal` and `onRead` keep to this
  // because `fetchValue` catches its errors.
  const fetching = async (work: () => Promise<void>) => {
    setIsFetching(true)
    await work()
    setIsFetching(false)
  }
  const copyValue = async () => {
    // Reads the value without revealing it, so a masked row can be copied and stays masked.
    const text = await onRead()
    // Skipped after a failed read: the clipboard keeps what it had, and no tick claims a copy.
    if (text !== undefined) copy(text)
  }
  return (
    <div className="flex items-center gap-0.5">
      <span
        title={value}
        className={cn('min-w-0 flex-1 truncate font-mono text-sm', !isShown && 'text-muted-foreground')}
      >
        {value ?? HIDDEN_VALUE}
      </span>
      <IconButton
        size="sm"
        label={`${isShown ? 'Hide' : 'Show'} ${name}`}
        tooltip={isShown ? 'Hide' : 'Show'}
        disabled={isFetching}
        onClick={() => (isShown ? onHide() : void fetching(onReveal))}
      >
        {isFetching ? <Spinner /> : isShown ? <EyeOff /> : <Eye />}
      </IconButton>
      <IconButton
        size="sm"
        label={isCopied ? 'Copied' : `Copy ${name}`}
        tooltip="Copy to clipboard"
        disabled={isFetching}
        onClick={() => void fetching(copyValue)}
      >
        {isCopied ? <Check className="text-success" /> : <Copy />}
      </IconButton>
    </div>
  )
}
