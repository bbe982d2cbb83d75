/** What agents may reach: everything that is connected, and everything that can be. */
import { Check, Puzzle, Server, X } from 'lucide-react'
import { useMemo } from 'react'
import { Button } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'
import { pageContentClass, pagePaddingClass } from '@/ui/page-layout'
import { FailureNote } from '@/ui/states'
import { AppCatalogue } from './app-catalogue'
import { AppDetailDialog } from './app-detail-dialog'
import { type CatalogueItem, catalogueItems } from './catalogue-items'
import { type ConnectedApp, ConnectedAppsSkeleton, ConnectedAppsStrip } from './connected-apps-strip'
import { matchMcpCatalogEntry } from './mcp-catalog'
import { isCatalogEntryConnected } from './mcp/mcp-status'
import { SlackInstallCard } from './slack/slack-install-card'
import { type IntegrationsPage, useIntegrationsPage } from './use-integrations-page'

/**
 * Lists the person's own connections first and the ready MCP servers after them. Connections of
 * others and idle servers are not part of it, so an empty result doesn't mean that there is
 * nothing to show.
 */
function connectedApps({ groups, readyServers, serviceOf, mcp, open }: IntegrationsPage): ConnectedApp[] {
  return [
    ...groups.yours.map((record) => {
      // The service can be undefined when the provider isn't among those known, so the name has
      // three steps: label, display name, provider key. A label of only spaces counts as none.
      const service = serviceOf(record.provider)
      return {
        key: record.id,
        name: record.label?.trim() || service?.display_name || record.provider,
        logo: service?.logo,
        fallback: <Puzzle />,
        onOpen: () => open({ kind: 'connection', record }),
      }
    }),
    ...readyServers.map((server) => ({
      key: server.id,
      name: mcp.displayName(server),
      logo: matchMcpCatalogEntry(server)?.logo,
      fallback: <Server />,
      onOpen: () => open({ kind: 'mcp', target: { serverId: server.id } }),
    })),
  ]
}

/**
 * Offers the one step that fits a row of the catalogue: connect a service, set up an MCP entry, or
 * nothing when the person has no step left to take.
 */
function CatalogueAction({
  page: { mcp, connect },
  item: { source, connected: isServiceConnected },
}: {
  page: IntegrationsPage
  item: CatalogueItem
}) {
  // A source has either `service` or `tools`, and this check also tells TypeScript which of the
  // two it is.
  if ('service' in source) {
    // Compared by key, so only the row whose connection is under way shows as busy.
    const isConnecting = connect.connecting === source.service.unique_key
    return (
      <Button busy={isConnecting} onClick={() => connect.connect(source.service)}>
        {isConnecting ? 'Connecting…' : isServiceConnected ? 'Add connection' : 'Connect'}
      </Button>
    )
  }
  const { keyed, connected, blocked, action } = mcp.entryState(source.tools)
  // A connected entry that needs a key leaves nothing to do for someone who can't manage servers.
  if (keyed && connected && !mcp.canManage) return null
  if (blocked && !connected) {
    return (
      <span
        title="Ask whoever added this connection, or a workspace admin, to set it up"
        className="shrink-0 text-sm text-muted-foreground"
      >
        Ask to set up
      </span>
    )
  }
  // Waits until the servers have loaded, because before that the entry's state can't yet tell
  // whether it is connected.
  return (
    <Button disabled={mcp.busy || !mcp.loaded} onClick={() => mcp.openCatalogEntry(source.tools)}>
      {action}
    </Button>
  )
}

/**
 * Reports on the page what just happened or could not be read. Failures of an action are held back
 * while a dialog is open, where they would be hidden behind it; the connection view shows the
 * connect error itself. Failures to read stay in either case, each with its own retry.
 */
function Banners({ page }: { page: IntegrationsPage }) {
  const { connect, serviceOf, mcp, read, isDialogOpen } = page
  // Null means that nothing was just connected. A key that matches no known service gives
  // undefined and so no banner either.
  const connected = connect.successKey === null ? undefined : serviceOf(connect.successKey)
  return (
    <>
      {connected && (
        <output className="flex items-center gap-2 rounded-lg bg-success/10 py-1.5 pr-1.5 pl-3">
          <Check className="shrink-0 text-success" />
          <span className="min-w-0 flex-1 wrap-anywhere">
            <strong className="font-semibold">{connected.display_name || connected.unique_key}</strong>{' '}
            connected successfully.
          </span>
          <IconButton label="Dismiss" onClick={() => connect.setSuccessKey(null)}>
            <X />
          </IconButton>
        </output>
      )}
      {connect.error && !isDialogOpen && (
        <FailureNote action={{ label: 'Dismiss', onClick: () => connect.setError(null) }}>
          {connect.error}
        </FailureNote>
      )}
      {mcp.error && !isDialogOpen && <FailureNote>{mcp.error}</FailureNote>}
      {read.status === 'error' && (
        <FailureNote action={{ label: 'Retry', onClick: () => void read.refetch() }}>
          Failed to load integrations.
        </FailureNote>
      )}
      {mcp.query.isError && (
        <FailureNote action={{ label: 'Retry', onClick: () => void mcp.query.refetch() }}>
          Could not load MCP connections.
        </FailureNote>
      )}
    </>
  )
}

/**
 * Draws everything from one page state, which is handed on to the banners, the row actions and the
 * detail dialog, so an action in any of them shows in the others.
 */
export function Integrations() {
  const page = useIntegrationsPage()
  const { mcp, services, groups, idleServers, requests, isLoading, isComplete } = page
  const apps = connectedApps(page)
  // Wider than `apps` on purpose: with no app of one's own but one pending request the sum is 1,
  // and the strip still appears with its way into the full list.
  const hasConnections = apps.length + requests.length + groups.others.length + idleServers.length > 0

  const { yours } = groups
  const { list } = mcp
  // Built again only when the services, the person's connections or the servers change, not each
  // time a dialog opens or an error appears. The set and the map spare a search through both lists
  // for every row.
  const items = useMemo(() => {
    const connectedServices = new Set(yours.map(({ provider }) => provider))
    // Looked up by entry id further down, so only a server whose name equals the id is found:
    // 'github' is, 'github_work' is not. If two servers share a name, the later one counts.
    const servers = new Map(list.map((server) => [server.name, server]))
    return catalogueItems(
      services,
      (key) => connectedServices.has(key),
      (entry) => isCatalogEntryConnected(entry, servers.get(entry.id)),
    )
  }, [services, yours, list])
  // A service opens as a preview, and an MCP entry by its catalogue row rather than by a server
  // id, since it may not have a server yet.
  const openItem = ({ source }: CatalogueItem) =>
    page.open(
      'service' in source
        ? { kind: 'preview', entry: source.service }
        : { kind: 'mcp', target: { entry: source.tools } },
    )
  return (
    <div className={pagePaddingClass}>
      <div className={pageContentClass}>
        <h1 className="sr-only">Integrations</h1>
        <Banners page={page} />
        {!isComplete && <ConnectedAppsSkeleton />}
        {isComplete && hasConnections && (
          <ConnectedAppsStrip
            isKnown={page.connections.status === 'success'}
            apps={apps}
            requestCount={requests.length}
            onViewAll={page.openList}
          />
        )}
        <SlackInstallCard />
        <AppCatalogue
          items={items}
          query={page.read}
          isLoading={isLoading}
          isFirst={!isLoading && page.connections.status === 'success' && apps.length === 0}
          isBusy={mcp.busy}
          onAddCustom={mcp.canManage ? mcp.addConnection : undefined}
          onOpen={openItem}
          renderAction={(item) => <CatalogueAction page={page} item={item} />}
        />
      </div>
      <AppDetailDialog page={page} />
      {page.connect.dialogs}
      {mcp.dialogs}
    </div>
  )
}
