/*
 * Shows the canvases of a workspace as a grid of cards, narrowed by a tab and a search text that
 * the page holds. The server is asked either for archived canvases or for the others; all further
 * filtering happens here on that one answer, so typing sends no request. What an empty list says
 * depends on whether the loaded canvases would show up under a wider filter. Each card links to
 * its canvas, and where the viewer may manage it, a menu archives or restores it through
 * useCanvasUpdate.
 */
import { Archive, ArchiveRestore, AppWindow, Search } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { preloadCanvasRuntime } from '@/core/canvas-scripts'
import { useNow } from '@/core/clock'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { canvasesApi } from '@/core/endpoints/canvases'
import { lookUp } from '@/core/look-up'
import { canvasPath } from '@/core/paths'
import { queryKeys } from '@/core/query/query-keys'
import type { Canvas } from '@/core/records'
import { formatRelativeAge } from '@/core/time-text'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { CanvasIcon } from '@/ui/canvas-icon'
import { LoadedList } from '@/ui/loaded-list'
import { ActionsMenu, MenuItem } from '@/ui/menu'
import { PageHeader } from '@/ui/page-header'
import { pageContentClass, pagePaddingClass } from '@/ui/page-layout'
import { SearchInput } from '@/ui/search-input'
import { Skeleton } from '@/ui/skeleton'
import { EmptyList } from '@/ui/states'
import { Tab, TabList, Tabs } from '@/ui/tabs'
import { CANVAS_TABS, type CanvasTab, filterCanvases } from './canvas-list'
import { useCanvasUpdate } from './use-canvas-update'

/** The apps that agents have built for the workspace. */
export function CanvasesPage() {
  const { dbUser } = useAuth()
  const [tab, setTab] = useState<CanvasTab>('all')
  const [search, setSearch] = useState('')
  const isArchive = tab === 'archived'
  // The key ends with isArchive because the two answers differ: without it, the archive tab would
  // be served the cached list of the others. Both keys begin with the same list key, so
  // invalidating by that prefix reaches both.
  const query = useWorkspaceQuery({
    queryKey: (company) => [...queryKeys.canvases.list(company), isArchive],
    queryFn: () => canvasesApi.list({ archived: isArchive }),
  })
  // Until an answer is there, this filters an empty array and finds nothing. LoadedList gets the
  // query as well as the items, so it can tell loading from empty.
  const find = (filter: { tab: CanvasTab; search: string }) =>
    filterCanvases(query.data?.artifacts ?? [], { ...filter, user: dbUser })
  const canvases = find({ tab, search })
  // Decides between "No matching canvases" and the messages for a list with nothing in it. If a
  // tab shows 0 canvases while "all" would show 3, this is true and the button to clear the
  // filters is offered. In the archive, the loaded answer holds the archived canvases, so the
  // comparison stays in that tab and drops only the search.
  const hasOthers = find({ tab: isArchive ? tab : 'all', search: '' }).length > 0
  const clearFilters = () => {
    setSearch('')
    // The archive is a list of its own and not a filter on the others. Clearing the search there
    // already brings back what hasOthers counted, whereas going to "all" would load something
    // else.
    if (!isArchive) setTab('all')
  }
  return (
    <div className={pagePaddingClass}>
      <div className={pageContentClass}>
        <PageHeader
          title="Canvases"
          description="Dashboards, forms, and trackers built by your agents on top of your integrations. Each canvas runs with the viewer's own connections. To build one, describe it to the agent in any chat."
        />
        <div className="flex flex-wrap items-center justify-between gap-3">
          <Tabs value={tab} onValueChange={setTab}>
            <TabList label="Canvases">
              {CANVAS_TABS.map(({ value, label }) => (
                <Tab key={value} value={value}>
                  {label}
                </Tab>
              ))}
            </TabList>
          </Tabs>
          <SearchInput
            className="w-full sm:w-64"
            label="Search canvases"
            value={search}
            onValueChange={setSearch}
          />
        </div>
        <LoadedList
          query={query}
          name="canvases"
          items={canvases}
          loading={
            <CardGrid>
              {['first', 'second', 'third'].map((card) => (
                <Skeleton key={card} className="h-36 rounded-xl" />
              ))}
            </CardGrid>
          }
          empty={
            hasOthers ? (
              <EmptyList
                icon={<Search />}
                title="No matching canvases"
                action={<Button onClick={clearFilters}>Clear filters</Button>}
              />
            ) : isArchive ? (
              <EmptyList icon={<AppWindow />} title="No archived canvases" />
            ) : (
              <EmptyList
                icon={<AppWindow />}
                title="No canvases yet"
                description="Try asking an agent: “Build me a dashboard of my open HubSpot deals by stage” or “Make a form that files bugs in Linear.”"
              />
            )
          }
        >
          <CardGrid>
            {canvases.map((canvas) => (
              <CanvasCard key={canvas.id} canvas={canvas} />
            ))}
          </CardGrid>
        </LoadedList>
      </div>
    </div>
  )
}

/**
 * The placeholders and the cards share this grid, so the columns stay the same when the list
 * arrives.
 */
const CardGrid = ({ children }: { children: React.ReactNode }) => (
  <div className="grid gap-4 sm:grid-cols-2 xl:grid-cols-3">{children}</div>
)

/**
 * The type demands a label for each visibility that it knows. A value beyond those, which an
 * answer may still carry, finds no label, and the card shows it as it came.
 */
const CANVAS_VISIBILITY_BADGES: Readonly<Record<Canvas['visibility'], string>> = {
  private: 'Only you',
  project: 'Project',
  workspace: 'Workspace',
}

/**
 * The article is positioned because the link's ::after is stretched over its nearest positioned
 * ancestor: without "relative" here, the link would spread beyond its card. The menu is positioned
 * too and comes later, so it lies above that area and gets its own clicks. Pointing at the link or
 * focusing it already loads the canvas runtime, before anybody opens the canvas.
 */
function CanvasCard({ canvas }: { canvas: Canvas }) {
  // A version of 3 is shown as "v3 · " before the age; 0 or none leaves that part out.
  const { id, name, description, metadata, visibility, current_version: version, updated_at } = canvas
  // Without an age the footer says "just now", which is also what a canvas without updated_at
  // shows.
  const age = formatRelativeAge(updated_at, useNow(60_000))
  return (
    <article className="relative flex min-h-36 flex-col gap-2 rounded-xl border bg-surface-raised p-4 transition-colors hover:border-border-strong">
      <div className="flex items-center gap-2.5">
        <span className="grid size-8 shrink-0 place-items-center rounded-lg bg-primary-soft text-primary">
          <CanvasIcon icon={metadata?.icon} className="size-4" />
        </span>
        <h2 className="min-w-0 flex-1 truncate font-semibold">
          {/* Its area covers the whole card. */}
          <Link
            to={canvasPath(id)}
            onPointerEnter={preloadCanvasRuntime}
            onFocus={preloadCanvasRuntime}
            className="after:absolute after:inset-0 after:rounded-xl focus-visible:outline-none focus-visible:after:outline-2 focus-visible:after:outline-ring"
          >
            {name}
          </Link>
        </h2>
        {canvas.can_manage && <CanvasCardMenu canvas={canvas} />}
      </div>
      {description && <p className="line-clamp-2 text-sm text-muted-foreground">{description}</p>}
      <footer className="mt-auto flex items-center gap-2 pt-1 text-xs text-muted-foreground">
        <Badge>{lookUp(CANVAS_VISIBILITY_BADGES, visibility) ?? visibility}</Badge>
        <span className="tabular-nums">
          {version ? `v${version} · ` : null}
          {age ? `${age.compact} ago` : 'just now'}
        </span>
      </footer>
    </article>
  )
}

/**
 * Offers the one change that fits the present state: a canvas with an archived_at can be restored,
 * any other archived.
 */
function CanvasCardMenu({ canvas: { id, name, archived_at: archivedAt } }: { canvas: Canvas }) {
  // Each item sends the state that is wanted, not a switch to the opposite, so choosing it twice
  // asks for the same thing. Failures aren't handled here; telling of them is left to the hook.
  const { mutate } = useCanvasUpdate(id)
  return (
    <ActionsMenu label={`Actions for ${name}`} size="sm" className="relative">
      {archivedAt ? (
        <MenuItem icon={<ArchiveRestore />} onSelect={() => mutate({ archived: false })}>
          Restore
        </MenuItem>
      ) : (
        <MenuItem icon={<Archive />} danger onSelect={() => mutate({ archived: true })}>
          Archive
        </MenuItem>
      )}
    </ActionsMenu>
  )
}
