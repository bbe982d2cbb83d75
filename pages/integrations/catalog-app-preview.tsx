/** What agents could do with an outside service, before it is connected. */
import { Plus } from 'lucide-react'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { integrationActionsApi } from '@/core/endpoints/integrations'
import { queryKeys } from '@/core/query/query-keys'
import type { NangoCatalogEntry } from '@/core/records'
import { Button } from '@/ui/button'
import { AppDetailHeader } from './app-detail'
import { serviceSubtitle } from './catalogue-items'
import { formatToolName, type ToolAccess } from './connection-helpers'
import { LoadedTools } from './tool-permission-list'
import type { IntegrationsPage } from './use-integrations-page'

/**
 * The preview needs the whole page object because going back, leaving and connecting all run
 * through it. The entry alone decides which tools are listed.
 */
interface CatalogAppPreviewProps {
  page: IntegrationsPage
  entry: NangoCatalogEntry
}

/**
 * Tools are loaded by `provider`, while the button is disabled by `unique_key`. Two entries with
 * one provider therefore show the same tools, yet only the one being connected has its button
 * disabled.
 */
export function CatalogAppPreview({ page, entry }: CatalogAppPreviewProps) {
  const { provider, unique_key, display_name, logo } = entry
  // An empty display name falls back to the key as well, so the title and the note below have the
  // same text to show.
  const name = display_name || unique_key
  const query = useWorkspaceQuery({
    // The company is part of the key, so answers for different workspaces are cached apart.
    queryKey: (companyId) => queryKeys.integrations.actions(companyId, provider),
    // A missing answer becomes an empty list, so the query still ends with data.
    queryFn: async () => (await integrationActionsApi.listByProvider(provider)) ?? [],
  })
  return (
    <AppDetailHeader
      logo={logo}
      name={name}
      subtitle={serviceSubtitle(entry)}
      onBack={page.goBack}
      loading={query.isFetching}
      actions={
        <Button
          variant="primary"
          icon={<Plus />}
          disabled={page.connect.connecting === unique_key}
          onClick={() => {
            // Leaving comes first, then connecting, both directly in the click with no await
            // between them.
            page.leave()
            page.connect.connect(entry)
          }}
        >
          Connect
        </Button>
      }
    >
      <div className="flex flex-1 flex-col px-6 py-4">
        <LoadedTools
          query={query}
          note={`What agents can do with ${name} once it's connected.`}
          tools={(query.data ?? []).map((action) => ({
            id: action.id,
            name: formatToolName(action.name || action.id),
            description: action.description,
            access: action.permission as ToolAccess | undefined,
            value: false,
          }))}
        />
      </div>
    </AppDetailHeader>
  )
}
