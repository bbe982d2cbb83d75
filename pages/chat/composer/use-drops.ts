/*
 * Lets things be dropped on an element and reports when something fitting is held over it. Each
 * event passes through one check of what is carried; dragover then marks the zone, and leaving,
 * dropping or the end of the drag clears the mark. The listeners are set anew when the zone or
 * isDisabled changes, while the newest onDrop is fetched at the moment of the drop.
 */
import { type RefObject, useEffect, useState } from 'react'
import { useLatest } from '@/core/use-latest'
import { isComposerDrag } from './drops'

interface DropOptions {
  zone: RefObject<HTMLElement | null>
  isDisabled: boolean
  onDrop: (transfer: DataTransfer) => void
}

/** Answers the zone while something is held over it that can be dropped there. */
export function useDrops({ zone, isDisabled, onDrop }: DropOptions): HTMLElement | null {
  const [heldOver, setHeldOver] = useState<HTMLElement | null>(null)
  const drop = useLatest(onDrop)

  useEffect(() => {
    // The zone must be mounted by the time the effect runs.
    const place = zone.current!
    const listening = new AbortController()
    const { signal } = listening
    const clear = () => setHeldOver(null)
    const accept = (event: DragEvent): DataTransfer | null => {
      const { dataTransfer } = event
      if (!dataTransfer || !isComposerDrag(dataTransfer)) return null
      // Without this the browser refuses the drop or opens the file itself. It comes before
      // isDisabled is asked, so a disabled composer doesn't lose the page to a dropped file
      // either.
      event.preventDefault()
      return dataTransfer
    }
    const over = (event: DragEvent) => {
      const transfer = accept(event)
      if (!transfer || isDisabled) return
      transfer.dropEffect = 'copy'
      setHeldOver(place)
    }
    const leave = ({ relatedTarget }: DragEvent) => {
      // The event also bubbles up from children. Moving on to another element inside the zone is
      // no leaving; going out of the window gives null, which clears.
      if (!place.contains(relatedTarget as Node | null)) clear()
    }
    const take = (event: DragEvent) => {
      const transfer = accept(event)
      if (!transfer) return
      clear()
      if (!isDisabled) drop()(transfer)
    }
    place.addEventListener('dragover', over, { signal })
    place.addEventListener('dragleave', leave, { signal })
    place.addEventListener('drop', take, { signal })
    window.addEventListener('dragend', clear, { signal })
    return () => {
      listening.abort()
      clear()
    }
  }, [zone, isDisabled, drop])
  return heldOver
}
