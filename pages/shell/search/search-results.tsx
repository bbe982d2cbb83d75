/*
 * Turns the answer of a search into labelled groups of rows. Threads arrive as one list and are
 * split here into channels and agents, while messages and people have lists of their own. Each
 * kind goes through `row` with its texts from search-hits, and selecting a row hands the whole hit
 * to the matching callback.
 */
import { Bot, Hash, MessageSquare } from 'lucide-react'
import { Fragment, type ReactNode } from 'react'
import type { MessageHit, SearchResults, ThreadHit, UserHit } from '@/core/endpoints/search'
import type { MentionLookups } from '@/core/markup/mention-labels'
import { UserAvatar } from '@/ui/avatar'
import { CommandGroup, CommandItem } from '@/ui/command'
import { type HitTexts, isChannel, messageTexts, threadTexts, userTexts } from './search-hits'

interface SearchResultsListProps {
  results: SearchResults
  /** For the names of those who are mentioned in messages. */
  lookups: MentionLookups
  onOpenThread: (hit: ThreadHit) => void
  onOpenMessage: (hit: MessageHit) => void
  onOpenUser: (hit: UserHit) => void
}

/** The service's hits in the service's order. */
export function SearchResultsList({
  results: { threads = [], messages = [], users = [] },
  lookups,
  onOpenThread,
  onOpenMessage,
  onOpenUser,
}: SearchResultsListProps) {
  // The id is the value as well as the key, so hits with equal titles stay apart.
  const row = (id: string, icon: ReactNode, { title, detail }: HitTexts, open: () => void) => (
    <CommandItem key={id} value={id} icon={icon} onSelect={open}>
      <span className="block truncate">{title}</span>
      {detail && <span className="block truncate text-xs text-muted-foreground">{detail}</span>}
    </CommandItem>
  )
  // Takes the icon first, which leaves a function of the hit alone for `map`.
  const threadRow = (icon: ReactNode) => (hit: ThreadHit) =>
    row(hit.id, icon, threadTexts(hit), () => onOpenThread(hit))
  // The order on the screen. `isChannel` and its negation put each thread into exactly one group.
  const groups = [
    { label: 'Channels', rows: threads.filter(isChannel).map(threadRow(<Hash />)) },
    { label: 'Agents', rows: threads.filter((hit) => !isChannel(hit)).map(threadRow(<Bot />)) },
    {
      label: 'Messages',
      rows: messages.map((hit) =>
        row(hit.id, <MessageSquare />, messageTexts(hit, lookups), () => onOpenMessage(hit)),
      ),
    },
    {
      label: 'People',
      rows: users.map((hit) => {
        // Needed twice: the avatar takes the plain label, the row a title that may be the found
        // piece.
        const texts = userTexts(hit)
        const face = (
          <UserAvatar
            size="xs"
            label={texts.label}
            userId={hit.id}
            imageKey={hit.source.profile_image_url}
            className="-mx-1"
          />
        )
        return row(hit.id, face, texts, () => onOpenUser(hit))
      }),
    },
  ]
  // Empty groups go before `place` is counted, so the first group shown has no line above it, even
  // if that is People.
  return groups
    .filter(({ rows }) => rows.length > 0)
    .map(({ label, rows }, place) => (
      <Fragment key={label}>
        {place > 0 && <hr aria-hidden className="-mx-2 my-2" />}
        <CommandGroup label={label}>{rows}</CommandGroup>
      </Fragment>
    ))
}
