/*
 * Opens the flow named in the address and puts the builder around it: top bar, canvas, AI panel,
 * properties and run history. Control narrows step by step: no id leads back to the list, a failed
 * or unfinished load gets a screen of its own, and only an opened flow mounts the hooks for runs,
 * keys and panels. The parts share the flow through the builder's store, while the state of runs
 * and panels is passed down from the opened builder.
 */
import { Play, Save, Square } from 'lucide-react'
import { Navigate, useParams } from 'react-router'
import { errorStatus } from '@/core/api/errors'
import type { FlowRecord } from '@/core/endpoints/flows'
import { ROUTES } from '@/core/paths'
import { useAwaitedField } from '@/core/waiting-keys'
import { Button } from '@/ui/button'
import { EmptyState, FailureState, LoadingNote } from '@/ui/states'
import { TopBar } from '@/workspace/layout-slots'
import { useFlowBuilderStore } from './builder/flow-store'
import { useOpenedFlow } from './builder/use-opened-flow'
import { FlowCanvasRoot } from './diagram/flow-canvas'
import { AiPanelPlace, isAiPanelClosed, useAiPanel } from './page/ai-panel-place'
import { BuilderArmSwitch } from './page/builder-arm-switch'
import { FlowSaveStateBadge, FlowTitle } from './page/flow-title'
import { PropertiesPanel, useFlowPanel } from './page/properties-panel'
import { SaveErrorBanner } from './page/save-error-banner'
import { useBuilderKeys } from './page/use-builder-keys'
import { useLinkedRun } from './page/use-linked-run'
import { FlowRunHistory } from './runs/flow-run-history'
import { useRunControl } from './runs/use-run-control'
import { OpenedTriggerPicker } from './triggers/opened-trigger-picker'

/**
 * Saving is the store's task; the button only starts it and shows as busy for as long as the store
 * says so.
 */
function SaveButton() {
  const isSaving = useFlowBuilderStore((state) => state.isSaving)
  const save = useFlowBuilderStore((state) => state.saveFlow)
  return (
    <Button icon={<Save />} busy={isSaving} className="@max-3xs:hidden" onClick={() => void save()}>
      <span className="@max-md:sr-only">Save</span>
    </Button>
  )
}

function LoadingFlow() {
  // That of a new flow's agent.
  useAwaitedField(!isAiPanelClosed())
  return <LoadingNote className="m-auto">Loading flow...</LoadingNote>
}

function FlowBuilder({ flowId }: { flowId: string }) {
  // The order of the checks below matters: a missing flow is also a failure, but offering a retry
  // would be of no use there, so 404 is asked for first.
  const { flow, isShown, failure, retry } = useOpenedFlow(flowId)
  // Whatever was built on a flow that isn't there would be lost.
  if (errorStatus(failure) === 404)
    return <EmptyState title="Flow not found" description="It may have been deleted." />
  if (failure) return <FailureState title="Couldn't load the flow" onRetry={retry} />
  // Asks for isShown, not for the flow: the builder may open while the flow is still undefined,
  // and the top bar then leaves out the switch that needs it.
  if (!isShown) return <LoadingFlow />
  return <OpenedFlowBuilder flowId={flowId} flow={flow} />
}

function OpenedFlowBuilder({ flowId, flow }: { flowId: string; flow: FlowRecord | undefined }) {
  useLinkedRun(flowId)
  // The two hooks need each other: the panel takes isRunning, and the callback takes the panel.
  // The callback may name panel before its declaration because it reads it only when called.
  // Called during this very render, before that line, it would throw.
  const runs = useRunControl(flowId, {
    onInvalidStep: (nodeId) => {
      // Selects the step at fault and turns to its settings, so that the user lands where the run
      // was held up.
      useFlowBuilderStore.getState().selectNode(nodeId)
      panel.setTab('config')
    },
  })
  const panel = useFlowPanel(runs.isRunning)
  useBuilderKeys(panel.close)
  const aiPanel = useAiPanel()
  // A click's detail counts the presses in a row. Stop acts on 0, as from the keyboard, and on 1,
  // but not on the 2 of a double click that began on Run.
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <TopBar>
        <FlowTitle />
        <FlowSaveStateBadge />
        {flow && <BuilderArmSwitch flow={flow} />}
        <div className="ml-auto flex shrink-0 items-center gap-2">
          <SaveButton />
          {runs.isRunning ? (
            <Button
              icon={<Square />}
              className="border-danger/50 text-danger"
              // It stands where "Run" was: the second press of a double click is not meant for it.
              onClick={({ detail }) => detail < 2 && runs.stop()}
            >
              Stop
            </Button>
          ) : (
            <Button variant="primary" icon={<Play />} onClick={runs.run}>
              <span className="@max-3xs:sr-only">Run</span>
            </Button>
          )}
        </div>
      </TopBar>
      {runs.dialog}
      <SaveErrorBanner />
      <div ref={aiPanel.roomRef} className="relative min-h-0 flex-1">
        <FlowCanvasRoot
          aiPanelOpen={aiPanel.isOpen}
          onAiPanelToggle={aiPanel.toggle}
          overlayInset={aiPanel.inset}
          panelInset={panel.inset}
        />
        <AiPanelPlace flowId={flowId} panel={aiPanel} />
        <PropertiesPanel
          panel={panel}
          history={
            <FlowRunHistory
              flowId={flowId}
              activeRunId={runs.activeRunId}
              onRunAgain={runs.run}
              runDisabled={runs.isRunning}
            />
          }
        />
      </div>
      <OpenedTriggerPicker />
    </div>
  )
}

export function FlowBuilderPage() {
  const { flowId } = useParams()
  // The key mounts the builder anew when the address changes to another flow, so runs, panels and
  // loading state don't carry over. Replacing the entry keeps the back button from returning to an
  // address that would only redirect again.
  return flowId ? <FlowBuilder key={flowId} flowId={flowId} /> : <Navigate to={ROUTES.FLOWS} replace />
}
