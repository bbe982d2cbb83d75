/** What the settings of all steps are made of. */
import type { ReactNode } from 'react'
import type { FlowNode } from '@/core/flow-graph'
import { type JsonRecord, numericValue } from '@/core/json-record'
import { useFlowBuilderStore } from '../builder/flow-store'
import { SchemaFieldsView } from '../inputs/schema-fields-view'
import { outputSchemaOf } from '../steps/step-kinds'

export interface StepPanelProps {
  node: FlowNode
}

/** The settings of a step, and how to change some of them. */
export const useStepConfig = (
  node: FlowNode,
): [config: JsonRecord, change: (patch: Record<string, unknown>) => void] => [
  node.config,
  (patch) => useFlowBuilderStore.getState().updateNodeConfig(node.id, patch),
]

export const numberOf = (value: unknown, otherwise: number): number => numericValue(value) ?? otherwise

/** One below the other, with a line before each group that begins with a `PanelSection`. */
export const PanelForm = ({ children }: { children: ReactNode }) => (
  <div className="@container flex min-w-0 flex-col gap-4">{children}</div>
)

export const PanelNote = ({ children }: { children: ReactNode }) => (
  <p className="text-sm text-muted-foreground">{children}</p>
)

interface PanelSectionProps {
  title?: string
  /** Stands at the end of the title's line. */
  aside?: ReactNode
  children: ReactNode
}

export const PanelSection = ({ title, aside, children }: PanelSectionProps) => (
  <section aria-label={title} className="flex min-w-0 flex-col gap-3 border-t border-border pt-4">
    {title && (
      <div className="flex min-h-7 items-center justify-between gap-2">
        <h3 className="font-medium">{title}</h3>
        {aside}
      </div>
    )}
    {children}
  </section>
)

export const Code = ({ children }: { children: string }) => (
  <code className="rounded bg-selected px-1 py-px font-mono text-xs text-foreground">{children}</code>
)

/** What later steps can read of a kind of step that always hands on the same. */
export const StepOutputs = ({ node }: StepPanelProps) => (
  <PanelSection title="Outputs available downstream">
    <SchemaFieldsView schema={outputSchemaOf(node)} />
  </PanelSection>
)
