/** Records as the pages know them are cut from what the service stores. */

export function omit<Full extends object, Name extends keyof Full>(
  record: Full,
  ...names: Name[]
): Omit<Full, Name> {
  const copy = { ...record }
  for (const name of names) delete copy[name]
  return copy
}

export const pick = <Full extends object, Name extends keyof Full>(
  record: Full,
  ...names: Name[]
): Pick<Full, Name> =>
  Object.fromEntries(names.map((name) => [name, record[name]])) as unknown as Pick<Full, Name>

/** Of anything else, none. */
export const record = (value: unknown): Readonly<Record<string, unknown>> =>
  typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {}
