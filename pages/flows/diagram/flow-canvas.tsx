import {
  Background,
  type Connection,
  type NodeTypes,
  ReactFlow,
  ReactFlowProvider,
  useStoreApi,
} from '@xyflow/react'
import '@xyflow/react/dist/base.css'
import { type ReactNode, useCallback, useEffect, useMemo, useState } from 'react'
import { cn } from '@/ui/cn'
import { useFlowBuilderStore } from '../builder/flow-store'
import { edgesFrom, findNode } from '../graph/read-graph'
import { StepPicker, useStepPickerPosition } from '../picker/step-picker'
import type { StepTemplate } from '../picker/step-templates'
import { flowNodeBranches, isBranchingNodeType } from '../steps/step-kinds'
import { CanvasKeys, focusStep } from './canvas-keys'
import { LockNotice, RunBanner, StepHint } from './canvas-notices'
import { isBranchStub, isJoinEnd, type LayoutDirection } from './canvas-sizes'
import { type Covered, FitViewOnLayoutChange, OwnView, useRevealNode } from './fit-view'
import { FlowButtonEdge } from './flow-button-edge'
import './flow-canvas.css'
import { FlowCanvasToolbar, type InteractionMode } from './flow-canvas-toolbar'
import { FlowLayoutDirectionProvider, readLayoutDirection, storeLayoutDirection } from './layout-direction'
import type { CanvasEdge, CanvasNode } from './layout-flow-graph'
import { flowNodeCardTypes } from './node-cards'
import { OutOfSight } from './out-of-sight'
import { useFlowPicture } from './use-flow-picture'

interface FlowCanvasProps {
  aiPanelOpen?: boolean
  /** With it the canvas offers the agent that builds flows, and says so while that works. */
  onAiPanelToggle?: () => void
  /** How much of the canvas a panel covers at its left. */
  overlayInset?: number
  /** The same at its right. */
  panelInset?: number
  /** Fixes the direction, which is not remembered then. */
  forcedLayoutDir?: LayoutDirection
}

const nodeTypes: NodeTypes = flowNodeCardTypes
const edgeTypes = { buttonEdge: FlowButtonEdge }
const PRIMARY_BUTTON = [0]
const MIDDLE_BUTTON = [1]
/** Of a larger flow only the part in view is drawn. */
const MOST_DRAWN_NODES = 100
const NO_ATTRIBUTION = { hideAttribution: true }

/** An edge that is drawn from a step with branches belongs to the next branch that is still free. */
export function nextBranchLabel(id: string): string | undefined {
  const { graph } = useFlowBuilderStore.getState()
  const node = findNode(graph, id)
  if (!node || !isBranchingNodeType(node.type)) return undefined
  const taken = new Set(edgesFrom(graph, id).map(({ label }) => label))
  const branches = flowNodeBranches(node)
  return (branches.find(({ label }) => !taken.has(label)) ?? branches.at(-1))?.label ?? 'default'
}

function connectByHand({ source, target }: Connection): void {
  if (!source || !target || source === target || isBranchStub(target) || isJoinEnd(target)) return
  useFlowBuilderStore.getState().connectNodes(source, target, nextBranchLabel(source))
}

/** Puts the step where the picker was asked for one. Gives its id. */
export function placePickedStep(template: StepTemplate): string | null {
  const store = useFlowBuilderStore.getState()
  const { picker } = store
  if (!picker) return null
  const step = template.build()
  if ('replaceNodeId' in picker) {
    store.replaceNode(picker.replaceNodeId, step)
    return picker.replaceNodeId
  }
  const id = store.addNode(step.type, step.config, step.name, step.actionSchema)
  if ('splice' in picker) {
    const { from, to, label } = picker.splice
    store.removeEdge(from, to, label)
    store.connectNodes(from, id, label)
    store.connectNodes(id, to)
  } else if ('appendJoinFrom' in picker) store.connectAfterBranching(picker.appendJoinFrom, id)
  else store.connectNodes(picker.appendFrom, id, picker.appendLabel)
  store.selectNode(id)
  store.closePicker()
  return id
}

/** Shows the step that was just added, and lets the keyboard go on from there. */
function useNewStep(covered: Covered, ownView: OwnView) {
  const [added, setAdded] = useState<{ id: string } | null>(null)
  const reveal = useRevealNode(covered, ownView)
  useEffect(() => {
    if (!added) return undefined
    // The canvas knows of the step when it has drawn itself.
    const frame = requestAnimationFrame(() => {
      reveal(added.id, true)
      focusStep(added.id)
      setAdded(null)
    })
    return () => cancelAnimationFrame(frame)
  }, [added, reveal])
  return { reveal, setAdded }
}

function PickerAtItsPlace({ onAdded }: { onAdded: (step: { id: string }) => void }) {
  const picker = useFlowBuilderStore((state) => state.picker)
  const closePicker = useFlowBuilderStore((state) => state.closePicker)
  const position = useStepPickerPosition(picker?.x, picker?.y)
  if (!position) return null
  const pick = (template: StepTemplate) => {
    const id = placePickedStep(template)
    if (id) onAdded({ id })
  }
  return <StepPicker {...position} onPick={pick} onClose={closePicker} />
}

interface CentredProps {
  covered: Covered
  className: string
  /** Stands at the right end of the same line. */
  aside?: ReactNode
  children: ReactNode
}

/** Over the middle of what can be seen. It gives way to what is at its right only where that would cover it. */
const Centred = ({ covered: { left, right }, className, aside, children }: CentredProps) => (
  <div
    style={{ paddingLeft: left }}
    className={cn('pointer-events-none absolute inset-x-0 z-5 flex justify-center', className)}
  >
    <span className="flex-1" />
    {children}
    <div
      className="flex min-w-fit flex-1 items-center justify-end *:pointer-events-auto"
      style={{ paddingRight: right }}
    >
      {aside}
    </div>
  </div>
)

export function FlowCanvas({
  aiPanelOpen,
  onAiPanelToggle,
  overlayInset = 0,
  panelInset = 0,
  forcedLayoutDir,
}: FlowCanvasProps) {
  const readOnly = useFlowBuilderStore((state) => state.readOnly)
  const hasRun = useFlowBuilderStore((state) => state.lastRunResult !== null)
  const [chosenDir, setChosenDir] = useState(readLayoutDirection)
  const direction = forcedLayoutDir ?? chosenDir
  useEffect(() => {
    if (!forcedLayoutDir && !readOnly) storeLayoutDirection(direction)
  }, [direction, forcedLayoutDir, readOnly])

  const [mode, setMode] = useState<InteractionMode>('select')
  const isGrabbing = readOnly || mode === 'grab'
  const picture = useFlowPicture(direction)
  const covered = useMemo(() => ({ left: overlayInset, right: panelInset }), [overlayInset, panelInset])
  const [ownView] = useState(() => new OwnView())
  const { reveal, setAdded } = useNewStep(covered, ownView)
  // What it is selected by may be elsewhere: a run that waits for its settings.
  const selected = useFlowBuilderStore((state) => state.selectedNodeId)
  const canvas = useStoreApi()
  useEffect(() => {
    if (selected === null) return
    reveal(selected)
    // What the canvas itself has marked would look selected, too.
    canvas.getState().resetSelectedElements()
  }, [selected, reveal, canvas])

  const clear = useCallback(() => {
    const { selectNode, closePicker } = useFlowBuilderStore.getState()
    selectNode(null)
    closePicker()
  }, [])
  const isLocked = readOnly && onAiPanelToggle !== undefined
  return (
    <FlowLayoutDirectionProvider value={direction}>
      <div className="flow-canvas relative size-full">
        <CanvasKeys onReach={reveal}>
          <ReactFlow<CanvasNode, CanvasEdge>
            {...picture}
            nodeTypes={nodeTypes}
            edgeTypes={edgeTypes}
            onConnect={connectByHand}
            onPaneClick={clear}
            // The Delete key would take the step whose settings show, not those in the frame.
            onSelectionStart={clear}
            nodesDraggable={!isGrabbing}
            nodesConnectable={!readOnly}
            elementsSelectable={mode === 'select'}
            selectionOnDrag={!isGrabbing}
            panOnDrag={isGrabbing ? PRIMARY_BUTTON : MIDDLE_BUTTON}
            panOnScroll
            zoomOnDoubleClick={false}
            selectNodesOnDrag={false}
            onlyRenderVisibleElements={picture.nodes.length > MOST_DRAWN_NODES}
            minZoom={0.2}
            maxZoom={2}
            nodesFocusable={false}
            edgesFocusable={false}
            disableKeyboardA11y
            deleteKeyCode={null}
            proOptions={NO_ATTRIBUTION}
          >
            <Background gap={20} size={1} />
            <FitViewOnLayoutChange layoutDir={direction} covered={covered} ownView={ownView} />
          </ReactFlow>
        </CanvasKeys>
        <Centred covered={covered} className="top-3" aside={<OutOfSight covered={covered} />}>
          {!readOnly && (
            <FlowCanvasToolbar
              layoutDir={direction}
              onLayoutDirChange={setChosenDir}
              interactionMode={mode}
              onInteractionModeChange={setMode}
              aiPanelOpen={aiPanelOpen}
              onAiPanelToggle={onAiPanelToggle}
              covered={covered}
            />
          )}
        </Centred>
        <Centred covered={covered} className="bottom-4">
          {isLocked ? <LockNotice /> : hasRun ? <RunBanner /> : <StepHint />}
        </Centred>
      </div>
      {!readOnly && <PickerAtItsPlace onAdded={setAdded} />}
    </FlowLayoutDirectionProvider>
  )
}

export const FlowCanvasRoot = (props: FlowCanvasProps) => (
  <ReactFlowProvider>
    <FlowCanvas {...props} />
  </ReactFlowProvider>
)
