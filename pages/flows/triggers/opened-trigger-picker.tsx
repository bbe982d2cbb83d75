/*
 * Ties the trigger picker to the store of the flow builder, which holds whether it is open and
 * takes each pick into the trigger node of the graph.
 */
import { useFlowBuilderStore } from '../builder/flow-store'
import { isTrigger } from '../steps/step-kinds'
import { applyTriggerChoice, type TriggerChoice } from '../steps/trigger-kinds'
import { FlowTriggerPicker } from './flow-trigger-picker'

function applyToFlow(choice: TriggerChoice): void {
  // Read at the moment of the pick rather than through the hook, so the graph is the current one
  // and not that of an earlier render.
  const { graph, updateNodeConfig, updateNodeName } = useFlowBuilderStore.getState()
  const trigger = graph.nodes.find(isTrigger)
  // In a graph without a trigger the pick is dropped and nothing is written.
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
