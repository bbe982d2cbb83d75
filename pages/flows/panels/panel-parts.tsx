/** What the settings of all steps are made of. */
import { ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'
import type { FlowNode } from '@/core/flow-graph'
import { type JsonRecord, numericValue } from '@/core/json-record'
import { cn } from '@/ui/cn'
import { Field } from '@/ui/field'
import { NumberInput } from '@/ui/number-input'
import { useFlowBuilderStore } from '../builder/flow-store'
import { schemaFieldList, schemaFromFieldList } from '../graph/schema-fields'
import { writeText } from '../inputs/json-text'
import { OutputStructureEditor } from '../inputs/output-structure-editor'
import { TemplateInput } from '../inputs/template-input'

export interface StepPanelProps {
  node: FlowNode
}

/** The settings of a step, and how to change some of them. */
export const useStepConfig = <Config extends object = JsonRecord>(
  node: FlowNode,
): [config: Config, change: (patch: Partial<Config>) => void] => [
  node.config as Config,
  (patch) => useFlowBuilderStore.getState().updateNodeConfig(node.id, { ...patch }),
]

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

/** What is there to be looked up: also where nothing can be changed. */
export const FoldedSection = ({ title, children }: { title: string; children: ReactNode }) => (
  <details className="group/fold border-t border-border pt-2">
    <summary className="flex min-h-8 cursor-default list-none items-center gap-1.5 rounded-md text-sm font-medium text-muted-foreground select-none hover:text-foreground">
      <ChevronRight className="size-4 shrink-0 transition-transform group-open/fold:rotate-90" />
      {title}
    </summary>
    <div className="min-w-0 pt-2 pb-1">{children}</div>
  </details>
)

/** What fits into a line of the narrowest panel. */
const MOST_UNBROKEN = 34

export const Code = ({ children }: { children: string }) => (
  <code
    className={cn(
      'rounded bg-surface-sunken box-decoration-clone px-1 py-px font-mono text-2xs',
      children.length > MOST_UNBROKEN ? 'wrap-anywhere' : 'whitespace-nowrap',
    )}
  >
    {children}
  </code>
)

export interface TemplateFieldProps {
  /** Of the setting. */
  name: string
  label: string
  placeholder: string
  hint?: ReactNode
  /** Only of a text with several lines. */
  rows?: number
  className?: string
}

/** A setting in which values of earlier steps may stand. */
export function TemplateField({
  node,
  name,
  placeholder,
  rows,
  ...field
}: StepPanelProps & TemplateFieldProps) {
  const [config, change] = useStepConfig(node)
  return (
    <Field {...field}>
      <TemplateInput
        nodeId={node.id}
        value={writeText(config[name])}
        onChange={(text) => change({ [name]: text })}
        placeholder={placeholder}
        {...(rows && { multiline: true, rows })}
      />
    </Field>
  )
}

interface TimeoutFieldProps extends StepPanelProps {
  /** For a step that says nothing else. */
  usual: number
  most?: number
}

export function TimeoutField({ node, usual, most }: TimeoutFieldProps) {
  const [config, change] = useStepConfig(node)
  return (
    <Field label="Timeout (seconds)">
      <NumberInput
        min={1}
        max={most}
        value={numericValue(config.timeout_seconds) ?? usual}
        onValueChange={(typed) => change({ timeout_seconds: typed || usual })}
      />
    </Field>
  )
}

/** A setting that describes data, as a schema. */
export function StructureField({ node, name, label }: StepPanelProps & { name: string; label?: string }) {
  const [config, change] = useStepConfig(node)
  return (
    <OutputStructureEditor
      label={label}
      fields={schemaFieldList(config[name])}
      onChange={(fields) => change({ [name]: schemaFromFieldList(fields) })}
    />
  )
}
