/*
 * Puts the application's query cache and TanStack's through the same work and compares their
 * times. Both are wrapped in one small interface, so a single routine drives either of them. Each
 * run makes a new client, so it starts with an empty cache.
 */
import { QueryClient } from '@tanstack/query-core'
import { AtomRegistry } from 'effect/reactivity'
import { QueryCache } from '@/core/query/query-engine'
import { medianRatio } from './ratio'

const WORKSPACES = 10
/**
 * Key 1234 becomes projects, w4, p1234, threads; each of the ten workspaces gets 1,000 keys.
 */
const keys = Array.from({ length: 10_000 }, (_, n) => ['projects', `w${n % WORKSPACES}`, `p${n}`, 'threads'])
/**
 * Answers at once with the key itself, so that the time measured is the cache's and not the
 * loading's.
 */
const queryFn = ({ queryKey }: { queryKey: readonly unknown[] }) => Promise.resolve(queryKey)

interface Client {
  fetch: (queryKey: string[]) => Promise<unknown>
  invalidate: (prefix: string[]) => Promise<unknown>
  read: (queryKey: string[]) => unknown
}

function ownClient(): Client {
  const cache = new QueryCache(AtomRegistry.make(), () => Promise.reject(new Error('No effects here.')))
  return {
    fetch: (queryKey) => cache.ensure({ queryKey, queryFn }),
    invalidate: (prefix) => cache.invalidate(prefix),
    read: (queryKey) => cache.getData(queryKey),
  }
}

function referenceClient(): Client {
  const client = new QueryClient()
  return {
    fetch: (queryKey) => client.fetchQuery({ queryKey, queryFn }),
    invalidate: (queryKey) => client.invalidateQueries({ queryKey }),
    read: (queryKey) => client.getQueryData(queryKey),
  }
}

/** Each key is fetched, fetched by two at once, invalidated with its workspace and read. */
async function work({ fetch, invalidate, read }: Client) {
  await Promise.all(keys.map(fetch))
  await Promise.all(keys.flatMap((key) => [fetch(key), fetch(key)]))
  // A prefix of two parts covers the 1,000 longer keys of its workspace. Invalidating must not
  // drop their data, which the check below relies on.
  for (let n = 0; n < WORKSPACES; n++) await invalidate(['projects', `w${n}`])
  if (keys.some((key) => read(key) === undefined)) throw new Error('A query has lost its data.')
}

/** The time that the query cache takes, measured by that of a well-known one for the same work. */
export const queryCacheRatio = (): Promise<number> =>
  medianRatio(
    () => work(ownClient()),
    () => work(referenceClient()),
  )
