/*
 * Shows the search palette in a dialog and opens what the user picks. The text and filters live in
 * useSearch, whose results fill the list; while it is idle, the recent searches stand there
 * instead, and choosing one repeats it. Picking a result saves the search, closes the dialog and
 * navigates. Paths that must first be fetched go through awaitPage, and a check taken before the
 * wait drops the navigation if the user has left meanwhile.
 */
import { History } from 'lucide-react'
import { type RefObject, useState } from 'react'
import { useNavigate } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { openDm, useOrgDirectory, useTopics } from '@/core/data/shared-lists'
import type { MessageHit, UserHit } from '@/core/endpoints/search'
import { useStillHere } from '@/core/use-still-here'
import { awaitPage } from '@/core/waiting-keys'
import { Button } from '@/ui/button'
import {
  CommandDialog,
  CommandEmpty,
  CommandGroup,
  CommandInput,
  CommandItem,
  CommandList,
} from '@/ui/command'
import { Kbd } from '@/ui/kbd'
import { Spinner } from '@/ui/spinner'
import { tellFailure } from '@/ui/tell-failure'
import { keepEnter } from '@/ui/keep-enter'
import {
  clearRecentSearches,
  readRecentSearches,
  type RecentSearch,
  saveRecentSearch,
} from './recent-searches'
import { SearchFilterBar } from './search-filter-bar'
import { messagePath, threadPath } from './search-hits'
import { SearchResultsList } from './search-results'
import { useSearch } from './use-search'

interface GlobalSearchDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  /**
   * Belongs to the caller, who can reach the input through it. The palette uses it to return the
   * focus and to find the first row.
   */
  field: RefObject<HTMLInputElement | null>
}

/** Finds channels, agents, messages and people of the active workspace. */
export function GlobalSearchDialog({ open, onOpenChange, field }: GlobalSearchDialogProps) {
  // Serves as the key of the palette as well, so switching the workspace starts it afresh and no
  // text, filters or results carry over.
  const { activeWorkspaceId } = useAuth()
  return (
    <CommandDialog
      open={open}
      onOpenChange={onOpenChange}
      label="Global Search"
      description="Search across channels, agents, messages, and people."
    >
      <SearchPalette
        key={activeWorkspaceId}
        companyId={activeWorkspaceId}
        field={field}
        onClose={() => onOpenChange(false)}
      />
    </CommandDialog>
  )
}

/** Begins anew each time the dialog opens. */
function SearchPalette({
  companyId,
  field,
  onClose,
}: Pick<GlobalSearchDialogProps, 'field'> & { companyId: string | null; onClose: () => void }) {
  const navigate = useNavigate()
  const stillHere = useStillHere()
  const { topics: channels } = useTopics()
  const { users, groups } = useOrgDirectory()
  const search = useSearch()
  const { filters, results } = search

  // Falls back to the query when the field is empty, so that results still on screen are
  // remembered with the words they belong to.
  const searchedText = search.text || search.query
  const remember = () => saveRecentSearch(companyId, searchedText, filters)
  // A null path still saves the search and closes the dialog; only the navigation is left out.
  const leaveFor = (path: string | null) => {
    remember()
    onClose()
    if (path) void navigate(path)
  }
  const openMessage = async (hit: MessageHit) => {
    // Taken before the wait and asked after it. Taken afterwards, it couldn't tell that the user
    // had left in between.
    const isStillHere = stillHere()
    await awaitPage(messagePath(hit, searchedText), (path) => isStillHere() && leaveFor(path))
  }
  const openUser = async ({ id }: UserHit) => {
    const isStillHere = stillHere()
    // Saved before the request, unlike for a message, so the search is kept even if the
    // conversation can't be opened.
    remember()
    try {
      const path = openDm([id]).then((dm) => `/dms/${dm.id}`)
      await awaitPage(path, (path) => {
        if (!isStillHere()) return
        // Closes only once the path is there, so after a failure the dialog is still open for
        // another try.
        onClose()
        void navigate(path)
      })
    } catch (error) {
      console.error('Failed to open conversation from search:', error)
      tellFailure("Couldn't open the conversation", error)
    }
  }
  // Looks in the DOM, because the order of the rows is known only there. Gives nothing when the
  // list is empty, which meansFirst counts as meaning the first: undefined differs from 'false'. A
  // first row with 'false' means that the user has moved to another.
  const firstRow = () => field.current?.closest('[cmdk-root]')?.querySelector<HTMLElement>('[cmdk-item]')
  /**
   * Whoever neither waits for the answer nor goes to another row means the first of what comes, not what was found for
   * fewer letters.
   */
  const meansFirst = () => !search.isAnswered && firstRow()?.ariaSelected !== 'false'
  const openFirst = async () => {
    const isStillHere = stillHere()
    // Clicking the row runs its own onSelect, so a thread, a message or a person each opens in its
    // own way. Without any row nothing happens.
    await awaitPage(search.awaitAnswer(), () => isStillHere() && firstRow()?.click())
  }

  return (
    <>
      <CommandInput
        ref={field}
        value={search.text}
        onValueChange={search.setText}
        onKeyDown={(event) => {
          // An Enter that confirms an input method's composition isn't meant for the list. When
          // the answer is there or another row is selected, the event passes on and the command
          // list opens the selected row itself.
          if (event.key !== 'Enter' || event.nativeEvent.isComposing || !meansFirst()) return
          // Keeps the command list from opening at once the row that is selected now, which may
          // come from an earlier query.
          event.preventDefault()
          void openFirst()
        }}
        placeholder="Search channels, agents, messages, and people…"
        trailing={search.isFetching && <Spinner className="text-muted-foreground" />}
      />
      <SearchFilterBar
        filters={filters}
        onChange={search.setFilters}
        canFilterByMe={search.currentUserId !== null}
        returnFocus={() => field.current?.focus()}
      />
      <CommandList answer={results} className="h-96">
        {search.isIdle ? (
          <RecentSearches companyId={companyId} onChoose={search.repeat} />
        ) : (
          <>
            <CommandEmpty>{search.status}</CommandEmpty>
            {results && (
              <SearchResultsList
                results={results}
                lookups={{ users, groups, channels }}
                onOpenThread={(hit) => leaveFor(threadPath(hit))}
                onOpenMessage={(hit) => void openMessage(hit)}
                onOpenUser={(hit) => void openUser(hit)}
              />
            )}
          </>
        )}
      </CommandList>
      <footer className="flex shrink-0 gap-4 border-t px-4 py-2 text-xs text-muted-foreground">
        <KeyHint keys="↑↓">Select</KeyHint>
        <KeyHint keys="↵">Open</KeyHint>
        <KeyHint keys="Esc">Close</KeyHint>
      </footer>
    </>
  )
}

const KeyHint = ({ keys, children }: { keys: string; children: string }) => (
  <span className="flex items-center gap-1.5">
    <Kbd>{keys}</Kbd> {children}
  </span>
)

interface RecentSearchesProps {
  companyId: string | null
  onChoose: (search: RecentSearch) => void
}

/**
 * Mounted only while the search is idle, so it reads the stored list anew each time the user comes
 * back to an empty search.
 */
function RecentSearches({ companyId, onChoose }: RecentSearchesProps) {
  // Read once per mount. A change of companyId needs no effect here, since the key on the palette
  // mounts everything again.
  const [searches, setSearches] = useState(() => readRecentSearches(companyId))
  if (searches.length === 0) return <CommandEmpty>Recent searches will appear here.</CommandEmpty>
  const clear = () => {
    clearRecentSearches(companyId)
    // The state is a copy of what was stored, so both are emptied; otherwise the rows would stay
    // until the next mount.
    setSearches([])
  }
  return (
    <div className="relative">
      <CommandGroup label="Recent searches">
        {searches.map((search) => (
          <CommandItem
            key={search.timestamp}
            value={String(search.timestamp)}
            icon={<History />}
            onSelect={() => onChoose(search)}
          >
            {search.query}
          </CommandItem>
        ))}
      </CommandGroup>
      <Button
        variant="ghost"
        size="sm"
        onClick={clear}
        onKeyDown={keepEnter}
        className="absolute top-0 right-0"
      >
        Clear
      </Button>
    </div>
  )
}
