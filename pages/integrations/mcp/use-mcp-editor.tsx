/** Tool servers that people describe themselves: from the draft to a server that is tested, trusted and signed in to. */
import { useEffect, useState } from 'react'
import { MCP_OAUTH_CHANNEL, useMcpOAuthRedirectUri } from '@/core/data/mcp'
import { messageOf } from '@/core/message-of'
import type { McpServerConfig } from '@/core/records'
import { useLatest } from '@/core/use-latest'
import { draftToMcpConfig, EMPTY_MCP_DRAFT, type McpServerDraft, mcpServerToDraft } from './mcp-draft'
import { McpServerEditor } from './mcp-server-editor'
import { type McpOperations, useNamedSecrets } from './use-mcp-operations'

type Config = McpServerConfig['config']

const urlOf = (config: Config | undefined): string | undefined =>
  config?.transport === 'remote' ? config.url : undefined

export function useMcpEditor(operations: McpOperations) {
  const { servers, all, busy, error, setError, testFailed, clearFailure, work, save, signIn, test } =
    operations
  const [draft, setDraft] = useState<McpServerDraft>()
  const latestDraft = useLatest(draft)
  const [testing, setTesting] = useState(false)
  const [signingIn, setSigningIn] = useState(false)
  /** The new server for which a sign-in has begun: it exists already when that is tried again. */
  const [begun, setBegun] = useState<string>()
  const { secretNames } = useNamedSecrets(draft !== undefined, busy)
  const redirectUri = useMcpOAuthRedirectUri(draft?.transport === 'remote' && draft.auth === 'oauth')

  useEffect(() => {
    if (!signingIn) return undefined
    const channel = new BroadcastChannel(MCP_OAUTH_CHANNEL)
    channel.addEventListener('message', () => {
      setDraft(undefined)
      setSigningIn(false)
    })
    return () => channel.close()
  }, [signingIn])

  const open = (next: McpServerDraft) => {
    clearFailure()
    setSigningIn(false)
    setBegun(undefined)
    setDraft(next)
  }

  const saveAndTrust = async (
    known: McpServerConfig | undefined,
    server: Pick<McpServerConfig, 'name' | 'config' | 'enabled'>,
  ) => {
    const saved = known
      ? await save({ id: known.id, ...server })
      : await servers.create(server.name, server.config, true)
    await servers.trust(saved)
    return saved
  }

  const testAndSave = (
    known: McpServerConfig | undefined,
    server: Parameters<typeof saveAndTrust>[1],
    skipTest: boolean,
  ) =>
    work('Could not connect.', async () => {
      if (!skipTest) {
        setTesting(true)
        try {
          await test(server.name, server.config, () => latestDraft() !== undefined)
        } finally {
          setTesting(false)
        }
      }
      await saveAndTrust(known, server)
      setDraft(undefined)
    })

  const submit = async (edited: McpServerDraft, skipTest: boolean) => {
    clearFailure()
    const name = edited.name.trim()
    let config: Config
    try {
      config = draftToMcpConfig(edited)
    } catch (failure) {
      setError(messageOf(failure, 'Check the values above.'))
      return
    }
    const known = all.find((server) => (edited.id ? server.id === edited.id : server.name === begun))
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
    const hasBegun = await signIn(async () => {
      if (!known) return servers.startNewOAuth(name, config)
      const { id } = await saveAndTrust(known, server)
      return servers.startOAuth(id)
    })
    // An earlier sign-in may still go on.
    if (!hasBegun) setSigningIn(signingIn)
    else if (!edited.id) setBegun(name)
  }

  const takenNames = all.filter(({ id, name }) => id !== draft?.id && name !== begun).map(({ name }) => name)
  const dialog = (
    <McpServerEditor
      {...{ draft, takenNames, secretNames, error, busy, testing, testFailed, signingIn }}
      redirectUri={redirectUri.data}
      onChange={(next) => {
        clearFailure()
        setDraft(next)
      }}
      onClose={() => setDraft(undefined)}
      onConnect={({ skipTest }) => draft && void submit(draft, skipTest)}
    />
  )
  return {
    isOpen: draft !== undefined,
    addConnection: () => open(EMPTY_MCP_DRAFT),
    edit: (server: McpServerConfig) => open(mcpServerToDraft(server)),
    dialog,
  }
}
