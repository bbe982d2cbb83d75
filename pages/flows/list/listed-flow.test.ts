/*
 * Tests how a flow record and the schedules are summed up for the list, and how the summaries are
 * filtered. Two small factories build records with only the fields that matter, a table of cases
 * checks isActive, and the last test feeds results of listFlow to filterFlows.
 */
import { describe, expect, it } from 'vitest'
import type { FlowRecord } from '@/core/endpoints/flows'
import type { Schedule } from '@/core/records'
import { filterFlows, listFlow } from './listed-flow'

const flow = (config: object, fields: Partial<FlowRecord> = {}): FlowRecord => ({
  id: 'f',
  version: {
    display_name: 'Digest',
    trigger: { nodes: [{ id: 't', type: 'TRIGGER', name: 'Trigger', config }] },
  },
  ...fields,
})

const schedule = (fields: Partial<Schedule>) =>
  ({ flow_id: 'f', schedule_type: 'flow', ...fields }) as Schedule

describe('a listed flow', () => {
  // A case without schedules passes undefined, which means that they could not be read, while an
  // empty list means that there are none. Where the last entry is missing too, isActive itself is
  // expected to be undefined.
  it.each<[what: string, flow: FlowRecord, schedules?: Schedule[], isActive?: boolean]>([
    ['a webhook that is on', flow({ type: 'webhook' }, { webhook_enabled: true }), [], true],
    ['a webhook that is off', flow({ type: 'webhook' }), [schedule({ enabled: true })], false],
    ['a subscription', flow({ type: 'integration' }, { trigger_subscription_enabled: true }), [], true],
    ['a paused schedule', flow({ type: 'recurring' }), [schedule({ enabled: false })], false],
    [
      'a schedule behind a paused one',
      flow({}),
      [schedule({ enabled: false }), schedule({ enabled: true })],
      true,
    ],
    ["another flow's schedule", flow({}), [schedule({ enabled: true, flow_id: 'g' })], false],
    ["a prompt's schedule", flow({}), [schedule({ enabled: true, schedule_type: 'prompt' })], false],
    ['a flow without a graph', { id: 'f' }, [], false],
    ['a schedule that could not be read', flow({ type: 'recurring' })],
    [
      'a webhook, whatever its schedules',
      flow({ type: 'webhook' }, { webhook_enabled: true }),
      undefined,
      true,
    ],
  ])('is started by %s: %#', (_what, flow, schedules, isActive) =>
    expect(listFlow(flow, schedules).isActive).toBe(isActive),
  )

  it('is found by its name, and by the name that it lacks', () => {
    // The first flow has a name and is off; the second has no version, hence no name, and is on by
    // its schedule.
    const flows = [listFlow(flow({}), []), listFlow({ id: 'g' }, [schedule({ flow_id: 'g', enabled: true })])]
    const found = (search: string, filter: 'all' | 'active' = 'all') =>
      filterFlows(flows, { filter, search }).map(({ name }) => name)
    // The search is trimmed and lowercased to "dig", which "digest" contains.
    expect(found(' DIG ')).toEqual(['Digest'])
    expect(found('flow')).toEqual(['Untitled Flow'])
    // The name matches but the flow is off, and both conditions have to hold.
    expect(found('dig', 'active')).toEqual([])
  })
})
