import { type DragEvent as ReactDragEvent, type RefObject, useEffect, useState } from 'react'
import { useLatest } from '@/core/use-latest'
import { isComposerDrag } from './drops'

interface DropOptions {
  /** Takes the drops in place of the composer. */
  zone: RefObject<HTMLElement | null> | undefined
  isDisabled: boolean
  onDrop: (transfer: DataTransfer) => void
}

const isWithin = (place: Element, other: EventTarget | null): boolean =>
  other instanceof Node && place.contains(other)

/** Answers whether a drop would be taken here. */
function acceptDrag(event: DragEvent | ReactDragEvent, isDisabled: boolean): boolean {
  if (!event.dataTransfer || !isComposerDrag(event.dataTransfer)) return false
  event.preventDefault()
  if (!isDisabled) event.dataTransfer.dropEffect = 'copy'
  return !isDisabled
}

/** Answers over which element something is held that can be dropped, and the listeners of the composer's box. */
export function useDrops({ zone, isDisabled, onDrop }: DropOptions) {
  const [heldOver, setHeldOver] = useState<HTMLElement | null>(null)
  const drop = useLatest(onDrop)

  useEffect(() => {
    const place = zone?.current
    if (!place) return undefined
    const listening = new AbortController()
    const { signal } = listening
    const clear = () => setHeldOver(null)
    const over = (event: DragEvent) => acceptDrag(event, isDisabled) && setHeldOver(place)
    place.addEventListener('dragover', over, { signal })
    place.addEventListener('dragleave', (event) => !isWithin(place, event.relatedTarget) && clear(), {
      signal,
    })
    const take = (event: DragEvent) => {
      if (!event.dataTransfer || !isComposerDrag(event.dataTransfer)) return
      event.preventDefault()
      clear()
      drop()(event.dataTransfer)
    }
    place.addEventListener('drop', take, { signal })
    window.addEventListener('dragend', clear, { signal })
    return () => {
      listening.abort()
      clear()
    }
  }, [zone, isDisabled, drop])

  const boxListeners = zone
    ? {}
    : {
        onDragOver: (event: ReactDragEvent<HTMLElement>) => {
          if (acceptDrag(event, isDisabled)) setHeldOver(event.currentTarget)
        },
        onDragLeave: (event: ReactDragEvent) => {
          event.preventDefault()
          if (!isWithin(event.currentTarget, event.relatedTarget)) setHeldOver(null)
        },
        onDrop: (event: ReactDragEvent) => {
          event.preventDefault()
          setHeldOver(null)
          onDrop(event.dataTransfer)
        },
      }
  return { heldOver, boxListeners }
}
