/** Works something out once for each record, as long as that lives. For records that never change. */
export function remember<Item extends object, Value>(workOut: (item: Item) => Value): (item: Item) => Value {
  const known = new WeakMap<Item, { value: Value }>()
  return (item) => {
    const found = known.get(item)
    if (found) return found.value
    const value = workOut(item)
    known.set(item, { value })
    return value
  }
}
