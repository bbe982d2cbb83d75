import { FileText, Search } from 'lucide-react'
import { useState } from 'react'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { type MemoryConnector, memoryConnectorsApi } from '@/core/endpoints/memory'
import { lookUp } from '@/core/look-up'
import { queryKeys } from '@/core/query/query-keys'
import { formatDateTime } from '@/core/time-text'
import { cn } from '@/ui/cn'
import { Input } from '@/ui/input'
import { PageHeader } from '@/ui/page-header'
import { pageContentClass, pagePaddingClass } from '@/ui/page-layout'
import { Skeleton } from '@/ui/skeleton'

const NO_CONNECTORS: readonly MemoryConnector[] = []

const STATUS_CLASSES: Readonly<Record<string, string>> = {
  connected: 'bg-success/12 text-success',
  error: 'bg-danger/12 text-danger',
  syncing: 'bg-warning/12 text-warning',
}

const cardClass = 'rounded-xl border bg-surface-raised'

/** The sources that the workspace's shared memory reads. */
export function CompanyMemory() {
  const [search, setSearch] = useState('')
  const { connectors, isLoading, error } = useMemoryConnectors()
  const query = search.trim().toLowerCase()
  const found = connectors.filter(({ name, connector_type }) =>
    `${name ?? ''}\n${connector_type ?? ''}`.toLowerCase().includes(query),
  )
  return (
    <div className={pagePaddingClass}>
      <div className={pageContentClass}>
        <PageHeader
          title="Shared Memory"
          description="Your company's configured data connectors."
          actions={
            <div className="w-full lg:w-80">
              <Input
                icon={<Search />}
                aria-label="Search connectors"
                placeholder="Search connectors"
                value={search}
                onChange={({ target }) => setSearch(target.value)}
              />
            </div>
          }
        />
        {isLoading && (
          <div aria-busy className="flex flex-col gap-3">
            {['a', 'b', 'c'].map((bar) => (
              <Skeleton key={bar} className="h-10" />
            ))}
          </div>
        )}
        {error && (
          <p role="alert" className={cn(cardClass, 'p-4 text-danger')}>
            {error}
          </p>
        )}
        {!isLoading && (
          <div className={cn(cardClass, 'overflow-x-auto')}>
            <table className="w-full min-w-120 text-left">
              <thead className="text-sm text-muted-foreground">
                <tr className="border-b">
                  {['Connector', 'Type', 'Status', 'Last Sync'].map((title) => (
                    <th key={title} scope="col" className="px-4 py-2.5 font-medium">
                      {title}
                    </th>
                  ))}
                </tr>
              </thead>
              <tbody className="divide-y">
                {found.map((connector) => (
                  <ConnectorRow key={connector.id} connector={connector} />
                ))}
                {found.length === 0 && (
                  <tr>
                    <td colSpan={4} className="px-4 py-10 text-center text-muted-foreground">
                      {search ? 'No connectors found matching your search.' : 'No connectors configured yet.'}
                    </td>
                  </tr>
                )}
              </tbody>
            </table>
          </div>
        )}
      </div>
    </div>
  )
}

const ConnectorRow = ({
  connector: { name, connector_type, status, last_sync_at },
}: {
  connector: MemoryConnector
}) => (
  <tr>
    <td className="px-4 py-2.5">
      <span className="flex items-center gap-3 font-medium">
        <span className="grid size-7 shrink-0 place-items-center rounded-full bg-muted text-muted-foreground">
          <FileText className="size-3.5" />
        </span>
        {name}
      </span>
    </td>
    <td className="px-4 py-2.5 text-muted-foreground">{connector_type}</td>
    <td className="px-4 py-2.5">
      <span
        className={cn(
          'rounded-full px-2 py-0.5 text-xs font-medium',
          lookUp(STATUS_CLASSES, status) ?? 'bg-muted text-muted-foreground',
        )}
      >
        {status}
      </span>
    </td>
    <td className="px-4 py-2.5 text-muted-foreground">{formatDateTime(last_sync_at) || '—'}</td>
  </tr>
)

/** Read anew on each visit. */
function useMemoryConnectors() {
  const {
    data: connectors = NO_CONNECTORS,
    isPending,
    error,
  } = useWorkspaceQuery({
    queryKey: queryKeys.memory.connectors,
    queryFn: async () => {
      try {
        return (await memoryConnectorsApi.listConnectors()) ?? NO_CONNECTORS
      } catch (error) {
        console.error('Failed to load connectors:', error)
        throw error
      }
    },
    retry: false,
  })
  return { connectors, isLoading: isPending && !error, error: error && 'Failed to load connectors' }
}
