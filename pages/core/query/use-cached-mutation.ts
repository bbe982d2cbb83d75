import { Effect } from 'effect'
import { type Dispatch, type SetStateAction, useCallback, useMemo, useState } from 'react'
import { runApi } from '../api/fetch'
import { messageOf } from '../message-of'
import { useLatest } from '../use-latest'
import { toError, type Work } from './query-engine'

interface MutationState<Data, Variables> {
  status: 'idle' | 'pending' | 'success' | 'error'
  data: Data | undefined
  /** Not an `Error`, so that screens show `failure` or go through `messageOf`. */
  error: object | null
  /** The argument of the running or the last mutation. */
  variables: Variables | undefined
  /** What a call has failed with since the last one began: the success of another doesn't take it back. */
  failed: object | null
}

/** The callbacks are awaited, in the order in which they stand here. */
export interface MutationOptions<Data, Variables, Context> {
  mutationFn: (variables: Variables) => Work<Data>
  /** Answers the context that the other callbacks receive, such as the data to restore after a failure. */
  onMutate?: (variables: Variables) => Context | Promise<Context>
  onSuccess?: (data: Data, variables: Variables, context: Context) => unknown
  onError?: (error: object, variables: Variables, context: Context | undefined) => unknown
  onSettled?: (
    data: Data | undefined,
    error: object | null,
    variables: Variables,
    context: Context | undefined,
  ) => unknown
  /** What to say of a failure that doesn't explain itself. */
  unexplained?: string
}

/** Callbacks of one call: called after those of the options, not awaited. */
interface MutationCallbacks<Data, Variables> {
  onSuccess?: (data: Data, variables: Variables) => void
  onError?: (error: object, variables: Variables) => void
  onSettled?: (data: Data | undefined, error: object | null, variables: Variables) => void
}

const IDLE = { status: 'idle', data: undefined, error: null, variables: undefined, failed: null } as const

/** One run from start to end. A failure of a callback counts as the mutation's own. */
async function runMutation<Data, Variables, Context>(
  options: MutationOptions<Data, Variables, Context>,
  variables: Variables,
  call: MutationCallbacks<Data, Variables>,
  setState: Dispatch<SetStateAction<MutationState<Data, Variables>>>,
): Promise<Data> {
  let context: Context | undefined
  setState({ ...IDLE, status: 'pending', variables })
  try {
    context = await options.onMutate?.(variables)
    const work = options.mutationFn(variables)
    const data = await (Effect.isEffect(work) ? runApi(work) : work)
    await options.onSuccess?.(data, variables, context as Context)
    call.onSuccess?.(data, variables)
    await options.onSettled?.(data, null, variables, context)
    call.onSettled?.(data, null, variables)
    setState(({ failed }) => ({ status: 'success', data, error: null, variables, failed }))
    return data
  } catch (thrown) {
    const error = toError(thrown)
    try {
      await options.onError?.(error, variables, context)
      call.onError?.(error, variables)
      await options.onSettled?.(undefined, error, variables, context)
      call.onSettled?.(undefined, error, variables)
    } finally {
      setState({ status: 'error', data: undefined, error, variables, failed: error })
    }
    throw error
  }
}

/** A write and its state. Each call runs on its own; the state shows the one that changed it last. */
export function useCachedMutation<Data, Variables = void, Context = undefined>(
  options: MutationOptions<Data, Variables, Context>,
) {
  const [state, setState] = useState<MutationState<Data, Variables>>(IDLE)
  const latest = useLatest(options)

  const mutateAsync = useCallback(
    (variables: Variables, callbacks: MutationCallbacks<Data, Variables> = {}) =>
      runMutation(latest(), variables, callbacks, setState),
    [latest],
  )
  const mutate = useCallback(
    (variables: Variables, callbacks?: MutationCallbacks<Data, Variables>) => {
      mutateAsync(variables, callbacks).catch(() => {
        // The state and the callbacks have told of it.
      })
    },
    [mutateAsync],
  )
  const reset = useCallback(() => setState(IDLE), [])
  const { unexplained = '' } = options

  return useMemo(
    () => ({
      ...state,
      /** What went wrong, for the user. */
      failure: state.failed ? messageOf(state.failed, unexplained) : undefined,
      mutate,
      mutateAsync,
      reset,
      isIdle: state.status === 'idle',
      isPending: state.status === 'pending',
      isSuccess: state.status === 'success',
      isError: state.status === 'error',
    }),
    [state, unexplained, mutate, mutateAsync, reset],
  )
}
