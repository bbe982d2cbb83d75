/*
 * Ties the builder to the runs of one flow. RunControl holds the run state outside React, and the
 * hook subscribes to it, refreshes it on events and hands out `run`, `stop` and a dialog to
 * render. `run` goes through a fixed order: look for an invalid step, ask for the trigger's inputs
 * if it has any, then start. A refused start ends up as saveError in the flow store.
 */
import { useEffect, useState, useSyncExternalStore } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { FlowApiError } from '@/core/endpoints/flows'
import { messageOf } from '@/core/message-of'
import { useCompanyEvents } from '@/core/realtime/company-events'
import { useWebSocket } from '@/core/realtime/web-socket-provider'
import { useChange } from '@/core/use-change'
import { useCheckContext } from '../builder/check-context'
import { firstInvalidNodeId } from '../builder/check-graph'
import { useFlowBuilderStore } from '../builder/flow-store'
import { flowTriggerConfig } from '../builder/stored-graph'
import { triggerInputSchema } from '../steps/trigger-kinds'
import {
  type InputTexts,
  readTriggerInput,
  type TriggerInputField,
  triggerInputFields,
} from '../triggers/trigger-inputs'
import { RunControl } from './run-control'
import { RunInputDialog } from './run-input-dialog'

interface RunControlOptions {
  /** A step isn't complete: nothing runs before it is. */
  onInvalidStep: (nodeId: string) => void
}

/** What the builder does about runs: "Run" asks for what the trigger expects, and "Stop" ends what it has started. */
export function useRunControl(flowId: string, { onInvalidStep }: RunControlOptions) {
  const { activeWorkspaceId: companyId } = useAuth()
  // Made once, with the flowId of the first render; later renders keep the same control.
  const [control] = useState(() => new RunControl(flowId))
  // getState has to give the same object until something changes, or React would render again
  // without end.
  const { isRunning, activeRunId } = useSyncExternalStore(control.subscribe, control.getState)
  // Does nothing on mounting: `leave` is handed back as the cleanup and runs when the hook goes
  // away.
  useEffect(() => control.leave, [control])

  useCompanyEvents({
    companyId,
    onRunUpdated: ({ kind, parent_id }) => {
      if (kind === 'flow' && parent_id === flowId) void control.refresh()
    },
  })
  const { reconnectEpoch } = useWebSocket()
  useChange(reconnectEpoch, () => control.refresh())

  const context = useCheckContext()
  // True means that a step was found and reported, so the caller must stop. The graph is read from
  // the store at the call, not from the last render.
  const showInvalidStep = (): boolean => {
    const nodeId = firstInvalidNodeId(useFlowBuilderStore.getState().graph, context)
    if (nodeId !== null) onInvalidStep(nodeId)
    return nodeId !== null
  }
  const start = (input?: Record<string, unknown>) => {
    // Checked again, since the dialog may have stood open between run() and this.
    if (showInvalidStep()) return
    control.start(input).catch((error: unknown) => {
      useFlowBuilderStore.setState({
        saveError: messageOf(error, 'Could not start the run'),
        saveErrorDetails: error instanceof FlowApiError ? error.details : [],
      })
      // After a refusal, leads to an incomplete step if there is one by now.
      showInvalidStep()
    })
  }

  // Undefined while the dialog is closed.
  const [asked, setAsked] = useState<readonly TriggerInputField[]>()
  const [values, setValues] = useState<InputTexts>({})
  const close = () => setAsked(undefined)
  const run = () => {
    if (showInvalidStep()) return
    const trigger = flowTriggerConfig(useFlowBuilderStore.getState().graph)
    const fields = triggerInputFields(triggerInputSchema(trigger))
    if (fields.length === 0) start()
    else setAsked(fields)
  }
  const dialog = asked && (
    <RunInputDialog
      fields={asked}
      values={values}
      onChange={setValues}
      onClose={close}
      onRun={() => {
        // The entered values stay, so the next dialog starts with them. `asked` can still be read
        // below, as the closing takes effect with the next render.
        close()
        start(readTriggerInput(asked, values))
      }}
    />
  )
  return { isRunning, activeRunId, run, stop: () => void control.stop(), dialog }
}
