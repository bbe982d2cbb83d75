import type { MouseEvent } from 'react'

/**
 * For a list (`onClickCapture`) whose rows move when something is done to one of them: the second press of a double
 * click must not hit what is there then.
 */
export const skipSecondPress = (event: MouseEvent): void => {
  if (event.detail > 1) event.stopPropagation()
}
