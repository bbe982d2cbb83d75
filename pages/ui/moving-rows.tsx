import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { useSteadyPlaces } from './steady-area'

interface MovingRowsProps<Item> {
  items: readonly Item[]
  children: (item: Item) => ReactNode
}

/**
 * The rows of a list that news reorders: a row that comes to the front is moved alone. React would take each row that
 * it passes out of the document and put it in again, to be styled and laid out anew. In a `SteadyArea` rows keep their
 * places while somebody aims; one that has gone leaves its own free.
 */
export function MovingRows<Item extends { id: string }>({ items, children }: MovingRowsProps<Item>) {
  const list = useRef<HTMLDivElement>(null)
  const held = useSteadyPlaces(items)
  // Nobody has aimed at a list that was still empty.
  const places = held.length > 0 ? held : items
  const latest = new Map(items.map((item) => [item.id, item]))
  useLayoutEffect(() => {
    const rows = list.current!
    const focused = document.activeElement
    const rowOf = new Map(Array.from(rows.children, (row) => [(row as HTMLElement).dataset.id, row]))
    let next = rows.firstElementChild
    for (const { id } of places) {
      const row = rowOf.get(id)!
      if (row === next) next = next.nextElementSibling
      else if ('moveBefore' in rows) rows.moveBefore(row, next)
      // Not every browser can do that yet, and this one takes the focus away.
      else (rows as HTMLElement).insertBefore(row, next)
    }
    if (focused instanceof HTMLElement && focused !== document.activeElement) focused.focus()
  })
  return (
    <div ref={list} className="contents">
      {/* React is shown an order that stays. */}
      {places
        .toSorted((a, b) => (a.id < b.id ? -1 : 1))
        .map((item) => (
          <div key={item.id} data-id={item.id} className={latest.has(item.id) ? undefined : 'invisible'}>
            {children(latest.get(item.id) ?? item)}
          </div>
        ))}
    </div>
  )
}
