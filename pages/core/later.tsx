import { type ComponentType, lazy, useState } from 'react'

const expected = new Set<() => Promise<unknown>>()

/**
 * A component that isn't part of the page's start: its code comes with `fetchExpected`, or when it is first drawn.
 * What has come draws at once. `lazy` alone would show the place empty first, and for a third of a second.
 * Where nobody can open it, it isn't expected.
 */
export function later<Name extends string, Props extends object>(
  load: () => Promise<Record<Name, ComponentType<Props>>>,
  name: Name,
  isExpected = true,
): ComponentType<Props> & { fetch: () => Promise<unknown> } {
  let fetched: ComponentType<Props> | undefined
  const fetch = async () => {
    try {
      fetched = (await load())[name]
    } catch (error) {
      // A `lazy` component remembers its failure for good.
      addEventListener('online', () => (Fetching = lazy(fetch)), { once: true })
      throw error
    }
    return { default: fetched }
  }
  if (isExpected) expected.add(fetch)
  let Fetching = lazy(fetch)
  function Later(props: Props) {
    const [Part] = useState<ComponentType<Props>>(() => fetched ?? Fetching)
    return <Part {...props} />
  }
  return Object.assign(Later, { fetch })
}

export const fetchExpected = (): Promise<unknown> => Promise.all([...expected].map((fetch) => fetch()))
