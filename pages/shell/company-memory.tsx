/*
 * Shows the workspace's memory connectors in a table that can be searched. The query loads the
 * whole list, the search filters it in the browser on each render, and `LoadedList` gets both the
 * state of the query and the filtered rows. Typing therefore sends no request.
 */
import { FileText } from 'lucide-react'
import { type ComponentProps, useState } from 'react'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { type MemoryConnector, memoryConnectorsApi } from '@/core/endpoints/memory'
import { lookUp } from '@/core/look-up'
import { queryKeys } from '@/core/query/query-keys'
import { formatDateTime } from '@/core/time-text'
import { Badge } from '@/ui/badge'
import { LoadedList } from '@/ui/loaded-list'
import { PageHeader } from '@/ui/page-header'
import { pageContentClass, pagePaddingClass } from '@/ui/page-layout'
import { SearchInput } from '@/ui/search-input'
import { SettingsCard, SettingsTable } from '@/ui/settings-rows'

/**
 * Shared by the component and the query, so an absent list is the same array on each render.
 */
const NO_CONNECTORS: readonly MemoryConnector[] = []

/**
 * Keyed by the status text from the backend. A status that isn't listed here still gets a badge
 * with its text.
 */
const STATUS_TONES: Readonly<Record<string, ComponentProps<typeof Badge>['tone']>> = {
  connected: 'success',
  error: 'danger',
  syncing: 'warning',
}

/** The sources that the workspace's shared memory reads. */
export function CompanyMemory() {
  const [search, setSearch] = useState('')
  // `query` holds all but the data, for `LoadedList` to tell loading and failure from an empty
  // list.
  const { data: connectors = NO_CONNECTORS, ...query } = useMemoryConnectors()
  const wanted = search.trim().toLowerCase()
  // The line break keeps a search from matching across the border of the two fields: "Drive" of
  // type "s3" isn't found by "drives3". The empty fallbacks keep a missing field from being
  // searched as the word "null". A blank search matches each connector.
  const found = connectors.filter(({ name, connector_type }) =>
    `${name ?? ''}\n${connector_type ?? ''}`.toLowerCase().includes(wanted),
  )
  return (
    <div className={pagePaddingClass}>
      <div className={pageContentClass}>
        <PageHeader
          title="Shared Memory"
          description="Your company's configured data connectors."
          actions={
            <SearchInput
              className="w-full lg:w-80"
              label="Search connectors"
              value={search}
              onValueChange={setSearch}
            />
          }
        />
        <LoadedList
          query={query}
          name="connectors"
          failure="Failed to load connectors"
          items={found}
          empty={
            <SettingsCard className="px-4 py-8 text-center text-muted-foreground">
              {search ? 'No connectors found matching your search.' : 'No connectors configured yet.'}
            </SettingsCard>
          }
        >
          <SettingsTable columns={{ Connector: '', Type: 'w-1/5', Status: 'w-1/5', 'Last Sync': 'w-48' }}>
            {found.map(({ id, name, connector_type, status, last_sync_at }) => (
              <tr key={id}>
                <td>
                  <span className="flex items-center gap-3 font-medium">
                    <span className="grid size-7 shrink-0 place-items-center rounded-full bg-muted text-muted-foreground">
                      <FileText className="size-3.5" />
                    </span>
                    {name}
                  </span>
                </td>
                <td className="truncate text-muted-foreground">{connector_type}</td>
                <td>{status && <Badge tone={lookUp(STATUS_TONES, status)}>{status}</Badge>}</td>
                <td className="truncate text-muted-foreground">{formatDateTime(last_sync_at) || '—'}</td>
              </tr>
            ))}
          </SettingsTable>
        </LoadedList>
      </div>
    </div>
  )
}

/** Read anew on each visit. */
const useMemoryConnectors = () =>
  useWorkspaceQuery({
    queryKey: queryKeys.memory.connectors,
    queryFn: async () => {
      try {
        // An answer without a list becomes an empty one, so the data of a successful query is an
        // array.
        return (await memoryConnectorsApi.listConnectors()) ?? NO_CONNECTORS
      } catch (error) {
        console.error('Failed to load connectors:', error)
        // Thrown again after logging, because a swallowed error would make the query succeed and
        // the page would never show its failure.
        throw error
      }
    },
    retry: false,
  })
