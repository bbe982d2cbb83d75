import { useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { FlowApiError } from '@/core/endpoints/flows'
import { useCompanyEvents } from '@/core/realtime/company-events'
import { useWebSocket } from '@/core/realtime/web-socket-provider'
import { useCheckContext } from '../builder/check-context'
import { firstInvalidNodeId } from '../builder/check-graph'
import { useFlowBuilderStore } from '../builder/flow-store'
import { flowTriggerConfig } from '../builder/stored-graph'
import type { SchemaField } from '../graph/schema-fields'
import { RunControl } from './run-control'
import { readRunInput, runInputFields } from './run-input'
import { RunInputDialog } from './run-input-dialog'

interface RunControlOptions {
  /** A step isn't complete: nothing runs before it is. */
  onInvalidStep: (nodeId: string) => void
}

/** What the builder does about runs: "Run" asks for what the trigger expects, and "Stop" ends what it has started. */
export function useRunControl(flowId: string, { onInvalidStep }: RunControlOptions) {
  const { activeWorkspaceId: companyId } = useAuth()
  const [control] = useState(() => new RunControl(flowId))
  const { isRunning, activeRunId } = useSyncExternalStore(control.subscribe, control.getState)
  useEffect(() => control.leave, [control])

  useCompanyEvents({
    companyId,
    onRunUpdated: ({ kind, parent_id }) => {
      if (kind === 'flow' && parent_id === flowId) void control.refresh()
    },
  })
  const { reconnectEpoch } = useWebSocket()
  const seenEpoch = useRef(reconnectEpoch)
  useEffect(() => {
    if (seenEpoch.current === reconnectEpoch) return
    seenEpoch.current = reconnectEpoch
    void control.refresh()
  }, [reconnectEpoch, control])

  const context = useCheckContext()
  const showInvalidStep = (): boolean => {
    const nodeId = firstInvalidNodeId(useFlowBuilderStore.getState().graph, context)
    if (nodeId !== null) onInvalidStep(nodeId)
    return nodeId !== null
  }
  const start = (input?: Record<string, unknown>) => {
    if (showInvalidStep()) return
    control.start(input).catch((error: unknown) => {
      if (error instanceof FlowApiError && error.details.length > 0) showInvalidStep()
      else console.warn('[flows] the run was not started', error)
    })
  }

  const [asked, setAsked] = useState<{ fields: readonly SchemaField[]; isOpen: boolean }>({
    fields: [],
    isOpen: false,
  })
  const [values, setValues] = useState<ReadonlyMap<string, string>>(new Map())
  const close = () => setAsked({ ...asked, isOpen: false })
  const run = () => {
    if (showInvalidStep()) return
    const fields = runInputFields(flowTriggerConfig(useFlowBuilderStore.getState().graph))
    if (fields.length === 0) {
      start()
      return
    }
    setValues(new Map(fields.map(({ name }) => [name, values.get(name) ?? ''])))
    setAsked({ fields, isOpen: true })
  }
  const dialog = (
    <RunInputDialog
      open={asked.isOpen}
      fields={asked.fields}
      values={values}
      onChange={setValues}
      onClose={close}
      onRun={() => {
        close()
        start(readRunInput(asked.fields, values))
      }}
    />
  )
  return { isRunning, activeRunId, run, stop: () => void control.stop(), dialog }
}
