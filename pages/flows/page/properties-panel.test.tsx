// @vitest-environment happy-dom
import { act, cleanup } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { showPage } from '@/workspace/testing'
import { useFlowBuilderStore } from '../builder/flow-store'
import { graphOf } from '../graph/testing'
import { useFlowPanelTab } from './properties-panel'

afterEach(() => {
  cleanup()
  useFlowBuilderStore.getState().reset()
})

it('shows a run until somebody wants to see the settings of a step', () => {
  const { setFlow, selectNode, openSettings } = useFlowBuilderStore.getState()
  setFlow({ id: 'f', version: { trigger: graphOf(['start a']) } })
  selectNode('a')
  let isRunning = false
  // The callback reads isRunning at each render, so run sets the variable first and renders after.
  const { value, rerender } = showPage(() => useFlowPanelTab(isRunning))
  const run = (isNow: boolean) => {
    isRunning = isNow
    rerender()
  }
  const tab = () => value()[0]
  run(true)
  expect(tab()).toBe('execution')
  run(false)
  expect(tab()).toBe('execution')
  // 'a' was selected before, but picking it again is a new request and brings its settings back.
  act(() => selectNode('a'))
  expect(tab()).toBe('config')
  act(() => value()[1]('history'))
  // Picking a step leaves the history open. Only openSettings, which asks for the focus, takes its
  // place.
  act(() => selectNode('start'))
  expect(tab()).toBe('history')
  act(() => openSettings('start'))
  expect(tab()).toBe('config')
})
