import { useMemo } from 'react'
import { useConnectedActions } from '../steps/connected-apps'
import { actionRefKey } from './check-graph'

/** What the checks ask the catalogue of connected apps for. */
export function useCheckContext() {
  const { data: apps } = useConnectedActions()
  return useMemo(
    () => ({
      catalogByRef: new Map(
        apps?.flatMap(({ provider, actions }) =>
          (actions ?? []).map(({ name, input_schema }) => [actionRefKey(provider, name), { input_schema }]),
        ),
      ),
    }),
    [apps],
  )
}
