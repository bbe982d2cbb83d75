import { type FocusEvent, useEffect, useRef } from 'react'

/** These give the focus back when they close. */
const LAYERS = '[role="dialog"], [role="alertdialog"], [role="menu"]'

/**
 * For an element whose content may go away with the focus in it, and leave who works by keyboard nowhere: `goOn` then
 * focuses what is next. The element takes the handlers.
 */
export function useKeptFocus(goOn: () => void) {
  const hasFocus = useRef(false)
  useEffect(() => {
    // React tells of no blur while it takes elements away.
    if (hasFocus.current && document.activeElement === document.body) goOn()
  })
  return {
    onFocus: () => {
      hasFocus.current = true
    },
    onBlur: ({ currentTarget, relatedTarget }: FocusEvent) => {
      const layer = relatedTarget instanceof Element ? relatedTarget.closest(LAYERS) : null
      hasFocus.current = layer !== null && !layer.contains(currentTarget)
    },
  }
}
