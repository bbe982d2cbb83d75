/** The way of an edited flow to the backend: one save at a time for each flow, and the newest graph is the last. */
import { flowApi } from '@/core/endpoints/flows'
import type { FlowGraph } from '@/core/flow-graph'
import { createEditSaver, type EditSaver } from '@/core/saved-edit'
import { isFlowGraphValid } from './check-graph'

interface EditedFlow {
  displayName: string
  graph: FlowGraph
}

const AUTOSAVE_MS = 1000

/** What the builder wants to know of each request. */
interface SaveWatcher {
  begun: (flowId: string) => void
  saved: (flowId: string, flow: EditedFlow) => void
  failed: (flowId: string, thrown: unknown) => void
}

/** Gives each flow its saver, which outlasts the time that the flow is shown. */
export function flowSavers(watcher: SaveWatcher): (flowId: string) => EditSaver<EditedFlow> {
  const savers = new Map<string, EditSaver<EditedFlow>>()

  const save = async (flowId: string, flow: EditedFlow) => {
    watcher.begun(flowId)
    try {
      await flowApi.update(flowId, {
        display_name: flow.displayName,
        trigger: flow.graph,
        valid: isFlowGraphValid(flow.graph),
        notes: [],
      })
    } catch (thrown) {
      watcher.failed(flowId, thrown)
      throw thrown
    }
    watcher.saved(flowId, flow)
  }

  return (flowId) => {
    const known = savers.get(flowId)
    if (known) return known
    const saver = createEditSaver<EditedFlow>({ save: (flow) => save(flowId, flow), delay: AUTOSAVE_MS })
    savers.set(flowId, saver)
    return saver
  }
}
