/** What can be done with one message, floating over its row. */
import { Forward, MessagesSquare, Pencil, SmilePlus } from 'lucide-react'
import { type ComponentProps, useRef, useState } from 'react'
import { CopyIconButton } from '@/ui/copy-snippet'
import { emojiPickerPopoverClass, LazyEmojiPicker } from '@/ui/emoji-picker'
import { IconButton } from '@/ui/icon-button'
import { Popover } from '@/ui/popover'
import { useRowButton } from '@/ui/row-list'
import { keepFocus } from './keep-focus'
import { MessageHoverToolbar, ToolbarDivider } from './message-hover-toolbar'

/**
 * The default for `quickEmojis`; another set, such as the exported one below, has to be passed in.
 */
const PEOPLE_REACTIONS: readonly string[] = ['🙌', '❤️', '👀']
export const AGENT_REACTIONS: readonly string[] = ['👍', '👎']

interface MessageActionBarProps {
  /** The pointer or the focus has been in the row. */
  isAwake: boolean
  /** The row is being used by keys. */
  hasKeyFocus?: boolean
  /**
   * Gets quick and picked emojis alike; whether one is added or taken back is for the owner to
   * decide.
   */
  onToggleReaction: (emoji: string) => void
  quickEmojis?: readonly string[]
  /** The text to copy. Without it nothing can be copied, and so with the other actions. */
  copyText?: (() => string) | undefined
  onStartDiscussion?: (() => void) | undefined
  onForward?: (() => void) | undefined
  onEdit?: (() => void) | undefined
  /** For rows whose tint stops short of the list's edges. */
  isInset?: boolean
}

/**
 * The caller's props are spread last, so they can override the size and the tooltip's side.
 */
const Action = (props: ComponentProps<typeof IconButton>) => (
  <IconButton size="sm" tooltipSide="top" {...props} />
)

/**
 * The row's props come before the handlers, which therefore win over any of the same name.
 * Preventing the press leaves the focus where it was, while the click still arrives.
 */
const QuickReaction = ({ emoji, onClick }: { emoji: string; onClick: () => void }) => (
  <button
    type="button"
    title={`React with ${emoji}`}
    {...useRowButton()}
    onMouseDown={keepFocus}
    onClick={onClick}
    className="size-6 rounded-md text-base hover:bg-hover"
  >
    {emoji}
  </button>
)

/**
 * Reactions are offered in any case, while each other action depends on its handler. The one state
 * kept here is whether the emoji picker is open, and it also pins the toolbar: the pointer leaves
 * the row on its way to the picker, whose trigger has to stay meanwhile.
 */
export function MessageActionBar({
  isAwake,
  hasKeyFocus = false,
  onToggleReaction,
  quickEmojis = PEOPLE_REACTIONS,
  copyText,
  onStartDiscussion,
  onForward,
  onEdit,
  isInset = false,
}: MessageActionBarProps) {
  const [isPicking, setIsPicking] = useState(false)
  // Spans just the quick reactions, so that the popover's neighbour doesn't take in copying,
  // forwarding or editing.
  const quickReactions = useRef<HTMLSpanElement>(null)
  return (
    <MessageHoverToolbar
      isAwake={isAwake}
      pinnedOpen={isPicking || hasKeyFocus}
      className={isInset ? 'right-5' : undefined}
    >
      <span ref={quickReactions} className="flex gap-0.5">
        {quickEmojis.map((emoji) => (
          <QuickReaction key={emoji} emoji={emoji} onClick={() => onToggleReaction(emoji)} />
        ))}
      </span>
      <ToolbarDivider />
      <Popover
        label="Reactions"
        side="top"
        align="end"
        sideOffset={8}
        open={isPicking}
        onOpenChange={setIsPicking}
        // Whoever picks there may want another one.
        neighbour={quickReactions}
        trigger={
          <Action label="More reactions" onMouseDown={keepFocus}>
            <SmilePlus />
          </Action>
        }
        className={`w-auto p-0 ${emojiPickerPopoverClass}`}
      >
        <LazyEmojiPicker
          width={360}
          height={390}
          onEmojiClick={({ emoji }) => {
            onToggleReaction(emoji)
            // A pick in the full picker closes it. The quick reactions leave `isPicking` alone, so
            // pressing one doesn't close the picker from here.
            setIsPicking(false)
          }}
        />
      </Popover>
      {copyText && (
        <>
          <ToolbarDivider />
          <CopyIconButton size="sm" tooltipSide="top" label="Copy message" text={copyText} />
        </>
      )}
      {onStartDiscussion && (
        <Action label="Discuss this message" tooltip="Discuss with your team" onClick={onStartDiscussion}>
          <MessagesSquare />
        </Action>
      )}
      {onForward && (
        <>
          <ToolbarDivider />
          <Action label="Forward message" onClick={onForward}>
            <Forward />
          </Action>
        </>
      )}
      {onEdit && (
        <>
          <ToolbarDivider />
          <Action label="Edit message" onClick={onEdit}>
            <Pencil />
          </Action>
        </>
      )}
    </MessageHoverToolbar>
  )
}
