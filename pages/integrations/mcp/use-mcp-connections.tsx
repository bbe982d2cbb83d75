/** The workspace's tool servers: who may change them, and the steps that make one usable. */
import { useMemo } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { isUser } from '@/core/accounts/user-key'
import { useCan } from '@/core/permissions'
import type { McpServerConfig } from '@/core/records'
import { findMcpServer, type McpCatalogEntry, matchMcpCatalogEntry } from '../mcp-catalog'
import {
  connectAgainLabel,
  isCatalogEntryConnected,
  isKeyedCatalogEntry,
  mcpConnectionName,
  needsCatalogSetup,
} from './mcp-status'
import { useMcpCatalogSetup } from './use-mcp-catalog-setup'
import { useMcpEditor } from './use-mcp-editor'
import { useMcpOperations } from './use-mcp-operations'
import { useQuestion } from '../use-question'

/** One whose sign-in never ended shows as the row of the catalogue that it came from. */
const isVisible = ({ name, oauth }: McpServerConfig): boolean =>
  !oauth || oauth.connected || !findMcpServer(name)

/**
 * What one row of the catalogue shows, worked out anew by `entryState` from the visible server
 * that bears its id.
 */
interface McpEntryState {
  connected: boolean
  /** Something has to be entered first. */
  setup: boolean
  /** Somebody else has to set it up. */
  blocked: boolean
  /**
   * Such a row is connected without the OAuth window.
   */
  keyed: boolean
  /** What the button does that connects it. */
  action: string
}

/** `place` is where their dialogs show. */
export function useMcpConnections(place: string) {
  const { dbUser } = useAuth()
  const canManage = useCan('canAddIntegrations')
  const canManageAll = useCan('canManageIntegrations')
  const operations = useMcpOperations()
  const { servers, all, busy, error, work, signIn } = operations
  // The setup and the editor share one set of operations, so work begun in either sets the same
  // `busy` and the same `error`.
  const setup = useMcpCatalogSetup(operations, canManage, place)
  const editor = useMcpEditor(operations, place)
  const { ask, dialog } = useQuestion()
  const list = useMemo(() => all.filter(isVisible), [all])

  // Looks among the visible servers only. A row whose first sign-in never ended therefore counts
  // as having none, and a further connection under another name isn't found here.
  const serverFor = ({ id }: McpCatalogEntry) => list.find(({ name }) => name === id)
  // With `canAddIntegrations` alone a user may edit the servers they created;
  // `canManageIntegrations` covers everybody's.
  const canEdit = ({ created_by }: McpServerConfig): boolean =>
    canManageAll || (canManage && isUser(dbUser, created_by))

  const entryState = (entry: McpCatalogEntry): McpEntryState => {
    const server = serverFor(entry)
    const connected = isCatalogEntryConnected(entry, server)
    // An existing server blocks the row only while it is disabled and this user can't edit it.
    // Without a server, the right to add one decides.
    return {
      connected,
      setup: needsCatalogSetup(entry, server),
      blocked: server ? !server.enabled && !canEdit(server) : !canManage,
      keyed: isKeyedCatalogEntry(entry),
      action: connected ? connectAgainLabel(server) : 'Connect',
    }
  }

  /** How many servers came from each row. */
  const counts = useMemo(() => {
    const counts = new Map<McpCatalogEntry | undefined, number>()
    // Keys are the entry objects themselves, so the lookup in `displayName` needs the same object
    // back from the matcher. Servers that match no row are counted together under undefined: two
    // from one row and one made by hand give 2 and 1.
    for (const entry of list.map(matchMcpCatalogEntry)) counts.set(entry, (counts.get(entry) ?? 0) + 1)
    return counts
  }, [list])
  // "(default)" is added only where it tells servers apart. If two listed servers match the row
  // GitHub, the one whose name is the row's id reads "GitHub (default)"; when it is alone, it gets
  // its usual connection name.
  const displayName = (server: McpServerConfig): string => {
    const entry = matchMcpCatalogEntry(server)
    return entry && server.name === entry.id && counts.get(entry)! > 1
      ? `${entry.name} (default)`
      : mcpConnectionName(server)
  }

  // Trust is given only after the user has seen the config and confirmed; declining changes
  // nothing.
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
    // No sign-in is needed here: the server has no OAuth, or its account is connected and just the
    // trust is missing. What remains is a first sign-in or a repeated one, and that goes through
    // the authorize window.
    if (!oauth || (oauth.connected && !trusted)) {
      void trustWithReview(server)
      return
    }
    void signIn(async () => {
      // Trust comes first; if it fails, no sign-in is started.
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
    // `work` reads the list again afterwards, whether this succeeded or failed.
    if (isConfirmed) await work('Could not disconnect.', () => servers.disconnectOAuth(server.id))
  }

  const setEnabled = async (server: McpServerConfig, enabled: boolean) => {
    // Disabling needs no confirmation; the question comes only before enabling.
    const isWanted =
      !enabled ||
      (await ask({
        title: `Enable ${mcpConnectionName(server)}?`,
        description:
          'Agents in this workspace can use its tools. They may access external data or run a local command.',
        confirmLabel: 'Enable',
      }))
    if (!isWanted) return
    await work('Could not update MCP connection.', async () => {
      // The update sends the whole server, so it starts from a fresh read: a config that somebody
      // saved since this list was drawn isn't overwritten with the old one. If the server is no
      // longer listed, the one passed in is sent.
      const latest = (await servers.read()).find(({ id }) => id === server.id)
      await servers.update({ ...(latest ?? server), enabled })
    })
  }

  // Answers true only when the removal was confirmed and succeeded; declining and failing both
  // give false.
  const remove = async (server: McpServerConfig): Promise<boolean> => {
    const isConfirmed = await ask({
      title: `Remove ${mcpConnectionName(server)}?`,
      description:
        'The connection is removed for everyone in this workspace, with every account signed in to it.',
      confirmLabel: 'Remove',
      danger: true,
    })
    return isConfirmed && work('Could not remove MCP connection.', () => servers.remove(server.id))
  }

  // `list` is empty before the first read as well as when there are no servers; `loaded` tells the
  // two apart.
  return {
    list,
    loaded: servers.data !== undefined,
    query: servers,
    canManage,
    canEdit,
    busy,
    /** The editor shows its own. */
    error: editor.isOpen ? null : error,
    entryState,
    serverFor,
    displayName,
    isSettingUp: setup.dialog !== undefined,
    // Hands over the visible server, so a row with an unfinished sign-in is opened as one without
    // a server.
    openCatalogEntry: (entry: McpCatalogEntry) => setup.openCatalogEntry(entry, serverFor(entry)),
    addConnection: editor.addConnection,
    edit: editor.edit,
    connect,
    disconnect,
    setEnabled,
    remove,
    dialogs: (
      <>
        {editor.dialog}
        {setup.dialog}
        {dialog}
      </>
    ),
  }
}

export type McpConnections = ReturnType<typeof useMcpConnections>
