// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest'
import { ArtifactPanelStore } from './artifact-panel'
import { flowArtifactId, openFlowArtifact, refreshFlowArtifact, setFlowArtifactTitle } from './flow-artifacts'

afterEach(() => {
  // The panel store lives as long as the module does, so its tabs are cleared here by hand.
  ArtifactPanelStore.getState().clearArtifacts()
  vi.useRealTimers()
})

it('keeps the title of an open flow and lets its tab load again', () => {
  vi.useFakeTimers({ now: 1000 })
  const tab = () => ArtifactPanelStore.getState().artifacts.get(flowArtifactId('My Flow'))
  // A refresh only touches a tab that is already there, so this one must not open anything.
  refreshFlowArtifact('My Flow')
  expect(tab()).toBeUndefined()
  openFlowArtifact(' My Flow ', ' Digest ')
  expect(tab()).toMatchObject({
    id: 'flow:my_flow',
    title: 'Digest',
    flowId: 'My Flow',
    lastUpdateTime: 1000,
  })
  vi.setSystemTime(2000)
  refreshFlowArtifact('My Flow')
  expect(tab()).toMatchObject({ title: 'Digest', lastUpdateTime: 2000 })
  vi.setSystemTime(3000)
  setFlowArtifactTitle('My Flow', 'Weekly')
  // A new title leaves the time at 2000 although the clock says 3000, so renaming doesn't make the
  // panel load the flow again.
  expect(tab()).toMatchObject({ title: 'Weekly', lastUpdateTime: 2000 })
  // Without a title the open tab's own is kept; "Flow" is only for flows with no tab.
  openFlowArtifact('My Flow')
  expect(tab()).toMatchObject({ title: 'Weekly', lastUpdateTime: 3000 })
  expect(ArtifactPanelStore.getState().currentArtifactId).toBe('flow:my_flow')
})
