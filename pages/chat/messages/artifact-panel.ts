/**
 * What lies in the panel beside a conversation: pieces that agents wrote and things that the user opened, as
 * tabs. Each conversation keeps its own; the one that shows is spread over the store.
 */
import { type Artifact, type ArtifactSlot, ARTIFACT_TYPES, emptyArtifactSlot } from '@/core/artifacts'
import { createAtomStore } from '@/core/stores/atom-store'

interface ArtifactPanelState extends ArtifactSlot {
  /** While the user has closed the panel, nothing opens it by itself. */
  suppressAutoOpen: boolean
  /** The workspace. */
  scopeId: string | null
  /** The conversation. */
  threadKey: string | null
  /** Of the conversations that don't show. */
  threadSlots: ReadonlyMap<string, ArtifactSlot>

  /** `carry` keeps the tabs, for a conversation that has just been made of the present one. */
  switchThread: (threadKey: string | null, options?: { carry?: boolean }) => void
  /** What the user closed comes back only when the user asks for it. */
  setArtifact: (artifact: Artifact, options?: { fromUser?: boolean }) => void
  openArtifact: (id: string) => void
  /** Opens a tab without being asked, once. */
  autoRevealArtifact: (id: string) => void
  /** A tab that isn't dismissed may come back by itself. */
  closeTab: (id: string, options?: { dismiss?: boolean }) => void
  closePanel: () => void
  hidePanel: () => void
  clearAutoOpenSuppression: () => void
  clearArtifacts: () => void
  /** Forgets everything when the workspace is another one. */
  resetForScope: (scopeId: string | null) => void
}

const withId = (ids: ReadonlySet<string>, ...added: string[]): ReadonlySet<string> =>
  new Set([...ids, ...added])

const shownSlot = (state: ArtifactPanelState): ArtifactSlot => ({
  artifacts: state.artifacts,
  dismissedArtifactIds: state.dismissedArtifactIds,
  autoRevealAttemptedIds: state.autoRevealAttemptedIds,
  currentArtifactId: state.currentArtifactId,
  panelOpen: state.panelOpen,
})

const emptyPanel = () => ({
  ...emptyArtifactSlot(),
  suppressAutoOpen: false,
  threadKey: null,
  threadSlots: new Map<string, ArtifactSlot>(),
})

const SHOWN_MEMBERS = [
  'content',
  'filePath',
  'fileSessionId',
  'type',
  'title',
  'scheduleSelectedRunId',
] as const satisfies (keyof Artifact)[]

const isNews = (artifact: Artifact, known: Artifact | undefined): boolean =>
  !known ||
  artifact.lastUpdateTime > known.lastUpdateTime ||
  (artifact.lastUpdateTime === known.lastUpdateTime &&
    SHOWN_MEMBERS.some((member) => artifact[member] !== known[member]))

export const ArtifactPanelStore = createAtomStore<ArtifactPanelState>((set, get) => ({
  ...emptyPanel(),
  scopeId: null,

  switchThread: (threadKey, { carry = false } = {}) => {
    const state = get()
    if (threadKey === state.threadKey) return
    const threadSlots = new Map(state.threadSlots)
    if (carry) {
      if (state.threadKey !== null) threadSlots.delete(state.threadKey)
      set({ threadKey, threadSlots })
      return
    }
    if (state.threadKey !== null) threadSlots.set(state.threadKey, shownSlot(state))
    const slot = threadSlots.get(threadKey ?? '') ?? emptyArtifactSlot()
    threadSlots.delete(threadKey ?? '')
    set({ ...slot, threadKey, threadSlots, suppressAutoOpen: false })
  },

  setArtifact: (artifact, { fromUser = false } = {}) => {
    const { artifacts, dismissedArtifactIds, currentArtifactId } = get()
    const { id } = artifact
    const isDismissed = dismissedArtifactIds.has(id)
    if ((isDismissed && !fromUser) || !isNews(artifact, artifacts.get(id))) return
    set({
      artifacts: new Map(artifacts).set(id, artifact),
      dismissedArtifactIds: isDismissed
        ? new Set([...dismissedArtifactIds].filter((dismissed) => dismissed !== id))
        : dismissedArtifactIds,
      currentArtifactId: currentArtifactId ?? id,
    })
  },

  openArtifact: (id) => {
    if (get().artifacts.has(id)) set({ currentArtifactId: id, panelOpen: true, suppressAutoOpen: false })
  },

  autoRevealArtifact: (id) => {
    const { artifacts, autoRevealAttemptedIds, suppressAutoOpen } = get()
    if (!artifacts.has(id) || autoRevealAttemptedIds.has(id)) return
    set({
      autoRevealAttemptedIds: withId(autoRevealAttemptedIds, id),
      ...(suppressAutoOpen ? {} : { currentArtifactId: id, panelOpen: true }),
    })
  },

  closeTab: (id, { dismiss = true } = {}) => {
    const { artifacts, dismissedArtifactIds, currentArtifactId, panelOpen, suppressAutoOpen } = get()
    const ids = [...artifacts.keys()]
    const place = ids.indexOf(id)
    if (place < 0) return
    const current = currentArtifactId === id ? (ids[place + 1] ?? ids[place - 1] ?? null) : currentArtifactId
    const left = new Map(artifacts)
    left.delete(id)
    set({
      artifacts: left,
      dismissedArtifactIds: dismiss ? withId(dismissedArtifactIds, id) : dismissedArtifactIds,
      currentArtifactId: current,
      panelOpen: panelOpen && current !== null,
      suppressAutoOpen: suppressAutoOpen || current === null,
    })
  },

  closePanel: () =>
    set(({ artifacts, autoRevealAttemptedIds }) => ({
      panelOpen: false,
      suppressAutoOpen: true,
      autoRevealAttemptedIds: withId(autoRevealAttemptedIds, ...artifacts.keys()),
    })),
  hidePanel: () => set({ panelOpen: false }),
  clearAutoOpenSuppression: () => set({ suppressAutoOpen: false }),
  clearArtifacts: () => set(emptyPanel()),
  resetForScope: (scopeId) => {
    if (scopeId !== get().scopeId) set({ ...emptyPanel(), scopeId })
  },
}))

/** For a screen. */
export const useArtifactPanel = ArtifactPanelStore

const normalId = (id: string): string => id.replaceAll(/\s+/g, '_').toLowerCase()

/** Shows what has a viewer of its own and is told by its id alone. A tab that is open already comes to the front. */
function openById(
  kind: string,
  type: string,
  thingId: string,
  members: Partial<Artifact> & { title: string },
) {
  const { artifacts, setArtifact, openArtifact } = ArtifactPanelStore.getState()
  const id = normalId(`${kind}:${thingId}`)
  if (!artifacts.has(id)) {
    const artifact = { id, identifier: kind, type, content: '', lastUpdateTime: Date.now(), ...members }
    setArtifact(artifact, { fromUser: true })
  }
  openArtifact(id)
}

export function openScheduleArtifact(id: string): void {
  const scheduleId = id.trim()
  if (scheduleId) openById('schedule', ARTIFACT_TYPES.SCHEDULE, scheduleId, { title: 'Schedule', scheduleId })
}

export function openFlowArtifact(id: string): void {
  const flowId = id.trim()
  if (flowId) openById('flow', ARTIFACT_TYPES.FLOW, flowId, { title: 'Flow', flowId })
}
