/** The workspace's tool servers: who may change them, and the steps that make one usable. */
import { type ReactNode, useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { useMcpServers } from '@/core/data/mcp'
import { isDesktopApp } from '@/core/desktop/bridge'
import { openInSystemBrowser } from '@/core/desktop/system-browser'
import { messageOf } from '@/core/message-of'
import { useCan } from '@/core/permissions'
import type { McpServerConfig } from '@/core/records'
import { ConfirmDialog } from '@/ui/confirm-dialog'
import { findMcpServer, type McpCatalogEntry } from './mcp-catalog'
import { mcpServerDisplayName } from '@/core/integrations/mcp-names'

const NO_SERVERS: readonly McpServerConfig[] = []

/** One whose sign-in never ended shows as the row of the catalogue that it came from. */
const isVisible = ({ name, oauth }: McpServerConfig): boolean =>
  !oauth || oauth.connected || !findMcpServer(name)

interface Question {
  title: string
  description: string
  details?: string
  confirmLabel: string
  onConfirm: () => Promise<void>
}

type StartSignIn = () => Promise<{ authorize_url: string }>

export function useMcpConnections() {
  const { dbUser } = useAuth()
  const canManage = useCan('canAddIntegrations')
  const canManageAll = useCan('canManageIntegrations')
  const servers = useMcpServers()
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const [question, setQuestion] = useState<Question>()

  const work = async (otherwise: string, step: () => Promise<unknown>) => {
    setBusy(true)
    setError(null)
    try {
      await step()
    } catch (failure) {
      setError(messageOf(failure, otherwise))
    }
    await servers.refresh()
    setBusy(false)
  }

  /** The window opens within the click, before any request: browsers block it later. */
  const signIn = (start: StartSignIn) => {
    const popUp = isDesktopApp() ? null : window.open('', '_blank', 'width=520,height=720')
    if (!popUp && !isDesktopApp()) {
      setError('Pop-up blocked. Allow pop-ups for this site and try again.')
      return
    }
    void work('Could not start the connection.', async () => {
      try {
        const { authorize_url } = await start()
        if (popUp) popUp.location.href = authorize_url
        else await openInSystemBrowser(authorize_url)
      } catch (failure) {
        popUp?.close()
        throw failure
      }
    })
  }

  const ensureEnabledAndTrusted = async (server: McpServerConfig) => {
    const enabled = server.enabled ? server : await servers.update({ ...server, enabled: true })
    if (!enabled.trusted) await servers.trust(enabled)
  }

  const connect = (server: McpServerConfig) => {
    const { id, name, config, oauth, trusted } = server
    if (oauth && (!oauth.connected || trusted)) {
      signIn(async () => {
        if (!trusted) await servers.trust(server)
        return servers.startOAuth(id)
      })
      return
    }
    setQuestion({
      title: `Connect ${mcpServerDisplayName(name)}?`,
      description:
        'Your agent can run its tools without per-action approval. Review the configuration first.',
      details: JSON.stringify(config, null, 2),
      confirmLabel: 'Connect',
      onConfirm: () => work('Could not connect.', () => servers.trust(server)),
    })
  }

  const setEnabled = (server: McpServerConfig, enabled: boolean) => {
    const update = () =>
      work('Could not update MCP connection.', () => servers.update({ ...server, enabled }))
    if (!enabled) {
      void update()
      return
    }
    setQuestion({
      title: `Enable ${mcpServerDisplayName(server.name)}?`,
      description:
        'Agents in this workspace can use its tools. They may access external data or run a local command.',
      confirmLabel: 'Enable',
      onConfirm: update,
    })
  }

  const openCatalogEntry = ({ id, name, url, auth, setup }: McpCatalogEntry) => {
    const known = servers.data?.find((server) => server.name === id)
    if (setup || (!url && !known)) {
      setError(`${name} can't be set up from here yet.`)
      return
    }
    if (auth === 'none') {
      void work(`Could not connect ${name}.`, async () =>
        ensureEnabledAndTrusted(known ?? (await servers.create(id, { transport: 'remote', url }))),
      )
      return
    }
    signIn(async () => {
      if (!known) return servers.startNewOAuth(id, { transport: 'remote', url, auth: 'oauth' })
      await ensureEnabledAndTrusted(known)
      return servers.startOAuth(known.id)
    })
  }

  const dialogs: ReactNode = question && (
    <ConfirmDialog
      open
      onOpenChange={() => setQuestion(undefined)}
      title={question.title}
      description={
        <>
          {question.description}
          {question.details && (
            <code className="mt-3 block max-h-48 overflow-auto rounded-lg bg-surface-sunken p-2.5 font-mono text-xs whitespace-pre">
              {question.details}
            </code>
          )}
        </>
      }
      confirmLabel={question.confirmLabel}
      onConfirm={question.onConfirm}
    />
  )

  return {
    list: servers.data?.filter(isVisible) ?? NO_SERVERS,
    loaded: servers.data !== undefined,
    loadError: servers.isError,
    canManage,
    canEdit: ({ created_by }: McpServerConfig): boolean =>
      canManageAll || (canManage && created_by !== undefined && created_by === dbUser?.id),
    busy,
    error,
    openCatalogEntry,
    setEnabled,
    connect,
    dialogs,
  }
}
