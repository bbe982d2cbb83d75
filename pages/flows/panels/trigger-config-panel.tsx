import { PanelToCome } from '@/ui/page-to-come'
import type { StepPanelProps } from '../steps/step-kind'

export const TriggerConfigPanel = (_step: StepPanelProps) => <PanelToCome name="Trigger" />
