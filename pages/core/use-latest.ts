import { useCallback, useInsertionEffect, useRef } from 'react'

/** Answers the value of the latest render, for callbacks that outlive the render that made them. */
export function useLatest<Value>(value: Value): () => Value {
  const latest = useRef(value)
  useInsertionEffect(() => {
    latest.current = value
  })
  return useCallback(() => latest.current, [])
}

/** The same function for as long as the component stands, so that a callback may be written where it is given. */
export function useSteady<Args extends unknown[], Result>(
  callback: ((...args: Args) => Result) | undefined,
): ((...args: Args) => Result) | undefined {
  const latest = useLatest(callback)
  const steady = useCallback((...args: Args) => latest()!(...args), [latest])
  return callback && steady
}
