import { act, createEvent, fireEvent, screen } from '@testing-library/react'

/** Presses beside the open dialog. Unless it is late, that may be the second press of a double click. */
export async function pressBeside({ isLate }: { isLate: boolean }) {
  const turn = () => new Promise((resolve) => setTimeout(resolve))
  await turn() // from then on the dialog hears of presses beside it
  const veil = screen.getByRole('dialog').parentElement!
  const press = createEvent.pointerDown(veil)
  if (isLate) Object.defineProperty(press, 'timeStamp', { value: Infinity })
  fireEvent(veil, press)
  fireEvent.click(veil)
  await act(turn) // it closes after the click
  return veil
}
