import { BaseEdge, EdgeLabelRenderer, type EdgeProps, getBezierPath } from '@xyflow/react'
import { memo } from 'react'
import { useFlowBuilderStore } from '../builder/flow-store'
import { AddStepButton } from './add-step'
import { isBranchStub, isJoinEnd } from './canvas-sizes'
import { fanPath, joinPath, lanePath, type Point } from './edge-paths'
import { useFlowLayoutDirection } from './layout-direction'
import type { CanvasEdge } from './layout-flow-graph'

const CURVATURE = 0.25
/** Opaque, so that lines which run together are as strong as one. */
const STROKE = { stroke: 'color-mix(in srgb, var(--foreground) 24%, var(--background))', strokeWidth: 1.5 }
/** Keeps the button clear of the label above it. */
const BELOW_LABEL = 14

const place = (x: number, y: number, anchor = '-50%, -50%') => ({
  transform: `translate(${anchor}) translate(${x}px, ${y}px)`,
})

/** The name of a branch: over its first card, which has more room than the line before it, else on the line. */
function placeName({ targetX, targetY, data }: EdgeProps<CanvasEdge>, at: Point, isAcross: boolean) {
  if (!isAcross) return place(at.x, at.y - 2)
  return data?.lane === undefined
    ? place(targetX + 8, targetY - (data?.rise ?? 0) - 4, '0, -100%')
    : place(at.x - 14, at.y, '-100%, -50%')
}

function placeButton({ data, label }: EdgeProps<CanvasEdge>, { x, y }: Point, isAcross: boolean) {
  if (!label) return place(x, y)
  if (data?.kind !== 'fan') return place(x, y + BELOW_LABEL)
  return place(x, isAcross ? y : y + 20)
}

function usePath({ sourceX, sourceY, targetX, targetY, target, data, ...sides }: EdgeProps<CanvasEdge>) {
  const direction = useFlowLayoutDirection()
  const [from, to] = [
    { x: sourceX, y: sourceY },
    { x: targetX, y: targetY },
  ]
  if (data?.lane !== undefined) return lanePath(from, to, data.lane, direction)
  if (data?.kind === 'join' || isJoinEnd(target)) return joinPath(from, to, direction)
  if (data?.kind === 'fan') return fanPath(from, to, direction)
  const { sourcePosition, targetPosition } = sides
  const [path, x, y] = getBezierPath({
    sourceX,
    sourceY,
    sourcePosition,
    targetX,
    targetY,
    targetPosition,
    curvature: CURVATURE,
  })
  return { path, label: { x, y } }
}

/** A line between two steps, with its branch's name and the button that puts a step into it. */
export const FlowButtonEdge = memo((edge: EdgeProps<CanvasEdge>) => {
  const { source, target, label, data, style } = edge
  const { path, label: at } = usePath(edge)
  const isAcross = useFlowLayoutDirection() === 'LR'
  const readOnly = useFlowBuilderStore((state) => state.readOnly)
  const append = useFlowBuilderStore((state) => state.openPickerAppend)
  const splice = useFlowBuilderStore((state) => state.openPickerSplice)

  const line = <BaseEdge path={path} style={{ ...STROKE, ...style }} />
  // A branch without a step has its own label and button, and its way on needs none.
  if (isBranchStub(source) || isBranchStub(target) || isJoinEnd(source)) return line

  return (
    <>
      {line}
      <EdgeLabelRenderer>
        {data?.kind === 'fan' && typeof label === 'string' && (
          <span
            title={label}
            style={placeName(edge, at, isAcross)}
            className="nopan pointer-events-auto absolute max-w-32 truncate rounded-full border border-border bg-surface-raised px-2 text-xs text-muted-foreground"
          >
            {label}
          </span>
        )}
        {!readOnly && (
          <div style={placeButton(edge, at, isAcross)} className="absolute">
            {isJoinEnd(target) ? (
              <AddStepButton title="Add a step on this branch" onAdd={(x, y) => append(source, x, y)} />
            ) : (
              <AddStepButton
                title="Add a step here"
                onAdd={(x, y) => splice(source, target, data?.storedLabel ?? null, x, y)}
              />
            )}
          </div>
        )}
      </EdgeLabelRenderer>
    </>
  )
})
