/** The one dialog of the integrations page: the list of all connections, or one app of it. */
import { DialogFrame } from '@/ui/dialog'
import { CatalogAppPreview } from './catalog-app-preview'
import { ConnectedAppsList } from './connected-apps-list'
import { IntegrationConnectionDetail } from './integration-connection-detail'
import { McpConnectionDetail } from './mcp/mcp-connection-detail'
import type { AppView, IntegrationsPage } from './use-integrations-page'
import { ViewSlide } from './view-slide'

/**
 * Gives each view the identity by which ViewSlide is to tell it from the next. The prefix keeps
 * the kinds apart: a connection with id 7 is 'manage:7' and a server with the same id is 'mcp:7'.
 */
function keyOf(view: AppView | undefined): string {
  if (!view) return 'list'
  if (view.kind === 'connection') return `manage:${view.record.id}`
  if (view.kind === 'preview') return `preview:${view.entry.unique_key}`
  // A target has either a serverId or a catalogue entry, and the id is taken from whichever is
  // there.
  return `mcp:${'serverId' in view.target ? view.target.serverId : view.target.entry.id}`
}

/**
 * No view means the list of connections, so going back is a matter of clearing the view.
 */
export function AppDetailDialog({ page }: { page: IntegrationsPage }) {
  // Takes the view as an argument and does not read page.view, so it draws whichever view
  // ViewSlide hands it.
  const draw = (view: AppView | undefined) => {
    if (!view) return <ConnectedAppsList page={page} />
    if (view.kind === 'connection') return <IntegrationConnectionDetail page={page} record={view.record} />
    if (view.kind === 'preview') return <CatalogAppPreview page={page} entry={view.entry} />
    return (
      <McpConnectionDetail mcp={page.mcp} target={view.target} onBack={page.goBack} onRemoved={page.leave} />
    )
  }
  // The direction follows from the target: 1 towards an app, -1 towards the list. Only closing is
  // passed on from the frame, as opening is decided by the page's state.
  return (
    <DialogFrame
      open={page.isDialogOpen}
      onOpenChange={(isOpen) => !isOpen && page.close()}
      isDescribed
      className="h-[min(80vh,680px)] max-w-[42rem] overflow-hidden"
    >
      <ViewSlide view={page.view} keyOf={keyOf} direction={page.view ? 1 : -1}>
        {draw}
      </ViewSlide>
    </DialogFrame>
  )
}
