// @vitest-environment happy-dom
import { act, renderHook } from '@testing-library/react'
import { Effect } from 'effect'
import { expect, test, vi } from 'vitest'
import { type MutationOptions, useCachedMutation } from './use-cached-mutation'

type Options = MutationOptions<string, number, string>

/** Runs one mutation and tells, in order, what was called with what. */
async function mutate(options: Partial<Options>) {
  const calls: unknown[][] = []
  // Makes a recorder that stores its name and all arguments it gets, so an argument too many shows
  // up as well. `void` drops the number that `push` returns.
  const note =
    (name: string) =>
    (...args: unknown[]) =>
      void calls.push([name, ...args])
  const { result } = renderHook(() =>
    useCachedMutation<string, number, string>({
      // These are defaults: `options` is spread last, so a case replaces just the step that it
      // wants to fail.
      mutationFn: (n) => Promise.resolve(`saved ${n}`),
      onMutate: () => 'context',
      onSuccess: note('onSuccess'),
      onError: note('onError'),
      onSettled: note('onSettled'),
      ...options,
    }),
  )
  const callbacks = { onSuccess: note('success'), onError: note('error'), onSettled: note('settled') }
  let outcome: unknown
  await act(async () => {
    // The `catch` turns a rejection into a value, so `outcome` is either the data or the error and
    // the test goes on to look at the calls.
    outcome = await result.current.mutateAsync(7, callbacks).catch((error: unknown) => error)
  })
  return { calls, outcome, result }
}

test('a mutation calls back in order and shows its state', async () => {
  const { calls, outcome, result } = await mutate({})
  expect(outcome).toBe('saved 7')
  // The callbacks of the options come before their counterparts from the call, which get the same
  // arguments without the context.
  expect(calls).toEqual([
    ['onSuccess', 'saved 7', 7, 'context'],
    ['success', 'saved 7', 7],
    ['onSettled', 'saved 7', null, 7, 'context'],
    ['settled', 'saved 7', null, 7],
  ])
  expect(result.current).toMatchObject({ status: 'success', data: 'saved 7', variables: 7, isSuccess: true })
  act(() => result.current.reset())
  expect(result.current).toMatchObject({ isIdle: true, data: undefined, variables: undefined })
})

const failure = new Error('no')
// The last column is the context that the error callbacks receive. It is undefined where
// `onMutate` itself fails, since nothing was assigned by then.
test.each<[string, Partial<Options>, Error, string | undefined]>([
  ['the write', { mutationFn: () => Effect.fail(failure) }, failure, 'context'],
  ['a bare text', { mutationFn: () => Promise.reject('no') }, failure, 'context'],
  ['the preparation', { onMutate: () => Promise.reject(failure) }, failure, undefined],
  ['a callback after the success', { onSuccess: () => Promise.reject(failure) }, failure, 'context'],
])('a failure of %s reaches callbacks and state', async (_case, options, error, context) => {
  const { calls, outcome, result } = await mutate(options)
  expect(outcome).toEqual(error)
  // No 'success' entry, even where the write went through: the rejection of `onSuccess` leads
  // straight to the error branch, before the call's own callback.
  expect(calls).toEqual([
    ['onError', error, 7, context],
    ['error', error, 7],
    ['onSettled', undefined, error, 7, context],
    ['settled', undefined, error, 7],
  ])
  expect(result.current).toMatchObject({ isError: true, error, data: undefined, variables: 7 })
})

test('a failing error callback leaves no mutation pending, and `mutate` fails nobody', async () => {
  const onError = vi.fn(() => Promise.reject(new Error('worse')))
  const { result } = renderHook(() =>
    useCachedMutation<string, number>({ mutationFn: () => Promise.reject(failure), onError }),
  )
  await act(async () => result.current.mutate(1))
  expect(onError).toHaveBeenCalledOnce()
  // The state keeps the first error: it is set in a `finally`, while 'worse' only rejects the
  // promise, and `mutate` catches that.
  expect(result.current).toMatchObject({ isError: true, error: failure })
})

test('what one of two writes has failed with stays until the next one, whatever comes of the other', async () => {
  let refuse = (_error: Error) => {}
  let accept = () => {}
  const first = new Promise<void>((_, reject) => (refuse = reject))
  const second = new Promise<void>((resolve) => (accept = resolve))
  const { result } = renderHook(() =>
    useCachedMutation({ mutationFn: (write: Promise<void>) => write, unexplained: 'Not removed' }),
  )
  act(() => result.current.mutate(first))
  // Both writes must have begun before the first is refused, because each start clears `failed`.
  act(() => result.current.mutate(second))
  await act(async () => refuse(new Error('')))
  await act(async () => accept())
  // The second write ends last and sets the status and `error`, but carries `failed` over.
  expect(result.current).toMatchObject({ isSuccess: true, error: null, failure: 'Not removed' })
  await act(async () => result.current.mutate(Promise.resolve()))
  expect(result.current.failure).toBeUndefined()
})
