/** The workspace's tool servers: who may change them, and the steps that make one usable. */
import { type ReactNode, useEffect, useMemo, useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { errorStatus } from '@/core/api/errors'
import { MCP_OAUTH_CHANNEL, useMcpOAuthRedirectUri, useMcpServers } from '@/core/data/mcp'
import { useSecrets } from '@/core/data/secrets'
import { messageOf } from '@/core/message-of'
import { useCan } from '@/core/permissions'
import type { McpServerConfig } from '@/core/records'
import { ConfirmDialog } from '@/ui/confirm-dialog'
import { openMcpAuthorizeWindow, type StartMcpSignIn } from './auth-window'
import { findMcpServer, type McpCatalogEntry, matchMcpCatalogEntry, mcpCatalog } from './mcp-catalog'
import { McpCatalogSetupDialog, type McpSetupSubmission } from './mcp-catalog-setup-dialog'
import { buildMcpServerConfig, SECRET_NAME_PATTERN } from './mcp-config'
import { draftToMcpConfig, EMPTY_MCP_DRAFT, type McpServerDraft, mcpServerToDraft } from './mcp-draft'
import { McpServerEditor } from './mcp-server-editor'
import {
  isCatalogEntryConnected,
  isKeyedCatalogEntry,
  mcpConnectionName,
  needsCatalogSetup,
} from './mcp-status'

type Config = McpServerConfig['config']

/**
 * One shared array, so `list` isn't filtered again on each render before the servers are read.
 */
const NO_SERVERS: readonly McpServerConfig[] = []

/** One whose sign-in never ended shows as the row of the catalogue that it came from. */
const isVisible = ({ name, oauth }: McpServerConfig): boolean =>
  !oauth || oauth.connected || !findMcpServer(name)

/**
 * Decides in submitDraft between signing in and testing. A server that isn't remote never counts
 * as one with sign-in.
 */
const isSignIn = (config: Config): boolean => config.transport === 'remote' && config.auth === 'oauth'

interface Question {
  title: string
  description: string
  details?: string
  confirmLabel: string
  danger?: boolean
}

/**
 * Without askName the setup is for the entry itself, and the server takes the entry's id as its
 * name unless the submission brings another.
 */
interface SetupRequest {
  entry: McpCatalogEntry
  /** For a further connection: the names that it can't have. */
  askName?: { taken: readonly string[] }
}

export interface McpEntryState {
  connected: boolean
  /** Something has to be entered first. */
  setup: boolean
  /** Somebody else has to set it up. */
  blocked: boolean
  /**
   * Such an entry is connected by connectKeyedEntry; the others go through a sign-in window.
   */
  keyed: boolean
}

/** Keeps showing what was there when `isHeld` began. */
function useHeld<Value>(value: Value, isHeld: boolean): Value {
  const [held, setHeld] = useState(value)
  // State is set while rendering, so React renders again at once with the new value. The value
  // must keep its identity between renders: a new array each time would differ from the held one
  // every time, and rendering would not end.
  if (!isHeld && held !== value) setHeld(value)
  return isHeld ? held : value
}

/** One question at a time; a step of work waits for its answer. */
function useQuestion() {
  const [asked, setAsked] = useState<Question & { answer: (isConfirmed: boolean) => void }>()
  // The promise's resolve function is kept in state with the question, so the caller stays at its
  // await until the dialog answers.
  const ask = (question: Question) =>
    new Promise<boolean>((answer) => {
      setAsked({ ...question, answer })
    })
  const dialog = asked && (
    <ConfirmDialog
      open
      onOpenChange={() => {
        // Closing counts as a no. After onConfirm has answered yes, this second answer has no
        // effect, because a promise settles only once. The question itself is cleared only here.
        asked.answer(false)
        setAsked(undefined)
      }}
      title={asked.title}
      description={
        <>
          {asked.description}
          {asked.details && (
            <code className="mt-3 block max-h-48 overflow-auto rounded-lg bg-surface-sunken p-2.5 font-mono text-xs whitespace-pre">
              {asked.details}
            </code>
          )}
        </>
      }
      confirmLabel={asked.confirmLabel}
      danger={asked.danger ?? false}
      onConfirm={() => asked.answer(true)}
    />
  )
  return { ask, dialog }
}

export function useMcpConnections() {
  const { dbUser } = useAuth()
  const canManage = useCan('canAddIntegrations')
  const canManageAll = useCan('canManageIntegrations')
  const servers = useMcpServers()
  // `all` also holds servers whose sign-in never ended, which `list` leaves out. Look in `all`
  // when a name must be free or a server is to be used again, and in `list` for what is shown.
  const all = servers.data ?? NO_SERVERS
  const list = useMemo(() => all.filter(isVisible), [all])

  const [draft, setDraft] = useState<McpServerDraft>()
  const [request, setRequest] = useState<SetupRequest>()
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const [testing, setTesting] = useState(false)
  const [testFailed, setTestFailed] = useState(false)
  const [signingIn, setSigningIn] = useState(false)
  /** The new server for which the open editor has begun a sign-in: it exists already when that is tried again. */
  const [begun, setBegun] = useState<string>()
  const { ask, dialog } = useQuestion()

  const secrets = useSecrets(draft !== undefined || request !== undefined)
  // Memoized for useHeld, which needs the same array as long as the data is the same.
  const knownSecrets = useMemo(
    () => (secrets.data ?? []).filter((name) => SECRET_NAME_PATTERN.test(name)),
    [secrets.data],
  )
  // A secret that is made on the way to a connection may be taken back again.
  const secretNames = useHeld(knownSecrets, busy)
  const redirectUri = useMcpOAuthRedirectUri(draft?.transport === 'remote' && draft.auth === 'oauth')

  // Listens only while a sign-in from the editor is under way. A message closes the editor and
  // ends the wait, and the cleanup then closes the channel.
  useEffect(() => {
    if (!signingIn) return undefined
    const channel = new BroadcastChannel(MCP_OAUTH_CHANNEL)
    channel.addEventListener('message', () => {
      setDraft(undefined)
      setSigningIn(false)
    })
    return () => channel.close()
  }, [signingIn])

  // Both go together, because `work` clears only the error: a failed test would otherwise still be
  // reported beside a later attempt.
  const clearFailure = () => {
    setError(null)
    setTestFailed(false)
  }

  /** Answers whether it succeeded. */
  const work = async (otherwise: string, step: () => Promise<unknown>): Promise<boolean> => {
    setBusy(true)
    setError(null)
    let isDone = true
    try {
      await step()
    } catch (failure) {
      isDone = false
      setError(messageOf(failure, otherwise))
    }
    // Read again after a failure too, since a step may have got halfway: a server can be saved and
    // enabled before trusting it fails. `busy` lasts until the new list is there.
    await servers.refresh()
    setBusy(false)
    return isDone
  }

  // The step that finds the address runs inside `work`, so its failure shows like any other.
  // Callers take the answer as whether the sign-in has begun.
  const signIn = (start: StartMcpSignIn): Promise<boolean> =>
    openMcpAuthorizeWindow(start, {
      onBlocked: () => setError('Pop-up blocked. Allow pop-ups for this site and try again.'),
      run: (step) => work('Could not start the connection.', step),
    })

  /** Whether a test found the server wanting: then it may still be connected without one. */
  const test = async (name: string, config: Config) => {
    try {
      await servers.test(name, config)
    } catch (failure) {
      // Only status 422 counts as the server's own failing. Other errors, such as a lost
      // connection, don't set the flag. All are thrown on, so nothing after the test is run.
      if (errorStatus(failure) === 422) setTestFailed(true)
      throw failure
    }
  }

  /** Not every backend answers with the server as it stands now. */
  const save = async <Saved extends Pick<McpServerConfig, 'id' | 'name' | 'config' | 'enabled'>>(
    server: Saved,
  ) => ((await servers.update(server)) as McpServerConfig | null) ?? { trusted: false, ...server }

  const ensureEnabledAndTrusted = async (server: McpServerConfig) => {
    // Trust is read from what was saved, not from the server passed in, so one that comes back
    // untrusted is trusted again in the next line.
    const enabled = server.enabled ? server : await save({ ...server, enabled: true })
    if (!enabled.trusted) await servers.trust(enabled)
  }

  // Finds only the server named exactly like the entry's id. Further connections to the same
  // service have names of their own and aren't found here.
  const serverFor = ({ id }: McpCatalogEntry) => list.find(({ name }) => name === id)
  // The creator is checked to be known first. Otherwise a server without one would match a user
  // who isn't loaded yet, as undefined equals undefined.
  const canEdit = ({ created_by }: McpServerConfig): boolean =>
    canManageAll || (canManage && Boolean(created_by) && created_by === dbUser?.id)

  // With a server in place, `blocked` means that it is disabled and this user may not edit it.
  // Without one, it means that the user may not add any.
  const entryState = (entry: McpCatalogEntry): McpEntryState => {
    const server = serverFor(entry)
    return {
      connected: isCatalogEntryConnected(entry, server),
      setup: needsCatalogSetup(entry, server),
      blocked: server ? !server.enabled && !canEdit(server) : !canManage,
      keyed: isKeyedCatalogEntry(entry),
    }
  }

  const displayName = (server: McpServerConfig): string => {
    const entry = matchMcpCatalogEntry(server)
    // Two servers that match no entry also count as twins here; the check for `entry` in the next
    // line keeps them from being named as such.
    const hasTwin = list.some((other) => other.id !== server.id && matchMcpCatalogEntry(other) === entry)
    // If the entry 'notes' is called Notes and a second server matches it too, the server named
    // 'notes' shows as 'Notes (default)'. Alone it keeps its usual name.
    return entry && server.name === entry.id && hasTwin
      ? `${entry.name} (default)`
      : mcpConnectionName(server)
  }

  // Ids are pushed into the caller's array one by one. If the third secret fails, the caller still
  // knows the first two and can remove them, which a returned list would not allow.
  const createSecrets = async (submission: McpSetupSubmission, created: string[]) => {
    for (const secret of submission.newSecrets ?? []) {
      try {
        created.push((await secrets.create(secret)).id)
      } catch (failure) {
        // Status 409 means that the name is in use, and gets a message that says what to do. Other
        // failures pass unchanged.
        if (errorStatus(failure) !== 409) throw failure
        throw new Error(`A secret named ${secret.name} already exists. Choose it from the list instead.`, {
          cause: failure,
        })
      }
    }
    // Replaced secrets aren't noted in `created`, so the removal after a failure doesn't touch
    // them.
    for (const secret of submission.replacedSecrets ?? []) await secrets.replace(secret)
  }

  const createServer = async (name: string, config: Config): Promise<McpServerConfig> => {
    // An attempt that was cut off may have left it behind.
    const known = all.find((server) => server.name === name)
    // A server left behind keeps its id and gets the new configuration, instead of a second one
    // being created under its name.
    return known ? save({ ...known, config }) : servers.create(name, config)
  }

  // The order is secrets, test, server, trust. A failed test therefore leaves no new server, and
  // the secrets made for it are removed.
  const connectKeyedEntry = (entry: McpCatalogEntry, submission: McpSetupSubmission, skipTest: boolean) => {
    clearFailure()
    return work(`Could not connect ${entry.name}.`, async () => {
      const created: string[] = []
      try {
        const config = buildMcpServerConfig(entry, submission.fields ?? {})
        const name = submission.name ?? entry.id
        let server: McpServerConfig
        try {
          await createSecrets(submission, created)
          if (!skipTest && submission.fields) await test(name, config)
          server = await createServer(name, config)
        } catch (failure) {
          // allSettled never rejects, so a secret that can't be removed doesn't hide the failure
          // that led here. Once the server exists, a later failure no longer comes this way, and
          // the secrets it may use stay.
          await Promise.allSettled(created.map(secrets.remove))
          throw failure
        }
        await ensureEnabledAndTrusted(server)
        // Reached only after all steps succeeded. After a failure the dialog stays open with what
        // was entered.
        setRequest(undefined)
      } catch (failure) {
        // This advice is for servers that are set up by hand.
        const message = messageOf(failure, '').replace(
          ' If it uses sign-in, set Authentication to OAuth.',
          '',
        )
        throw new Error(message, { cause: failure })
      }
    })
  }

  const connectCatalogEntry = async (
    entry: McpCatalogEntry,
    submission?: McpSetupSubmission,
    skipTest = false,
  ) => {
    if (isKeyedCatalogEntry(entry)) {
      // An entry that needs setup does nothing until there is a submission. One that needs none is
      // connected with an empty submission, which has no fields and so isn't tested.
      if (submission || !entry.setup) await connectKeyedEntry(entry, submission ?? { url: '' }, skipTest)
      return
    }
    clearFailure()
    const isOpened = await signIn(async () => {
      const config: Config = submission?.fields
        ? buildMcpServerConfig(entry, submission.fields)
        : { transport: 'remote', url: submission?.url || entry.url, auth: 'oauth' }
      // A name of its own means a further connection, so no existing server is looked for.
      if (submission?.name) return servers.startNewOAuth(submission.name, config)
      // Searched in `all`, because a server whose sign-in was cut off is hidden from `list` but
      // still holds the name.
      const known = all.find(({ name }) => name === entry.id)
      if (!known) return servers.startNewOAuth(entry.id, config)
      // What was newly entered is saved first. Without a submission the server keeps its
      // configuration and is only enabled and trusted where that is lacking.
      await ensureEnabledAndTrusted(submission ? await save({ ...known, config, enabled: true }) : known)
      return servers.startOAuth(known.id)
    })
    // Until the sign-in has begun, what was entered can still be tried again.
    if (isOpened) setRequest(undefined)
  }

  const openCatalogEntry = (entry: McpCatalogEntry) => {
    clearFailure()
    const server = serverFor(entry)
    const { keyed, connected } = entryState(entry)
    // A click on an entry that already works asks for a name and makes a further connection,
    // provided that the user may add any.
    if (canManage && server && (server.oauth?.source === 'own' || (keyed && connected))) {
      // The ids of the catalogue are taken too: serverFor goes by name, so a connection named like
      // another entry's id would pass for that entry's server.
      const taken = [...all.map(({ name }) => name), ...mcpCatalog.map(({ id }) => id)]
      setRequest({ entry, askName: { taken } })
    } else if (needsCatalogSetup(entry, server)) {
      setRequest({ entry })
    } else if (server && keyed) {
      // What it needs was entered before, so it only has to be enabled and trusted.
      void work(`Could not connect ${entry.name}.`, () => ensureEnabledAndTrusted(server))
    } else {
      void connectCatalogEntry(entry)
    }
  }

  const trustWithReview = async (server: McpServerConfig) => {
    const isConfirmed = await ask({
      title: `Connect ${mcpConnectionName(server)}?`,
      description:
        'Your agent can run its tools without per-action approval. Review the configuration first.',
      details: JSON.stringify(server.config, null, 2),
      confirmLabel: 'Connect',
    })
    if (isConfirmed) await work('Could not connect.', () => servers.trust(server))
  }

  const connect = (server: McpServerConfig) => {
    const { id, oauth, trusted } = server
    // Without sign-in, or with one that is done, only trust is left to give, and the user reviews
    // the configuration for it. In the remaining cases a sign-in window opens.
    if (!oauth || (oauth.connected && !trusted)) {
      void trustWithReview(server)
      return
    }
    void signIn(async () => {
      if (!trusted) await servers.trust(server)
      return servers.startOAuth(id)
    })
  }

  const disconnect = async (server: McpServerConfig) => {
    const isConfirmed = await ask({
      title: `Disconnect ${mcpConnectionName(server)}?`,
      description:
        'Your account is signed out of this connection. People you shared it with lose access too.',
      confirmLabel: 'Disconnect',
      danger: true,
    })
    if (isConfirmed) await work('Could not disconnect.', () => servers.disconnectOAuth(server.id))
  }

  const setEnabled = async (server: McpServerConfig, enabled: boolean) => {
    // Disabling needs no question: the first condition is then true and `ask` isn't called.
    const isWanted =
      !enabled ||
      (await ask({
        title: `Enable ${mcpConnectionName(server)}?`,
        description:
          'Agents in this workspace can use its tools. They may access external data or run a local command.',
        confirmLabel: 'Enable',
      }))
    if (isWanted) await work('Could not update MCP connection.', () => servers.update({ ...server, enabled }))
  }

  const remove = async (server: McpServerConfig): Promise<boolean> => {
    const isConfirmed = await ask({
      title: `Remove ${mcpConnectionName(server)}?`,
      description:
        'The connection is removed for everyone in this workspace, with every account signed in to it.',
      confirmLabel: 'Remove',
      danger: true,
    })
    // True only if the server was really removed. A refusal and a failure both give false, so the
    // caller can keep its view open.
    return isConfirmed && work('Could not remove MCP connection.', () => servers.remove(server.id))
  }

  // `begun` must be forgotten here, or a new draft would be matched with the server of an earlier
  // attempt and overwrite it.
  const openEditor = (next: McpServerDraft) => {
    clearFailure()
    setSigningIn(false)
    setBegun(undefined)
    setDraft(next)
  }

  const saveAndTrust = async (
    { enabled }: McpServerDraft,
    id: string | undefined,
    name: string,
    config: Config,
  ) => {
    // `save` is given no `trusted`, so an empty answer counts as untrusted; trusting follows in
    // either case.
    const saved = id ? await save({ id, name, config, enabled }) : await servers.create(name, config, true)
    await servers.trust(saved)
    return saved
  }

  /** Tests, saves and trusts, or signs in, whichever the draft asks for. */
  const submitDraft = async (edited: McpServerDraft, skipTest: boolean) => {
    clearFailure()
    const name = edited.name.trim()
    let config: Config
    try {
      config = draftToMcpConfig(edited)
    } catch (failure) {
      // Values that can't be turned into a configuration stop here, before any request is sent.
      setError(messageOf(failure, 'Check the values above.'))
      return
    }
    // A new draft has no id and is found by the name of its begun sign-in. Before one has begun,
    // `begun` is undefined and matches no server.
    const known = all.find((server) => (edited.id ? server.id === edited.id : server.name === begun))
    const isMoved =
      config.transport === 'remote' && known?.config.transport === 'remote' && known.config.url !== config.url
    // Sign-in is left out only when an existing server is edited that is signed in and keeps its
    // address. Changing its URL from /a to /b makes isMoved true and asks for a new one.
    if (isSignIn(config) && !(edited.id && known?.oauth?.connected && !isMoved)) {
      const isOpened = await signIn(async () => {
        if (!known) return servers.startNewOAuth(name, config)
        // Reached by a new draft only on a further try, and then the server is enabled whatever
        // the draft says. An edited one keeps its own setting.
        const { id } = await saveAndTrust(
          { ...edited, enabled: edited.id ? edited.enabled : true },
          known.id,
          name,
          config,
        )
        return servers.startOAuth(id)
      })
      if (!isOpened) return
      // The editor stays open and starts to listen; the message from the sign-in closes it.
      setSigningIn(true)
      // Say 'files' was begun and the draft is renamed to 'docs': the next try finds 'files',
      // saves it as 'docs' and notes the new name here.
      if (!edited.id) setBegun(name)
      return
    }
    await work('Could not connect.', async () => {
      // A configuration with sign-in gets this far only if it is signed in already, and isn't
      // tested.
      if (!skipTest && !isSignIn(config)) {
        setTesting(true)
        try {
          await test(name, config)
        } finally {
          setTesting(false)
        }
      }
      await saveAndTrust(edited, known?.id, name, config)
      // Comes last, so a failed test, save or trust leaves the editor open with its values.
      setDraft(undefined)
    })
  }

  // The caller has to render these: without them a question from `ask` could not be answered, and
  // the step waiting for it would not go on.
  const dialogs: ReactNode = (
    <>
      <McpServerEditor
        draft={draft}
        takenNames={all.filter(({ id, name }) => id !== draft?.id && name !== begun).map(({ name }) => name)}
        secretNames={secretNames}
        redirectUri={redirectUri.data}
        {...{ error, busy, testing, testFailed, signingIn }}
        onChange={(next) => {
          // An edit makes the last failure out of date, including the result of the test.
          clearFailure()
          setDraft(next)
        }}
        onClose={() => setDraft(undefined)}
        onConnect={({ skipTest }) => draft && void submitDraft(draft, skipTest)}
      />
      {request && (
        <McpCatalogSetupDialog
          key={`${request.entry.id} ${request.askName ? 'name' : 'setup'}`}
          {...request}
          {...{ secretNames, busy, error, testFailed }}
          onClose={() => setRequest(undefined)}
          onSubmit={(submission, skipTest) => void connectCatalogEntry(request.entry, submission, skipTest)}
        />
      )}
      {dialog}
    </>
  )

  return {
    list,
    loaded: servers.data !== undefined,
    loadError: servers.isError,
    retry: () => void servers.refetch(),
    canManage,
    canEdit,
    busy,
    /** The editor shows its own. */
    error: draft ? null : error,
    entryState,
    serverFor,
    displayName,
    openCatalogEntry,
    addConnection: () => openEditor(EMPTY_MCP_DRAFT),
    edit: (server: McpServerConfig) => openEditor(mcpServerToDraft(server)),
    connect,
    disconnect,
    setEnabled,
    remove,
    dialogs,
  }
}

export type McpConnections = ReturnType<typeof useMcpConnections>
