/** Adds a tool server by hand, or changes one. */
import { ChevronDown } from 'lucide-react'
import { Collapsible } from 'radix-ui'
import { useState } from 'react'
import type { EditConflict } from '@/core/use-shared-edit'
import { ChangedElsewhereNotes } from '@/ui/changed-elsewhere'
import { Field } from '@/ui/field'
import { FormDialog } from '@/ui/form-dialog'
import { Input, TextArea } from '@/ui/input'
import { Select, SelectItem } from '@/ui/select'
import { FailureNote } from '@/ui/states'
import { Tab, TabList, TabPanel, Tabs } from '@/ui/tabs'
import { CopyIconButton } from '@/ui/copy-snippet'
import { newAuthorizationRow } from './mcp-config'
import { LOCAL_MCP_URL_PATTERN, MCP_NAME_PATTERN, type McpServerDraft } from './mcp-draft'
import { SecretNameSelect, SecretRowsEditor } from './secret-rows-editor'

/**
 * Shows a draft that its owner keeps, and sends each edit back as a partial change. What can be
 * submitted is worked out from the draft at every render, while testing, signing in and errors
 * arrive as props. The transport decides which fields appear, and for a remote server the
 * authentication decides which of its parts do. Headers and environment variables share the one
 * `variables` list, so switches between modes have to reset it in the same change.
 */
const MCP_AUTH_OPTIONS = [
  {
    value: 'oauth',
    label: 'OAuth',
    description: "Everyone signs in with their own account. You'll sign in first.",
  },
  { value: 'headers', label: 'API key', description: 'Sent with every request, from a workspace secret.' },
  { value: 'none', label: 'None', description: 'Anyone with the URL can reach this server.' },
] as const

/**
 * Typed over every key of the draft, so a member added there fails the type check until it has a
 * wording here.
 */
const MEMBER_NAMES: Readonly<Record<keyof McpServerDraft, string>> = {
  id: 'the server',
  name: 'the name',
  transport: 'where the server runs',
  url: 'the server URL',
  command: 'the command',
  args: 'the arguments',
  variables: 'what is sent with it',
  auth: 'the authentication',
  clientId: 'the OAuth client ID',
  clientSecret: 'the client secret',
  enabled: 'whether agents may use it',
}

/**
 * Gives a row as its header or variable name and what follows it: key `Authorization`, prefix
 * `Bearer ` and secret `API_KEY` become `Authorization: Bearer API_KEY`. A literal wins over
 * prefix and secret even when it is empty, because `??` passes over only null and undefined.
 */
const memberText = (name: keyof McpServerDraft, value: unknown): string =>
  name === 'variables'
    ? (value as McpServerDraft['variables'])
        .map(({ key, prefix, secret, literal }) => `${key}: ${literal ?? prefix + secret}`)
        .join('\n')
    : String(value)

/**
 * An empty name gives no error, so a fresh form doesn't open with a complaint; `isReady` holds
 * back the submit instead. The comparison with taken names is exact and minds case. `my_server`
 * passes the pattern, while `my-server` and `2nd` fail it.
 */
function nameErrorOf(name: string, takenNames: readonly string[]): string | undefined {
  if (!name) return undefined
  if (takenNames.includes(name)) return 'A connection with this name already exists.'
  return MCP_NAME_PATTERN.test(name)
    ? undefined
    : 'Start with a letter; use only letters, numbers and underscores.'
}

interface McpServerEditorProps {
  draft: McpServerDraft
  /**
   * When a server is edited, its own present name must not be in here, or the unchanged name would
   * count as taken and block saving.
   */
  takenNames: readonly string[]
  secretNames: readonly string[]
  redirectUri: string | undefined
  /**
   * Also steers the form: a text that contains "OAuth app" forces the advanced section open, so
   * rewording such a message changes what the user sees.
   */
  error: string | null
  busy: boolean
  testing: boolean
  /**
   * Turns the submit button into "Try again" and, once the form is no longer busy, offers to go on
   * without the test.
   */
  testFailed: boolean
  signingIn: boolean
  conflicts: readonly EditConflict<keyof McpServerDraft>[]
  /**
   * Gets only the members that change. Those that depend on each other come in one call, so they
   * must be applied together.
   */
  onChange: (changes: Partial<McpServerDraft>) => void
  onClose: () => void
  onConnect: (options: { skipTest: boolean }) => void
}

export function McpServerEditor({
  draft,
  takenNames,
  secretNames,
  redirectUri,
  error,
  busy,
  testing,
  testFailed,
  signingIn,
  conflicts,
  onChange: change,
  onClose,
  onConnect,
}: McpServerEditorProps) {
  const { transport, url, command, auth } = draft
  // The draft keeps the text as typed, so the checks use a trimmed copy: ` github ` clashes with a
  // taken `github`.
  const nameError = nameErrorOf(draft.name.trim(), takenNames)
  // The URL or the command, whichever the transport needs. The other one can still hold text from
  // before a switch of tabs, and it must not make the form ready.
  const place = (transport === 'remote' ? url : command).trim()
  const isReady = draft.name.trim() !== '' && !nameError && place !== ''
  const isOutOfReach = transport === 'stdio' || LOCAL_MCP_URL_PATTERN.test(place)
  // Also the start of the button that skips a failed test: "Save anyway" or "Connect anyway".
  const action = draft.id ? 'Save' : 'Connect'

  // Switching tabs drops the rows, since headers of a remote server would otherwise turn into
  // environment variables of a local one, or the reverse. `auth` survives the switch, so coming
  // back to a remote server with an API key needs a fresh authorization row to fill in.
  return (
    <FormDialog
      title={draft.id ? 'Edit MCP connection' : 'Add custom MCP'}
      description="Give your agents the tools from any MCP server."
      submitLabel={testFailed ? 'Try again' : action}
      busyLabel={testing ? 'Testing' : 'Connecting'}
      isBusy={busy}
      isCancellable
      canSubmit={busy || isReady}
      validates
      onSubmit={() => onConnect({ skipTest: false })}
      onClose={onClose}
    >
      <Tabs
        value={transport}
        onValueChange={(next) =>
          next !== transport &&
          change({
            transport: next,
            variables: next === 'remote' && auth === 'headers' ? [newAuthorizationRow()] : [],
          })
        }
        className="gap-4"
      >
        <ChangedElsewhereNotes conflicts={conflicts} names={MEMBER_NAMES} textOf={memberText} />
        <TabList label="Where the server runs">
          <Tab value="remote">Remote</Tab>
          <Tab value="stdio">Local command</Tab>
        </TabList>
        <Field label="Name" error={nameError}>
          <Input
            data-autofocus
            maxLength={64}
            placeholder="my_server"
            spellCheck={false}
            autoComplete="off"
            value={draft.name}
            onChange={({ target }) => change({ name: target.value })}
          />
        </Field>
        <TabPanel value="remote" className="flex flex-col gap-4">
          <Field label="Server URL">
            <Input
              type="url"
              placeholder="https://example.com/mcp"
              value={url}
              onChange={({ target }) => change({ url: target.value })}
            />
          </Field>
          <Field
            label="Authentication"
            hint={MCP_AUTH_OPTIONS.find(({ value }) => value === auth)?.description}
          >
            <Select
              value={auth}
              onValueChange={(next) => {
                // Without this, picking OAuth while it is already chosen would wipe the extra
                // headers.
                if (next === auth) return
                // Extra headers entered under OAuth are kept on a move to an API key; with none,
                // the list starts with one authorization row.
                const rows = draft.variables.length > 0 ? draft.variables : [newAuthorizationRow()]
                // Moving to OAuth or to no authentication empties the list, so a key entered as a
                // header isn't carried over unseen.
                change({ auth: next, variables: next === 'headers' ? rows : [] })
              }}
            >
              {MCP_AUTH_OPTIONS.map(({ value, label, description }) => (
                <SelectItem key={value} value={value} hint={description}>
                  {label}
                </SelectItem>
              ))}
            </Select>
          </Field>
          {auth === 'oauth' && (
            <McpAdvancedOAuthSection
              {...{ draft, secretNames, redirectUri }}
              forceOpen={error?.includes('OAuth app') ?? false}
              onChange={change}
            />
          )}
          {auth === 'headers' && (
            <SecretRowsEditor
              kind="header"
              keepLast
              rows={draft.variables}
              secretNames={secretNames}
              onChange={(variables) => change({ variables })}
            />
          )}
        </TabPanel>
        <TabPanel value="stdio" className="flex flex-col gap-4">
          <Field label="Command">
            <Input
              placeholder="npx"
              spellCheck={false}
              value={command}
              onChange={({ target }) => change({ command: target.value })}
            />
          </Field>
          <Field label="Arguments" hint="One per line.">
            <TextArea
              rows={3}
              spellCheck={false}
              className="font-mono text-sm"
              placeholder={'-y\n@modelcontextprotocol/server-filesystem\n/workspace'}
              value={draft.args}
              onChange={({ target }) => change({ args: target.value })}
            />
          </Field>
          <section className="flex flex-col gap-1.5">
            <h3 className="text-sm font-medium">Environment variables</h3>
            <SecretRowsEditor
              kind="variable"
              rows={draft.variables}
              secretNames={secretNames}
              onChange={(variables) => change({ variables })}
            />
          </section>
        </TabPanel>
        {isOutOfReach && (
          <p className="rounded-lg bg-surface-sunken px-3 py-2 text-sm text-muted-foreground">
            This runs where the agent runs, so it can't be tested here. Any problem shows up the first time an
            agent uses it.
          </p>
        )}
        {signingIn && !error && (
          <output className="text-sm text-muted-foreground">Finish signing in in the pop-up window.</output>
        )}
        {error && (
          <FailureNote
            action={
              testFailed &&
              !busy && { label: `${action} anyway`, onClick: () => onConnect({ skipTest: true }) }
            }
          >
            {error}
          </FailureNote>
        )}
      </Tabs>
    </FormDialog>
  )
}

interface McpAdvancedOAuthSectionProps extends Pick<
  McpServerEditorProps,
  'draft' | 'secretNames' | 'redirectUri' | 'onChange'
> {
  /** What is wrong can only be mended in here. */
  forceOpen: boolean
}

function McpAdvancedOAuthSection({
  draft: { clientId, clientSecret, variables },
  secretNames,
  redirectUri,
  forceOpen,
  onChange,
}: McpAdvancedOAuthSectionProps) {
  // Read once, when the section mounts: it starts open if there is something to see, and emptying
  // the fields later doesn't fold it under the user's hands. A client secret alone doesn't open
  // it; `draftToMcpConfig` leaves that out too when there is no client ID.
  const [isOpen, setOpen] = useState(clientId !== '' || variables.length > 0)
  // While `forceOpen` holds, the trigger can't fold the section, but a click is still remembered
  // and takes effect once the error is gone.
  return (
    <Collapsible.Root open={isOpen || forceOpen} onOpenChange={setOpen}>
      <Collapsible.Trigger className="group flex items-center gap-1.5 rounded-md text-sm font-medium text-muted-foreground hover:text-foreground">
        <ChevronDown className="size-3.5 transition-transform group-data-[state=closed]:-rotate-90" />
        Advanced
      </Collapsible.Trigger>
      <Collapsible.Content className="flex flex-col gap-4 pt-3">
        <div className="flex flex-col gap-1.5">
          <div className="grid grid-cols-2 gap-2">
            <Field label="OAuth client ID">
              <Input
                maxLength={512}
                spellCheck={false}
                autoComplete="off"
                value={clientId}
                onChange={({ target }) => onChange({ clientId: target.value })}
              />
            </Field>
            <Field label="Client secret">
              <SecretNameSelect
                label="Client secret"
                noneLabel="None"
                value={clientSecret}
                secretNames={secretNames}
                onChange={(name) => onChange({ clientSecret: name })}
              />
            </Field>
          </div>
          <p className="text-sm text-muted-foreground">
            Only for services that can't register Orvel automatically.
          </p>
        </div>
        {redirectUri && (
          <div className="flex flex-col gap-1.5 text-sm">
            <span className="font-medium">Redirect URL</span>
            <span className="flex items-center gap-1 rounded-lg bg-surface-sunken py-1 pr-1 pl-2.5">
              <code className="min-w-0 flex-1 truncate font-mono text-xs" title={redirectUri}>
                {redirectUri}
              </code>
              <CopyIconButton size="sm" label="Copy redirect URL" text={() => redirectUri} />
            </span>
          </div>
        )}
        <section className="flex flex-col gap-1.5">
          <h3 className="text-sm font-medium">Extra headers</h3>
          <SecretRowsEditor
            kind="header"
            rows={variables}
            secretNames={secretNames}
            onChange={(rows) => onChange({ variables: rows })}
          />
        </section>
      </Collapsible.Content>
    </Collapsible.Root>
  )
}
