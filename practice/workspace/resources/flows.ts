import type { Flow } from '@/core/endpoints/flows'
import { get, Refusal } from '../call'
import { sampleFlows } from '../flows'
import { requireCompany } from '../people'

export const flows = [
  get<Flow>('/flows/:id', (context) => {
    requireCompany(context)
    const flow = Object.values(sampleFlows).find(({ id }) => id === context.params.id)
    if (!flow) throw new Refusal(404, 'There is no such flow.')
    return flow
  }),
]
