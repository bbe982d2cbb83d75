/*
 * Shows a project's tools as two views: a searchable list of apps, and the detail of the one that
 * was opened. The profile is read once at the top and handed down with the functions that change
 * it, so a switch in either view works on the same data. Both views derive their apps from that
 * profile on each render. The list stays mounted but hidden behind an open app, which keeps its
 * search and filter, and the focus moves into the detail and back to the row on return.
 */
import { Server, Wrench } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { normalizeApprovalMode } from '@/chat/composer/approval-mode'
import { isExplicitlyEnabled } from './project-tools'
import { COMPUTER_USE_TOOL_ID, type ProjectToolsProfile } from '@/core/endpoints/project-tools'
import { AppDetailEmptyState, AppListRow } from '@/integrations/app-detail'
import { IntegrationSectionHeading } from '@/integrations/integration-logo'
import { useIntegrationLogos } from '@/integrations/use-integration-logos'
import { cn } from '@/ui/cn'
import { LoadedList } from '@/ui/loaded-list'
import { SearchInput } from '@/ui/search-input'
import { Skeleton } from '@/ui/skeleton'
import { FailureNote } from '@/ui/states'
import { Tab, TabList, Tabs } from '@/ui/tabs'
import { AppToolsDetail } from './app-tools-detail'
import { ComputerUseRow } from './computer-use-row'
import { connectionsOf, mcpServersMatching, projectToolApps } from './project-tool-apps'
import { ToolSwitch } from './tool-switch'
import { ToolsWarningNote } from './tools-notes'
import { useComputerUse } from './use-computer-use'
import { EMPTY_PROFILE, type ProjectTools, useProjectTools } from './use-project-tools'

/** The apps that agents may use in a project, and when they ask first. */
export const ProjectToolsPanel = ({ projectId }: { projectId: string | null }) =>
  projectId ? (
    <ProjectToolsOf key={projectId} projectId={projectId} />
  ) : (
    <p className="p-4 text-muted-foreground">Select a project to view its tools.</p>
  )

/**
 * Keyed by project where it is used, so another project starts afresh: no app open, no search, and
 * the All filter.
 */
function ProjectToolsOf({ projectId }: { projectId: string }) {
  const tools = useProjectTools(projectId)
  const services = useIntegrationLogos()
  // undefined means that no app was opened yet, null that one was closed again. The difference
  // decides whether the list slides in: it doesn't on first show, but does on the way back.
  const [openedKey, setOpenedKey] = useState<string | null>()
  // The empty profile spares the code below its null checks while loading. Where unloaded must not
  // look like empty, as in the tab counts, tools.profile itself is tested.
  const profile = tools.profile ?? EMPTY_PROFILE
  const hasFullAccess = normalizeApprovalMode(profile.mode) === 'full'
  // Looked up on each render and not stored, so a changed switch shows in the open app at once.
  // The query is empty so that the list's search can't hide it. If the app leaves the profile,
  // nothing is found and the list returns.
  const opened = openedKey
    ? projectToolApps(profile, '', services).find(({ key }) => key === openedKey)
    : undefined

  // Holds what had the focus when an app was opened, so the keyboard user gets back to the same
  // place.
  const row = useRef<Element>(null)
  const detail = useRef<HTMLDivElement>(null)
  const isOpen = opened !== undefined
  // Runs after rendering, because the detail must exist, or the list be visible again, before it
  // can take the focus. On first mount row.current is null, so the panel doesn't grab the focus.
  useEffect(() => {
    if (isOpen) detail.current!.focus({ preventScroll: true })
    else if (row.current instanceof HTMLElement) row.current.focus()
  }, [isOpen])
  const open = (key: string) => {
    // Has to be read here, before the detail is rendered and the effect moves the focus there.
    row.current = document.activeElement
    setOpenedKey(key)
  }
  return (
    <>
      {/* Behind an app the list stays as it was searched, filtered and scrolled. */}
      <div hidden={isOpen} className={viewClass}>
        <div
          className={openedKey === undefined ? undefined : cn(arriveClass, 'starting:-translate-x-[24px]')}
        >
          <ToolList
            tools={tools}
            profile={profile}
            services={services}
            hasFullAccess={hasFullAccess}
            onOpen={open}
          />
        </div>
      </div>
      {opened && (
        <div ref={detail} tabIndex={-1} className={cn(viewClass, 'outline-none')}>
          <div className={cn(arriveClass, 'starting:translate-x-[24px]')}>
            <AppToolsDetail
              app={opened}
              tools={tools}
              hasFullAccess={hasFullAccess}
              onBack={() => setOpenedKey(null)}
            />
          </div>
        </div>
      )}
    </>
  )
}

/**
 * Each view scrolls on its own, so scrolling in an app doesn't move the list behind it.
 */
const viewClass = 'min-h-0 flex-1 overflow-x-clip overflow-y-auto'

/** From the list to an app it comes from the right, and back from the left. */
const arriveClass = 'duration-180 ease-out starting:opacity-0 motion-safe:transition-[opacity,translate]'

type Filter = 'all' | 'on' | 'off'

/**
 * For 'on' and 'off' the two comparisons must agree: 'off' with isOn false gives false === false,
 * so it passes.
 */
const passes = (filter: Filter, isOn: boolean): boolean => filter === 'all' || (filter === 'on') === isOn

interface ToolListProps {
  tools: ProjectTools
  profile: ProjectToolsProfile
  services: ReturnType<typeof useIntegrationLogos>
  hasFullAccess: boolean
  onOpen: (key: string) => void
}

function ToolList({ tools, profile, services, hasFullAccess, onOpen }: ToolListProps) {
  const [search, setSearch] = useState('')
  const [filter, setFilter] = useState<Filter>('all')
  // projectToolApps and mcpServersMatching expect lower case and don't convert the query
  // themselves. A search of spaces alone becomes empty and filters nothing.
  const query = search.trim().toLowerCase()
  // Called here and not in the row, so an install under way keeps its state when a search or
  // filter removes the row.
  const computerUse = useComputerUse(tools)

  // Unlike an app, Computer Use is off until the profile says otherwise; a missing entry counts as
  // off too.
  const isComputerUseOn = isExplicitlyEnabled(
    profile.integrations.find(({ id }) => id === COMPUTER_USE_TOOL_ID)?.enabled,
  )
  // Matches when the query is part of either name, so "desk" finds it. An empty query is part of
  // any string and finds it as well.
  const isComputerUseFound = ['computer use', 'desktop'].some((name) => name.includes(query))
  const showsComputerUse = isComputerUseFound && passes(filter, isComputerUseOn)

  // found follows the search alone, apps the chosen tab too. The tab counts are taken from found,
  // so they don't change when another tab is chosen.
  const found = projectToolApps(profile, query, services)
  const apps = found.filter(({ enabled }) => passes(filter, enabled))
  // Computer Use isn't among the apps, so it is added as one when the search finds it. With three
  // apps, two of them on, and Computer Use off, the tabs read All 4, On 2 and Off 2.
  const all = found.length + Number(isComputerUseFound)
  const on = found.filter(({ enabled }) => enabled).length + Number(isComputerUseFound && isComputerUseOn)

  const hasNoApps = connectionsOf(profile).length === 0 && mcpServersMatching(profile, query).length === 0
  // When Computer Use is all that matches, it is the result, so no empty note appears below it
  // unless hasNoApps is set.
  const isEmpty = apps.length === 0 && (!showsComputerUse || hasNoApps)
  return (
    <div className="flex flex-col gap-3 p-3">
      <p className="text-sm text-muted-foreground">
        Choose which apps agents can use in this project and when they ask first.
      </p>
      {hasFullAccess && (
        <ToolsWarningNote>Full access is on, so agents skip every approval in this project.</ToolsWarningNote>
      )}
      {tools.error && <FailureNote className="text-sm">{tools.error}</FailureNote>}
      <SearchInput label="Search apps and tools" value={search} onValueChange={setSearch} />
      <Tabs value={filter} onValueChange={setFilter}>
        <TabList label="Filter by status">
          <Tab value="all">
            All <Count of={tools.profile && all} />
          </Tab>
          <Tab value="on">
            On <Count of={tools.profile && on} />
          </Tab>
          <Tab value="off">
            Off <Count of={tools.profile && all - on} />
          </Tab>
        </TabList>
      </Tabs>
      {tools.profile && showsComputerUse && (
        <section>
          <IntegrationSectionHeading title="Capabilities" />
          <div className="-mx-2">
            <ComputerUseRow
              isOn={isComputerUseOn}
              computerUse={computerUse}
              apps={profile.computer_apps}
              tools={tools}
            />
          </div>
        </section>
      )}
      <LoadedList
        query={tools.query}
        name="apps"
        items={apps}
        loading={<AppListSkeleton />}
        empty={
          isEmpty && (
            <AppDetailEmptyState icon={<Wrench />} title={emptyTitle(hasNoApps, query)}>
              {hasNoApps && 'Connect one on the Integrations page, or accept a share.'}
            </AppDetailEmptyState>
          )
        }
      >
        <section>
          <IntegrationSectionHeading title="Apps" count={apps.length} />
          <div className="-mx-2">
            {apps.map(({ key, kind, name, provider, logo, enabled, connectionId, summary }) => (
              <AppListRow
                key={key}
                compact
                logo={logo}
                fallback={kind === 'mcp' ? <Server /> : <Wrench />}
                title={name}
                dimmed={!enabled}
                meta={enabled ? [provider, summary].filter(Boolean).join(' · ') : 'Off in this project'}
                onOpen={() => onOpen(key)}
                trailing={
                  connectionId && (
                    <ToolSwitch
                      label={`Use ${name} in this project`}
                      checked={enabled}
                      onCheckedChange={(isOn) => tools.setEnabled(connectionId, isOn)}
                    />
                  )
                }
              />
            ))}
          </div>
        </section>
      </LoadedList>
    </div>
  )
}

function emptyTitle(hasNoApps: boolean, query: string): string {
  if (hasNoApps) return 'No apps connected yet'
  // With both a search and a filter active, the search is named as the cause.
  return query ? 'Nothing matches your search' : 'Nothing matches this filter'
}

/**
 * Renders an empty span while the count is undefined, with room for one digit, so the tabs barely
 * shift when the profile arrives.
 */
const Count = ({ of: count }: { of: number | undefined }) => (
  <span className="min-w-[1ch] text-xs font-normal text-muted-foreground tabular-nums">{count}</span>
)

/**
 * The widths also serve as React keys, so they must differ from each other.
 */
const AppListSkeleton = () => (
  // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- holds the place of a list
  <div role="region" aria-busy aria-label="Loading apps" className="flex flex-col gap-2">
    {['w-32', 'w-24', 'w-40'].map((width) => (
      <div key={width} className="flex items-center gap-3 py-2">
        <Skeleton className="size-8" />
        <Skeleton className={`h-3.5 ${width}`} />
      </div>
    ))}
  </div>
)
