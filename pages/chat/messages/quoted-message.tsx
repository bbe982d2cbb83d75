/** Messages of other places, shown as cards within one: those that were forwarded, and those that a link names. */
import { ChevronRight, Forward, Lock, MessageCircle } from 'lucide-react'
import { type ReactNode, useMemo } from 'react'
import { Link } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { useNow } from '@/core/clock'
import { messageLinkPath } from '@/core/paths'
import type { OrgUser } from '@/core/records'
import { formatTime, formatDate, formatShortDateTime } from '@/core/time-text'
import { MemberAvatar } from '@/ui/avatar'
import { findOrgUser, orgUserDisplayName } from '@/ui/members'
import { Skeleton } from '@/ui/skeleton'
import type { ForwardedFrom } from '../engine/message/chat-message'
import { ClampedText } from './clamped-text'
import { stripJamMarker } from '../engine/message/jam-records'
import {
  findMessageLinks,
  type MessageLink,
  messageLinkLabel,
  useConversationAccess,
  useMessagePreview,
} from '../place/message-links'
import { PlaceOfConversation } from '../place/conversation-place'
import { renderMessageContent } from '../mentions/render-message-content'

/**
 * Shared by the quote card, the no-access notice and the loading placeholder, so that a forward
 * keeps the same frame whichever of them is drawn.
 */
const cardClass =
  'flex max-w-2xl flex-col gap-1 rounded-lg border border-border bg-surface-raised px-3 pt-2.5 pb-2'

interface QuoteCardProps {
  senderName: string
  /** None for an agent. */
  senderUserId: string | undefined
  orgUsers: readonly OrgUser[]
  /**
   * Either finished text, as linked messages pass it, or an element that updates itself, as
   * forwarded ones do with `SourceTime`.
   */
  time: ReactNode
  text: string
  attachmentCount: number
  /** Where the message stands, and how to get there. */
  origin: { icon: ReactNode; text: string; path: string | null; linkLabel?: string }
}

/**
 * The one layout behind both linked and forwarded messages; the callers turn their different
 * records into these props. A missing `senderUserId` draws the avatar as a bot, so a caller must
 * pass some id for every person.
 */
function QuoteCard({
  senderName,
  senderUserId,
  orgUsers,
  time,
  text,
  attachmentCount,
  origin,
}: QuoteCardProps) {
  // Emptiness is judged after stripping: when nothing is left, the text block is omitted while the
  // sender, the attachment count and the origin are still drawn.
  const quote = stripJamMarker(text)
  const footerClass = 'flex min-w-0 items-center gap-1.5 text-sm text-muted-foreground'
  const from = (
    <>
      {origin.icon}
      <span className="truncate">{origin.text}</span>
    </>
  )
  return (
    <div className={cardClass}>
      <p className="flex items-center gap-2 text-base">
        <MemberAvatar
          label={senderName}
          userId={senderUserId}
          member={findOrgUser(orgUsers, senderUserId)}
          size="xs"
          isBot={!senderUserId}
        />
        <span className="truncate font-semibold">{senderName}</span>
        <span className="shrink-0 text-xs text-muted-foreground">{time}</span>
      </p>
      {quote && (
        <ClampedText text={quote}>
          <PlaceOfConversation>{renderMessageContent(quote, { orgUsers })}</PlaceOfConversation>
        </ClampedText>
      )}
      {attachmentCount > 0 && (
        <p className="text-sm text-muted-foreground">
          {attachmentCount} attachment{attachmentCount > 1 && 's'}
        </p>
      )}
      {origin.path ? (
        <Link
          to={origin.path}
          aria-label={origin.linkLabel}
          className={`${footerClass} hover:text-foreground`}
        >
          {from}
          <span className="ml-auto flex shrink-0 items-center font-medium text-primary">
            View message
            <ChevronRight className="size-3.5" />
          </span>
        </Link>
      ) : (
        <p className={footerClass}>{from}</p>
      )}
    </div>
  )
}

/**
 * Forwarded fields are not relied on to be strings. Anything else becomes an empty string, which
 * lets the callers chain `||` fallbacks and test for absence in one way.
 */
const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')

/**
 * Draws one link found in a text, but only if it belongs to the active workspace and its preview
 * has arrived; otherwise it adds nothing to the page.
 */
function LinkedMessageCard({ link, orgUsers }: { link: MessageLink; orgUsers: readonly OrgUser[] }) {
  const { activeWorkspaceId } = useAuth()
  // A link that names no company counts as one of the active workspace.
  const isHere = !link.companyId || link.companyId === activeWorkspaceId
  // Hooks have to run on every render, so a link into another workspace is ruled out through the
  // arguments here and in the next call, not by returning earlier.
  const { data: preview } = useMessagePreview((isHere && link.messageId) || '')
  const access = useConversationAccess(isHere ? link : null)
  if (!preview) return null
  const isAgent = preview.role === 'assistant'
  const sender = findOrgUser(orgUsers, preview.sender_user_id)
  const name = isAgent ? 'Orvel' : orgUserDisplayName(sender, preview.sender_name || 'Unknown')
  // The conversation's name is handed on only when access is 'ok'; in every other case, loading
  // included, the label is made from the kind alone.
  const place = messageLinkLabel(
    { kind: link.kind, isMessageLink: false },
    access?.access === 'ok' ? access.name : null,
  )
  // A person without a user id gets their name in its place, because `QuoteCard` takes a missing
  // id to mean an agent.
  return (
    <QuoteCard
      senderName={name}
      senderUserId={isAgent ? undefined : (preview.sender_user_id ?? name)}
      orgUsers={orgUsers}
      time={formatShortDateTime(preview.timestamp)}
      text={textOf(preview.content)}
      attachmentCount={preview.media_count ?? 0}
      origin={{
        icon: <MessageCircle className="size-3.5" />,
        text: `Posted in ${place}`,
        path: link.path,
      }}
    />
  )
}

/** Those of this workspace that the viewer may see. */
export function LinkedMessagePreviews({ text, orgUsers }: { text: string; orgUsers: readonly OrgUser[] }) {
  // The text is searched again only when it changes, not on each render of the surrounding
  // message.
  const links = useMemo(() => findMessageLinks(text), [text])
  return links.map((link) => <LinkedMessageCard key={link.messageId} link={link} orgUsers={orgUsers} />)
}

/**
 * Keyed by the thread type of a forward, and used only when its title is missing or blank.
 */
const PLACES: Readonly<Record<string, string>> = { topic: 'Channel', dm: 'Direct message', agent: 'Agent' }

/** None where the pages stand inside a browser's extension, which shows no conversations. */
const forwardSourcePath = (forward: ForwardedFrom): string | null => {
  // Both ids are needed for a link. If either is missing the path is null, and `QuoteCard` draws
  // the footer as plain text instead of a link.
  const id = textOf(forward.source_thread_id)
  const messageId = textOf(forward.source_message_id)
  if (location.protocol === 'chrome-extension:' || !id || !messageId) return null
  const type = forward.source_thread_type
  // Only 'topic' and 'dm' keep their own kind; any other type, 'agent' or a missing one included,
  // is linked as 'thread'.
  return messageLinkPath({ kind: type === 'topic' || type === 'dm' ? type : 'thread', id }, messageId)
}

/** Today's messages are told by their time alone. */
const sourceTimeText = (date: Date, now: number): string =>
  formatDate(date) === formatDate(now) ? formatTime(date) : formatShortDateTime(date)

/**
 * Being a component of its own, it redraws just the time as the clock moves on, not the whole card
 * with its rendered text.
 */
function SourceTime({ time }: { time: string }) {
  const date = new Date(time)
  // Lets the text change while the card stays open: '9:05 AM' becomes 'Mar 1, 9:05 AM' once the
  // day is over. It stands before the early return because hooks may not be skipped.
  const now = useNow(60_000)
  // Must come before `toISOString`, which throws a RangeError on an invalid date. A missing or
  // unreadable time leaves its spot empty.
  if (!time || Number.isNaN(date.getTime())) return null
  return <time dateTime={date.toISOString()}>{sourceTimeText(date, now)}</time>
}

const ForwardNoAccessNotice = () => (
  <div className={`${cardClass} flex-row items-center gap-3`}>
    <span className="grid size-8 shrink-0 place-items-center rounded-lg bg-muted text-muted-foreground">
      <Lock />
    </span>
    <div>
      <p className="font-medium">You don't have access to this message</p>
      <p className="text-sm text-muted-foreground">
        It was forwarded from a conversation you're not a member of. Ask to be added to see it.
      </p>
    </div>
  </div>
)

interface ForwardedMessageProps {
  forward: ForwardedFrom
  orgUsers: readonly OrgUser[]
}

function ForwardedMessageCard({ forward, orgUsers }: ForwardedMessageProps) {
  // No sender id means that an agent wrote the message. With an id, the name stored in the forward
  // comes first, then the one found among `orgUsers`, then 'Unknown'.
  const senderId = textOf(forward.source_sender_id)
  const type = textOf(forward.source_thread_type)
  // A title of spaces alone is trimmed away and counts as missing: type 'dm' then gives 'Direct
  // message', and a type not in `PLACES` gives 'Conversation'.
  const place = textOf(forward.source_thread_title).trim() || PLACES[type] || 'Conversation'
  return (
    <QuoteCard
      senderName={
        senderId
          ? textOf(forward.source_sender_name) ||
            orgUserDisplayName(findOrgUser(orgUsers, senderId), 'Unknown')
          : 'Orvel'
      }
      senderUserId={senderId || undefined}
      orgUsers={orgUsers}
      time={<SourceTime time={textOf(forward.source_timestamp)} />}
      text={textOf(forward.source_text)}
      attachmentCount={Array.isArray(forward.source_media) ? forward.source_media.length : 0}
      origin={{
        icon: <Forward className="size-3.5" />,
        text: `Forwarded from ${place}`,
        path: forwardSourcePath(forward),
        linkLabel: `View the original message in ${place}`,
      }}
    />
  )
}

/**
 * Chooses among three states. An explicit false shows the notice, whatever other fields came
 * along; an undecided forward without any source data shows a placeholder; everything else becomes
 * a card, even `true` with hardly any fields filled in.
 */
export function ForwardedMessage({ forward, orgUsers }: ForwardedMessageProps) {
  const { source_accessible: isAccessible, source_text, source_sender_id, source_media } = forward
  if (isAccessible === false) return <ForwardNoAccessNotice />
  // Undecided means neither true nor false. A single source field is enough to draw the card, and
  // an empty `source_media` array counts as one, since arrays are truthy.
  if (typeof isAccessible !== 'boolean' && !source_text && !source_sender_id && !source_media) {
    return (
      <div aria-busy className={cardClass}>
        <Skeleton className="h-3 w-40" />
        <Skeleton className="h-3 w-64" />
      </div>
    )
  }
  return <ForwardedMessageCard forward={forward} orgUsers={orgUsers} />
}
