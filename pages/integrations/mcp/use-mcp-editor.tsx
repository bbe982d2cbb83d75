/** Tool servers that people describe themselves: from the draft to a server that is tested, trusted and signed in to. */
import { useCallback, useEffect, useRef, useState } from 'react'
import { isSignInAwaited } from '@/core/accounts/begun-sign-ins'
import { MCP_OAUTH_CHANNEL, useMcpOAuthRedirectUri } from '@/core/data/mcp'
import { messageOf } from '@/core/message-of'
import type { McpServerConfig } from '@/core/records'
import { useKeptForm } from '@/core/stores/kept-form'
import { KeyedStore } from '@/core/stores/keyed-store'
import { type Edits, useOwnEdits } from '@/core/use-shared-edit'
import { draftToMcpConfig, EMPTY_MCP_DRAFT, type McpServerDraft, mcpServerToDraft } from './mcp-draft'
import { McpServerEditor } from './mcp-server-editor'
import { type McpOperations, type Step, useNamedSecrets } from './use-mcp-operations'

type Config = McpServerConfig['config']

const urlOf = (config: Config | undefined): string | undefined =>
  config?.transport === 'remote' ? config.url : undefined

interface OpenEditor {
  /** As it was when the editor opened; none for a new one. */
  opened?: McpServerConfig
  edits: Edits<McpServerDraft>
  /** The new server for which a sign-in has begun: it exists already when that is tried again. */
  begun?: string
}

const NO_EDITS: Edits<McpServerDraft> = new Map()

const openEditors = new KeyedStore<OpenEditor>()

/** What is typed into the editor of a place is there again when the user comes back to it. */
export function useMcpEditor(operations: McpOperations, place: string) {
  const { servers, all, busy, error, setError, testFailed, clearFailure, work, signIn, test } = operations
  const { connectInSteps, saveInSteps, cancelSteps } = operations
  const { form, setForm, changeForm } = useKeptForm(openEditors, place)
  const { opened, edits = NO_EDITS, begun } = form ?? {}
  const saved = opened ? mcpServerToDraft(all.find(({ id }) => id === opened.id) ?? opened) : EMPTY_MCP_DRAFT
  const edit = useOwnEdits(saved, [
    edits,
    (change) => changeForm((known) => ({ ...known, edits: change(known.edits) })),
  ])
  const draft = form && edit.value
  const close = useCallback(() => setForm(undefined), [setForm])
  const [testing, setTesting] = useState(false)
  const [signingIn, setSigningIn] = useState(false)
  const signInEnd = useRef(new AbortController())
  /** Where the editor's user has begun to sign in. */
  const signIns = useRef<string[]>([])
  const { secretNames } = useNamedSecrets(draft !== undefined, busy)
  const redirectUri = useMcpOAuthRedirectUri(draft?.transport === 'remote' && draft.auth === 'oauth')

  useEffect(() => {
    if (!signingIn) return undefined
    const channel = new BroadcastChannel(MCP_OAUTH_CHANNEL)
    channel.addEventListener('message', () => {
      // Somebody may have come back from a sign-in of another window.
      if (signIns.current.every(isSignInAwaited)) return
      close()
      setSigningIn(false)
    })
    return () => channel.close()
  }, [signingIn, close])

  const open = (next: OpenEditor) => {
    clearFailure()
    setSigningIn(false)
    signInEnd.current = new AbortController()
    signIns.current = []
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

  /** A new server is there from the beginning of its first sign-in. */
  const removeUnfinished = async (name: string) => {
    const left = (await servers.read()).find((server) => server.name === name)
    if (left && !left.oauth?.connected) await servers.remove(left.id)
  }

  const submit = async (skipTest: boolean) => {
    clearFailure()
    let known: McpServerConfig | undefined
    let edited: McpServerDraft
    let config: Config
    try {
      const latest = await servers.read()
      known = latest.find(({ id, name }) => (opened ? id === opened.id : name === begun))
      const joined = await edit.join(opened && known ? mcpServerToDraft(known) : saved)
      if (!joined) return
      edited = joined.value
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
        const changed = known && (await saveAndTrust(step, known, server))
        const started = await (changed
          ? step(() => servers.startOAuth(changed.id))
          : step(
              () => servers.startNewOAuth(name, config),
              () => removeUnfinished(name),
            ))
        signIns.current.push(started.authorize_url)
        if (!opened) await step(async () => changeForm((known) => ({ ...known, begun: name })))
        return started
      })
    const hasBegun = await signIn(start, signInEnd.current.signal)
    // An earlier sign-in may still go on.
    if (!hasBegun) setSigningIn(signingIn)
  }

  const takenNames = all.filter(({ id, name }) => id !== draft?.id && name !== begun).map(({ name }) => name)
  const dialog = draft && (
    <McpServerEditor
      {...{ draft, takenNames, secretNames, error, busy, testFailed, signingIn }}
      testing={testing && busy}
      redirectUri={redirectUri.data}
      conflicts={edit.conflicts}
      onChange={(changes) => {
        clearFailure()
        edit.change(changes)
      }}
      onClose={() => {
        cancelSteps()
        signInEnd.current.abort()
        close()
        if (begun) void work('Could not remove MCP connection.', () => removeUnfinished(begun))
      }}
      onConnect={({ skipTest }) => void submit(skipTest)}
    />
  )
  return {
    isOpen: draft !== undefined,
    addConnection: () => open({ edits: NO_EDITS }),
    edit: (opened: McpServerConfig) => open({ opened, edits: NO_EDITS }),
    dialog,
  }
}
