/** The files that are open beside a project's page, as its view state keeps them. */
import { isRenderedTextFile } from '@/core/file-types'

export interface ProjectFileTab {
  filePath: string
  /** The git session in whose worktree the file lies. */
  sessionId?: string
  /** Only for a file of a worktree: the backend's copy counts, not that of this computer. */
  preferCloud?: true
}

export interface OpenFiles {
  tabs: readonly ProjectFileTab[]
  /** The key of the tab that shows; null shows the project panel. */
  activeTab: string | null
  viewMode: 'rendered' | 'raw'
}

export interface OpenFileOptions {
  sessionId?: string | undefined
  preferCloud?: boolean | undefined
}

export const fileTabKey = ({ filePath, sessionId }: Pick<ProjectFileTab, 'filePath' | 'sessionId'>): string =>
  sessionId ? `wt:${sessionId}::${filePath}` : filePath

export function makeFileTab(
  filePath: string,
  { sessionId = '', preferCloud }: OpenFileOptions,
): ProjectFileTab {
  const session = sessionId.trim()
  if (!session) return { filePath }
  return { filePath, sessionId: session, ...(preferCloud ? { preferCloud } : {}) }
}

/** A file that is open already keeps its tab, which only learns to prefer the cloud. */
export function openFile(filePath: string, options: OpenFileOptions = {}) {
  return ({ tabs }: OpenFiles): OpenFiles => {
    const tab = makeFileTab(filePath, options)
    const key = fileTabKey(tab)
    const isOpen = tabs.some((known) => fileTabKey(known) === key)
    return {
      tabs: isOpen
        ? tabs.map((known) => (fileTabKey(known) === key ? { ...known, ...tab } : known))
        : [...tabs, tab],
      activeTab: key,
      viewMode: isRenderedTextFile(filePath) ? 'rendered' : 'raw',
    }
  }
}

/** After the active tab comes the one that takes its place, else the last. */
export function closeFileTab(key: string) {
  return ({ tabs, activeTab }: OpenFiles): Partial<OpenFiles> => {
    const place = tabs.findIndex((tab) => fileTabKey(tab) === key)
    const left = tabs.toSpliced(place, place < 0 ? 0 : 1)
    if (activeTab !== key) return { tabs: left }
    const next = left[place] ?? left.at(-1)
    return { tabs: left, activeTab: next ? fileTabKey(next) : null }
  }
}

/** At or below the path. The same path in a worktree is another file. */
const isTabWithin = (path: string, session: string | undefined) => (tab: ProjectFileTab) =>
  tab.sessionId === session && (tab.filePath === path || tab.filePath.startsWith(`${path}/`))

/** Of a file, or of all files below the folder. */
export function followMovedFile(from: string, to: string, session?: string) {
  const isMoved = isTabWithin(from, session)
  return ({ tabs, activeTab }: OpenFiles): Partial<OpenFiles> => {
    const move = (tab: ProjectFileTab) =>
      isMoved(tab) ? { ...tab, filePath: to + tab.filePath.slice(from.length) } : tab
    const active = tabs.find((tab) => fileTabKey(tab) === activeTab)
    return { tabs: tabs.map(move), activeTab: active ? fileTabKey(move(active)) : null }
  }
}

/** Closes the tabs of the file, or of all files below the folder. */
export function forgetDeletedPath(path: string, session?: string) {
  const isGone = isTabWithin(path, session)
  return ({ tabs, activeTab }: OpenFiles): Partial<OpenFiles> => {
    const left = tabs.filter((tab) => !isGone(tab))
    return { tabs: left, activeTab: left.some((tab) => fileTabKey(tab) === activeTab) ? activeTab : null }
  }
}
