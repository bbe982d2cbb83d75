import { PanelToCome } from '@/ui/page-to-come'
import type { StepPanelProps } from '../steps/step-kind'

export const HttpConfigPanel = (_step: StepPanelProps) => <PanelToCome name="HTTP Request" />
