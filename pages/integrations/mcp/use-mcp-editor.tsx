/** Tool servers that people describe themselves: from the draft to a server that is tested, trusted and signed in to. */
import { useCallback, useEffect, useRef, useState } from 'react'
import { MCP_OAUTH_CHANNEL, useMcpOAuthRedirectUri } from '@/core/data/mcp'
import { messageOf } from '@/core/message-of'
import type { McpServerConfig } from '@/core/records'
import { ChangedElsewhere, joinChanges } from '@/core/shared-edit'
import { KeyedStore } from '@/core/stores/keyed-store'
import { useKeptForm } from './kept-form'
import { draftToMcpConfig, EMPTY_MCP_DRAFT, type McpServerDraft, mcpServerToDraft } from './mcp-draft'
import { McpServerEditor } from './mcp-server-editor'
import { type McpOperations, type Step, useNamedSecrets } from './use-mcp-operations'

type Config = McpServerConfig['config']

const urlOf = (config: Config | undefined): string | undefined =>
  config?.transport === 'remote' ? config.url : undefined

interface OpenEditor {
  draft: McpServerDraft
  /** What the draft was made from; none for a new server. */
  base?: McpServerDraft
  /** The new server for which a sign-in has begun: it exists already when that is tried again. */
  begun?: string
  /** How the server is now, where somebody else has changed the same, and on what the user has yet to decide. */
  conflict?: { theirs: McpServerDraft; undecided: readonly (keyof McpServerDraft)[] }
}

const openEditors = new KeyedStore<OpenEditor>()

/** What is typed into the editor of a place is there again when the user comes back to it. */
export function useMcpEditor(operations: McpOperations, place: string) {
  const { servers, all, busy, error, setError, testFailed, clearFailure, work, signIn, test } = operations
  const { connectInSteps, saveInSteps, cancelSteps } = operations
  const { form, setForm, changeForm: change } = useKeptForm(openEditors, place)
  const { draft, base, begun, conflict } = form ?? {}
  const close = useCallback(() => setForm(undefined), [setForm])
  const [testing, setTesting] = useState(false)
  const [signingIn, setSigningIn] = useState(false)
  const signInEnd = useRef(new AbortController())
  const { secretNames } = useNamedSecrets(draft !== undefined, busy)
  const redirectUri = useMcpOAuthRedirectUri(draft?.transport === 'remote' && draft.auth === 'oauth')

  useEffect(() => {
    if (!signingIn) return undefined
    const channel = new BroadcastChannel(MCP_OAUTH_CHANNEL)
    channel.addEventListener('message', () => {
      close()
      setSigningIn(false)
    })
    return () => channel.close()
  }, [signingIn, close])

  const open = (next: OpenEditor) => {
    clearFailure()
    setSigningIn(false)
    signInEnd.current = new AbortController()
    setForm(next)
  }

  type Server = Pick<McpServerConfig, 'name' | 'config' | 'enabled'>

  const saveAndTrust = async (step: Step, known: McpServerConfig | undefined, server: Server) => {
    const saved = await saveInSteps(step, known, server)
    await step(() => servers.trust(saved))
    return saved
  }

  const testAndSave = (known: McpServerConfig | undefined, server: Server, skipTest: boolean) =>
    work('Could not connect.', async () => {
      await connectInSteps(async (step) => {
        if (!skipTest) {
          setTesting(true)
          try {
            await step(() => test(server.name, server.config))
          } finally {
            setTesting(false)
          }
        }
        await saveAndTrust(step, known, server)
      })
      close()
    })

  /** What others have made of the server meanwhile, with one's own changes on top; none where the user has to decide. */
  const joined = (
    edited: McpServerDraft,
    latest: McpServerConfig | undefined,
  ): McpServerDraft | undefined => {
    if (!base || !latest) return edited
    const theirs = mcpServerToDraft(latest)
    try {
      return joinChanges(base, edited, theirs)
    } catch (failure) {
      if (!(failure instanceof ChangedElsewhere)) throw failure
      change({ conflict: { theirs, undecided: failure.members as (keyof McpServerDraft)[] } })
      return undefined
    }
  }

  const submit = async (typed: McpServerDraft, skipTest: boolean) => {
    clearFailure()
    let known: McpServerConfig | undefined
    let edited: McpServerDraft | undefined
    let config: Config
    try {
      const latest = await servers.read()
      known = latest.find(({ id, name }) => (typed.id ? id === typed.id : name === begun))
      edited = joined(typed, known)
      if (!edited) return
      config = draftToMcpConfig(edited)
    } catch (failure) {
      setError(messageOf(failure, 'Check the values above.'))
      return
    }
    const name = edited.name.trim()
    const server = { name, config, enabled: edited.enabled || !edited.id }
    if (config.transport !== 'remote' || config.auth !== 'oauth') {
      await testAndSave(known, server, skipTest)
      return
    }
    // Whoever is signed in stays so, unless the server is another one now.
    if (edited.id && known?.oauth?.connected && urlOf(known.config) === config.url) {
      await testAndSave(known, server, true)
      return
    }
    // From now on: whoever is signed in there already comes back at once.
    setSigningIn(true)
    const start = () =>
      connectInSteps(async (step) => {
        if (!known) return step(() => servers.startNewOAuth(name, config))
        const { id } = await saveAndTrust(step, known, server)
        return step(() => servers.startOAuth(id))
      })
    const hasBegun = await signIn(start, signInEnd.current.signal)
    // An earlier sign-in may still go on.
    if (!hasBegun) setSigningIn(signingIn)
    else if (!edited.id) change({ begun: name })
  }

  const takenNames = all.filter(({ id, name }) => id !== draft?.id && name !== begun).map(({ name }) => name)
  const dialog = (
    <McpServerEditor
      {...{ draft, takenNames, secretNames, error, busy, testFailed, signingIn }}
      testing={testing && busy}
      redirectUri={redirectUri.data}
      conflicts={(conflict?.undecided ?? []).map((name) => {
        const { theirs, undecided } = conflict!
        const decide = (changes: Partial<OpenEditor>) =>
          change({
            ...changes,
            base: { ...base!, [name]: theirs[name] },
            conflict: { theirs, undecided: undecided.filter((one) => one !== name) },
          })
        return {
          name,
          mine: draft![name],
          theirs: theirs[name],
          onKeepMine: () => decide({}),
          onTakeTheirs: () => decide({ draft: { ...draft!, [name]: theirs[name] } }),
        }
      })}
      onChange={(draft) => {
        clearFailure()
        change({ draft })
      }}
      onClose={() => {
        cancelSteps()
        signInEnd.current.abort()
        close()
      }}
      onConnect={({ skipTest }) => draft && void submit(draft, skipTest)}
    />
  )
  return {
    isOpen: draft !== undefined,
    addConnection: () => open({ draft: EMPTY_MCP_DRAFT }),
    edit: (server: McpServerConfig) => {
      const draft = mcpServerToDraft(server)
      open({ draft, base: draft })
    },
    dialog,
  }
}
