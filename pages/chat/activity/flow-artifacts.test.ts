// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest'
import { ArtifactPanelStore } from '../messages/artifact-panel'
import {
  appliedFlowFromToolResult,
  flowArtifactId,
  openFlowArtifact,
  parseFlowResultBlocks,
  refreshFlowArtifact,
  setFlowArtifactTitle,
} from './flow-artifacts'

// The artifact store is shared by the whole module, so tabs opened in one test would still be
// there in the next. Real timers come back here rather than at the end of a test, so that a failed
// expectation can't leave the clock frozen.
afterEach(() => {
  ArtifactPanelStore.getState().clearArtifacts()
  vi.useRealTimers()
})

it('reads the flows of a result, each from its block', () => {
  // The middle block has a name but no id and yields no entry. The others show that spaces after a
  // value are dropped, that TRUE counts as true, and that a separator may end in CRLF.
  const result = 'id: f1\nname: Digest \napplied: TRUE\npublished: yes\n---\nname: No id\n---\r\nid:f2'
  expect(parseFlowResultBlocks(result)).toEqual([
    { flowId: 'f1', flowName: 'Digest', applied: true },
    { flowId: 'f2' },
  ])
  expect(parseFlowResultBlocks(' ')).toEqual([])
})

it('knows a flow as changed by the first block alone', () => {
  const step = { step_type: 'tool_result', name: 'update_flow', content: 'id: f1\napplied: true' }
  expect(appliedFlowFromToolResult(step)?.flowId).toBe('f1')
  expect(appliedFlowFromToolResult({ ...step, name: 'read' })).toBeUndefined()
  expect(appliedFlowFromToolResult({ ...step, step_type: 'tool_call' })).toBeUndefined()
  // The applied flow now stands in the second block, behind one that was not applied, so nothing
  // is reported.
  const second = `id: f0\napplied: false\n---\n${step.content}`
  expect(appliedFlowFromToolResult({ ...step, content: second })).toBeUndefined()
})

it('keeps the title of an open flow and lets its tab load again', () => {
  vi.useFakeTimers({ now: 1000 })
  const tab = () => ArtifactPanelStore.getState().artifacts.get(flowArtifactId('My Flow'))
  // Refreshing a flow that has no tab must not open one.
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
  // A new title leaves lastUpdateTime at 2000 although the clock says 3000; only opening or
  // refreshing moves it.
  setFlowArtifactTitle('My Flow', 'Weekly')
  expect(tab()).toMatchObject({ title: 'Weekly', lastUpdateTime: 2000 })
  openFlowArtifact('My Flow')
  expect(tab()).toMatchObject({ title: 'Weekly', lastUpdateTime: 3000 })
  expect(ArtifactPanelStore.getState().currentArtifactId).toBe('flow:my_flow')
})
