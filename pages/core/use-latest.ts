import { useCallback, useInsertionEffect, useRef } from 'react'

/** Answers the value of the latest render, for callbacks that outlive the render that made them. */
export function useLatest<Value>(value: Value): () => Value {
  const latest = useRef(value)
  useInsertionEffect(() => {
    latest.current = value
  })
  return useCallback(() => latest.current, [])
}
