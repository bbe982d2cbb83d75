import { type ReactNode, useEffect, useState } from 'react'
import { createPortal } from 'react-dom'

/** What is selected on the page. An element that moves loses its selection, and this is told of it too late to forget. */
let selected: Pick<Selection, 'anchorNode' | 'anchorOffset' | 'focusNode' | 'focusOffset'> | null = null

const noteSelection = () => {
  const selection = document.getSelection()
  if (!selection || selection.isCollapsed) selected = null
  else {
    const { anchorNode, anchorOffset, focusNode, focusOffset } = selection
    selected = { anchorNode, anchorOffset, focusNode, focusOffset }
  }
}

function moveTo(place: HTMLElement, holder: HTMLElement): void {
  const held = selected
  place.append(holder)
  if (!held?.anchorNode || !held.focusNode) return
  if (holder.contains(held.anchorNode) && holder.contains(held.focusNode))
    document
      .getSelection()
      ?.setBaseAndExtent(held.anchorNode, held.anchorOffset, held.focusNode, held.focusOffset)
}

function movingPlace() {
  const holder = document.createElement('div')
  holder.style.display = 'contents'
  return {
    holder,
    place: <div className="contents" ref={(element) => (element ? moveTo(element, holder) : undefined)} />,
  }
}

/**
 * For what is drawn once and then moves from place to place on the page: its elements stay the same ones, so pictures,
 * diagrams, and what the user has folded or selected stay as they are. Answers the place to draw, which never changes,
 * and the content, which is to be drawn too, anywhere. `mayMove` until it has found its last place; what never may is
 * simply drawn there.
 */
export function useMovingPlace(
  content: ReactNode,
  mayMove: boolean,
): { place: ReactNode; content: ReactNode } {
  const [moving, setMoving] = useState(() => (mayMove ? movingPlace() : null))
  if (mayMove && !moving) setMoving(movingPlace())
  useEffect(() => {
    if (!mayMove) return undefined
    document.addEventListener('selectionchange', noteSelection)
    return () => document.removeEventListener('selectionchange', noteSelection)
  }, [mayMove])
  return moving
    ? { place: moving.place, content: createPortal(content, moving.holder) }
    : { place: content, content: null }
}
