import { useState } from 'react'

let lastId = 0

type Fleeting<Item> = Item & { id: string }

/**
 * What shows for a moment each, in the order in which it came; and how to show one more. Whatever there is no room for
 * never shows.
 */
export function useFleeting<Item extends object>(
  lifetimeMs: number,
  hasRoom: (shown: readonly Item[], item: Item) => boolean = () => true,
) {
  const [shown, setShown] = useState<readonly Fleeting<Item>[]>([])
  const [show] = useState(() => {
    let all: readonly Fleeting<Item>[] = []
    const change = (next: typeof all) => {
      all = next
      setShown(next)
    }
    return (item: Item) => {
      if (!hasRoom(all, item)) return
      lastId += 1
      const id = String(lastId)
      change([...all, { ...item, id }])
      setTimeout(() => change(all.filter((one) => one.id !== id)), lifetimeMs)
    }
  })
  return [shown, show] as const
}
