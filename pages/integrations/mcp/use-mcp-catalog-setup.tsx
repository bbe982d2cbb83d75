/** From a row of the catalogue to a connected tool server, by way of a form where the row needs one. */
import { errorStatus, isAbortError } from '@/core/api/errors'
import { deepEqual } from '@/core/deep-equal'
import type { SecretValue } from '@/core/endpoints/secrets'
import { messageOf } from '@/core/message-of'
import type { McpServerConfig } from '@/core/records'
import { ChangedElsewhere } from '@/core/shared-edit'
import { useKeptForm } from '@/core/stores/kept-form'
import { KeyedStore } from '@/core/stores/keyed-store'
import { type McpCatalogEntry, mcpCatalog } from '../mcp-catalog'
import { McpCatalogSetupDialog, type McpSetupSubmission, type McpSetupText } from './mcp-catalog-setup-dialog'
import { buildMcpServerConfig } from './mcp-config'
import { isCatalogEntryConnected, isKeyedCatalogEntry, needsCatalogSetup } from './mcp-status'
import { type McpOperations, useNamedSecrets } from './use-mcp-operations'

/**
 * Takes a catalogue row to a connected server along one of two roads. `openCatalogEntry` decides
 * whether a form must open first; what the form submits, or a row that needs none, goes through
 * `connectCatalogEntry`. Keyed rows then run the steps of `setUp`, the others start an OAuth
 * sign-in. The open form is kept in a store by place, while the busy flag and the error live in
 * the shared operations. The form closes once connecting has succeeded or the sign-in has begun,
 * so after a failure its input can be submitted again.
 */
type Config = McpServerConfig['config']

interface SetupRequest {
  entry: McpCatalogEntry
  /** For a further connection: the names that it can't have. */
  askName?: { taken: readonly string[] }
  /**
   * Part of the request, so it is kept and dropped together with the open form.
   */
  typed: McpSetupText
}

/**
 * Shared by new requests, so it must not be changed in place; `onType` puts a new object into the
 * request instead.
 */
const NOTHING_TYPED: McpSetupText = { url: '', label: '', values: {}, secrets: {} }

const openSetups = new KeyedStore<SetupRequest>()

export function useMcpCatalogSetup(operations: McpOperations, canManage: boolean, place: string) {
  const { servers, all, busy, error, testFailed, clearFailure, work, save, signIn, test } = operations
  const { connectInSteps, saveInSteps, cancelSteps, ensureEnabledAndTrusted } = operations
  const { form: request, setForm: setRequest, changeForm } = useKeptForm(openSetups, place)
  const { secrets, secretNames } = useNamedSecrets(request !== undefined, busy)

  /** The server of that name as it is listed. Whoever tries again has seen what others have made of it since. */
  const findKnown = async (name: string) => {
    // The fresh read is compared with `all` as this render saw it. A server that is in neither
    // gives undefined on both sides and passes, and the caller creates one. If somebody has added
    // it meanwhile, undefined stands against a config and this throws. Only `config` counts: a
    // changed `enabled` passes.
    const isNamed = (server: McpServerConfig) => server.name === name
    const latest = (await servers.read()).find(isNamed)
    if (!deepEqual(latest?.config, all.find(isNamed)?.config)) throw new ChangedElsewhere()
    return latest
  }

  const createSecret = async (secret: SecretValue) => {
    try {
      return await secrets.create(secret)
    } catch (failure) {
      // A name that is taken gets advice that the user can act on. The rejected create also keeps
      // the step's take-back from running, so the existing secret isn't removed.
      if (errorStatus(failure) !== 409) throw failure
      throw new Error(`A secret named ${secret.name} already exists. Choose it from the list instead.`, {
        cause: failure,
      })
    }
  }

  const setUp = (entry: McpCatalogEntry, submission: McpSetupSubmission, skipTest: boolean) =>
    connectInSteps(async (step) => {
      const config = buildMcpServerConfig(entry, submission.fields ?? {})
      // The plain id marks the row's first server, which is how the list finds it again.
      const name = submission.name ?? entry.id
      // An attempt that was cut off may have left it behind.
      const known = await findKnown(name)
      // Secrets come before the test and the save, as the config may name them. Each new one is a
      // step of its own: if the second fails, the first is removed again. A replaced one has no
      // take-back and keeps its new value.
      for (const secret of submission.newSecrets ?? [])
        await step(
          () => createSecret(secret),
          ({ id }) => secrets.remove(id),
        )
      for (const secret of submission.replacedSecrets ?? []) await step(() => secrets.replace(secret))
      if (!skipTest && submission.fields) await step(() => test(name, config))
      // A new server is saved disabled and is enabled and trusted only in the last step. If that
      // one fails, the save is taken back: a new server is removed, a known one restored.
      const server = await saveInSteps(step, known, { name, config, enabled: known?.enabled ?? false })
      await step(() => ensureEnabledAndTrusted(server))
    })

  const connectKeyedEntry = (entry: McpCatalogEntry, submission: McpSetupSubmission, skipTest: boolean) => {
    clearFailure()
    return work(`Could not connect ${entry.name}.`, async () => {
      try {
        await setUp(entry, submission, skipTest)
      } catch (failure) {
        // Passed on unwrapped, because `work` recognises a cancellation by it and then shows no
        // error.
        if (isAbortError(failure)) throw failure
        // This advice is for servers that are set up by hand.
        const advice = ' If it uses sign-in, set Authentication to OAuth.'
        throw new Error(messageOf(failure, '').replace(advice, ''), { cause: failure })
      }
      setRequest(undefined)
    })
  }

  const connectCatalogEntry = async (
    entry: McpCatalogEntry,
    submission?: McpSetupSubmission,
    skipTest = false,
  ) => {
    if (isKeyedCatalogEntry(entry)) {
      // A keyed row without a form gets a submission without `fields`, so its config is built from
      // no values and no test runs.
      if (submission || !entry.setup) await connectKeyedEntry(entry, submission ?? { url: '' }, skipTest)
      return
    }
    clearFailure()
    const start = async () => {
      // `||` lets an empty typed URL fall back to the row's own.
      const config: Config = submission?.fields
        ? buildMcpServerConfig(entry, submission.fields)
        : { transport: 'remote', url: submission?.url || entry.url, auth: 'oauth' }
      // A further connection has its own name and is created without looking for a known server.
      if (submission?.name) return servers.startNewOAuth(submission.name, config)
      const known = await findKnown(entry.id)
      if (!known) return servers.startNewOAuth(entry.id, config)
      await ensureEnabledAndTrusted(submission ? await save({ ...known, config, enabled: true }) : known)
      return servers.startOAuth(known.id)
    }
    const hasBegun = await signIn(() => connectInSteps((step) => step(start)))
    // Until then what was entered can be tried again.
    if (hasBegun) setRequest(undefined)
  }

  /** `server` is the visible one that bears the row's id. */
  const openCatalogEntry = (entry: McpCatalogEntry, server: McpServerConfig | undefined) => {
    clearFailure()
    const isKeyed = isKeyedCatalogEntry(entry)
    // The row is in use already, so someone who may manage servers is asked to name a further
    // connection instead of changing this one.
    const isOwn = server?.oauth?.source === 'own' || (isKeyed && isCatalogEntryConnected(entry, server))
    if (canManage && isOwn) {
      // Ids of the catalogue are barred as well: a server that bears one would be taken for the
      // first server of that row.
      const taken = [...all.map(({ name }) => name), ...mcpCatalog.map(({ id }) => id)]
      setRequest({ entry, askName: { taken }, typed: NOTHING_TYPED })
    } else if (needsCatalogSetup(entry, server)) {
      setRequest({ entry, typed: NOTHING_TYPED })
    } else if (server && isKeyed) {
      // `!` holds because the server is in `all`: were it gone from the fresh read, the configs
      // would differ and `findKnown` would throw.
      void work(`Could not connect ${entry.name}.`, async () =>
        ensureEnabledAndTrusted((await findKnown(server.name))!),
      )
    } else {
      void connectCatalogEntry(entry)
    }
  }

  const dialog = request && (
    <McpCatalogSetupDialog
      key={`${request.entry.id} ${request.askName ? 'name' : 'setup'}`}
      {...request}
      {...{ secretNames, busy, error, testFailed }}
      onType={(typed) => changeForm((known) => ({ ...known, typed }))}
      onClose={() => {
        // Aborts the running steps, which then take back what they did, and clears `busy` for the
        // next dialog.
        cancelSteps()
        setRequest(undefined)
      }}
      onSubmit={(submission, skipTest) => void connectCatalogEntry(request.entry, submission, skipTest)}
    />
  )
  return { openCatalogEntry, dialog }
}
