/** Where a flow can go on: a round button behind a last step, on an empty branch, and where branches meet. */
import { Handle, Position } from '@xyflow/react'
import { Plus } from 'lucide-react'
import type { MouseEvent } from 'react'
import { cn } from '@/ui/cn'
import { useFlowBuilderStore } from '../builder/flow-store'
import { edgesFrom } from '../graph/read-graph'
import { useFlowLayoutDirection } from './layout-direction'
import type { BranchStubData, JoinEndData } from './layout-flow-graph'

interface AddStepButtonProps {
  title: string
  /**
   * Gets a point in window coordinates, as pointOf works it out.
   */
  onAdd: (x: number, y: number) => void
}

/** The step picker opens where it was clicked, or beside it when it was pressed by key. */
function pointOf(event: MouseEvent): [x: number, y: number] {
  // The detail of a click counts the presses of the mouse and is 0 when a key set it off, in which
  // case the pointer's place means nothing. A button whose right edge is at 320 and bottom at 140
  // then gives [320, 140].
  if (event.detail > 0) return [event.clientX, event.clientY]
  const { right, bottom } = event.currentTarget.getBoundingClientRect()
  return [right, bottom]
}

/**
 * Like the cards, this button is out of the Tab order, and CanvasKeys finds it by data-add-step.
 * The classes nodrag and nopan tell React Flow not to start dragging or panning from it.
 */
export function AddStepButton({ title, onAdd }: AddStepButtonProps) {
  return (
    <button
      type="button"
      data-add-step
      tabIndex={-1}
      title={title}
      aria-label={title}
      onMouseDown={(event) => event.stopPropagation()}
      onClick={(event) => {
        event.preventDefault()
        // The button can lie within a card or a branch stub, whose surroundings have click
        // handlers of their own.
        event.stopPropagation()
        onAdd(...pointOf(event))
      }}
      className={cn(
        'nodrag nopan pointer-events-auto relative grid size-5 shrink-0 place-items-center rounded-full border',
        'border-border-control bg-surface-raised text-muted-foreground transition-colors',
        'hover:border-primary hover:bg-primary hover:text-primary-foreground [&_svg]:size-3',
      )}
    >
      <Plus />
    </button>
  )
}

const End = () => (
  <span className="rounded-full border border-border bg-surface-raised px-1.5 text-2xs font-medium text-muted-foreground">
    End
  </span>
)

/**
 * The thin side follows the direction of the layout and the long side isShort: across and short
 * gives 1.5px high and w-2 wide, downwards and long gives 1.5px wide and h-5 high.
 */
const Line = ({ isAcross, isShort = false }: { isAcross: boolean; isShort?: boolean }) => (
  <span
    className={cn(
      'shrink-0 bg-foreground/24',
      isAcross ? 'h-[1.5px]' : 'w-[1.5px]',
      isAcross ? (isShort ? 'w-2' : 'w-5') : isShort ? 'h-2' : 'h-5',
    )}
  />
)

/** Behind a step that nothing follows. */
export function AddStepHandle({ nodeId, hidden = false }: { nodeId: string; hidden?: boolean | undefined }) {
  const isAcross = useFlowLayoutDirection() === 'LR'
  // Reduced to a boolean within the selector, so edits elsewhere in the graph don't render this
  // again. It turns false as soon as one edge leaves the step, and in a read-only builder.
  const isLast = useFlowBuilderStore(
    ({ readOnly, graph }) => !readOnly && edgesFrom(graph, nodeId).length === 0,
  )
  const append = useFlowBuilderStore((state) => state.openPickerAppend)
  // Stands after all hooks, which have to run in the same order at each render. In a read-only
  // builder the "End" label goes too, unlike in JoinEndNode.
  if (hidden || !isLast) return null
  // Hangs outside the card's box without taking up room in it. The wrapper lets the pointer
  // through to what lies beneath; only the button takes it back, with pointer-events-auto.
  return (
    <div
      className={cn(
        'pointer-events-none absolute flex items-center',
        isAcross ? 'top-1/2 left-full -translate-y-1/2' : 'top-full left-1/2 -translate-x-1/2 flex-col',
      )}
    >
      <Line isAcross={isAcross} />
      <AddStepButton title="Add a step" onAdd={(x, y) => append(nodeId, x, y)} />
      <Line isAcross={isAcross} isShort />
      <End />
    </div>
  )
}

/** The ends of edges: without them a card can't be joined with others. */
export function EdgeEnds({ isHidden = false, hasEntry = true, exitClassName = '' }) {
  const isAcross = useFlowLayoutDirection() === 'LR'
  const isEditable = useFlowBuilderStore((state) => !state.readOnly)
  // Hidden ends are made invisible and not left out, because React Flow needs a handle to attach
  // an edge to. The important marks let these looks win over the library's own styles.
  const look = cn(
    'size-2! min-h-0! rounded-full! min-w-0! border-2! border-card! bg-border-control!',
    (isHidden || !isEditable) && 'invisible!',
  )
  // Entry and exit lie on opposite sides along the direction of the layout: left and right when
  // across, top and bottom otherwise.
  return (
    <>
      {hasEntry && (
        <Handle
          type="target"
          position={isAcross ? Position.Left : Position.Top}
          isConnectable={!isHidden}
          className={look}
        />
      )}
      <Handle
        type="source"
        position={isAcross ? Position.Right : Position.Bottom}
        isConnectable={!isHidden}
        className={cn(look, exitClassName)}
      />
    </>
  )
}

/** Where a branch has no step yet. */
export function BranchStubNode({ data: { routerId, branchLabel, title } }: { data: BranchStubData }) {
  const isAcross = useFlowLayoutDirection() === 'LR'
  const readOnly = useFlowBuilderStore((state) => state.readOnly)
  // The branch label goes along with the router's id to say which branch the step is for; the
  // title is only for display.
  const append = useFlowBuilderStore((state) => state.openPickerAppend)
  // The line runs through the whole stub, so that the edge seems to go on to the other side. The
  // label and the button come after it and are positioned, so they are drawn over it.
  return (
    // oxlint-disable-next-line jsx-a11y/no-static-element-interactions, jsx-a11y/click-events-have-key-events -- keeps clicks beside the button from the canvas
    <div
      className="relative flex size-full items-center justify-center gap-1.5"
      onClick={(event) => event.stopPropagation()}
      onMouseDown={(event) => event.stopPropagation()}
    >
      <EdgeEnds isHidden />
      <span
        aria-hidden
        className={cn(
          'absolute bg-foreground/24',
          isAcross
            ? 'inset-x-0 top-1/2 h-[1.5px] -translate-y-1/2'
            : 'inset-y-0 left-1/2 w-[1.5px] -translate-x-1/2',
        )}
      />
      <span
        title={title}
        className="relative max-w-24 truncate rounded-full border border-dashed border-border-control bg-surface-raised px-2 py-0.5 text-xs text-muted-foreground"
      >
        {title}
      </span>
      {!readOnly && (
        <AddStepButton
          title={`Add a step (${title})`}
          onAdd={(x, y) => append(routerId, x, y, branchLabel)}
        />
      )}
    </div>
  )
}

/** Where all branches of a router meet. */
export function JoinEndNode({ data: { routerId } }: { data: JoinEndData }) {
  const isAcross = useFlowLayoutDirection() === 'LR'
  const readOnly = useFlowBuilderStore((state) => state.readOnly)
  // Takes no branch label, unlike the append of a stub, as the new step follows the router's
  // branches together.
  const append = useFlowBuilderStore((state) => state.openPickerAppendJoin)
  // Read-only mode drops the button and its line but keeps the "End" label, so it still shows
  // where the branches meet.
  return (
    // oxlint-disable-next-line jsx-a11y/no-static-element-interactions, jsx-a11y/click-events-have-key-events -- keeps clicks beside the button from the canvas
    <div
      className={cn('flex size-full items-center', !isAcross && 'flex-col justify-start')}
      onClick={(event) => event.stopPropagation()}
    >
      <EdgeEnds isHidden />
      {!readOnly && (
        <>
          <AddStepButton title="Add a step after branches" onAdd={(x, y) => append(routerId, x, y)} />
          <Line isAcross={isAcross} isShort />
        </>
      )}
      <End />
    </div>
  )
}
