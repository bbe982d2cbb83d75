import { useEffect, useRef } from 'react'
import { useLatest } from './use-latest'

/** Called when the value has become another one; not for the one that a component begins with. */
export function useChange<Value>(value: Value, onChange: (value: Value) => unknown): void {
  const seen = useRef(value)
  const latest = useLatest(onChange)
  useEffect(() => {
    if (seen.current === value) return
    seen.current = value
    void latest()(value)
  }, [value, latest])
}
