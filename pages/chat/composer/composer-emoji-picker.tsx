import { useEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { useThemeMode } from '@/core/theme/theme-mode'
import { useLatest } from '@/core/use-latest'
import {
  emojiPickerCssVars,
  emojiPickerPopoverClass,
  emojiPickerTheme,
  LazyEmojiPicker,
} from '@/ui/emoji-picker'

const WIDTH = 360
const HEIGHT = 390
const GAP = 8

export interface EmojiPlace {
  /** The button that opened it. */
  anchor: HTMLElement
  /** The edge of the button that it shares. */
  align: 'left' | 'right'
}

interface ComposerEmojiPickerProps extends EmojiPlace {
  onPick: (emoji: string) => void
  /** `byKey` when the user goes on writing. */
  onClose: (byKey: boolean) => void
}

/** Above the button where there is room, else below it, and always inside the window. */
function placeAt({ anchor, align }: EmojiPlace) {
  const { top, bottom, left, right } = anchor.getBoundingClientRect()
  const above = top - HEIGHT - GAP
  const start = align === 'left' ? left : right - WIDTH
  return {
    top: above > GAP ? above : bottom + GAP,
    left: Math.max(GAP, Math.min(start, window.innerWidth - WIDTH - GAP)),
  }
}

export function ComposerEmojiPicker({ anchor, align, onPick, onClose }: ComposerEmojiPickerProps) {
  const { resolvedTheme } = useThemeMode()
  const box = useRef<HTMLDivElement>(null)
  const close = useLatest(onClose)
  useEffect(() => {
    const listening = new AbortController()
    const { signal } = listening
    document.addEventListener(
      'mousedown',
      ({ target }) => {
        if (target instanceof Node && !box.current?.contains(target) && !anchor.contains(target))
          close()(false)
      },
      { signal },
    )
    document.addEventListener(
      'keydown',
      (event) => {
        if (event.key !== 'Escape' || event.isComposing) return
        event.preventDefault()
        event.stopPropagation()
        close()(true)
      },
      { signal, capture: true },
    )
    return () => listening.abort()
  }, [anchor, close])
  return createPortal(
    <div
      ref={box}
      // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- a dialog element closes in other ways
      role="dialog"
      aria-label="Insert emoji"
      style={placeAt({ anchor, align })}
      className={`floating fixed max-w-[calc(100vw-1rem)] ${emojiPickerPopoverClass}`}
    >
      <LazyEmojiPicker
        width={WIDTH}
        height={HEIGHT}
        theme={emojiPickerTheme(resolvedTheme)}
        style={emojiPickerCssVars}
        previewConfig={{ showPreview: false }}
        searchPlaceHolder="Search emoji..."
        onEmojiClick={({ emoji }) => onPick(emoji)}
      />
    </div>,
    document.body,
  )
}
