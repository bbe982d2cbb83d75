/*
 * Shows the settings of the selected step: its name, what the check finds wrong, the panel for its
 * kind, and a delete button unless it is the trigger. StepSettings reads the node from the store's
 * graph and hands it down, and a new name goes back to the store, so the edited node returns from
 * there and is checked again. One fieldset holds it all, which lets read-only disable the fields
 * together and gives Escape and focus requests a single place.
 */
import { CircleAlert, Trash2 } from 'lucide-react'
import { useEffect, useMemo, useRef } from 'react'
import type { FlowNode } from '@/core/flow-graph'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { useCheckContext } from '../builder/check-context'
import { validateFlowNode } from '../builder/check-graph'
import { useFlowBuilderStore } from '../builder/flow-store'
import { deleteStep, focusStep } from '../diagram/canvas-keys'
import { findNode } from '../graph/read-graph'
import { StepPanel } from '../panels/step-panels'
import { flowNodeStyle, flowNodeTypeLabel, isTrigger } from '../steps/step-kinds'

function FlowStepHeader({ node: { id, type, name } }: { node: FlowNode }) {
  // Each keystroke goes straight to the store under the step's id, and the input shows what comes
  // back.
  const rename = useFlowBuilderStore((state) => state.updateNodeName)
  const { icon: Icon, accent } = flowNodeStyle(type)
  return (
    <header className="flex items-center gap-3">
      <span className={cn('grid size-9 shrink-0 place-items-center rounded-lg', accent)}>
        <Icon />
      </span>
      <div className="min-w-0 flex-1">
        <input
          aria-label="Step name"
          value={name}
          onChange={({ target }) => rename(id, target.value)}
          className="-mx-1 w-full truncate rounded-md bg-transparent px-1 text-md font-semibold hover:bg-hover"
        />
        <p className="text-xs text-muted-foreground">{flowNodeTypeLabel(type)}</p>
      </div>
    </header>
  )
}

function StepMessages({ node }: { node: FlowNode }) {
  const graph = useFlowBuilderStore((state) => state.graph)
  const context = useCheckContext()
  // The graph is part of the check, so a change to another step checks this one again too.
  const messages = useMemo(() => validateFlowNode(node, graph, context), [node, graph, context])
  if (messages.length === 0) return null
  return (
    <ul role="alert" className="flex flex-col gap-1.5 rounded-lg bg-warning/10 px-3 py-2 text-sm">
      {messages.map((message) => (
        <li key={message} className="flex gap-2">
          <CircleAlert className="mt-0.5 text-warning" />
          {message}
        </li>
      ))}
    </ul>
  )
}

/** What the selected step does, and what it still lacks. */
export function StepSettings() {
  // Without a selection, or when no node is found for it, nothing is shown.
  const node = useFlowBuilderStore(({ graph, selectedNodeId }) =>
    selectedNodeId === null ? undefined : findNode(graph, selectedNodeId),
  )
  const isReadOnly = useFlowBuilderStore((state) => state.readOnly)
  // Part of the fieldset's key: when the count goes from 1 to 2, 'a 1' becomes 'a 2' and the
  // fields mount anew, without any state of their own from before.
  const agentEdits = useFlowBuilderStore((state) => state.past.length)
  const settings = useRef<HTMLFieldSetElement>(null)
  // Reduced to a boolean, so a request that doesn't want the focus leaves the effect below alone.
  const takesFocus = useFlowBuilderStore((state) => state.settingsRequest?.takesFocus === true)
  useEffect(() => {
    if (!takesFocus) return
    // The first input is the step name in the header. With read-only on, the disabled fieldset
    // takes no focus, and the request is dropped all the same.
    settings.current?.querySelector('input')?.focus()
    // Clearing turns takesFocus false again. If it stayed true, the next request would not run
    // this effect.
    useFlowBuilderStore.setState({ settingsRequest: null })
  }, [takesFocus])
  if (!node) return null
  return (
    // What is changed while an agent works would be neither saved nor kept. What the agent has changed shows anew.
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- leads from its fields back to the card
    <fieldset
      key={`${node.id} ${agentEdits}`}
      ref={settings}
      disabled={isReadOnly}
      onKeyDown={(event) => {
        // React passes events from a portal up to the component that opened it, so a key pressed
        // in a menu outside the fieldset can arrive here. The contains check below leaves those
        // out.
        const { key, target, currentTarget, defaultPrevented, nativeEvent } = event
        // What opens from a field has Escape for itself.
        if (
          key === 'Escape' &&
          !defaultPrevented &&
          !nativeEvent.isComposing &&
          currentTarget.contains(target as Node)
        ) {
          // The next one closes the settings.
          event.preventDefault()
          // The builder's handler on the window skips events whose default is prevented, so this
          // Escape moves the focus to the card and leaves the panel open.
          focusStep(node.id)
        }
      }}
      className="flex min-w-0 flex-col gap-4 p-4"
    >
      <FlowStepHeader node={node} />
      <StepMessages node={node} />
      <StepPanel node={node} />
      {!isTrigger(node) && (
        <Button
          variant="ghost"
          icon={<Trash2 />}
          className="-ml-3.5 self-start text-danger hover:text-danger"
          // The settings may come to lie under the pointer that has just chosen the step.
          onClick={({ detail }) => detail < 2 && deleteStep(node.id)}
        >
          Delete step
        </Button>
      )}
    </fieldset>
  )
}
