/**
 * What lies in the panel beside a conversation: pieces that agents wrote and things that the user opened, as
 * tabs. Each conversation keeps its own; the one that shows is spread over the store.
 */
import {
  type Artifact,
  type ArtifactSlot,
  ARTIFACT_TYPES,
  artifactTitleFromPath,
  artifactTypeForPath,
  emptyArtifactSlot,
} from '@/core/artifacts'
import { shownFileName } from '@/core/markup/shown-file-name'
import { createAtomStore } from '@/core/stores/atom-store'
import { relativePath } from '@/files/project-paths'
import { ARTIFACT_PANEL_MIN_WIDTH } from '@/workspace/layout-constants'
import { isPanelPlaceInUse } from '@/workspace/panel-place'
import { clearPlaceBeside } from './discussion-panel'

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
  /** Puts away what lies over the panel. One that nobody asked for takes nobody's editor away: it waits as a tab. */
  openArtifact: (id: string, options?: { isAsked?: boolean }) => void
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
  waitingArtifactIds: state.waitingArtifactIds,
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

  openArtifact: (id, { isAsked = true } = {}) => {
    if (!get().artifacts.has(id)) return
    if (isAsked) clearPlaceBeside()
    else if (isPanelPlaceInUse(ARTIFACT_PANEL_MIN_WIDTH)) {
      set({ waitingArtifactIds: withId(get().waitingArtifactIds, id) })
      return
    }
    set({ currentArtifactId: id, panelOpen: true, suppressAutoOpen: false, waitingArtifactIds: new Set() })
  },

  autoRevealArtifact: (id) => {
    const { artifacts, autoRevealAttemptedIds, suppressAutoOpen } = get()
    if (!artifacts.has(id) || autoRevealAttemptedIds.has(id)) return
    set({ autoRevealAttemptedIds: withId(autoRevealAttemptedIds, id) })
    if (!suppressAutoOpen) get().openArtifact(id, { isAsked: false })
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
      waitingArtifactIds: new Set(),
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

/** The ids of things that are told by their own id, however that is written. */
export const artifactIdOf = (...parts: string[]): string =>
  parts.join(':').replaceAll(/\s+/g, '_').toLowerCase()

/** Shows what has a viewer of its own. A tab that is open already comes to the front. */
function openThing(id: string, thing: Pick<Artifact, 'identifier' | 'type' | 'title'> & Partial<Artifact>) {
  const { artifacts, setArtifact, openArtifact } = ArtifactPanelStore.getState()
  if (!artifacts.has(id))
    setArtifact({ id, content: '', lastUpdateTime: Date.now(), ...thing }, { fromUser: true })
  openArtifact(id)
}

/** For conversations beside which no panel of their project has its place. */
export function openFileArtifact(path: string, projectId: string, worktree?: string): void {
  const filePath = relativePath(path)
  if (!filePath || filePath.endsWith('/')) return
  openThing(['file', projectId, worktree, filePath].join(':'), {
    identifier: 'file',
    type: artifactTypeForPath(filePath),
    title: shownFileName(artifactTitleFromPath(filePath)),
    projectId,
    filePath,
    ...(worktree && { fileSessionId: worktree }),
  })
}

const scheduleArtifactId = (scheduleId: string): string => artifactIdOf('schedule', scheduleId)

export function openScheduleArtifact(id: string): void {
  const scheduleId = id.trim()
  if (!scheduleId) return
  openThing(scheduleArtifactId(scheduleId), {
    identifier: 'schedule',
    type: ARTIFACT_TYPES.SCHEDULE,
    title: 'Schedule',
    scheduleId,
  })
}

/** In the tab of that schedule, if there is one. */
function showScheduleRun(scheduleId: string, scheduleSelectedRunId?: string): void {
  const { artifacts, setArtifact } = ArtifactPanelStore.getState()
  const tab = artifacts.get(scheduleArtifactId(scheduleId.trim()))
  if (tab?.type !== ARTIFACT_TYPES.SCHEDULE) return
  setArtifact({ ...tab, scheduleSelectedRunId, lastUpdateTime: Date.now() })
}

export function selectScheduleRun(scheduleId: string, runId: string): void {
  if (runId.trim()) showScheduleRun(scheduleId, runId.trim())
}

export const clearScheduleRunSelection = (scheduleId: string): void => showScheduleRun(scheduleId)

/** What every agent of the project reads. */
export const openProjectInstructionsArtifact = (projectId: string): void =>
  openThing(`instructions:${projectId}`, {
    identifier: 'instructions',
    type: ARTIFACT_TYPES.INSTRUCTIONS,
    title: 'Instructions',
    lastUpdateTime: 0,
    instructionsProjectId: projectId,
  })

const canvasArtifactId = (canvasId: string): string => artifactIdOf('canvas', canvasId)
const prArtifactId = (projectId: string, sessionId: string): string =>
  artifactIdOf('pr', projectId, sessionId)

interface CanvasArtifactOptions {
  title?: string | undefined
  /** false: an agent made it. It shows unless the user has closed it. */
  fromUser?: boolean
}

export function openCanvasArtifact(id: string, { title, fromUser = true }: CanvasArtifactOptions = {}): void {
  const canvasId = id.trim()
  if (!canvasId) return
  const { artifacts, setArtifact, openArtifact, autoRevealArtifact } = ArtifactPanelStore.getState()
  const artifactId = canvasArtifactId(canvasId)
  const canvas: Artifact = {
    id: artifactId,
    identifier: 'canvas',
    type: ARTIFACT_TYPES.APP,
    title: title?.trim() || artifacts.get(artifactId)?.title || 'Canvas',
    content: '',
    lastUpdateTime: Date.now(),
    canvasId,
  }
  setArtifact(canvas, { fromUser })
  if (fromUser) openArtifact(artifactId)
  else autoRevealArtifact(artifactId)
}

export function openPullRequestArtifact(
  projectId: string,
  sessionId: string,
  { title, lastUpdateTime = Date.now() }: { title?: string; lastUpdateTime?: number } = {},
): void {
  const prProjectId = projectId.trim()
  const prSessionId = sessionId.trim()
  if (!prProjectId || !prSessionId) return
  openThing(prArtifactId(prProjectId, prSessionId), {
    identifier: 'pull-request',
    type: ARTIFACT_TYPES.PR,
    title: title?.trim() || 'Pull request',
    lastUpdateTime,
    prProjectId,
    prSessionId,
  })
}

/** Renames a tab of that type, if there is one. */
export function retitle(id: string, type: string, title: string, lastUpdateTime?: number): void {
  const name = title.trim()
  const known = ArtifactPanelStore.getState().artifacts.get(id)
  if (!name || known?.type !== type || known.title === name) return
  ArtifactPanelStore.getState().setArtifact({
    ...known,
    title: name,
    lastUpdateTime: lastUpdateTime ?? known.lastUpdateTime,
  })
}

export const setScheduleArtifactTitle = (scheduleId: string, title: string): void =>
  retitle(scheduleArtifactId(scheduleId.trim()), ARTIFACT_TYPES.SCHEDULE, title, Date.now())

export const setCanvasArtifactTitle = (canvasId: string, title: string): void =>
  retitle(canvasArtifactId(canvasId.trim()), ARTIFACT_TYPES.APP, title)

export const updatePrArtifactTitle = (projectId: string, sessionId: string, title: string): void =>
  retitle(prArtifactId(projectId.trim(), sessionId.trim()), ARTIFACT_TYPES.PR, title, Date.now())
