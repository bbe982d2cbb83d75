/** Changes of a cached list by the ids of its entries, for `queryClient.patch`. */
import type { DataChange } from './query-engine'

type Entry = { id: string }

/** A known entry stays as it is, a new one comes first. */
export const addEntry =
  <Item extends Entry>(item: Item): DataChange<Item[]> =>
  (list) =>
    list.some(({ id }) => id === item.id) ? list : [item, ...list]

/** A known entry keeps its place and gets the members; an unknown one changes nothing. */
export const changeEntry =
  <Item extends Entry>(id: string, members: Partial<Item>): DataChange<Item[]> =>
  (list) => {
    const at = list.findIndex((item) => item.id === id)
    return at < 0 ? list : list.with(at, { ...list[at]!, ...members })
  }

/** A known entry is replaced, a new one comes first. */
export const putEntry =
  <Item extends Entry>(item: Item): DataChange<Item[]> =>
  (list) => {
    const at = list.findIndex(({ id }) => id === item.id)
    return at < 0 ? [item, ...list] : list.with(at, item)
  }

export const removeEntry =
  <Item extends Entry>(id: string): DataChange<Item[]> =>
  (list) =>
    list.some((item) => item.id === id) ? list.filter((item) => item.id !== id) : list
