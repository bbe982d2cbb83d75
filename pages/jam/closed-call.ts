/** How the call of this window has ended. A reload still knows it, and doesn't join again. */
import { isRecord } from '@/core/json-record'

export interface ClosedCall {
  kind: 'ended' | 'left'
  title: string
  description: string
}

const KEY = 'orvelJamClosed'

const entry = (): Record<string, unknown> => (isRecord(history.state) ? history.state : {})

export function readClosedCall(): ClosedCall | null {
  const { [KEY]: closed } = entry()
  return isRecord(closed) ? { kind: 'ended', title: 'Jam ended', description: '', ...closed } : null
}

/** Null forgets it. */
export function writeClosedCall(closed: ClosedCall | null): void {
  const { [KEY]: _, ...others } = entry()
  history.replaceState(closed ? { ...others, [KEY]: closed } : others, '')
}
