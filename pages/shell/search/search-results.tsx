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
  const threadRow = (icon: ReactNode) => (hit: ThreadHit) => (
    <HitRow
      key={hit.id}
      id={hit.id}
      icon={icon}
      texts={threadTexts(hit)}
      onSelect={() => onOpenThread(hit)}
    />
  )
  const groups = [
    { label: 'Channels', rows: threads.filter(isChannel).map(threadRow(<Hash />)) },
    { label: 'Agents', rows: threads.filter((hit) => !isChannel(hit)).map(threadRow(<Bot />)) },
    {
      label: 'Messages',
      rows: messages.map((hit) => (
        <HitRow
          key={hit.id}
          id={hit.id}
          icon={<MessageSquare />}
          texts={messageTexts(hit, lookups)}
          onSelect={() => onOpenMessage(hit)}
        />
      )),
    },
    {
      label: 'People',
      rows: users.map((hit) => {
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
        return <HitRow key={hit.id} id={hit.id} icon={face} texts={texts} onSelect={() => onOpenUser(hit)} />
      }),
    },
  ]
  return groups
    .filter(({ rows }) => rows.length > 0)
    .map(({ label, rows }, place) => (
      <Fragment key={label}>
        {place > 0 && <hr aria-hidden className="-mx-2 my-2" />}
        <CommandGroup label={label}>{rows}</CommandGroup>
      </Fragment>
    ))
}

interface HitRowProps {
  id: string
  icon: ReactNode
  texts: HitTexts
  onSelect: () => void
}

const HitRow = ({ id, icon, texts: { title, detail }, onSelect }: HitRowProps) => (
  <CommandItem value={id} icon={icon} onSelect={onSelect}>
    <span className="block truncate">{title}</span>
    {detail && <span className="block truncate text-xs text-muted-foreground">{detail}</span>}
  </CommandItem>
)
