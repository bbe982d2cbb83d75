import { type ReactNode, useState } from 'react'
import { createPortal } from 'react-dom'

/**
 * For what is drawn once and then moves from place to place on the page: its elements stay the same ones, so pictures,
 * diagrams and what the user has folded stay as they are. Answers the place to draw, which never changes, and the
 * content, which is to be drawn too, anywhere.
 */
export function useMovingPlace(content: ReactNode): { place: ReactNode; content: ReactNode } {
  const [{ holder, place }] = useState(() => {
    const holder = document.createElement('div')
    holder.style.display = 'contents'
    return { holder, place: <div className="contents" ref={(element) => element?.append(holder)} /> }
  })
  return { place, content: createPortal(content, holder) }
}
