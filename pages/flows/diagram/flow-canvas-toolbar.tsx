/*
 * Draws the row of buttons over the canvas: the agent's panel, zoom, fit, direction and mode.
 * Direction and mode belong to the parent, which gets the wanted value through a callback and
 * hands the new one back as a prop. Zoom and fit go straight to React Flow, whose viewport also
 * feeds the percentage shown.
 */
import { useReactFlow, useViewport } from '@xyflow/react'
import {
  ArrowLeftRight,
  ArrowUpDown,
  Hand,
  Maximize,
  Minus,
  MousePointer2,
  Plus,
  Sparkles,
} from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'
import { Tooltip } from '@/ui/tooltip'
import type { LayoutDirection } from './canvas-sizes'
import { type Covered, useFitFlowView } from './fit-view'

/**
 * In 'grab' the primary button pans the canvas; in 'select' it draws a frame and drags steps, and
 * panning is left to the middle button and scrolling.
 */
export type InteractionMode = 'select' | 'grab'

interface FlowToolbarButtonProps {
  label: string
  tooltip?: string
  onClick: () => void
  /** For a button that stays in or out. */
  active?: boolean
  /** Shown in the primary colour while it is in. */
  accent?: boolean
  className?: string
  children: ReactNode
}

/**
 * `active` left out also leaves out aria-pressed, so a plain button is not announced as a toggle;
 * false keeps it, as a toggle that is out. `accent` changes nothing until `active` is true.
 */
const FlowToolbarButton = ({
  label,
  tooltip = label,
  onClick,
  active,
  accent = false,
  className,
  children,
}: FlowToolbarButtonProps) => (
  <Tooltip label={tooltip} sideOffset={8} delay={200}>
    <button
      type="button"
      aria-label={label}
      aria-pressed={active}
      onClick={onClick}
      className={cn(
        'grid h-7 min-w-7 place-items-center rounded-lg text-muted-foreground transition-colors hover:bg-hover hover:text-foreground',
        active &&
          (accent ? 'bg-primary-soft text-primary hover:text-primary' : 'bg-accent text-accent-foreground'),
        className,
      )}
    >
      {children}
    </button>
  </Tooltip>
)

const Divider = () => <span aria-hidden className="mx-0.5 h-4 w-px bg-border" />

interface FlowCanvasToolbarProps {
  layoutDir: LayoutDirection
  onLayoutDirChange: (direction: LayoutDirection) => void
  interactionMode: InteractionMode
  onInteractionModeChange: (mode: InteractionMode) => void
  aiPanelOpen?: boolean | undefined
  /**
   * Without it the agent's button and the divider behind it are not drawn.
   */
  onAiPanelToggle?: (() => void) | undefined
  covered: Covered
}

/**
 * As long as a fit takes by default, so all moves from this bar feel alike.
 */
const EASE = { duration: 200 }

export function FlowCanvasToolbar({
  layoutDir,
  onLayoutDirChange,
  interactionMode,
  onInteractionModeChange,
  aiPanelOpen = false,
  onAiPanelToggle,
  covered,
}: FlowCanvasToolbarProps) {
  // The bar stands beside ReactFlow, not in it, so these hooks depend on the ReactFlowProvider
  // around the whole canvas.
  const { zoomIn, zoomOut, zoomTo } = useReactFlow()
  // Redraws the bar whenever the canvas moves or zooms; a zoom of 0.857 reads 86%.
  const { zoom } = useViewport()
  // Called below with no arguments, so its least zoom is 0 and a large flow shrinks as far as the
  // canvas allows, where the automatic fit turns to the beginning below 0.8. The click handler
  // wraps it, as the event would otherwise arrive as its duration.
  const fit = useFitFlowView(covered)
  // The direction button's label names the layout it switches to, while its icon shows the present
  // one.
  const isAcross = layoutDir === 'LR'
  return (
    <div
      role="toolbar"
      aria-label="Canvas"
      className="pointer-events-auto flex items-center gap-0.5 rounded-xl border border-border bg-surface-raised p-1 shadow-raised"
    >
      {onAiPanelToggle && (
        <>
          <FlowToolbarButton
            label={aiPanelOpen ? 'Close AI Builder' : 'Open AI Builder'}
            active={aiPanelOpen}
            accent
            onClick={onAiPanelToggle}
          >
            <Sparkles />
          </FlowToolbarButton>
          <Divider />
        </>
      )}
      <FlowToolbarButton label="Zoom out" onClick={() => void zoomOut(EASE)}>
        <Minus />
      </FlowToolbarButton>
      <FlowToolbarButton
        label="Reset zoom to 100%"
        tooltip="Reset zoom"
        className="w-11 text-xs tabular-nums"
        onClick={() => void zoomTo(1, EASE)}
      >
        {Math.round(zoom * 100)}%
      </FlowToolbarButton>
      <FlowToolbarButton label="Zoom in" onClick={() => void zoomIn(EASE)}>
        <Plus />
      </FlowToolbarButton>
      <FlowToolbarButton label="Fit to view" onClick={() => fit()}>
        <Maximize />
      </FlowToolbarButton>
      <Divider />
      <FlowToolbarButton
        label={isAcross ? 'Switch to vertical layout' : 'Switch to horizontal layout'}
        onClick={() => onLayoutDirChange(isAcross ? 'TB' : 'LR')}
      >
        {isAcross ? <ArrowLeftRight /> : <ArrowUpDown />}
      </FlowToolbarButton>
      <Divider />
      <FlowToolbarButton
        label="Grab mode"
        active={interactionMode === 'grab'}
        onClick={() => onInteractionModeChange('grab')}
      >
        <Hand />
      </FlowToolbarButton>
      <FlowToolbarButton
        label="Select mode"
        active={interactionMode === 'select'}
        onClick={() => onInteractionModeChange('select')}
      >
        <MousePointer2 />
      </FlowToolbarButton>
    </div>
  )
}
