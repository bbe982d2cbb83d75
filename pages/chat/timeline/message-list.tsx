/** The messages of one conversation, on every page that shows one. */
import { Bot } from 'lucide-react'
import { type ClipboardEvent, memo, type ReactNode, useMemo, useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { useNow } from '@/core/clock'
import { mayHoldMarkup } from '@/core/markup/entities'
import {
  collectPiiPlaceholders,
  type PiiValues,
  revealPiiPlaceholders,
  traceStepTexts,
} from '@/core/markup/pii'
import { messageToPlainText } from '@/core/markup/plain-text'
import type { OrgUser } from '@/core/records'
import { remember } from '@/core/remember'
import { formatDayLabel, formatTime } from '@/core/time-text'
import { resolveTimeZone } from '@/core/time-zone'
import { useLatest } from '@/core/use-latest'
import { cn } from '@/ui/cn'
import { findOrgUser, listOrgGroups, NOBODY, orgUserDisplayName } from '@/ui/members'
import { conversationWidthClass } from '@/ui/page-layout'
import { ChatWelcomeScreen } from '../messages/chat-welcome-screen'
import type { ChatMessage, GroupMentionNotice } from '../engine/message/chat-message'
import { useConversationPlace } from '../place/conversation-place'
import { copiedText } from './copied-text'
import { ForwardMessageDialog } from '../forwarding/forward-message-dialog'
import { GroupMentionNoticeRow } from '../messages/group-mention-notice'
import './message-list.css'
import { MessageRow, type RowHost, RowHostContext, type RowHover } from '../messages/message-row'
import { StandingRow } from './standing-rows'
import { firstNews, type MessageGroup, timelineBuilder } from './timeline'
import { useDrawnRows } from './use-drawn-rows'
import { PiiValuesContext, usePiiReveal } from '../mentions/use-pii-reveal'

/**
 * What the list offers depends on which handlers are given: without `onToggleReaction`,
 * `onStartEditMessage` or `onStartDiscussion` the rows are told that reacting, editing or
 * discussing is not possible. The other handlers may be missing too, and calling them then does
 * nothing.
 */
export interface MessageListProps {
  /** As the engine holds them. */
  messages: readonly ChatMessage[]
  /** The agent works: an empty list is no beginning then. */
  isProcessing?: boolean
  /**
   * From here to `onSuggestedPromptClick` the values matter only to the welcome screen, which
   * stands in for the list while it has no rows and no agent works.
   */
  emptyIcon?: ReactNode
  emptyTitle?: string
  emptySubtitle?: string
  suggestedPrompts?: readonly string[]
  onSuggestedPromptClick?: ((prompt: string) => void) | undefined
  /**
   * Gives way to `isTopic` when both are set; with neither, the conversation counts as a thread.
   */
  isDm?: boolean
  /** The conversation is a channel's. */
  isTopic?: boolean
  orgUsers?: readonly OrgUser[]
  currentUserId?: string | undefined
  onToggleReaction?: ((messageId: string, emoji: string) => unknown) | undefined
  onSendAgain?: ((messageId: string) => void) | undefined
  onStartEditMessage?: ((message: ChatMessage) => void) | undefined
  editingMessageId?: string | null | undefined
  onStartDiscussion?: ((messageId: string) => void) | undefined
  /** Of replies, by message id. */
  discussionCounts?: ReadonlyMap<string, number> | undefined
  /** As it was when the conversation was opened. */
  lastReadAt?: string | null | undefined
  highlightMessageId?: string | null | undefined
  rowHover?: RowHover
  /**
   * Each is drawn beneath the row of its message, or below the whole list when that message is not
   * among the listed ones.
   */
  groupMentionNotices?: readonly GroupMentionNotice[]
  onDismissGroupMentionNotice?: ((messageId: string) => void) | undefined
  onAddGroupMentionMembers?: ((userIds: string[]) => void) | undefined
}

/**
 * `memo` compares the day by identity. That holds between renders because the day is the timestamp
 * object of the message that follows, not a new date.
 */
const DateSeparator = memo(({ day, timeZone }: { day: Date; timeZone: string }) => {
  // "Today" is "Yesterday" for whoever reads on after midnight.
  useNow(60_000)
  return (
    <div className="flex justify-center py-3">
      <span className="rounded-full border border-border px-2.5 py-0.5 text-xs font-medium text-muted-foreground">
        {formatDayLabel(day, timeZone)}
      </span>
    </div>
  )
})

const NewMessagesDivider = () => (
  // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- an hr holds no text
  <div role="separator" aria-label="New messages" className="relative my-2 flex items-center justify-center">
    <span className="absolute inset-x-6 h-px bg-danger/60" />
    <span className="relative bg-surface-main px-2 text-2xs font-semibold text-danger uppercase">New</span>
  </div>
)

/** A long conversation is gone through with each new text. */
const searchedPlaceholders = remember(({ message, forwardedFrom, agentTrace = [] }: ChatMessage) => {
  // A forwarded record may carry something other than text here, and only text can be searched.
  const quoted = typeof forwardedFrom?.source_text === 'string' ? forwardedFrom.source_text : ''
  return collectPiiPlaceholders([message, quoted, ...traceStepTexts(agentTrace)])
})

const NO_PLACEHOLDERS: readonly string[] = []
/** Most messages are told by a glance to hold none. */
const placeholdersOf = (message: ChatMessage): readonly string[] =>
  message.forwardedFrom || message.agentTrace?.length || mayHoldMarkup(message.message)
    ? searchedPlaceholders(message)
    : NO_PLACEHOLDERS

/** What stands for the placeholders of the messages: what their senders typed, and what the viewer may see. */
function usePiiValues(messages: readonly ChatMessage[]): PiiValues {
  // Both results are strings on purpose: they compare by value. A growing answer brings a new
  // `messages` array many times over, but as long as the same placeholders occur in the same
  // order, `wanted` is equal and nothing after it is worked out again.
  const { wanted, typedText } = useMemo(() => {
    const placeholders = new Set<string>()
    const typed: Record<string, string> = {}
    for (const message of messages) {
      for (const placeholder of placeholdersOf(message)) placeholders.add(placeholder)
      // Where two messages give a value for the same placeholder, the later one in the list wins.
      if (message.piiValues) Object.assign(typed, message.piiValues)
    }
    return { wanted: [...placeholders].join(' '), typedText: JSON.stringify(typed) }
  }, [messages])
  // Wrapped in a memo because a bare `[wanted]` would be a new array with each render.
  const revealed = usePiiReveal(useMemo(() => [wanted], [wanted]))
  return useMemo(() => {
    // A value that came back empty is left out, or it would cover what the sender typed for the
    // same placeholder.
    const known = Object.entries(revealed).filter(([, value]) => value !== '')
    return { ...(JSON.parse(typedText) as PiiValues), ...Object.fromEntries(known) }
  }, [typedText, revealed])
}

const NO_NOTICES: readonly GroupMentionNotice[] = []

/**
 * Messages become items, items become rows, and only the rows within `range` are drawn. What rows
 * share reaches them through `RowHostContext`, which is kept the same object for as long as
 * possible, so that a growing text need not redraw the others. The welcome screen is returned only
 * after the last hook, since React needs the same hooks in each render.
 */
export function MessageList(props: MessageListProps) {
  const { messages, isProcessing = false, orgUsers = NOBODY, currentUserId, lastReadAt } = props
  const { rowHover = 'bleed', highlightMessageId, editingMessageId, isDm = false, isTopic = false } = props
  const { threadId } = useConversationPlace()
  const { timezone } = useAuth().dbUser ?? {}
  const timeZone = useMemo(() => resolveTimeZone(timezone), [timezone])

  // `timelineBuilder` is handed over uncalled: React calls it for the first render and keeps the
  // function that it returns. That function remembers its last layout, so each mounted list needs
  // its own.
  const [layOut] = useState(timelineBuilder)
  // `listed` holds more than `items` does: the answer to a message that is still queued is listed,
  // but has no row yet.
  const { listed, items } = useMemo(() => layOut(messages, timeZone), [layOut, messages, timeZone])
  const rows = useMemo(() => items.flatMap(({ rows }) => rows), [items])
  // The message that began the news, kept with the `lastReadAt` it was found for. Another
  // `lastReadAt` makes it void, and the search begins afresh.
  const [known, setKnown] = useState<{ lastReadAt: typeof lastReadAt; message: ChatMessage | undefined }>()
  const knownNews = known?.lastReadAt === lastReadAt ? known?.message : undefined
  // A message being streamed is not news by itself. Handing in the known one keeps the divider in
  // place when an agent takes up writing in that message again.
  const news = useMemo(
    () => firstNews(items, lastReadAt, currentUserId, knownNews),
    [items, lastReadAt, currentUserId, knownNews],
  )
  // Setting state while rendering makes React run this component again before its children. The
  // comparison of ids ends that: once "u5" is stored, the next run finds "u5" again and sets
  // nothing. Without it the component would render for ever.
  if (news?.id !== knownNews?.id) setKnown({ lastReadAt, message: news })
  // Compared by identity further down, so that only people's messages in the last group get the
  // class for entering.
  const newestGroup = rows.at(-1)?.group
  /** The directory may come after the messages. */
  const nameOf = ({ senderName, senderUserId, messages }: MessageGroup) =>
    messages[0]!.workerName ? senderName : orgUserDisplayName(findOrgUser(orgUsers, senderUserId), senderName)
  // Takes all listed messages, not just the drawn ones, so that rows which scroll into view find
  // their values already asked for.
  const piiValues = usePiiValues(listed)
  const { list, range, above, below } = useDrawnRows(rows)

  const [forwarded, setForwarded] = useState<{ message: ChatMessage; senderName: string } | null>(null)
  const latest = useLatest({ props, piiValues })
  // Built once and never replaced. Each function asks `latest()` when it is called, so it reaches
  // the newest handlers and values although the object stays the same. Reading `props` directly
  // here would freeze those of the first render.
  const [actions] = useState(() => {
    const revealed = (text: string) => revealPiiPlaceholders(text, latest().piiValues)
    return {
      toggleReaction: (messageId: string, emoji: string) =>
        void latest().props.onToggleReaction?.(messageId, emoji),
      sendAgain: (messageId: string) => latest().props.onSendAgain?.(messageId),
      // Placeholders are filled in before the markup is turned into plain text. Copying a
      // selection uses this too, so both ways of copying give the same text for a message.
      copyText: ({ message }: ChatMessage) => {
        const users = latest().props.orgUsers ?? NOBODY
        return messageToPlainText(revealed(message), { users, groups: listOrgGroups(users) })
      },
      startDiscussion: (messageId: string) => latest().props.onStartDiscussion?.(messageId),
      // Hands over a copy with the placeholders filled in; the message in the list keeps them.
      startEdit: (message: ChatMessage) =>
        latest().props.onStartEditMessage?.({ ...message, message: revealed(message.message) }),
      // Keeps the message as it is. Its placeholders are filled in when the dialog is drawn, so
      // values that arrive while it is open still show.
      forward: (message: ChatMessage, senderName: string) => setForwarded({ message, senderName }),
    }
  })
  // Turned into booleans because a parent may pass a new function with each render, which would
  // make a new `host` each time if the function itself were a dependency.
  const canReact = Boolean(props.onToggleReaction)
  const canEdit = Boolean(props.onStartEditMessage)
  const canDiscuss = Boolean(props.onStartDiscussion)
  const placeKind = isTopic ? 'topic' : isDm ? 'dm' : 'thread'
  const isPeopleChat = placeKind !== 'thread'

  // A new object here redraws every row that reads the context, drawn or not changed. Whatever is
  // added must go into the dependencies as well, and should be as steady as `actions` is.
  const host = useMemo<RowHost>(
    () => ({
      orgUsers,
      rowHover,
      timeZone,
      offered: { currentUserId, isPeopleChat, canReact, canEdit, canDiscuss },
      ...actions,
    }),
    [orgUsers, currentUserId, rowHover, timeZone, isPeopleChat, canReact, canEdit, canDiscuss, actions],
  )

  // Counts rows, not messages: a conversation whose messages all show nothing is still empty.
  if (rows.length === 0 && !isProcessing) {
    return (
      <ChatWelcomeScreen
        title={props.emptyTitle ?? 'No messages yet'}
        subtitle={props.emptySubtitle}
        icon={props.emptyIcon ?? <Bot />}
        suggestedPrompts={props.suggestedPrompts}
        onSuggestedPromptClick={props.onSuggestedPromptClick}
        isDm={isDm}
      />
    )
  }
  const notices = props.groupMentionNotices ?? NO_NOTICES
  // Puts names and times above the copied messages. Wherever it returns early, the browser's own
  // copying goes ahead.
  const copySelected = (event: ClipboardEvent<HTMLElement>) => {
    const selection = document.getSelection()
    if (!selection || selection.isCollapsed) return
    // Looks the id up among all rows, since a row's data does not depend on its being drawn. The
    // text comes as a function, so it is made only if `copiedText` asks for it.
    const copied = copiedText(event.currentTarget, selection.getRangeAt(0), (id) => {
      const row = rows.find(({ messageId }) => messageId === id)
      if (!row?.message) return undefined
      const { message, group } = row
      const heading = `${nameOf(group)}, ${formatTime(message.timestamp, timeZone)}`
      return { heading, written: () => actions.copyText(message) }
    })
    if (!copied) return
    // Without this the browser would write its own copy of the selection over the data set below.
    event.preventDefault()
    event.clipboardData.setData('text/plain', copied.text)
    event.clipboardData.setData('text/html', copied.html)
  }
  const drawNotices = (shown: readonly GroupMentionNotice[]) =>
    shown.map((notice) => (
      <GroupMentionNoticeRow
        key={notice.messageId}
        notice={notice}
        place={isTopic ? 'topic' : 'project'}
        orgUsers={orgUsers}
        onDismiss={
          props.onDismissGroupMentionNotice && (() => props.onDismissGroupMentionNotice?.(notice.messageId))
        }
        onAddMembers={props.onAddGroupMentionMembers}
      />
    ))
  // The two empty blocks take the height of the rows left out above and below, so the page scrolls
  // as if all were there. Notices without a listed message stand outside the `list` element, apart
  // from the rows and the copying.
  return (
    <RowHostContext value={host}>
      <PiiValuesContext value={piiValues}>
        <div ref={list} onCopy={copySelected} className={cn(conversationWidthClass, 'flex flex-col py-3')}>
          <div style={{ height: above }} />
          {rows.slice(range.start, range.end).map((row) => (
            <div
              key={row.key}
              className={row.message?.isUser && row.group === newestGroup ? 'chat-message-enter' : undefined}
            >
              {row.message ? (
                <>
                  {row.isFirst && news && row.group.messages.includes(news) && <NewMessagesDivider />}
                  {row.message.isToolCall || row.message.jamRecord ? (
                    <StandingRow message={row.message} />
                  ) : (
                    <MessageRow
                      message={row.message}
                      senderName={nameOf(row.group)}
                      isFirst={row.isFirst}
                      isHighlighted={row.message.id === highlightMessageId}
                      isEditing={row.message.id === editingMessageId}
                      replyCount={props.discussionCounts?.get(row.message.id) ?? 0}
                    />
                  )}
                  {drawNotices(notices.filter(({ messageId }) => messageId === row.messageId))}
                </>
              ) : (
                <DateSeparator day={row.day} timeZone={timeZone} />
              )}
            </div>
          ))}
          <div style={{ height: below }} />
        </div>
        <div className={conversationWidthClass}>
          {drawNotices(
            notices.filter(({ messageId }) => !listed.some((message) => message.id === messageId)),
          )}
        </div>
        {forwarded && (
          <ForwardMessageDialog
            onClose={() => setForwarded(null)}
            message={{
              id: forwarded.message.id,
              senderName: forwarded.senderName,
              senderUserId: forwarded.message.senderUserId,
              text: revealPiiPlaceholders(forwarded.message.message, piiValues),
              media: forwarded.message.media,
            }}
            source={threadId ? { kind: placeKind, id: threadId } : null}
            orgUsers={orgUsers}
            currentUserId={currentUserId}
          />
        )}
      </PiiValuesContext>
    </RowHostContext>
  )
}
