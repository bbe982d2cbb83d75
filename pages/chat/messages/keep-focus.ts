import type { MouseEvent } from 'react'

/** For a press that asks for nothing more: whoever reacts while writing writes on, and a space doesn't react again. */
export const keepFocus = (event: MouseEvent): void => event.preventDefault()
