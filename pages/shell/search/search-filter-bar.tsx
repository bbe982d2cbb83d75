/*
 * Draws the chips that narrow a search, and a popover in which a project is chosen. The bar holds
 * no filters of its own: a press hands a complete new SearchFilters to `onChange`, and what looks
 * pressed follows from the filters that are passed back in. The chips go through `change`, which
 * lays a few fields over the current filters, while the popover's content calls `onChange` itself.
 * A chosen project is named below the chips, where it can be cleared alone.
 */
import { Check, ListFilter } from 'lucide-react'
import type { ReactNode } from 'react'
import { useProjects } from '@/core/data/shared-lists'
import { ProjectIcon } from '@/workspace/project-tile'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { LoadedList } from '@/ui/loaded-list'
import { Popover } from '@/ui/popover'
import { keepEnter } from '@/ui/keep-enter'
import { isFiltered, NO_FILTERS, type ResultKind, type SearchFilters } from './search-filters'

/**
 * The order of the keys is the order of the chips. 'all' has no chip, being the state in which
 * none of these is pressed. The Record type demands a label for each kind that is added to
 * ResultKind.
 */
const RESULTS: Readonly<Record<ResultKind, string>> = {
  topics: 'Channels',
  agents: 'Agents',
  messages: 'Messages',
  people: 'People',
}

interface SearchFilterBarProps {
  filters: SearchFilters
  onChange: (filters: SearchFilters) => void
  /**
   * While this is false the "From me" chip is disabled, so it can't be switched off there either.
   */
  canFilterByMe: boolean
  /** Gives the focus back to the text. */
  returnFocus: () => void
}

export function SearchFilterBar({ filters, onChange, canFilterByMe, returnFocus }: SearchFilterBarProps) {
  // Kinds exclude each other: a press on the chip that is on goes back to 'all', a press on
  // another replaces it. Switching "From me" on also chooses messages, the one kind with a sender.
  // Switching it off leaves the kind as it is, and choosing another kind leaves `fromMe` on.
  const { result, fromMe, last7Days, projectName } = filters
  // Builds on the filters of this render, so a second call before the next render would undo the
  // first. Fields that change together belong in one call.
  const change = (changes: Partial<SearchFilters>) => onChange({ ...filters, ...changes })
  return (
    <div
      role="toolbar"
      aria-label="Search filters"
      tabIndex={-1}
      onKeyDown={keepEnter}
      className="shrink-0 border-b px-4 py-2"
    >
      <div className="flex flex-wrap items-center gap-1.5">
        {(Object.keys(RESULTS) as ResultKind[]).map((kind) => (
          <Chip
            key={kind}
            isOn={result === kind}
            onToggle={() => change({ result: result === kind ? 'all' : kind })}
          >
            {RESULTS[kind]}
          </Chip>
        ))}
        <span aria-hidden className="mx-1 h-4 w-px bg-border" />
        <Chip
          isOn={fromMe}
          disabled={!canFilterByMe}
          onToggle={() => change(fromMe ? { fromMe: false } : { fromMe: true, result: 'messages' })}
        >
          From me
        </Chip>
        <Chip isOn={last7Days} onToggle={() => change({ last7Days: !last7Days })}>
          Last 7 days
        </Chip>
        <Popover
          label="Search filters"
          align="end"
          returnFocus={returnFocus}
          trigger={
            <IconButton
              label="More search filters"
              className={cn('-mr-1.5 ml-auto', isFiltered(filters) && 'bg-primary-soft text-primary')}
            >
              <ListFilter />
            </IconButton>
          }
        >
          <MoreFilters filters={filters} onChange={onChange} />
        </Popover>
      </div>
      {projectName !== null && (
        <p className="mt-2 flex items-center gap-2 text-sm text-muted-foreground">
          <span className="min-w-0 truncate">
            Search in <strong className="font-medium text-foreground">{projectName}</strong>
          </span>
          <Button variant="ghost" size="sm" onClick={() => change({ projectId: null, projectName: null })}>
            Clear
          </Button>
        </p>
      )}
    </div>
  )
}

/**
 * Clearing here resets the chips of the bar too, as NO_FILTERS replaces the whole object.
 */
function MoreFilters({ filters, onChange }: Pick<SearchFilterBarProps, 'filters' | 'onChange'>) {
  // What remains beside the projects is handed to LoadedList as the state of their query.
  const { projects, ...query } = useProjects()
  return (
    <>
      <h2 className="flex min-h-6 items-center justify-between font-semibold">
        Search filters
        {isFiltered(filters) && (
          <Button variant="ghost" size="sm" onClick={() => onChange(NO_FILTERS)}>
            Clear all filters
          </Button>
        )}
      </h2>
      <h3 className="mt-2 mb-1 text-xs font-medium text-muted-foreground">Search in project</h3>
      <LoadedList
        inline
        name="projects"
        items={projects}
        empty="No projects available."
        query={query}
        className="px-0"
      >
        <div className="-mx-1 flex max-h-64 flex-col gap-px overflow-y-auto">
          {projects.map((project) => {
            // The name goes into the filters along with the id, so the bar can show it without the
            // list of projects.
            const { id, name } = project
            // Marks the row only: a press on the chosen project chooses it again and doesn't clear
            // it.
            const isChosen = id === filters.projectId
            return (
              <button
                key={id}
                type="button"
                aria-pressed={isChosen}
                onClick={() => onChange({ ...filters, projectId: id, projectName: name })}
                className="flex min-h-7 shrink-0 items-center gap-2 rounded-md px-2 text-left hover:bg-hover focus-visible:-outline-offset-2 aria-pressed:bg-selected"
              >
                <ProjectIcon project={project} />
                <span className="min-w-0 flex-1 truncate">{name}</span>
                {isChosen && <Check className="text-primary" />}
              </button>
            )
          })}
        </div>
      </LoadedList>
    </>
  )
}

interface ChipProps {
  isOn: boolean
  disabled?: boolean
  onToggle: () => void
  children: ReactNode
}

/**
 * Keeps no state: the caller decides what a press means. Preventing the default of mousedown stops
 * the focus from moving, and the click still arrives.
 */
function Chip({ isOn, disabled, onToggle, children }: ChipProps) {
  return (
    <button
      type="button"
      aria-pressed={isOn}
      disabled={disabled}
      // A press leaves the caret in the text.
      onMouseDown={(event) => event.preventDefault()}
      onClick={onToggle}
      className={cn(
        'h-6 rounded-full border px-2.5 text-xs font-medium transition-colors disabled:opacity-50',
        isOn
          ? 'border-primary/30 bg-primary-soft text-primary'
          : 'border-border-strong text-muted-foreground not-disabled:hover:bg-hover not-disabled:hover:text-foreground',
      )}
    >
      {children}
    </button>
  )
}
