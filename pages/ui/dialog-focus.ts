import { type FormEvent, type MouseEvent, useCallback, useRef } from 'react'
import { shownPage } from '@/core/accounts/navigate-to'
import { focusedElement } from '@/core/waiting-keys'
import { editorInUse } from '@/core/writing-place'

const DOUBLE_CLICK_MS = 500

function focusPlace(place: HTMLElement | null = document.querySelector('main')): void {
  if (!place) return
  const isFocusable = place.hasAttribute('tabindex')
  // For this once: a page that takes the focus at each press would keep the keys from what scrolls in it.
  if (!isFocusable) place.tabIndex = -1
  place.focus()
  if (!isFocusable) place.addEventListener('blur', () => place.removeAttribute('tabindex'), { once: true })
}

/**
 * For whatever floats: what it has led to, or what somebody writes in by now, has the focus and not what opened it.
 * Whoever was writing as the pointer opened it writes on there.
 */
export function usePageFocus() {
  const openedOn = useRef('')
  const writtenIn = useRef<Element>(null)
  const ref = useCallback((content: HTMLElement | null) => {
    if (content) openedOn.current = shownPage()
  }, [])
  const noteOpen = (isOpen: boolean) => {
    if (isOpen) writtenIn.current = editorInUse()
  }
  const onInteractOutside = () => {
    writtenIn.current = null
  }
  const writeOn = (event: Event) => {
    const { current: editor } = writtenIn
    writtenIn.current = null
    if (event.defaultPrevented || document.activeElement !== document.body) return
    if (!(editor instanceof HTMLElement) || !editor.isConnected) return
    event.preventDefault()
    editor.focus({ preventScroll: true })
  }
  const onCloseAutoFocus = (event: Event) => {
    if (!editorInUse() && shownPage() === openedOn.current) {
      writeOn(event)
      return
    }
    event.preventDefault()
    // The page may have put it into a field of its own.
    if (document.activeElement === document.body) focusPlace()
  }
  return { ref, noteOpen, onInteractOutside, onCloseAutoFocus }
}

/** Of the list in which something was chosen last: it is gone, or going, when a dialog opens for the choice. */
let chooser: Element | null = null

export const noteChooser = (trigger: Element | null): void => {
  chooser = trigger
}

/** An entry of a menu or a list is gone with it: the button that opened it stands for it. */
function openerOf(focused: Element | null): Element | null {
  if (focused === document.body || focused?.closest('[role=listbox]')) return chooser
  const menu = focused?.closest('[role=menu]')
  return menu ? document.getElementById(menu.getAttribute('aria-labelledby') ?? '') : focused
}

/**
 * For the parts of a dialog that no trigger of its own opens: Radix gives the focus back only to such a trigger. The
 * focus starts in the field that is marked with `data-autofocus`, else in the first one.
 */
export function useDialogFocus(focusesFields = true, isForm = false) {
  const opener = useRef<Element>(null)
  /** Where the opener stands, which may be gone by then: the last row of a list, or the button in place of a first one. */
  const place = useRef<HTMLElement>(null)
  const openedAt = useRef(0)
  const isWrittenIn = useRef(false)
  const page = usePageFocus()
  return {
    veil: {
      /** Otherwise a press beside the dialog takes the focus out of its fields. */
      onMouseDown: (event: MouseEvent) => {
        if (event.target === event.currentTarget) event.preventDefault()
      },
    },
    content: {
      ref: page.ref,
      onOpenAutoFocus: (event: Event) => {
        opener.current = openerOf(focusedElement())
        place.current = opener.current?.closest<HTMLElement>('[role$=dialog], aside, main') ?? null
        openedAt.current = event.timeStamp
        isWrittenIn.current = false
        const dialog = event.currentTarget
        if (!(dialog instanceof HTMLElement)) return
        const marked = dialog.querySelector<HTMLElement>('[data-autofocus]')
        if (focusesFields && !marked) return
        event.preventDefault()
        const target = marked ?? dialog
        target.focus()
      },
      onCloseAutoFocus: (event: Event) => {
        page.onCloseAutoFocus(event)
        event.preventDefault()
        // What the dialog led to may have taken the focus meanwhile.
        if (document.activeElement !== document.body) return
        if (opener.current instanceof HTMLElement) opener.current.focus()
        if (document.activeElement === document.body)
          focusPlace(place.current?.isConnected ? place.current : undefined)
      },
      onInput: ({ target }: FormEvent) => {
        isWrittenIn.current ||= isForm || (target as Element).closest('form') !== null
      },
      /** What has buttons of its own closes when it was sent. A form in it stays. */
      onSubmit: () => {
        isWrittenIn.current &&= isForm
      },
      /**
       * The second press of a double click on what opened the dialog lands beside it, and must not close it. Nor does a
       * slip of the hand throw away what somebody has written. A field that keeps its text when it is left gets to.
       */
      onPointerDownOutside: (event: CustomEvent<{ originalEvent: PointerEvent }>) => {
        const isSecondPress = event.detail.originalEvent.timeStamp - openedAt.current < DOUBLE_CLICK_MS
        if (isSecondPress || isWrittenIn.current) event.preventDefault()
        else if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
      },
    },
  }
}
