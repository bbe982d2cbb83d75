import { type ComponentType, lazy, type ReactNode, useEffect, useState } from 'react'
import { wait } from '@/core/wait'
import { useAwaitedField } from '@/core/waiting-keys'
import { MissingCode, type ServedVersion, servedVersion } from './missing-code'
import { Spinner } from './spinner'

const expected = new Set<() => Promise<unknown>>()

const RETRY_MS = 2000

interface LaterOptions<Props> {
  /** Not where nobody can open it. */
  isExpected?: boolean
  /** People call for it to write there. */
  hasField?: boolean
  /** Draws what is said as long as the code can't be fetched, where the component has no room of its own for it. */
  frame?: (notice: ReactNode, props: Props) => ReactNode
}

/**
 * A component that isn't part of the page's start: its code comes with `fetchExpected`, or when it is first drawn.
 * What has come draws at once. `lazy` alone would show the place empty first, and for a third of a second.
 * Code that can't be fetched is no error of the page: its place says so, and the component draws there once it has come.
 */
export function later<Name extends string, Props extends object>(
  load: () => Promise<Record<Name, ComponentType<Props>>>,
  name: Name,
  { isExpected = true, hasField = false, frame = (notice) => notice }: LaterOptions<Props> = {},
): ComponentType<Props> & { fetch: () => Promise<unknown> } {
  let fetched: ComponentType<Props> | undefined
  const fetch = async () => {
    fetched = (await load())[name]
    return { default: fetched }
  }
  if (isExpected) expected.add(fetch)

  /** A `lazy` component remembers for good what it was given first, so this may also stand where the line is back. */
  function Missing(props: Props) {
    const [Part, setPart] = useState(() => fetched)
    const [failure, setFailure] = useState<{ served: ServedVersion }>()
    useAwaitedField(hasField && !Part)
    useEffect(() => {
      let isShown = true
      const fetchAgain = async (): Promise<void> => {
        try {
          await fetch()
          setPart(() => fetched)
        } catch (error) {
          console.warn(`[pages] ${name} could not be fetched:`, error)
          const served = await servedVersion()
          setFailure({ served })
          await wait(RETRY_MS)
          if (isShown && served !== 'newer') await fetchAgain()
        }
      }
      if (!fetched) void fetchAgain()
      return () => {
        isShown = false
      }
    }, [])
    if (Part) return <Part {...props} />
    const notice = failure ? (
      <MissingCode {...failure} />
    ) : (
      <Spinner label="Loading" className="m-auto size-6 text-muted-foreground" />
    )
    return frame(notice, props)
  }
  const Fetching = lazy(() => fetch().catch(() => ({ default: Missing })))

  function Later(props: Props) {
    const [Part] = useState<ComponentType<Props>>(() => fetched ?? Fetching)
    return <Part {...props} />
  }
  return Object.assign(Later, { fetch })
}

/** For code that draws nothing: it comes with the rest, so that a newer version on the server can't take it away. */
export function expectCode<Code>(load: () => Promise<Code>): () => Promise<Code> {
  expected.add(load)
  return load
}

export const fetchExpected = (): Promise<unknown> => Promise.all([...expected].map((fetch) => fetch()))
