/** Every connection that the user can see: the own ones, those of others, and who asks for access. */
import { countText } from '@/core/count-text'
import { Server } from 'lucide-react'
import { Dialog } from 'radix-ui'
import type { ReactNode } from 'react'
import type { IntegrationAccessRequest, IntegrationRecord } from '@/core/endpoints/integrations'
import type { McpServerConfig } from '@/core/records'
import { UserAvatar } from '@/ui/avatar'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { LoadedList } from '@/ui/loaded-list'
import { SearchInput } from '@/ui/search-input'
import { FailureNote } from '@/ui/states'
import { AppDetailCloseButton, AppListRow } from './app-detail'
import { IntegrationSectionHeading } from './integration-logo'
import { matchMcpCatalogEntry } from './mcp-catalog'
import { MCP_STATUS_TONES, mcpConnectionStatus } from './mcp/mcp-status'
import type { AccessDecision, IntegrationsPage } from './use-integrations-page'

interface AddedByMetaProps {
  page: IntegrationsPage
  /**
   * Looked up among the page's users to find a picture, and a name where none is given.
   */
  userId: string | null | undefined
  name: string | null | undefined
  isViewer: boolean
  /**
   * Stands behind a dot. A false value leaves out the dot too, so callers can pass a condition
   * with `&&`.
   */
  extra?: ReactNode
}

function AddedByMeta({ page, userId, name, isViewer, extra }: AddedByMetaProps) {
  // The id may be of either kind that a user record carries, so both are compared. Without an id
  // nobody is searched for, which keeps a missing id from matching a user whose own field is
  // missing.
  const user = userId
    ? page.users.find((one) => one.id === userId || one.zitadel_user_id === userId)
    : undefined
  // The viewer comes first, then the name that came with the record, then the name of the user
  // found. A name of blanks counts as none. If nothing is left, the row reads "Workspace
  // connection".
  const shown = isViewer ? 'you' : name?.trim() || user?.name
  return (
    <>
      {shown ? (
        <>
          <span className="shrink-0">Added by</span>
          <UserAvatar
            size="xs"
            className="size-4"
            userId={userId ?? null}
            label={isViewer ? user?.name || 'You' : shown}
            imageKey={user?.profile_image_url ?? null}
          />
          <span className="truncate">{shown}</span>
        </>
      ) : (
        'Workspace connection'
      )}
      {extra && (
        <>
          <span aria-hidden>·</span>
          {extra}
        </>
      )}
    </>
  )
}

/**
 * The relationship splits the row in two: one that can be opened shows its waiting requests, one
 * that can't offers to ask for access. Nothing is loaded here; everything comes from the record
 * and the page.
 */
function IntegrationConnectionRow({ page, record }: { page: IntegrationsPage; record: IntegrationRecord }) {
  const { id, provider, relationship, owner, access_request_status, disabled_action_ids } = record
  // The catalogue may not have this provider. The row then goes without a logo and takes the
  // provider's key as its name.
  const service = page.serviceOf(provider)
  const name = service?.display_name || provider
  // The label only leads the title if it says more than the service's name, in any case of
  // letters. "Work" gives "Work · GitHub", while "github" or a blank label gives just "GitHub".
  const label = record.label?.trim()
  // Only the exact word `none` closes a row. A record with a missing or unfamiliar relationship
  // can be opened.
  const isOpen = relationship !== 'none'
  // Shown on open rows only, since a closed row has its button in the same place.
  const requestCount = page.requestCountOf(id)
  const blockedCount = disabled_action_ids?.length ?? 0
  // A pending request disables the button and changes its text. `askingId` covers the time before
  // that, while the request is being sent.
  const isPending = access_request_status === 'pending'
  return (
    <AppListRow
      logo={service?.logo}
      title={label && label.toLowerCase() !== name.toLowerCase() ? `${label} · ${name}` : name}
      meta={
        <AddedByMeta
          page={page}
          userId={owner?.id}
          name={owner?.name}
          isViewer={relationship === 'owner'}
          extra={
            isOpen &&
            blockedCount > 0 && (
              <span className="shrink-0">{`${countText(blockedCount, 'tool')} blocked`}</span>
            )
          }
        />
      }
      onOpen={isOpen ? () => page.open({ kind: 'connection', record }) : undefined}
      trailing={
        isOpen ? (
          requestCount > 0 && <Badge>{countText(requestCount, 'request')}</Badge>
        ) : (
          <Button
            busy={page.askingId === id}
            disabled={isPending}
            onClick={() => void page.requestIntegrationAccess(record)}
          >
            {isPending ? 'Pending' : 'Request access'}
          </Button>
        )
      }
    />
  )
}

/**
 * The coloured dot is hidden from screen readers, so the label next to it has to carry the whole
 * meaning.
 */
export const McpStatusMark = ({ server }: { server: McpServerConfig }) => {
  const { label, tone } = mcpConnectionStatus(server)
  return (
    <span className="flex min-w-0 items-center gap-1.5">
      <span aria-hidden className={cn('size-1.5 shrink-0 rounded-full', MCP_STATUS_TONES[tone])} />
      <span className="truncate">{label}</span>
    </span>
  )
}

/**
 * A server without `oauth` has neither owner nor source and so reads "Workspace connection". The
 * status is only mentioned when its tone isn't `ok`. Unlike a connection, a server can be opened
 * whoever added it.
 */
const McpServerRow = ({ page, server }: { page: IntegrationsPage; server: McpServerConfig }) => (
  <AppListRow
    logo={matchMcpCatalogEntry(server)?.logo}
    fallback={<Server />}
    title={page.mcp.displayName(server)}
    meta={
      <AddedByMeta
        page={page}
        userId={server.oauth?.owner_id}
        name={server.oauth?.owner_name}
        isViewer={server.oauth?.source === 'own'}
        extra={mcpConnectionStatus(server).tone !== 'ok' && <McpStatusMark server={server} />}
      />
    }
    onOpen={() => page.open({ kind: 'mcp', target: { serverId: server.id } })}
  />
)

interface AccessRequestRowProps {
  request: IntegrationAccessRequest
  /** What is asked for, where the place doesn't say it. */
  subject?: string
  /**
   * While a decision is on its way, Approve looks busy and Deny is disabled, whichever of them was
   * clicked. That keeps a second, opposite answer from being sent from this row.
   */
  isDeciding: boolean
  /**
   * The row only passes on the choice; sending it and setting `isDeciding` are up to the caller.
   */
  onDecide: (decision: AccessDecision) => void
}

/**
 * Without a name, the first eight characters of the requester's id are shown, so that two nameless
 * requests can still be told apart.
 */
export const AccessRequestRow = ({ request, subject, isDeciding, onDecide }: AccessRequestRowProps) => (
  <li className="flex items-center gap-2 py-2">
    <span className="min-w-0 flex-1">
      <span className="block truncate font-medium">
        {request.requester_name?.trim() || (request.requester_id ?? '').slice(0, 8)}
      </span>
      {subject && <span className="block truncate text-sm text-muted-foreground">{subject}</span>}
    </span>
    <Button variant="primary" busy={isDeciding} onClick={() => onDecide('approve')}>
      Approve
    </Button>
    <Button variant="ghost" disabled={isDeciding} onClick={() => onDecide('deny')}>
      Deny
    </Button>
  </li>
)

/**
 * Label "Work" with provider "github" gives "Work · github". If one is missing or blank, the other
 * stands alone without the dot; if both are, the text is "Integration".
 */
const subjectOf = ({ connection_label, provider }: IntegrationAccessRequest): string => {
  const label = connection_label?.trim()
  return label && provider ? `${label} · ${provider}` : label || provider || 'Integration'
}

/**
 * The search narrows both groups, and `rows` draws each of them in the same way. Only the viewer's
 * group goes through `LoadedList`, with its empty text; the other section disappears when nothing
 * in it matches.
 */
export function ConnectedAppsList({ page }: { page: IntegrationsPage }) {
  const { groups, readyServers, idleServers, requests, listSearch, mcp } = page
  // Trimmed and lowered once for both filters, while the input keeps the text as typed. An empty
  // query is contained in every text, so it filters nothing out.
  const query = listSearch.trim().toLowerCase()
  // The parts are joined into one text, so a query may run across them: "work github" finds the
  // label "Work" of the service "GitHub". The provider's key is searched too, even where the row
  // shows another name.
  const matchesRecord = ({ label, provider }: IntegrationRecord) =>
    `${label ?? ''} ${page.serviceOf(provider)?.display_name ?? ''} ${provider}`.toLowerCase().includes(query)
  // Both the shown name and the configured one count, so a server is found under either.
  const matchesServer = (server: McpServerConfig) =>
    `${mcp.displayName(server)} ${server.name}`.toLowerCase().includes(query)

  // Connections and tool servers are kept as two lists because they need different rows.
  // Connections come first in each group.
  const yours = { records: groups.yours.filter(matchesRecord), servers: readyServers.filter(matchesServer) }
  const others = { records: groups.others.filter(matchesRecord), servers: idleServers.filter(matchesServer) }
  const sizeOf = ({ records, servers }: typeof yours) => records.length + servers.length
  // Each kind is mapped in an array of its own, so a record and a server with the same id don't
  // clash as React keys.
  const rows = ({ records, servers }: typeof yours) => (
    <>
      {records.map((record) => (
        <IntegrationConnectionRow key={record.id} page={page} record={record} />
      ))}
      {servers.map((server) => (
        <McpServerRow key={server.id} page={page} server={server} />
      ))}
    </>
  )
  // Counted before filtering, so the badge stays the same while somebody types.
  const connectedCount = groups.yours.length + readyServers.length
  // Also taken from the unfiltered lists. If it went by the matches, a query without results would
  // remove the search field, and with it the way to clear the query.
  const hasAny = connectedCount + groups.others.length + idleServers.length > 0
  // Speaks about the viewer's own group. Without a query it says that nothing is connected, even
  // if others have connections. With a query it gives false when the section below has matches,
  // since "no match" would then be untrue.
  const emptyText = () => {
    if (query === '') return 'No apps connected yet.'
    return sizeOf(others) === 0 && `No connected apps match “${listSearch.trim()}”.`
  }
  // Access requests are left out while a query is typed, because the search doesn't look through
  // them.
  return (
    <>
      <header className="flex shrink-0 items-center gap-2 border-b border-border px-6 py-4">
        <Dialog.Title className="text-md font-semibold">Connected</Dialog.Title>
        {connectedCount > 0 && <Badge>{connectedCount}</Badge>}
        <Dialog.Description className="sr-only">Apps your agents can use.</Dialog.Description>
        <span className="ml-auto">
          <AppDetailCloseButton />
        </span>
      </header>
      <div className="flex min-h-0 flex-1 flex-col overflow-y-auto py-4">
        {hasAny && (
          <SearchInput
            className="mb-2 px-6"
            data-autofocus
            label="Search connected apps"
            value={listSearch}
            onValueChange={page.setListSearch}
          />
        )}
        <PageError page={page} />
        {query === '' && requests.length > 0 && (
          <section className="mb-2 border-b border-border px-6 py-2">
            <IntegrationSectionHeading
              title="Pending access requests"
              count={requests.length}
              className="mb-0"
            />
            <ul className="divide-y divide-border">
              {requests.map((request) => (
                <AccessRequestRow
                  key={request.id}
                  request={request}
                  subject={subjectOf(request)}
                  isDeciding={page.decidingId === request.id}
                  onDecide={(decision) => void page.decideConnectionAccessRequest(request, decision)}
                />
              ))}
            </ul>
          </section>
        )}
        <LoadedList
          inline
          query={page.connections}
          name="apps"
          items={[...yours.records, ...yours.servers]}
          empty={emptyText()}
          className="px-6 py-8 text-center text-base text-muted-foreground"
        >
          {rows(yours)}
        </LoadedList>
        {sizeOf(others) > 0 && (
          <section className="mt-2 border-t border-border pt-4">
            <IntegrationSectionHeading
              title="Other in workspace"
              count={sizeOf(others)}
              className="mb-1 px-6"
            />
            {rows(others)}
          </section>
        )}
      </div>
    </>
  )
}

/** What went wrong, where it can be read: the dialog covers the page's own banner. */
const PageError = ({ page }: { page: IntegrationsPage }) =>
  page.connect.error && <FailureNote className="mx-6 my-2 text-sm">{page.connect.error}</FailureNote>
