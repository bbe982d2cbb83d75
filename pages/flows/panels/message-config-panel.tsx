import { PanelToCome } from '@/ui/page-to-come'
import type { StepPanelProps } from '../steps/step-kind'

export const MessageConfigPanel = (_step: StepPanelProps) => <PanelToCome name="Send Message" />
