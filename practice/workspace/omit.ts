/** The record without what the service keeps to itself. */
export function omit<Full extends object, Name extends keyof Full>(
  record: Full,
  ...names: Name[]
): Omit<Full, Name> {
  const copy = { ...record }
  for (const name of names) delete copy[name]
  return copy
}
