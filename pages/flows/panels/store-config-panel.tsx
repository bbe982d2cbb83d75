import { PanelToCome } from '@/ui/page-to-come'
import type { StepPanelProps } from '../steps/step-kind'

export const StoreConfigPanel = (_step: StepPanelProps) => <PanelToCome name="Store" />
