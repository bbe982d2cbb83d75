/** The settings of each kind of step, by its type. They read and write the step through the builder's store. */
import { createElement, type ReactNode } from 'react'
import { SchemaFieldsView } from '../inputs/schema-fields-view'
import { stepKind } from '../steps/step-kinds'
import { ActionConfigPanel } from './action-config-panel'
import { AiConfigPanel } from './ai-config-panel'
import { CodeConfigPanel } from './code-config-panel'
import { DelayConfigPanel } from './delay-config-panel'
import { HttpConfigPanel } from './http-config-panel'
import { LoopConfigPanel } from './loop-config-panel'
import { MessageConfigPanel } from './message-config-panel'
import { FoldedSection, type StepPanelProps } from './panel-parts'
import { RouterConfigPanel } from './router-config-panel'
import { StoreConfigPanel } from './store-config-panel'
import { SubFlowConfigPanel } from './sub-flow-config-panel'
import { TriggerConfigPanel } from './trigger-config-panel'
import { WebFetchConfigPanel } from './web-fetch-config-panel'
import { WebSearchConfigPanel } from './web-search-config-panel'

export const STEP_PANELS = new Map<string, (props: StepPanelProps) => ReactNode>([
  ['TRIGGER', TriggerConfigPanel],
  ['ACTION', ActionConfigPanel],
  ['AI', AiConfigPanel],
  ['ROUTER', RouterConfigPanel],
  ['HTTP', HttpConfigPanel],
  ['WEBSEARCH', WebSearchConfigPanel],
  ['WEBFETCH', WebFetchConfigPanel],
  ['DELAY', DelayConfigPanel],
  ['SUB_FLOW', SubFlowConfigPanel],
  ['LOOP', LoopConfigPanel],
  ['STORE', StoreConfigPanel],
  ['CODE', CodeConfigPanel],
  ['MESSAGE', MessageConfigPanel],
])

/** Nothing for a step that only newer versions know. */
export function StepPanel({ node }: StepPanelProps) {
  const panel = STEP_PANELS.get(node.type)
  if (!panel) return null
  const { outputSchema } = stepKind(node.type)
  return (
    <div className="@container flex min-w-0 flex-col gap-4">
      {createElement(panel, { node })}
      {/* Kinds whose output depends on their settings tell of it among those. */}
      {typeof outputSchema === 'object' && (
        <FoldedSection title="Outputs available downstream">
          <SchemaFieldsView schema={outputSchema} />
        </FoldedSection>
      )}
    </div>
  )
}
