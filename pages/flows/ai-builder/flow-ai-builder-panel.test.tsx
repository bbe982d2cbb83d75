// @vitest-environment happy-dom
import { act, cleanup, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { ArtifactPanelStore } from '@/chat/place/artifact-panel'
import { flowApi } from '@/core/endpoints/flows'
import { playBackend, showPage, thread } from '@/workspace/testing'
import { useFlowBuilderStore } from '../builder/flow-store'
import { graphOf } from '../graph/testing'
import { FlowAiBuilderPanel } from './flow-ai-builder-panel'

afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

it('keeps what its agent writes out of the conversation that was open before', async () => {
  playBackend()
  vi.spyOn(flowApi, 'aiThread').mockResolvedValue(thread('builder'))
  // Stands for a chat whose artifacts were showing before the panel came up.
  const { switchThread } = ArtifactPanelStore.getState()
  switchThread('P:before')
  showPage(() => null, { screen: <FlowAiBuilderPanel flowId="F" onClose={() => {}} /> })
  await screen.findByText('What should this flow do?')
  expect(ArtifactPanelStore.getState().threadKey).not.toBe('P:before')
})

it('leaves no conversation behind by a look, and finds an earlier one as soon as somebody turns to it', async () => {
  playBackend()
  const ask = vi.spyOn(flowApi, 'aiThread').mockResolvedValue(thread('builder'))
  showPage(() => null, { screen: <FlowAiBuilderPanel flowId="G" onClose={() => {}} /> })
  const field = await screen.findByRole('textbox')
  // Rendering must send no request, since the request itself creates the thread.
  expect(ask).not.toHaveBeenCalled()
  act(() => field.focus())
  // The graph in the store has no more than one step yet, so there is nothing earlier to look for
  // and the focus handler returns.
  expect(ask).not.toHaveBeenCalled()
  // Focusing a field that has the focus already fires no event, so it has to lose it first.
  act(() => field.blur())
  // Two steps, start and step, are enough to pass the check for more than one.
  useFlowBuilderStore.setState({ graph: graphOf(['start step']) })
  act(() => field.focus())
  await vi.waitFor(() => expect(ArtifactPanelStore.getState().threadKey).toMatch(/:builder$/))
  // The thread that arrives gives the conversation a new key, and whoever is typing must keep the
  // focus meanwhile.
  expect(screen.getByRole('textbox')).toBe(document.activeElement)
})
