import { type Context, useContext } from 'react'

/** What a provider above hands down; `misuse` is the error of a screen that stands outside of it. */
export function useProvided<Value>(context: Context<Value | null>, misuse: string): Value {
  const value = useContext(context)
  if (value === null) throw new Error(misuse)
  return value
}
