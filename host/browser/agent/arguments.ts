/** Agents send what they like: an argument of the wrong type counts as absent. */

export const str = (value: unknown): string | undefined =>
  (typeof value === 'string' && value.trim()) || undefined

export const num = (value: unknown): number | undefined =>
  typeof value === 'number' && Number.isFinite(value) ? value : undefined

export const bool = (value: unknown): boolean => value === true

export const clamp = (value: number, least: number, most: number): number =>
  Math.min(Math.max(value, least), most)

export interface Point {
  x: number
  y: number
}

export function pointXY(value: unknown): Point | undefined {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return undefined
  const [x, y] = [num((value as Partial<Point>).x), num((value as Partial<Point>).y)]
  return x === undefined || y === undefined ? undefined : { x, y }
}

/**
 * A pattern as agents write it: `/pattern/flags`, or a bare one, which ignores case. Throws the engine's own
 * message when it isn't one.
 */
export function readPattern(text: string): RegExp {
  const [, body, flags] = /^\/(.+)\/([gimsuy]*)$/s.exec(text) ?? []
  return body === undefined ? new RegExp(text, 'i') : new RegExp(body, flags)
}
