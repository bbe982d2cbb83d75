/** The automations of the sample workspace, as far as agents and conversations speak of them. */
import type { Flow } from '@/core/endpoints/flows'
import { stableId } from './world'

const flow = (name: string): Flow => ({
  id: stableId(`flow ${name}`),
  version: { display_name: name, trigger: null },
})

export const sampleFlows = {
  digest: flow('Monday digest'),
  returns: flow('Answer returns'),
}
