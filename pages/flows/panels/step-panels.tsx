/** The settings of each kind of step, by its type. They read and write the step through the builder's store. */
import { type ComponentType, lazy, Suspense } from 'react'
import type { FlowNode } from '@/core/flow-graph'
import { Spinner } from '@/ui/spinner'
import type { StepPanelProps } from './panel-parts'

function panel(load: () => Promise<ComponentType<StepPanelProps>>) {
  const Panel = lazy(async () => ({ default: await load() }))
  return (node: FlowNode) => <Panel node={node} />
}

const PANELS = new Map([
  ['TRIGGER', panel(async () => (await import('./trigger-config-panel')).TriggerConfigPanel)],
  ['ACTION', panel(async () => (await import('./action-config-panel')).ActionConfigPanel)],
  ['AI', panel(async () => (await import('./ai-config-panel')).AiConfigPanel)],
  ['ROUTER', panel(async () => (await import('./router-config-panel')).RouterConfigPanel)],
  ['HTTP', panel(async () => (await import('./http-config-panel')).HttpConfigPanel)],
  ['WEBSEARCH', panel(async () => (await import('./web-search-config-panel')).WebSearchConfigPanel)],
  ['WEBFETCH', panel(async () => (await import('./web-fetch-config-panel')).WebFetchConfigPanel)],
  ['DELAY', panel(async () => (await import('./delay-config-panel')).DelayConfigPanel)],
  ['SUB_FLOW', panel(async () => (await import('./sub-flow-config-panel')).SubFlowConfigPanel)],
  ['LOOP', panel(async () => (await import('./loop-config-panel')).LoopConfigPanel)],
  ['STORE', panel(async () => (await import('./store-config-panel')).StoreConfigPanel)],
  ['CODE', panel(async () => (await import('./code-config-panel')).CodeConfigPanel)],
  ['MESSAGE', panel(async () => (await import('./message-config-panel')).MessageConfigPanel)],
])

export const hasPanel = (type: string): boolean => PANELS.has(type)

/** Nothing for a step that only newer versions know. */
export function StepPanel({ node }: StepPanelProps) {
  const draw = PANELS.get(node.type)
  if (!draw) return null
  return <Suspense fallback={<Spinner label="Loading settings" className="m-auto" />}>{draw(node)}</Suspense>
}
