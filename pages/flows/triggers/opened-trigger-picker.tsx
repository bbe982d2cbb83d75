import { useFlowBuilderStore } from '../builder/flow-store'
import { FlowTriggerPicker } from './flow-trigger-picker'
import { applyTriggerChoice, type TriggerChoice } from './trigger-kinds'

function applyToFlow(choice: TriggerChoice): void {
  const { graph, updateNodeConfig, updateNodeName } = useFlowBuilderStore.getState()
  const trigger = graph.nodes.find(({ type }) => type === 'TRIGGER')
  if (!trigger) return
  const { name, config } = applyTriggerChoice(trigger.config, choice)
  updateNodeConfig(trigger.id, config)
  updateNodeName(trigger.id, name)
}

/** The trigger picker of the flow that is being built. */
export function OpenedTriggerPicker() {
  const isOpen = useFlowBuilderStore((state) => state.triggerPickerOpen)
  const open = useFlowBuilderStore((state) => state.openTriggerPicker)
  const close = useFlowBuilderStore((state) => state.closeTriggerPicker)
  return (
    <FlowTriggerPicker
      open={isOpen}
      onOpenChange={(next) => (next ? open() : close())}
      onPick={applyToFlow}
    />
  )
}
