import { PanelToCome } from '@/ui/page-to-come'
import type { StepPanelProps } from '../steps/step-kind'

export const RouterConfigPanel = (_step: StepPanelProps) => <PanelToCome name="Router" />
