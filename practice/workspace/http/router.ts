import type { Call } from './call'

export interface Route {
  readonly call: Call
  readonly params: Readonly<Record<string, string>>
}

/** 0 for a fixed segment, 1 for a parameter, 2 for the rest of the path: what outranks what at one place. */
const rank = (segment: string): string =>
  segment.startsWith(':') ? '1' : segment.startsWith('*') ? '2' : '0'

/** Finds the call for a method and a path. The path is split before it is decoded, so %2F stays in a segment. */
export function createRouter(calls: readonly Call[]) {
  const table = calls
    .map((call) => ({ call, pattern: call.path.split('/').slice(1) }))
    .map((entry) => ({ ...entry, ranks: entry.pattern.map(rank).join('') }))
    .sort((a, b) => (a.ranks < b.ranks ? -1 : a.ranks > b.ranks ? 1 : 0))

  return (method: string, path: string): Route | null => {
    const segments = path.split('/').slice(1).map(decodeURIComponent)
    for (const { call, pattern } of table) {
      const params = call.method === method && matchSegments(pattern, segments)
      if (params) return { call, params }
    }
    return null
  }
}

function matchSegments(pattern: string[], segments: string[]): Record<string, string> | null {
  const params: Record<string, string> = {}
  for (const [place, expected] of pattern.entries()) {
    const found = segments[place]
    if (!found) return null
    if (expected.startsWith('*')) {
      params[expected.slice(1)] = segments.slice(place).join('/')
      return params
    }
    if (expected.startsWith(':')) params[expected.slice(1)] = found
    else if (expected !== found) return null
  }
  return pattern.length === segments.length ? params : null
}
