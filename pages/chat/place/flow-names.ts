/** What flows are called: asked of the backend once for each. */
import { flowApi } from '@/core/endpoints/flows'
import { textValue } from '@/core/json-record'
import { useAsyncValue } from '@/core/use-async-value'
import { flowNameCache } from './flow-artifacts'

const lookups = new Map<string, Promise<string | undefined>>()

async function lookUpName(id: string): Promise<string | undefined> {
  let name: string | undefined
  try {
    name = textValue((await flowApi.get(id))?.version?.display_name)
  } catch {
    // A flow that can't be read has no name here; its id stands for it.
  }
  // An empty name keeps a failed lookup from being repeated.
  flowNameCache.set(id, name ?? '')
  lookups.delete(id)
  return name
}

async function fetchFlowName(id: string): Promise<string | undefined> {
  if (!id) return undefined
  const known = flowNameCache.get(id)
  if (known !== undefined) return known || undefined
  const lookup = lookups.get(id) ?? lookUpName(id)
  lookups.set(id, lookup)
  return lookup
}

export function useFlowName(flowId: string | null | undefined): string | undefined {
  const id = flowId?.trim() ?? ''
  const { value } = useAsyncValue(id, fetchFlowName)
  return flowNameCache.get(id) || value
}
