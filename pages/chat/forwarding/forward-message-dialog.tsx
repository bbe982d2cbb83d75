/*
 * Shows a dialog that forwards one message to chosen destinations, with an optional note, and then
 * goes to the conversation that received it. The dialog holds the chosen targets and whether the
 * list is open, since its footer and its Escape handling need them; the destination field changes
 * both through callbacks. The field keeps the search and the highlight to itself and builds its
 * groups from channels, DMs and users. Sending passes on the message's id, the targets and the
 * note, while the quote at the bottom is only a preview.
 */
import { Check, Forward, Link as LinkIcon } from 'lucide-react'
import { type KeyboardEvent, useEffect, useId, useMemo, useRef, useState } from 'react'
import { useNavigate } from 'react-router'
import { countText } from '@/core/count-text'
import { useAuth } from '@/core/accounts/auth-provider'
import { useDMs, useOrgUsers, useTopics } from '@/core/data/shared-lists'
import { type MessageLinkTarget, messageLinkPath, pathInCompany } from '@/core/paths'
import { joinReads } from '@/core/query/read-state'
import type { OrgUser } from '@/core/records'
import { useWindowEvent } from '@/core/use-window-event'
import { MemberAvatar } from '@/ui/avatar'
import { Button } from '@/ui/button'
import { ChosenChip } from '@/ui/chosen-chip'
import { cn } from '@/ui/cn'
import { Dialog } from '@/ui/dialog'
import { controlClass, TextArea } from '@/ui/input'
import { LoadedList } from '@/ui/loaded-list'
import { findOrgUser } from '@/ui/members'
import { previewText } from '@/ui/preview-text'
import { FailureNote } from '@/ui/states'
import { useCopied } from '@/ui/use-copied'
import { useGrowingList } from '@/ui/use-growing-list'
import { useWork } from '@/ui/use-work'
import { forwardMessage } from './forward-message'
import { ForwardTargetAvatar, ForwardTargetOption } from './forward-target-option'
import { chooseTarget, forwardGroups, forwardPreviewText, type ForwardTarget } from './forward-targets'
import { linkOrigin } from '../place/message-links'

interface ForwardedMessageInput {
  id: string
  senderName: string
  /**
   * Without it the quote draws the sender as a bot.
   */
  senderUserId?: string | undefined
  /** With the values of its placeholders. */
  text: string
  media?: readonly string[] | undefined
}

interface ForwardMessageDialogProps {
  onClose: () => void
  message: ForwardedMessageInput
  /** The conversation that holds the message. */
  source: MessageLinkTarget | null
  /**
   * May be empty: the destination field then reads the directory itself.
   */
  orgUsers: readonly OrgUser[]
  currentUserId: string | undefined
}

interface DestinationFieldProps {
  chosen: readonly ForwardTarget[]
  onChange: (chosen: readonly ForwardTarget[]) => void
  /** The list of destinations shows. */
  isOpen: boolean
  onOpenChange: (isOpen: boolean) => void
  orgUsers: readonly OrgUser[]
  currentUserId: string | undefined
}

function DestinationField({
  chosen,
  onChange,
  isOpen,
  onOpenChange: setIsOpen,
  orgUsers,
  currentUserId,
}: DestinationFieldProps) {
  const { topics: channels, ...channelsQuery } = useTopics()
  const { dms, ...dmsQuery } = useDMs({ poll: false })
  // The hook has to run on each render, so `enabled` is what keeps it from reading a directory
  // that the caller has already passed in.
  const directory = useOrgUsers({ enabled: orgUsers.length === 0 })
  const users = orgUsers.length > 0 ? orgUsers : directory.users
  // The directory's state counts only where its users are used. Otherwise a read that was never
  // started would have a say in whether the list is loading.
  const query = joinReads(channelsQuery, dmsQuery, ...(orgUsers.length > 0 ? [] : [directory]))

  const [search, setSearch] = useState('')
  // A place in the flat `options`, not in a group. It points at another target when the options
  // change, so typing and choosing set it back to 0.
  const [highlighted, setHighlighted] = useState(0)
  const box = useRef<HTMLDivElement>(null)
  const field = useRef<HTMLInputElement>(null)
  const listId = useId()
  const groups = useMemo(
    () => forwardGroups({ channels, dms, users, currentUserId }, search, chosen),
    [channels, dms, users, currentUserId, search, chosen],
  )
  // The groups laid end to end, each target with its group's obstacle. The arrow keys, the option
  // ids and the number of drawn rows all count in this order, so it must stay the order in which
  // the groups are drawn.
  const options = groups.flatMap(({ targets, obstacle }) => targets.map((target) => ({ target, obstacle })))
  const { drawn, drawUpTo, onScroll } = useGrowingList(options.length)
  // One channel excludes further targets: the input and the list are both left out while it is
  // chosen.
  const hasChannel = chosen.some(({ kind }) => kind === 'channel')
  // The focus starts on the dialog, so that the list covers nothing yet. What is typed there is a name.
  useWindowEvent('keydown', ({ key, ctrlKey, metaKey, altKey, target }) => {
    // Named keys such as `Enter` or `Tab` are longer than one character, so this lets through only
    // what types something, without shortcuts. Space is left out.
    const isLetter = key.length === 1 && key !== ' ' && !ctrlKey && !metaKey && !altKey
    // Only when the dialog element itself has the focus, so typing in the note or on a button
    // isn't pulled away. Focusing during keydown lets the same letter land in the field.
    if (isLetter && target === box.current?.closest('[role=dialog]')) field.current?.focus()
  })

  useEffect(() => {
    // Runs after the render, when a row that `moveTo` has just asked for can be found by its id.
    // The focus stays in the input, so the browser doesn't scroll to the row by itself.
    if (isOpen) document.getElementById(`${listId}-${highlighted}`)?.scrollIntoView({ block: 'nearest' })
  }, [isOpen, listId, highlighted])

  const choose = (target: ForwardTarget) => {
    // The chips call `chooseTarget` to remove a target, so choosing one that is already chosen
    // takes it out again.
    onChange(chooseTarget(chosen, target))
    setSearch('')
    setHighlighted(0)
    setIsOpen(false)
  }
  const moveTo = (place: number) => {
    setIsOpen(true)
    // Stops at both ends instead of going round. With 3 options, down from 2 asks for 3 and stays
    // at 2; with none, the inner `Math.max` turns -1 into 0.
    const next = Math.min(Math.max(place, 0), Math.max(options.length - 1, 0))
    setHighlighted(next)
    // The row may lie beyond those drawn so far, and without it there would be nothing to scroll
    // to or to name as the active one.
    drawUpTo(next)
  }
  const press = (event: KeyboardEvent) => {
    // While an input method composes a word, Enter and the arrows belong to it and must not choose
    // a target.
    if (event.nativeEvent.isComposing) return
    const option = options[highlighted]
    if (event.key === 'ArrowDown') moveTo(highlighted + 1)
    else if (event.key === 'ArrowUp') moveTo(highlighted - 1)
    else if (event.key === 'Enter' && isOpen && option) {
      // An option with an obstacle can be highlighted but not chosen. Enter is still used up here,
      // and the list stays open.
      if (option.obstacle === null) choose(option.target)
    } else if (event.key === 'Backspace' && search === '' && chosen.length > 0) {
      // With nothing left to delete in the search, Backspace removes the last chip. It returns
      // early because the key's default needn't be stopped.
      onChange(chosen.slice(0, -1))
      return
    } else return
    event.preventDefault()
  }

  // The place in `options` of a group's first target: after groups of 3 and 5 targets, the third
  // starts at 8.
  const startOf = (group: number) =>
    groups.slice(0, group).reduce((sum, { targets }) => sum + targets.length, 0)
  return (
    <div
      ref={box}
      onBlur={({ relatedTarget: next }) => next && !box.current?.contains(next) && setIsOpen(false)}
      className="relative"
    >
      {/* oxlint-disable-next-line jsx-a11y/click-events-have-key-events, jsx-a11y/no-static-element-interactions -- a larger target for the field in it */}
      <div
        onClick={() => {
          // The input isn't drawn beside a channel, so there is nothing to focus or to open.
          if (hasChannel) return
          field.current?.focus()
          setIsOpen(true)
        }}
        className={cn(
          controlClass,
          'flex min-h-9 flex-wrap items-center gap-1 px-2.5 py-1 has-[input:focus-visible]:border-ring has-[input:focus-visible]:outline-1 has-[input:focus-visible]:outline-ring',
        )}
      >
        <span className="mr-1 text-muted-foreground">To</span>
        {chosen.map((target) => (
          <ChosenChip
            key={target.key}
            lead={<ForwardTargetAvatar target={target} />}
            name={target.label}
            onRemove={() => onChange(chooseTarget(chosen, target))}
          />
        ))}
        {!hasChannel && (
          <input
            ref={field}
            role="combobox"
            aria-label="Forward to"
            aria-expanded={isOpen}
            aria-controls={listId}
            aria-activedescendant={isOpen && options.length > 0 ? `${listId}-${highlighted}` : undefined}
            autoComplete="off"
            value={search}
            placeholder={chosen.length === 0 ? 'A channel, person, or DM' : 'Add someone'}
            onFocus={() => setIsOpen(true)}
            onChange={({ target }) => {
              setSearch(target.value)
              // The old place would point into a list that the new search has changed, so the
              // first match is highlighted.
              setHighlighted(0)
              setIsOpen(true)
            }}
            onKeyDown={press}
            className="h-6 min-w-40 flex-1 bg-transparent outline-none"
          />
        )}
      </div>
      {hasChannel && (
        <p className="mt-1 text-sm text-muted-foreground">
          A message goes to one channel at a time. Remove it to choose people instead.
        </p>
      )}
      {isOpen && !hasChannel && (
        <div
          id={listId}
          // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- a select shows no pictures and groups
          role="listbox"
          tabIndex={-1}
          aria-label="Destinations"
          onScroll={onScroll}
          className="absolute inset-x-0 top-full z-1 mt-1 max-h-72 overflow-y-auto rounded-lg bg-popover p-1 shadow-overlay"
        >
          <LoadedList
            inline
            query={query}
            name="channels and people"
            items={query.status === 'pending' ? [] : options}
            empty={`No channels or people match “${search.trim()}”.`}
            className="py-1.5 text-base text-muted-foreground"
          >
            {groups.map(({ title, targets, obstacle }, group) => {
              const start = startOf(group)
              // `drawn` counts over all groups. With 10 drawn and groups of 8 and 5, the second
              // starts at 8 and shows 2 rows; a third would start at 13 and be left out with its
              // title.
              if (start >= drawn) return null
              return (
                // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- a fieldset holds no options
                <div key={title} role="group" aria-label={title}>
                  <p className="px-2 pt-1.5 pb-1 text-xs font-medium text-muted-foreground">{title}</p>
                  {targets.slice(0, drawn - start).map((target, index) => (
                    <ForwardTargetOption
                      key={target.key}
                      id={`${listId}-${start + index}`}
                      target={target}
                      obstacle={obstacle}
                      isHighlighted={start + index === highlighted}
                      isChosen={chosen.some(({ key }) => key === target.key)}
                      onHighlight={() => setHighlighted(start + index)}
                      onChoose={() => choose(target)}
                    />
                  ))}
                </div>
              )
            })}
          </LoadedList>
        </div>
      )}
    </div>
  )
}

/** More than three lines hold. */
const MOST_QUOTED = 1000

function MessageQuote({
  message,
  orgUsers,
}: {
  message: ForwardedMessageInput
  orgUsers: readonly OrgUser[]
}) {
  const { senderName, senderUserId, text, media = [] } = message
  // The text is cut before `previewText` gets it, so a long message costs no more than its first
  // 1000 characters there. An empty result shows as `(no text)`.
  const preview = previewText(forwardPreviewText(text, orgUsers).trim().slice(0, MOST_QUOTED))
  return (
    <blockquote className="border-l-2 border-border-strong pl-3">
      <p className="flex items-center gap-2 font-semibold">
        <MemberAvatar
          label={senderName || 'Message'}
          userId={senderUserId}
          member={findOrgUser(orgUsers, senderUserId)}
          size="2xs"
          isBot={!senderUserId}
        />
        {senderName || 'Message'}
      </p>
      <p className="mt-1 line-clamp-3 wrap-anywhere text-muted-foreground">{preview || '(no text)'}</p>
      {media.length > 0 && (
        <p className="mt-1 text-sm text-muted-foreground">{countText(media.length, 'attachment')}</p>
      )}
    </blockquote>
  )
}

export function ForwardMessageDialog({
  onClose,
  message,
  source,
  orgUsers,
  currentUserId,
}: ForwardMessageDialogProps) {
  const navigate = useNavigate()
  const [chosen, setChosen] = useState<readonly ForwardTarget[]>([])
  const [isChoosing, setIsChoosing] = useState(false)
  const [note, setNote] = useState('')
  const { running, failure, run } = useWork()
  const [isCopied, copy] = useCopied()
  const { activeWorkspaceId } = useAuth()
  // Null without a source, which disables the copy button. The origin is added only when the link
  // is copied.
  const link = source && pathInCompany(messageLinkPath(source, message.id), activeWorkspaceId)

  const submit = async (isStillHere: () => boolean) => {
    const path = await forwardMessage(message.id, chosen, note)
    // The message has been forwarded by now either way. This only keeps a dialog that has gone
    // from closing again and moving the reader to another page.
    if (!isStillHere()) return
    onClose()
    void navigate(path)
  }
  return (
    <Dialog
      open
      onOpenChange={onClose}
      focusesFields={false}
      onEscape={(event) => {
        // With the list open, Escape is stopped here and closes just the list. With it closed, the
        // event is left to the dialog.
        if (isChoosing) event.preventDefault()
        setIsChoosing(false)
      }}
      flush
      title="Forward message"
      description={
        <span className="sr-only">
          Forward to one channel, or to people and DMs, which are combined into one conversation.
        </span>
      }
      footer={
        <>
          <Button
            icon={isCopied ? <Check className="text-success" /> : <LinkIcon />}
            disabled={!link}
            onClick={() => link && copy(linkOrigin() + link)}
            className="mr-auto"
          >
            {isCopied ? 'Copied' : 'Copy link'}
          </Button>
          <Button onClick={onClose}>Cancel</Button>
          <Button
            variant="primary"
            icon={<Forward />}
            busy={running !== undefined}
            disabled={chosen.length === 0}
            onClick={() => void run('forward', submit, 'Failed to forward message')}
          >
            Forward
          </Button>
        </>
      }
    >
      <div className="flex flex-col gap-3 px-5 pt-1 pb-5">
        {failure && <FailureNote>{failure}</FailureNote>}
        <DestinationField
          chosen={chosen}
          onChange={setChosen}
          isOpen={isChoosing}
          onOpenChange={setIsChoosing}
          orgUsers={orgUsers}
          currentUserId={currentUserId}
        />
        <TextArea
          aria-label="Add a note"
          placeholder="Add a note (optional)"
          rows={3}
          value={note}
          onChange={({ target }) => setNote(target.value)}
          className="min-h-18"
        />
        <MessageQuote message={message} orgUsers={orgUsers} />
      </div>
    </Dialog>
  )
}
