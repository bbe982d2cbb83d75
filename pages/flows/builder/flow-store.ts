/** The flow that the builder shows: every view of it reads and changes it here alone. */
import { FlowApiError, type FlowRecord, type FlowRun } from '@/core/endpoints/flows'
import type { FlowActionSchema, FlowGraph } from '@/core/flow-graph'
import { messageOf } from '@/core/message-of'
import { createAtomStore } from '@/core/stores/atom-store'
import { findNode } from '../graph/read-graph'
import { flowNodeTypeLabel } from '../steps/step-kinds'
import {
  addStep,
  changeConfig,
  connect,
  connectAfterBranching,
  copyOfStep,
  disconnect,
  insertAfter,
  type NewStep,
  removeStep,
  renameStep,
  replaceStep,
  setSchema,
} from './edit-graph'
import { type EditedFlow, FlowConflict, takeBack } from './join-flows'
import { editedFlow, SharedFlow, UNSAVED } from './shared-flow'
import { emptyFlowGraph, openGraph } from './stored-graph'

/** Where the step picker opens, and what becomes of the step that is picked there. */
export type StepPickerRequest = { x: number; y: number } & (
  | { appendFrom: string; appendLabel: string | null }
  /** Where all branches of a router meet. */
  | { appendJoinFrom: string }
  | { splice: { from: string; to: string; label: string | null } }
  | { replaceNodeId: string }
)

type UndoEntry = Record<'before' | 'after', EditedFlow>

interface FlowState {
  flowId: string | null
  displayName: string
  graph: FlowGraph
  /** The step whose settings are shown. */
  selectedNodeId: string | null
  /** Somebody wants to see these settings now, or to go on in them with the keyboard. */
  settingsRequest: { takesFocus: boolean } | null
  showPalette: boolean
  picker: StepPickerRequest | null
  triggerPickerOpen: boolean
  clipboard: NewStep | null
  /** Edits are neither marked nor saved. */
  readOnly: boolean
  isSaving: boolean
  saveError: string | null
  saveErrorDetails: string[]
  /** What somebody else has changed too. Nothing is saved before the user has decided on it. */
  conflict: FlowConflict | null
  lastSavedAt: string | null
  hasDraftChanges: boolean
  /** The run that the canvas shows. */
  lastRunResult: FlowRun | null
  /** What agents have changed, the oldest first. */
  past: UndoEntry[]
}

interface AiResult {
  graph: Partial<FlowGraph>
  displayName?: string | null
  selectNodeId?: string | null
}

const MOST_UNDO_ENTRIES = 30

let madeNodes = 0
const newFlowNodeId = (): string => `node_${Date.now().toString(36)}_${++madeNodes}`

const emptyBuilder = () => ({
  flowId: null,
  displayName: 'Untitled Flow',
  graph: emptyFlowGraph(),
  selectedNodeId: null,
  settingsRequest: null,
  showPalette: false,
  triggerPickerOpen: false,
  clipboard: null,
  readOnly: false,
  hasDraftChanges: false,
  lastRunResult: null,
  saveError: null,
  saveErrorDetails: [],
  conflict: null,
  past: [],
})

const shared = new Map<string, SharedFlow>()

/** Each flow outlasts the time that it is shown: what becomes of others is nothing to the one that shows. */
export function sharedFlow(flowId: string): SharedFlow {
  const known = shared.get(flowId)
  if (known) return known
  const isShown = () => useFlowBuilderStore.getState().flowId === flowId
  const tell = (changes: Partial<FlowState>) => {
    if (isShown()) useFlowBuilderStore.setState(changes)
  }
  const flow = new SharedFlow(flowId, {
    joined(joined) {
      const { readOnly, selectedNodeId } = useFlowBuilderStore.getState()
      if (!isShown() || readOnly) return
      const isSelected = selectedNodeId !== null && findNode(joined.graph, selectedNodeId)
      useFlowBuilderStore.setState({ ...joined, ...(!isSelected && { selectedNodeId: null }) })
    },
    changed() {
      useFlowBuilderStore.setState({ isSaving: [...shared.values()].some((one) => one.isSaving()) })
      tell({
        hasDraftChanges: flow.unsaved() !== undefined,
        ...(flow.isSaving() && { saveError: null, saveErrorDetails: [] }),
      })
    },
    saved: () => tell({ lastSavedAt: new Date().toISOString(), conflict: null }),
    failed: (thrown) =>
      tell({
        conflict: thrown instanceof FlowConflict ? thrown : null,
        saveError: messageOf(thrown, thrown instanceof Error ? UNSAVED : String(thrown)),
        saveErrorDetails: thrown instanceof FlowApiError ? thrown.details : [],
      }),
  })
  shared.set(flowId, flow)
  return flow
}

function flowActions(set: (changes: Partial<FlowState>) => void, get: () => FlowState) {
  const markFlowDraft = () => {
    const { readOnly, flowId, displayName, graph } = get()
    if (!readOnly && flowId !== null) sharedFlow(flowId).edit({ displayName, graph })
  }

  const edit = (change: (graph: FlowGraph) => FlowGraph, beside: Partial<FlowState> = {}) => {
    const { graph } = get()
    const next = change(graph)
    if (next === graph) return
    set({ graph: next, ...beside })
    markFlowDraft()
  }

  const openPicker = (picker: StepPickerRequest, selectedNodeId: string | null = null) =>
    set({ picker, selectedNodeId })

  return {
    setFlow: (flow: FlowRecord, { readOnly = false } = {}) => {
      const edited = editedFlow(flow)
      if (!readOnly) sharedFlow(flow.id).begin(edited)
      set({ ...emptyBuilder(), flowId: flow.id, ...edited, readOnly })
    },
    reset: () => set(emptyBuilder()),

    selectNode: (selectedNodeId: string | null) =>
      set({
        selectedNodeId,
        settingsRequest: selectedNodeId === null ? null : { takesFocus: false },
        showPalette: false,
      }),
    /** The same, and the keyboard goes on in its settings. */
    openSettings: (selectedNodeId: string) =>
      set({ selectedNodeId, settingsRequest: { takesFocus: true }, showPalette: false }),
    openPalette: () => set({ showPalette: true, selectedNodeId: null }),
    closePalette: () => set({ showPalette: false }),
    openPickerAppend: (appendFrom: string, x: number, y: number, label?: string | null) =>
      openPicker({ x, y, appendFrom, appendLabel: label ?? null }),
    openPickerAppendJoin: (appendJoinFrom: string, x: number, y: number) =>
      openPicker({ x, y, appendJoinFrom }),
    openPickerSplice: (from: string, to: string, label: string | null, x: number, y: number) =>
      openPicker({ x, y, splice: { from, to, label } }),
    openPickerReplace: (replaceNodeId: string, x: number, y: number) =>
      openPicker({ x, y, replaceNodeId }, replaceNodeId),
    closePicker: () => set({ picker: null }),
    openTriggerPicker: () => set({ triggerPickerOpen: true, picker: null }),
    closeTriggerPicker: () => set({ triggerPickerOpen: false }),
    setLastRunResult: (lastRunResult: FlowRun | null) => set({ lastRunResult }),

    /** Gives the new step's id. It has no edges yet. */
    addNode: (
      type: string,
      config: Record<string, unknown>,
      name = flowNodeTypeLabel(type),
      actionSchema?: FlowActionSchema,
    ): string => {
      const id = newFlowNodeId()
      edit((graph) => addStep(graph, id, { type, name, config, actionSchema }))
      return id
    },
    removeNode: (id: string) =>
      edit((graph) => removeStep(graph, id), get().selectedNodeId === id ? { selectedNodeId: null } : {}),
    copyNode: (id: string) => {
      const clipboard = copyOfStep(get().graph, id)
      if (clipboard) set({ clipboard })
    },
    /** Gives the new step's id, or null when nothing was pasted. */
    pasteAfter: (id: string): string | null => {
      const { clipboard, graph } = get()
      const newId = newFlowNodeId()
      const grown = clipboard && insertAfter(graph, id, newId, structuredClone(clipboard))
      if (!grown) return null
      edit(() => grown, { selectedNodeId: newId, showPalette: false, picker: null })
      return newId
    },
    replaceNode: (id: string, step: NewStep) =>
      edit((graph) => replaceStep(graph, id, step), { selectedNodeId: id, showPalette: false, picker: null }),
    setActionSchema: (id: string, schema: FlowActionSchema) => edit((graph) => setSchema(graph, id, schema)),
    /** A member without a value takes that setting away. */
    updateNodeConfig: (id: string, patch: Record<string, unknown>) =>
      edit((graph) => changeConfig(graph, id, patch)),
    updateNodeName: (id: string, name: string) => edit((graph) => renameStep(graph, id, name)),
    connectNodes: (from: string, to: string, label?: string | null) =>
      edit((graph) => connect(graph, from, to, label)),
    connectAfterBranching: (branchingId: string, id: string) =>
      edit((graph) => connectAfterBranching(graph, branchingId, id)),
    removeEdge: (from: string, to: string, label?: string | null) =>
      edit((graph) => disconnect(graph, from, to, label)),
    setDisplayName: (displayName: string) => {
      set({ displayName })
      markFlowDraft()
    },

    /** Takes over what an agent made of the flow, as one change that can be undone. */
    applyAiResult: ({ graph, displayName, selectNodeId }: AiResult) => {
      const before = get()
      const opened = openGraph(structuredClone(graph))
      const after = { graph: opened, displayName: displayName?.trim() || before.displayName }
      const change = { before: { graph: before.graph, displayName: before.displayName }, after }
      set({
        past: [...before.past, change].slice(-MOST_UNDO_ENTRIES),
        ...after,
        selectedNodeId: selectNodeId && findNode(opened, selectNodeId) ? selectNodeId : null,
        showPalette: false,
        picker: null,
      })
      markFlowDraft()
    },
    undo: () => {
      const { past, graph, displayName } = get()
      const last = past.at(-1)
      if (!last) return
      set({ ...takeBack(last, { graph, displayName }), past: past.slice(0, -1), selectedNodeId: null })
      markFlowDraft()
    },
    canUndo: () => get().past.length > 0,

    /** Settles when everything is saved or has failed; a failure stands in `saveError`. */
    saveFlow: async () => {
      const { flowId, readOnly, displayName, graph } = get()
      if (flowId === null || readOnly) return
      sharedFlow(flowId).edit({ displayName, graph })
      await sharedFlow(flowId).flush()
    },
  }
}

type FlowBuilderStore = FlowState & ReturnType<typeof flowActions>

export const useFlowBuilderStore = createAtomStore<FlowBuilderStore>()((set, get) => ({
  ...emptyBuilder(),
  picker: null,
  isSaving: false,
  lastSavedAt: null,
  ...flowActions(set, get),
}))

/** Shows a flow as it was left, if something of it could not be saved. */
export function reopenFlow(flowId: string): boolean {
  sharedFlow(flowId).takeUpWhatWasLeft()
  const unsaved = sharedFlow(flowId).unsaved()
  if (!unsaved) return false
  useFlowBuilderStore.setState({
    ...emptyBuilder(),
    ...unsaved.flow,
    flowId,
    hasDraftChanges: true,
    saveError: unsaved.failure ?? null,
  })
  return true
}

// While an agent works on the flow nothing is saved: what was edited until then goes out before.
useFlowBuilderStore.subscribe(({ flowId, readOnly }, previous) => {
  const isLocked = readOnly && !previous.readOnly && flowId === previous.flowId
  if (isLocked && flowId !== null) void sharedFlow(flowId).flush()
})
