import { Popover } from 'radix-ui'
import { emojiPickerPopoverClass, LazyEmojiPicker } from '@/ui/emoji-picker'

export interface EmojiPlace {
  /** The button that opened it. */
  anchor: HTMLElement
  /** The edge of the button that it shares. */
  align: 'start' | 'end'
}

interface ComposerEmojiPickerProps extends EmojiPlace {
  onPick: (emoji: string) => void
  /** `byKey` when the user goes on writing. */
  onClose: (byKey: boolean) => void
}

/** At the button, but above all that one is writing. */
function placeAbove(anchor: HTMLElement): DOMRect {
  const { x, width, bottom } = anchor.getBoundingClientRect()
  const { y } = anchor.closest('[data-composer]')!.getBoundingClientRect()
  return new DOMRect(x, y, width, bottom - y)
}

export function ComposerEmojiPicker({ anchor, align, onPick, onClose }: ComposerEmojiPickerProps) {
  return (
    <Popover.Root open onOpenChange={() => onClose(true)}>
      <Popover.Anchor virtualRef={{ current: { getBoundingClientRect: () => placeAbove(anchor) } }} />
      <Popover.Portal>
        <Popover.Content
          aria-label="Insert emoji"
          side="top"
          align={align}
          sideOffset={8}
          collisionPadding={8}
          onInteractOutside={(event) => {
            event.preventDefault()
            // The button closes it by itself.
            if (!anchor.contains(event.target as Node)) onClose(false)
          }}
          // The composer knows where the user was writing.
          onCloseAutoFocus={(event) => event.preventDefault()}
          className={`floating max-w-[calc(100vw-1rem)] ${emojiPickerPopoverClass}`}
        >
          <LazyEmojiPicker width={360} height={390} onEmojiClick={({ emoji }) => onPick(emoji)} />
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  )
}
