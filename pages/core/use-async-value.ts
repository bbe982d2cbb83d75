import { useEffect, useState } from 'react'
import { messageOf } from './message-of'

interface AsyncValue<Value> {
  value?: Value
  error?: string
}

/**
 * For what is only loaded and shown. Empty while the loader runs; `loader` is the same function at each render.
 */
export function useAsyncValue<Input, Value>(
  input: Input,
  loader: (input: Input) => Promise<Value>,
  /** What a failure says that has no message. */
  otherwise = "Couldn't open this file",
): AsyncValue<Value> {
  const [shown, setShown] = useState<AsyncValue<Value> & { input: Input }>()
  useEffect(() => {
    let isCurrent = true
    loader(input).then(
      (value) => isCurrent && setShown({ input, value }),
      (failure: unknown) => isCurrent && setShown({ input, error: messageOf(failure, otherwise) }),
    )
    return () => {
      isCurrent = false
    }
  }, [input, loader, otherwise])
  return shown && shown.input === input ? shown : {}
}
