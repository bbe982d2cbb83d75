import { PanelToCome } from '@/ui/page-to-come'
import type { StepPanelProps } from '../steps/step-kind'

export const SubFlowConfigPanel = (_step: StepPanelProps) => <PanelToCome name="Run Sub-flow" />
