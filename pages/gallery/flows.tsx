import { useEffect } from 'react'
import { AuthContext, type AuthContextValue } from '@/core/accounts/auth-provider'
import type { FlowRun, FlowStepResult } from '@/core/endpoints/flows'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useFlowBuilderStore } from '@/flows/builder/flow-store'
import { FlowCanvasRoot } from '@/flows/canvas/flow-canvas'
import { Chapter, Specimen } from './specimen'

/** Without a workspace nothing is asked of a backend. */
const nobody = { activeWorkspaceId: null } as AuthContextValue
queryClient.setQueryData(queryKeys.integrations.catalog(), [])

const step = (id: string, type: string, name: string, config: object = {}) => ({ id, type, name, config })

/** One of each look: branches with steps, without, and met again; and every state of a run. */
const trigger = {
  nodes: [
    step('start', 'TRIGGER', 'Trigger', { type: 'webhook' }),
    step('read', 'HTTP', 'Read the orders', { url: 'https://shop.example/orders' }),
    step('sort', 'ROUTER', 'Sort them', {
      value: '{{ input }}',
      cases: [{ name: 'Late and important' }, { name: 'New' }],
    }),
    step('write', 'AI', 'Write to the customer'),
    step('note', 'STORE', 'Note it', { key: 'late', value: '1' }),
    step('each', 'LOOP', 'Each parcel', { items: '{{ input.parcels }}' }),
    step('send', 'MESSAGE', 'A step with a long name that has to be cut', { destination: 'topic' }),
  ],
  edges: [
    { from: 'start', to: 'read' },
    { from: 'read', to: 'sort' },
    { from: 'sort', to: 'write', label: 'Late and important' },
    { from: 'write', to: 'note' },
    { from: 'sort', to: 'each', label: 'New' },
    { from: 'each', to: 'send', label: 'done' },
  ],
}

const result = (id: string, success: boolean, given: Partial<FlowStepResult>) => ({
  node_id: id,
  step_name: id,
  success,
  ...given,
})

const run: FlowRun = {
  id: 'run',
  status: 'FAILED',
  started_at: new Date().toISOString(),
  finished_at: new Date().toISOString(),
  output: [
    result('read', true, { output: { text: '1,284 orders, 31 of them late. Twelve wait for a label.' } }),
    result('sort', true, { output: { branch: 'Late and important' } }),
    result('write', false, { error: 'The agent did not answer within two minutes.' }),
  ],
}

export function Flows() {
  useEffect(() => {
    const { setFlow, setLastRunResult, selectNode, reset } = useFlowBuilderStore.getState()
    setFlow({ id: 'sample', version: { display_name: 'Late orders', trigger } })
    setLastRunResult(run)
    selectNode('sort')
    return reset
  }, [])
  return (
    <Chapter title="Flows">
      <Specimen name="FlowCanvas">
        <div className="h-160 w-full overflow-hidden rounded-lg border">
          <AuthContext value={nobody}>
            <FlowCanvasRoot onAiPanelToggle={() => {}} />
          </AuthContext>
        </div>
      </Specimen>
    </Chapter>
  )
}
