/*
 * Draws an emoji panel into the document body and keeps it beside the button that opened it. One
 * function, `place`, computes the position from the button's current rectangle and the last
 * measured panel size; it runs on mount and whenever the panel resizes, the window resizes or
 * something scrolls. Picking only reports the emoji, and closing is left to the parent through
 * `onClose`.
 */
import { type RefObject, useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { useThemeMode } from '@/core/theme/theme-mode'
import {
  emojiPickerCssVars,
  emojiPickerPopoverClass,
  emojiPickerTheme,
  LazyEmojiPicker,
} from '@/ui/emoji-picker'

/**
 * Sizes the picker, and also stands in for its measured size until the observer first reports.
 */
const PANEL = { width: 360, height: 390 }
const GAP = 8

type Size = typeof PANEL
type Button = Pick<DOMRect, 'top' | 'bottom' | 'right'>

/** Above the button where there is room, its right edge at the button's, and within the window. */
function pickerPosition({ top, bottom, right }: Button, size: Size, windowWidth: number) {
  // With a button top of 500 this is 500 - 390 - 8 = 102, so the panel goes above; with 400 it is
  // 2, not more than the gap, so it goes below.
  const above = top - size.height - GAP
  return {
    top: above > GAP ? above : bottom + GAP,
    left: Math.min(Math.max(right - size.width, GAP), windowWidth - size.width - GAP),
  }
}

interface ReactionPickerProps {
  button: RefObject<HTMLElement | null>
  /** Whoever picks there may want another one. */
  neighbour: RefObject<HTMLElement | null>
  onPick: (emoji: string) => void
  onClose: () => void
}

/** Every emoji, over all that the window shows. */
export function ReactionPicker({ button, neighbour, onPick, onClose }: ReactionPickerProps) {
  const { resolvedTheme } = useThemeMode()
  const panel = useRef<HTMLDivElement>(null)
  // A ref, because a new size matters only through the position that `place` then sets.
  const size = useRef(PANEL)
  const [position, setPosition] = useState({ top: 0, left: 0 })
  const place = useCallback(() => {
    if (button.current)
      setPosition(pickerPosition(button.current.getBoundingClientRect(), size.current, window.innerWidth))
  }, [button])

  // The cleanup of a layout effect runs before the panel leaves the document, so focus can still
  // be found inside it and handed back. Focus that has already gone elsewhere is left alone.
  useLayoutEffect(() => {
    const element = panel.current!
    const opener = button.current
    return () => {
      if (element.contains(document.activeElement)) opener?.focus({ preventScroll: true })
    }
  }, [button])

  useLayoutEffect(() => {
    place()
    const observer = new ResizeObserver(() => {
      const { width, height } = panel.current!.getBoundingClientRect()
      // An empty measurement is ignored, keeping the last usable size.
      if (width > 0 && height > 0) size.current = { width, height }
      place()
    })
    observer.observe(panel.current!)
    return () => observer.disconnect()
  }, [place])

  useEffect(() => {
    const listening = new AbortController()
    const { signal } = listening
    window.addEventListener('resize', place, { signal })
    // Scroll events of inner containers do not bubble; capturing catches them at the document.
    document.addEventListener('scroll', place, { signal, capture: true })
    document.addEventListener(
      'mousedown',
      ({ target }) => {
        const isInside = [panel, button, neighbour].some(({ current }) => current?.contains(target as Node))
        if (!isInside) onClose()
      },
      { signal },
    )
    // An Escape pressed during input-method composition does not close the panel.
    document.addEventListener(
      'keydown',
      ({ key, isComposing }) => key === 'Escape' && !isComposing && onClose(),
      { signal },
    )
    return () => listening.abort()
  }, [place, button, neighbour, onClose])

  return createPortal(
    <div
      ref={panel}
      style={{ ...position, width: PANEL.width, zIndex: 9999 }}
      className={`fixed ${emojiPickerPopoverClass}`}
    >
      <LazyEmojiPicker
        key={resolvedTheme}
        width="100%"
        height={PANEL.height}
        theme={emojiPickerTheme(resolvedTheme)}
        style={emojiPickerCssVars}
        searchPlaceholder="Search emoji..."
        previewConfig={{ showPreview: false }}
        onEmojiClick={({ emoji }) => onPick(emoji)}
      />
    </div>,
    document.body,
  )
}
