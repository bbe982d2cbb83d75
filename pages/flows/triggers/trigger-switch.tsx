import type { FlowTriggerConfig } from '@/core/flow-graph'
import { isTriggerArmable, triggerKind } from '../steps/trigger-kinds'
import { FlowArmSwitch } from './flow-arm-switch'

interface TriggerSwitchProps {
  flowId: string
  trigger: FlowTriggerConfig | undefined
  isOn: boolean
  /** Whether the service has made an address for the flow. */
  hasAddress: boolean
  place: 'inBuilder' | 'inList'
  pending: boolean
  /** Gets what tells the service. */
  onChange: (arm: () => Promise<unknown>) => void
}

/** Switches what starts the flow; nothing for a kind that waits for nobody outside. */
export function TriggerSwitch({
  flowId,
  trigger,
  isOn,
  hasAddress,
  place,
  pending,
  onChange,
}: TriggerSwitchProps) {
  const kind = triggerKind(trigger?.type).switch
  if (!kind) return null
  return (
    <FlowArmSwitch
      checked={isOn}
      disabled={!isTriggerArmable(trigger) || (kind.needsAddress === true && !hasAddress)}
      disabledHint={kind.hint[place]}
      pending={pending}
      onCheckedChange={(next) => onChange(() => kind.arm(flowId, next))}
    />
  )
}
