/** Everything that can be connected, by category and by search. */
import { Check, Plus } from 'lucide-react'
import { ToggleGroup } from 'radix-ui'
import { type ReactNode, useDeferredValue, useMemo, useState } from 'react'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import type { ReadState } from '@/core/query/read-state'
import { LoadedList } from '@/ui/loaded-list'
import { SearchInput } from '@/ui/search-input'
import { Skeleton } from '@/ui/skeleton'
import { groupCatalogue, type CatalogueItem, matchesCatalogue, popularItems } from './catalogue-items'
import { IntegrationLogo, IntegrationSectionHeading } from './integration-logo'
import { MCP_CATEGORIES } from './mcp-catalog'

/**
 * A titled section with 6 members shows them all without a button; one with 9 shows 6 and offers
 * 'Show all 9'.
 */
const CATEGORY_PREVIEW_COUNT = 6
/**
 * Stands for no category filter. It shares one value space with the category names, so no category
 * may have this name.
 */
const ALL = 'All'

interface AppCatalogueProps {
  /** The read that gives the items of the service. */
  query: ReadState
  items: readonly CatalogueItem[]
  isLoading: boolean
  /** Nothing is connected yet. */
  isFirst: boolean
  /** Opens the form for a server of one's own; absent for people who may add none. */
  onAddCustom: (() => void) | undefined
  isBusy: boolean
  onOpen: (item: CatalogueItem) => void
  renderAction: (item: CatalogueItem) => ReactNode
}

/**
 * Narrows the items by category and search, and lays them out in one of two ways: sections by
 * category while nothing is filtered, or a single list without a heading once something is. What a
 * row's action does is left to the caller through renderAction.
 */
export function AppCatalogue({
  query: read,
  items,
  isLoading,
  isFirst,
  onAddCustom,
  isBusy,
  onOpen,
  renderAction,
}: AppCatalogueProps) {
  const [search, setSearch] = useState('')
  // The chips are a toggle group that allows several values but is given just this one. A press on
  // another chip reports both, and the one that differs is taken. A press on the chosen chip
  // reports an empty list, so nothing is found and the category stays.
  const [category, setCategory] = useState<string>(ALL)
  // Titles of the sections shown in full. It is kept while a search hides the sections, so they
  // come back as they were left.
  const [expanded, setExpanded] = useState<readonly string[]>([])
  // The field follows search at once, while the list follows this deferred value, which may lag
  // behind so that typing stays quick. '  Git ' becomes 'git'.
  const query = useDeferredValue(search).trim().toLowerCase()

  // Keeps the order of MCP_CATEGORIES and drops categories that no item has, so a chip is not
  // offered for an empty one. It looks at all items and not at the matches, so the chips stay put
  // during a search.
  const categories = useMemo(
    () => MCP_CATEGORIES.filter((name) => items.some((item) => item.categories.includes(name))),
    [items],
  )
  // Uses the trimmed query, so a search of spaces alone still counts as no search.
  const isWhole = category === ALL && query === ''
  const matches = items.filter(
    (item) => (category === ALL || item.categories.includes(category)) && matchesCatalogue(item, query),
  )
  // The empty title marks the filtered list: it gets no heading and is not cut to the preview
  // length.
  const sections = isWhole ? groupCatalogue(matches, categories) : [{ title: '', items: matches }]
  // Only for someone without a connection, and only while nothing is filtered. These items are not
  // taken out of the sections, which are built without regard to this list.
  const popular = isWhole && isFirst ? popularItems(items) : []

  // Undefined when the handler is absent. The same value therefore also decides whether the empty
  // result mentions connecting a server.
  const addCustom = onAddCustom && (
    <Button icon={<Plus />} disabled={isBusy} onClick={onAddCustom}>
      Add custom MCP
    </Button>
  )
  const rows = (shown: readonly CatalogueItem[]) => (
    <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(20rem,100%),1fr))] gap-x-6">
      {shown.map((item) => (
        <CatalogAppRow key={item.key} item={item} onOpen={() => onOpen(item)} action={renderAction(item)} />
      ))}
    </ul>
  )
  // The order of the checks matters: during loading the matches can be empty too, and without the
  // first check the message for an empty result could appear too early.
  const content = () => {
    if (isLoading) return <CatalogueSkeleton />
    // Reached by a search without a match, but also when there are no items at all. That is why
    // LoadedList gets the read as well as the empty list.
    if (matches.length === 0) {
      return (
        <LoadedList
          query={read}
          name="apps"
          items={matches}
          empty={
            <div className="flex flex-col items-center gap-3 rounded-lg border border-dashed border-border px-6 py-10 text-center text-muted-foreground">
              <p>
                No apps match your search.
                {addCustom && ' If it has an MCP server, you can still connect it.'}
              </p>
              {addCustom}
            </div>
          }
        />
      )
    }
    return (
      <>
        {popular.length > 0 && (
          <section>
            <IntegrationSectionHeading title="Popular" />
            {rows(popular)}
          </section>
        )}
        {sections.map(({ title, items: members }) => {
          // Sections are told apart by title, both here and as React keys, so titles must be
          // unique.
          const isExpanded = expanded.includes(title)
          const isLong = title !== '' && members.length > CATEGORY_PREVIEW_COUNT
          return (
            <section key={title}>
              {title && <IntegrationSectionHeading title={title} />}
              {rows(isLong && !isExpanded ? members.slice(0, CATEGORY_PREVIEW_COUNT) : members)}
              {isLong && (
                <Button
                  variant="ghost"
                  className="mt-1 -ml-2"
                  aria-expanded={isExpanded}
                  onClick={() =>
                    setExpanded(isExpanded ? expanded.filter((one) => one !== title) : [...expanded, title])
                  }
                >
                  {isExpanded ? 'Show less' : `Show all ${members.length}`}
                </Button>
              )}
            </section>
          )
        })}
      </>
    )
  }
  return (
    <section className="flex flex-col gap-4">
      <header className="flex flex-wrap items-center justify-between gap-2">
        <h2 className="text-md font-semibold">{isFirst ? 'Add your first app' : 'Add more apps'}</h2>
        {addCustom}
      </header>
      <SearchInput
        label="Search apps"
        placeholder={isLoading ? 'Search apps…' : `Search ${items.length} apps`}
        value={search}
        onValueChange={setSearch}
      />
      {/* One is always chosen. The keys go through all of them as through one field. */}
      <ToggleGroup.Root
        type="multiple"
        value={[category]}
        onValueChange={(names) => setCategory(names.find((name) => name !== category) ?? category)}
        aria-label="Filter by category"
        className="-m-1 flex min-w-0 gap-1.5 overflow-x-auto p-1"
      >
        {[ALL, ...categories].map((name) => (
          <ToggleGroup.Item
            key={name}
            value={name}
            className={cn(
              'h-7 shrink-0 rounded-full border px-3 text-sm whitespace-nowrap transition-colors',
              category === name
                ? 'border-transparent bg-primary-soft font-medium text-primary'
                : 'border-border text-muted-foreground hover:bg-hover hover:text-foreground',
            )}
          >
            {name}
          </ToggleGroup.Item>
        ))}
      </ToggleGroup.Root>
      {content()}
    </section>
  )
}

interface CatalogAppRowProps {
  item: CatalogueItem
  onOpen: () => void
  action: ReactNode
}

/**
 * The action stands beside the button and not in it, since HTML allows no button inside another,
 * and a press on it does not open the app. The min-w-0 classes let the texts shrink below their
 * natural width; without them truncate would not cut long names. The title attribute holds the
 * whole subtitle for when it is cut.
 */
const CatalogAppRow = ({ item: { logo, name, connected, subtitle }, onOpen, action }: CatalogAppRowProps) => (
  <li className="flex min-w-0 items-center gap-3 py-1.5">
    <button
      type="button"
      onClick={onOpen}
      className="-m-1.5 flex min-w-0 flex-1 items-center gap-3 rounded-lg p-1.5 text-left transition-colors hover:bg-hover"
    >
      <IntegrationLogo src={logo} />
      <span className="min-w-0 flex-1">
        <span className="flex items-center gap-2">
          <span className="truncate font-medium">{name}</span>
          {connected && (
            <span className="flex shrink-0 items-center gap-1 text-xs text-success">
              <Check aria-hidden className="size-3" />
              Connected
            </span>
          )}
        </span>
        <span title={subtitle} className="block truncate text-sm text-muted-foreground">
          {subtitle}
        </span>
      </span>
    </button>
    {action}
  </li>
)

/**
 * Uses the same grid and row padding as the real list, so that little moves when the items arrive.
 * The width 'w-24' occurs twice, which is why the keys include the place.
 */
const CatalogueSkeleton = () => (
  <div aria-busy className="grid grid-cols-[repeat(auto-fill,minmax(min(20rem,100%),1fr))] gap-x-6">
    {['w-24', 'w-32', 'w-20', 'w-28', 'w-36', 'w-24'].map((width, place) => (
      <div key={`${width} ${String(place)}`} className="flex items-center gap-3 py-1.5">
        <Skeleton className="size-10" />
        <div className="flex flex-1 flex-col gap-1.5">
          <Skeleton className={cn('h-3.5', width)} />
          <Skeleton className="h-3 w-3/4" />
        </div>
      </div>
    ))}
  </div>
)
