import { useState } from 'react'

let lastId = 0

/** What shows for a moment each, in the order in which it came; and how to show one more. */
export function useFleeting<Item extends object>(lifetimeMs: number) {
  const [shown, setShown] = useState<readonly (Item & { id: string })[]>([])
  const [show] = useState(() => (item: Item) => {
    lastId += 1
    const id = String(lastId)
    setShown((all) => [...all, { ...item, id }])
    setTimeout(() => setShown((all) => all.filter((one) => one.id !== id)), lifetimeMs)
  })
  return [shown, show] as const
}
