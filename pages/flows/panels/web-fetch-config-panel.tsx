import { PanelToCome } from '@/ui/page-to-come'
import type { StepPanelProps } from '../steps/step-kind'

export const WebFetchConfigPanel = (_step: StepPanelProps) => <PanelToCome name="Web Fetch" />
