/*
 * Shows the flow builder's canvas and its inputs with made-up data, so that they can be looked at
 * without a backend. When the module loads, it puts an empty integration catalog into the query
 * cache and builds a sample flow and a failed run. After the first render an effect copies both
 * into the flow builder's store, and the cleanup resets that store. The inputs beside the canvas
 * are plain controlled components, which keep their values in local state.
 */
import { useEffect, useState } from 'react'
import { AuthContext, type AuthContextValue } from '@/core/accounts/auth-provider'
import type { FlowRun, FlowStepResult } from '@/core/endpoints/flows'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { DEFAULT_SCHEDULE_TIMING } from '@/core/schedule-timing'
import { useFlowBuilderStore } from '@/flows/builder/flow-store'
import { FlowCanvasRoot } from '@/flows/diagram/flow-canvas'
import { TemplateInput } from '@/flows/inputs/template-input'
import { FlowArmSwitch } from '@/flows/triggers/flow-arm-switch'
import { ScheduleTimingBuilder } from '@/schedules/schedule-timing-builder'
import { Field } from '@/ui/field'
import { Chapter, Specimen } from './specimen'

/** Without a workspace nothing is asked of a backend. */
const nobody = { activeWorkspaceId: null } as AuthContextValue
// Runs on import, so the cache entry is there before anything in this module renders.
queryClient.setQueryData(queryKeys.integrations.catalog(), [])

/**
 * The id ties the sample together: edges, run results and the selected node all refer to it. A
 * step without settings still gets an empty config object.
 */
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

/**
 * The id stands in for the step's name too. `given` is spread last, so a field in it wins over the
 * three set before it.
 */
const result = (id: string, success: boolean, given: Partial<FlowStepResult>) => ({
  node_id: id,
  step_name: id,
  success,
  ...given,
})

/**
 * Only three of the seven steps have a result: read and sort went well, write failed, and the rest
 * have no entry. The branch has to be spelled like the edge label from sort to write, "Late and
 * important".
 */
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

/**
 * Three kinds of expression in one text: a path with chained calls, a path with a number in it,
 * and a bare call. Single quotes outside let the time zone keep its double quotes.
 */
const SAMPLE_TEMPLATE =
  'The parcel is late since {{ steps.read.output.headers.sent_at.add(2d).tz("Europe/Paris").date() }}. ' +
  'Write to {{ trigger.input.customers.2.name }}, and end with {{ random.hex(16) }}.'

export function Flows() {
  const [template, setTemplate] = useState(SAMPLE_TEMPLATE)
  // Only the timing is kept. The time zone is fixed and its handler is empty.
  const [timing, setTiming] = useState(DEFAULT_SCHEDULE_TIMING)
  // Drives the first switch alone. The two others show fixed states but share the setter, so a
  // change reported by them would move the first.
  const [isArmed, setArmed] = useState(true)
  // `getState` reads the actions without subscribing, so filling the store doesn't render this
  // component again. The node selected last is one of the flow set first.
  useEffect(() => {
    const { setFlow, setLastRunResult, selectNode, reset } = useFlowBuilderStore.getState()
    setFlow({ id: 'sample', version: { display_name: 'Late orders', trigger } })
    setLastRunResult(run)
    selectNode('sort')
    // The store lives outside React and would keep the sample after the chapter is gone.
    // StrictMode in development runs effect, cleanup and effect again, which ends with the sample
    // in place.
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
      <Specimen name="TemplateInput">
        <AuthContext value={nobody}>
          <Field label="Prompt" className="w-96">
            <TemplateInput nodeId="write" value={template} onChange={setTemplate} multiline />
          </Field>
        </AuthContext>
      </Specimen>
      <Specimen name="ScheduleTimingBuilder">
        <div className="w-96">
          <ScheduleTimingBuilder
            value={timing}
            onChange={setTiming}
            timezone="Europe/Berlin"
            onTimezoneChange={() => {}}
          />
        </div>
      </Specimen>
      <Specimen name="FlowArmSwitch">
        <FlowArmSwitch checked={isArmed} disabled={false} pending={false} onCheckedChange={setArmed} />
        <FlowArmSwitch checked disabled={false} pending onCheckedChange={setArmed} />
        <FlowArmSwitch
          checked={false}
          disabled
          pending={false}
          disabledHint="Pick an integration event first"
          onCheckedChange={setArmed}
        />
      </Specimen>
    </Chapter>
  )
}
