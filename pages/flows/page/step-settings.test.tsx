// @vitest-environment happy-dom
import { act, cleanup, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { playBackend, showPage } from '@/workspace/testing'
import { sharedFlow, useFlowBuilderStore } from '../builder/flow-store'
import { editedFlow } from '../builder/shared-flow'
import { graphOf, step } from '../graph/testing'
import { StepSettings } from './step-settings'

afterEach(cleanup)

it('a schedule that an agent, or another window, has changed shows as it is now, also in settings that are open', async () => {
  // The hour goes into the cron text: runsAt(9) gives '0 9 * * *', which the settings show as
  // 09:00.
  const runsAt = (hour: number) => {
    const schedule = { cron: `0 ${hour} * * *`, timezone: 'UTC' }
    return graphOf(['start a'], step('start', 'TRIGGER', { type: 'recurring', schedule }))
  }
  const { setFlow, selectNode, applyAiResult } = useFlowBuilderStore.getState()
  playBackend()
  setFlow({ id: 'f', version: { trigger: runsAt(9) } })
  selectNode('start')
  showPage(() => null, { screen: <StepSettings /> })
  // The settings must be open with the old time first, or the changes below would prove nothing
  // about open fields.
  await screen.findByDisplayValue('09:00')
  // The other window's change comes in through the shared flow, the agent's below through
  // applyAiResult. A field that held on to its first value would still say 09:00 after either.
  act(() => sharedFlow('f').takeIn(editedFlow({ id: 'f', version: { trigger: runsAt(21) } })))
  expect(await screen.findByDisplayValue('21:00')).toBeDefined()
  act(() => applyAiResult({ graph: runsAt(20), selectNodeId: 'start' }))
  expect(await screen.findByDisplayValue('20:00')).toBeDefined()
})
