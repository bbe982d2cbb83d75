import type { ReactNode } from 'react'
import { SettingsSegmentedTabs } from '@/ui/settings-rows'
import { PanelSection, type StepPanelProps, StructureField, useStepConfig } from './panel-parts'

interface OutputSectionProps extends StepPanelProps {
  /** For a step whose output has no structure. */
  freeLabel: string
  structureLabel: string
  /** What to know of an output without a structure. */
  children: ReactNode
}

/** Lets people say what the step hands on. */
export function OutputSection({ node, freeLabel, structureLabel, children }: OutputSectionProps) {
  const [{ output_kind }, change] = useStepConfig(node)
  const kind = output_kind === 'structured' ? 'structured' : 'text'
  return (
    <PanelSection
      title="Output"
      aside={
        <SettingsSegmentedTabs
          label="Output"
          value={kind}
          onChange={(next) => change({ output_kind: next })}
          options={[
            { value: 'text', label: freeLabel },
            { value: 'structured', label: 'Structured' },
          ]}
        />
      }
    >
      {kind === 'text' ? (
        children
      ) : (
        <StructureField node={node} name="output_schema" label={structureLabel} />
      )}
    </PanelSection>
  )
}
