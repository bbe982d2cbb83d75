/*
 * Shows a workspace's flows as a table that can be searched, narrowed to those on or off, and used
 * to create, run or delete a flow. Two polled queries, flows and schedules, are joined into one
 * list, and rows are held back while the first schedules load. Filter, search text and the flow up
 * for deletion are local state, from which the visible rows are worked out on each render.
 * Creating, running and deleting go to the backend first and then outdate the cached queries, so
 * the table changes through reloaded data, not through local edits.
 */
import { Plus, Search, Workflow } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Link, useNavigate } from 'react-router'
import { toast } from 'sonner'
import { useAuth } from '@/core/accounts/auth-provider'
import { useBrowserPanelStore } from '@/core/browser-panel'
import { outdateFlow } from '@/core/data/shared-lists'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { flowApi } from '@/core/endpoints/flows'
import { schedulesApi } from '@/core/endpoints/schedules'
import { messageOf } from '@/core/message-of'
import { flowBuilderPath } from '@/core/paths'
import { outdate } from '@/core/query/other-windows'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import { useStillHere } from '@/core/use-still-here'
import { awaitPage } from '@/core/waiting-keys'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { ConfirmDialog } from '@/ui/confirm-dialog'
import { LoadedList } from '@/ui/loaded-list'
import { PageHeader } from '@/ui/page-header'
import { pageContentClass, pagePaddingClass } from '@/ui/page-layout'
import { SearchInput } from '@/ui/search-input'
import { SettingsCard, SettingsSegmentedTabs, settingsTableClass } from '@/ui/settings-rows'
import { TableSkeleton } from '@/ui/skeleton'
import { EmptyList, EmptyState } from '@/ui/states'
import { FlowListRow } from './list/flow-list-row'
import { filterFlows, type FlowFilter, type ListedFlow, listFlow } from './list/listed-flow'
import { useConnectedTriggers } from './steps/connected-apps'

/**
 * Half a minute between polls, shared by both lists so that flows and their schedules age at the
 * same pace.
 */
const REFETCH_MS = 30_000

/**
 * Joins the two queries into rows and hands back one query object that speaks for both, so that
 * the page has a single loading state to show.
 */
function useListedFlows() {
  const list = useWorkspaceQuery({
    queryKey: queryKeys.flows.all,
    queryFn: () => flowApi.list(),
    refetchInterval: REFETCH_MS,
    staleTime: 0,
  })
  // Only the loading flag and the data are taken. If the schedules fail to load, the flag drops
  // and the flows are still listed, joined with undefined schedules, so this failure doesn't block
  // the page.
  const { data: schedules, isLoading } = useWorkspaceQuery({
    queryKey: queryKeys.schedules.all,
    queryFn: () => schedulesApi.list(),
    refetchInterval: REFETCH_MS,
    staleTime: 0,
  })
  const flows = useMemo(
    // Without their schedules, flows that run would stand there as off.
    () => (isLoading ? [] : (list.data ?? []).map((flow) => listFlow(flow, schedules))),
    [list.data, schedules, isLoading],
  )
  // With flows loaded but schedules still on their way, the list above is empty on purpose. Left
  // as successful, the query would pass for a workspace without flows, so it is turned back to
  // pending. Without flow data the query keeps its own status, errors included.
  const query = isLoading && list.data ? { ...list, status: 'pending' as const } : list
  return { flows, query, companyId: list.companyId ?? '' }
}

/** A new one takes the place of the one before. */
const runToast = () => {
  // In the middle, a site in the browser could cover it.
  const position = useBrowserPanelStore.getState().open ? undefined : ('bottom-center' as const)
  // The fixed id is shared by successes and failures, so either replaces the other. The panel's
  // state is read once, when the toast is made; opening the panel later doesn't move it. An
  // undefined position leaves the choice to the toaster.
  return { id: 'flow-run', duration: 6000, position }
}

/**
 * Rendered by the toaster and not by this page, so the toaster has to sit inside the router for
 * the link to work.
 */
const RunToast = ({ flowId, runId }: { flowId: string; runId: string }) => (
  <span className="flex items-center justify-between gap-2.5">
    Run started
    <Link to={flowBuilderPath(flowId, { runId })} className="text-primary underline-offset-2 hover:underline">
      View run
    </Link>
  </span>
)

/** The automations of the workspace. */
export function Flows() {
  const { activeWorkspace } = useAuth()
  const navigate = useNavigate()
  const { flows, query, companyId } = useListedFlows()
  const { data: apps } = useConnectedTriggers()
  const [filter, setFilter] = useState<FlowFilter>('all')
  const [search, setSearch] = useState('')
  // The flow whose deletion is being asked about, not one that is gone. Anything but null opens
  // the dialog, and closing it sets null again.
  const [deleted, setDeleted] = useState<ListedFlow | null>(null)

  const stillHere = useStillHere()
  const create = useCachedMutation({
    mutationFn: () => flowApi.create('Untitled Flow'),
    // Not awaited: the new flow's page can open without waiting for the lists to reload.
    onSuccess: ({ id }) => void outdateFlow(id),
    onError: (error) => {
      toast.error(messageOf(error, 'Could not create the flow'))
      // It may exist, though the answer got lost.
      void outdate(queryKeys.flows.all(companyId))
    },
  })
  // Creates the flow and then goes to its builder, whose path needs the id from the answer. Errors
  // are reported by the mutation's own handler, so the rejection that also arrives here is
  // swallowed to avoid an unhandled one.
  const open = () => {
    // Taken at the click, before the request. The check runs once the path is known, so that
    // someone who has moved on in the meantime isn't pulled into the builder.
    const isStillHere = stillHere()
    const path = create.mutateAsync().then(({ id }) => flowBuilderPath(id))
    awaitPage(path, (path) => isStillHere() && navigate(path)).catch(() => {
      // The mutation has told of it.
    })
  }
  // One mutation serves all rows. Its variables hold the flow id last passed to it, which is how a
  // single row is shown as starting while the others stay as they are.
  const start = useCachedMutation({
    mutationFn: (flowId: string) => flowApi.execute(flowId),
    onSuccess: ({ run_id }, flowId) => {
      toast.success(<RunToast flowId={flowId} runId={run_id} />, runToast())
      // The run belongs to the flow's own list of runs, and the table has a column of recent runs,
      // so both keys are outdated.
      void outdate(queryKeys.flows.runs(companyId, flowId), queryKeys.flows.all(companyId))
    },
    onError: (error) => toast.error(messageOf(error, 'Could not start the run'), runToast()),
  })

  // Used in the header and in the empty state, but only one of them shows at a time. Both would
  // share the same pending state.
  const newFlowButton = (label: string) => (
    <Button variant="primary" icon={<Plus />} busy={create.isPending} onClick={open}>
      {label}
    </Button>
  )
  const shown = filterFlows(flows, { filter, search })
  // Leaves the search out, so the numbers on the tabs stay put while someone types. With 5 flows
  // of which 3 are on, a search that finds one still reads "All 5" and "On 3" above a single row.
  const countOf = (filter: FlowFilter) => filterFlows(flows, { filter, search: '' }).length
  // Also false while loading, since the list is empty then; the header's button appears only
  // together with rows to show.
  const hasFlows = flows.length > 0
  return (
    <div className={cn('@container', pagePaddingClass)}>
      <div className={pageContentClass}>
        <PageHeader
          title="Flows"
          description="Webhook and integration flows listen once turned on. Manual flows run when you start them; flows with an “On a schedule” trigger run on their own."
          actions={hasFlows && newFlowButton('New flow')}
        />
        <LoadedList
          query={query}
          name="flows"
          items={flows}
          loading={<TableSkeleton hasSearch label="Loading flows" />}
          empty={
            <EmptyList
              icon={<Workflow />}
              title="No flows yet"
              description="Create an automation flow with triggers, actions, loops and branches."
              action={newFlowButton('Create flow')}
            />
          }
        >
          <div className="flex flex-wrap items-center justify-between gap-3">
            <SettingsSegmentedTabs
              label="Flows"
              value={filter}
              onChange={setFilter}
              options={[
                { value: 'all', label: 'All', count: flows.length },
                { value: 'active', label: 'On', count: countOf('active') },
                { value: 'inactive', label: 'Off', count: countOf('inactive') },
              ]}
            />
            <SearchInput
              className="w-full sm:w-64"
              label="Search flows"
              value={search}
              onValueChange={setSearch}
            />
          </div>
          {shown.length === 0 ? (
            <EmptyState
              icon={<Search />}
              title="No matching flows"
              action={
                <Button
                  onClick={() => {
                    // Either of the two may be what hides the rows, so both are reset.
                    setSearch('')
                    setFilter('all')
                  }}
                >
                  Clear filters
                </Button>
              }
            />
          ) : (
            <SettingsCard className="overflow-x-auto">
              <table aria-label="Flows" className={cn(settingsTableClass, 'min-w-0')}>
                <thead>
                  <tr>
                    <th>Flow</th>
                    <th className="w-42 @max-3xl:w-35 @max-md:w-22">Status</th>
                    <th className="w-34 @max-3xl:hidden">Recent runs</th>
                    <th className="w-20 @max-3xl:hidden">Updated</th>
                    <th className="w-29 @max-md:w-20">
                      <span className="sr-only">Actions</span>
                    </th>
                  </tr>
                </thead>
                <tbody>
                  {shown.map((listed) => (
                    <FlowListRow
                      key={listed.flow.id}
                      listed={listed}
                      companyId={companyId}
                      apps={apps}
                      isStarting={start.isPending && start.variables === listed.flow.id}
                      onRun={() => start.mutate(listed.flow.id)}
                      onDelete={() => setDeleted(listed)}
                    />
                  ))}
                </tbody>
              </table>
            </SettingsCard>
          )}
        </LoadedList>
      </div>
      <ConfirmDialog
        open={deleted !== null}
        onOpenChange={() => setDeleted(null)}
        title={`Delete "${deleted?.name}"?`}
        description={`The flow stops running and is removed for everyone in ${activeWorkspace?.company.name || 'this workspace'}. This can't be undone.`}
        confirmLabel="Delete flow"
        danger
        onConfirm={async () => {
          // Narrows the type, as the state is null while the dialog is closed. The function keeps
          // the flow it was made with, so a state change during the request doesn't affect the
          // steps below.
          if (!deleted) return
          try {
            // Has to finish before the lists are outdated: a reload that overtakes it could bring
            // the flow back into the table.
            await flowApi.delete(deleted.flow.id)
          } catch {
            // Rejects the confirmation with a fixed text in place of the original error, and skips
            // the outdating below, since no deletion was confirmed.
            throw new Error('Could not delete the flow. Try again.')
          }
          // The focus would go back to its row, and be lost with it.
          await outdateFlow(deleted.flow.id)
        }}
      />
    </div>
  )
}
