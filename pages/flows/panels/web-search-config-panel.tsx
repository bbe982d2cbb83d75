import { PanelToCome } from '@/ui/page-to-come'
import type { StepPanelProps } from '../steps/step-kind'

export const WebSearchConfigPanel = (_step: StepPanelProps) => <PanelToCome name="Web Search" />
