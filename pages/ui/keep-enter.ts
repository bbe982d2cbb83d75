import type { KeyboardEvent } from 'react'

/** For buttons in a palette, which else opens its selected row on Enter, wherever the focus is. */
export const keepEnter = (event: KeyboardEvent): void => {
  if (event.key === 'Enter') event.stopPropagation()
}
