/**
 * Which project is selected, and how the user left its panel and its files. Each project is remembered by itself,
 * for each account and workspace.
 */
import { useLayoutEffect } from 'react'
import { useLocation } from 'react-router'
import { useProjects } from '@/core/data/shared-lists'
import { readStoredRecord, writeStoredValue } from '@/core/page-storage'
import { projectIdFromPath } from '@/core/paths'
import { createAtomStore } from '@/core/stores/atom-store'
import { fileTabKey, makeFileTab, type OpenFiles, type ProjectFileTab } from './file-tabs'
import { PROJECT_TABS_KEY } from './layout-constants'
import { useWorkspaceKey } from './workspace-key'

export const PANEL_MODES = ['threads', 'files', 'canvas', 'tools'] as const
export type PanelMode = (typeof PANEL_MODES)[number]

interface ProjectViewState extends OpenFiles {
  panelMode: PanelMode
}

export const EMPTY_PROJECT_VIEW_STATE: ProjectViewState = {
  tabs: [],
  activeTab: null,
  viewMode: 'rendered',
  panelMode: 'threads',
}

function normalizeFileTab(stored: unknown): ProjectFileTab[] {
  const { filePath, sessionId, preferCloud } = (stored ?? {}) as Record<string, unknown>
  if (typeof filePath !== 'string' || !filePath) return []
  const session = typeof sessionId === 'string' ? sessionId : undefined
  return [makeFileTab(filePath, { sessionId: session, preferCloud: preferCloud === true })]
}

/** Whatever is stored, in a form that can be shown. */
export function normalizeProjectViewState(stored: unknown): ProjectViewState {
  const { tabs, activeTab, viewMode, panelMode } = (stored ?? {}) as Record<string, unknown>
  const known = Array.isArray(tabs) ? tabs.flatMap(normalizeFileTab) : []
  const keys = known.map(fileTabKey)
  const active = keys.find((key) => key === activeTab) ?? keys[0] ?? null
  return {
    tabs: known,
    activeTab: activeTab === null ? null : active,
    viewMode: viewMode === 'raw' ? 'raw' : 'rendered',
    panelMode: PANEL_MODES.find((mode) => mode === panelMode) ?? 'threads',
  }
}

interface ProjectView extends ProjectViewState {
  storageKey: string
  selectedProjectId: string | null
}

export const projectView = createAtomStore<ProjectView>(() => ({
  ...EMPTY_PROJECT_VIEW_STATE,
  storageKey: PROJECT_TABS_KEY,
  selectedProjectId: null,
}))

function showProject(storageKey: string, selectedProjectId: string | null): void {
  const stored =
    selectedProjectId === null ? null : readStoredRecord('localStorage', storageKey)[selectedProjectId]
  projectView.setState({ ...normalizeProjectViewState(stored), storageKey, selectedProjectId })
}

/** Shows the project as the user left it. */
export function setSelectedProjectId(projectId: string | null): void {
  const { storageKey, selectedProjectId } = projectView.getState()
  if (projectId !== selectedProjectId) showProject(storageKey, projectId)
}

/** Changes how the selected project shows, and remembers it. */
export function changeProjectView(
  change: Partial<ProjectViewState> | ((view: ProjectViewState) => Partial<ProjectViewState>),
): void {
  projectView.setState(change)
  const { storageKey, selectedProjectId, ...view } = projectView.getState()
  if (selectedProjectId === null) return
  const views = { ...readStoredRecord('localStorage', storageKey), [selectedProjectId]: view }
  writeStoredValue('localStorage', storageKey, views)
}

/** A project's page selects its project; any other page leaves the selection as it is. */
export function useSelectedProjectId(): string | null {
  const storageKey = useWorkspaceKey(PROJECT_TABS_KEY)
  const pathProjectId = projectIdFromPath(useLocation().pathname)
  useLayoutEffect(() => {
    if (projectView.getState().storageKey !== storageKey) showProject(storageKey, pathProjectId)
    else if (pathProjectId) setSelectedProjectId(pathProjectId)
  }, [storageKey, pathProjectId])

  // Until that has run, the selection may be one of another workspace.
  const projectId = projectView((state) =>
    state.storageKey === storageKey ? state.selectedProjectId : pathProjectId,
  )
  const { projects, isSuccess } = useProjects()
  const isGone = isSuccess && !projects.some(({ id }) => id === projectId)
  return isGone ? null : projectId
}
