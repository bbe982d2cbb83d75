import { type Context, createContext, type ReactNode, useContext } from 'react'

/** What a provider above hands down; `misuse` is the error of a screen that stands outside of it. */
export function useProvided<Value>(context: Context<Value | null>, misuse: string): Value {
  const value = useContext(context)
  if (value === null) throw new Error(misuse)
  return value
}

/** A provider that hands down what a hook answers, with the hook by which screens below read it. */
export function provide<Value, Props extends object = object>(
  useValue: (props: Props) => Value,
  misuse: string,
) {
  const Provided = createContext<Value | null>(null)
  const Provider = ({ children, ...props }: Props & { children: ReactNode }) => (
    <Provided value={useValue(props as unknown as Props)}>{children}</Provided>
  )
  return [Provider, () => useProvided(Provided, misuse)] as const
}
