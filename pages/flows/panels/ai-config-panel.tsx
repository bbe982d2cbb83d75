import { PanelToCome } from '@/ui/page-to-come'
import type { StepPanelProps } from '../steps/step-kind'

export const AiConfigPanel = (_step: StepPanelProps) => <PanelToCome name="Run Agent" />
