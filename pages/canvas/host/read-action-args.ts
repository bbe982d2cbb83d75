/** What canvases last asked for, so that a shared copy shows the same data. Kept for as long as the page lives. */

type Args = Record<string, unknown>

const known = new Map<string, Map<string, Args>>()

const keyOf = (canvasId: string, version: number): string => `${canvasId}:${version}`

export function recordReadActionArgs(canvasId: string, version: number, action: string, args: Args): void {
  const key = keyOf(canvasId, version)
  known.set(key, (known.get(key) ?? new Map<string, Args>()).set(action, args))
}

export const readActionArgsOf = (canvasId: string, version: number): Record<string, Args> =>
  Object.fromEntries(known.get(keyOf(canvasId, version)) ?? [])
