import { type MouseEvent, useRef } from 'react'

const DOUBLE_CLICK_MS = 500

/** For the parts of a dialog that no trigger of its own opens: Radix gives the focus back only to such a trigger. */
export function useDialogFocus(focusesFields = true) {
  const opener = useRef<Element>(null)
  const openedAt = useRef(0)
  return {
    veil: {
      /** Otherwise a press beside the dialog takes the focus out of its fields. */
      onMouseDown: (event: MouseEvent) => {
        if (event.target === event.currentTarget) event.preventDefault()
      },
    },
    content: {
      onOpenAutoFocus: (event: Event) => {
        opener.current = document.activeElement
        openedAt.current = event.timeStamp
        if (focusesFields) return
        event.preventDefault()
        if (event.currentTarget instanceof HTMLElement) event.currentTarget.focus()
      },
      onCloseAutoFocus: (event: Event) => {
        event.preventDefault()
        // What the dialog led to may have taken the focus meanwhile.
        const isFocusLost = document.activeElement === document.body
        if (isFocusLost && opener.current instanceof HTMLElement) opener.current.focus()
      },
      /** The second press of a double click on what opened the dialog lands beside it, and must not close it. */
      onPointerDownOutside: (event: CustomEvent<{ originalEvent: PointerEvent }>) => {
        if (event.detail.originalEvent.timeStamp - openedAt.current < DOUBLE_CLICK_MS) event.preventDefault()
      },
    },
  }
}
