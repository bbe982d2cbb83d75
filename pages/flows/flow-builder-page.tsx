import { Navigate, useParams } from 'react-router'
import { ROUTES } from '@/core/paths'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { PanelResizeRail } from '@/ui/panel-resize-rail'
import { Spinner } from '@/ui/spinner'
import { FailureState } from '@/ui/states'
import { headerTitleClass } from '@/ui/text-styles'
import { SidePanelPortal, TopBar } from '@/workspace/layout-slots'
import { usePanelPlace } from '@/workspace/panel-place'
import { useStoredWidth } from '@/workspace/use-stored-width'
import { useFlowBuilderStore } from './builder/flow-store'
import { FlowSaveStateBadge, FlowTitle } from './builder/flow-title'
import { SaveErrorBanner } from './builder/save-error-banner'
import { StepSettings } from './builder/step-settings'
import { useBuilderKeys } from './builder/use-builder-keys'
import { useOpenedFlow } from './builder/use-opened-flow'
import { FlowCanvasRoot } from './canvas/flow-canvas'
import { OpenedTriggerPicker } from './triggers/opened-trigger-picker'

const MIN_WIDTH = 280
const MAX_WIDTH = 720
const DEFAULT_WIDTH = 340

/** What isn't a number has never been a width. */
function parseWidth(stored: string | null): number {
  const width = stored?.trim() ? Number(stored) : Number.NaN
  return Number.isFinite(width) ? Math.min(MAX_WIDTH, Math.max(MIN_WIDTH, width)) : DEFAULT_WIDTH
}

function PropertiesPanel() {
  const resize = useStoredWidth({
    storageKey: 'flow-builder-inspector-width',
    min: MIN_WIDTH,
    max: MAX_WIDTH,
    parse: parseWidth,
  })
  const { width, className, coversPage } = usePanelPlace(resize.width, MIN_WIDTH)
  return (
    <aside
      aria-label="Flow panel"
      style={{ width, minWidth: MIN_WIDTH }}
      className={cn('flex border-l bg-surface-main', className)}
    >
      {!coversPage && (
        <PanelResizeRail
          {...resize}
          side="left"
          name="properties panel"
          title="Drag to resize properties panel"
          offset={0}
          min={MIN_WIDTH}
          width={width}
        />
      )}
      <SidePanelPortal width={width}>
        <h2 className={cn('flex-1 px-4', headerTitleClass)}>Step</h2>
      </SidePanelPortal>
      <div className="min-w-0 flex-1 overflow-y-auto">
        <StepSettings />
      </div>
    </aside>
  )
}

function SaveButton() {
  const isSaving = useFlowBuilderStore((state) => state.isSaving)
  const save = useFlowBuilderStore((state) => state.saveFlow)
  return (
    <Button busy={isSaving} onClick={() => void save()}>
      Save
    </Button>
  )
}

function FlowBuilder({ flowId }: { flowId: string }) {
  const { isShown, hasFailed, retry } = useOpenedFlow(flowId)
  useBuilderKeys()
  // Whatever was built on a flow that isn't there would be lost.
  if (hasFailed) return <FailureState title="Couldn't load the flow" onRetry={retry} />
  if (!isShown)
    return (
      <output className="m-auto flex items-center gap-2 text-muted-foreground">
        <Spinner />
        Loading flow...
      </output>
    )
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <TopBar>
        <FlowTitle />
        <FlowSaveStateBadge />
        <div className="ml-auto flex shrink-0 items-center gap-2">
          <SaveButton />
        </div>
      </TopBar>
      <SaveErrorBanner />
      <div className="relative flex min-h-0 flex-1">
        <div className="min-w-0 flex-1">
          <FlowCanvasRoot />
        </div>
        <PropertiesPanel />
      </div>
      <OpenedTriggerPicker />
    </div>
  )
}

export function FlowBuilderPage() {
  const { flowId } = useParams()
  return flowId ? <FlowBuilder key={flowId} flowId={flowId} /> : <Navigate to={ROUTES.FLOWS} replace />
}
