/** What ties the shell to the desktop around it: menu commands, the tray, and pages that the desktop asks for. */
import { useEffect } from 'react'
import { useNavigate } from 'react-router'
import type { AppCommand, TrayMenuData } from '@host/bridge'
import { TRAY_ENTRIES } from '@host/menus/tray-entries'
import { useBrowserPanelStore } from '@/core/browser-panel'
import { desktopBridge } from '@/core/desktop/bridge'
import type { AgentThread, Project } from '@/core/records'
import { dropStaleEmptyThreads, sortThreadsByActivity, threadDisplayTitle } from '@/core/threads'
import { useLatest } from '@/core/use-latest'

interface AppCommandActions {
  openSearch: () => void
  toggleSidebar: () => void
  goBack: () => void
  goForward: () => void
}

export function useAppCommands(actions: AppCommandActions): void {
  // The effect depends on this getter and not on the actions themselves, so callers may pass a new
  // object on each render without the listener being registered anew for it.
  const latest = useLatest(actions)
  useEffect(() => {
    const commands: Readonly<Record<AppCommand, () => void>> = {
      search: () => latest().openSearch(),
      'toggle-sidebar': () => latest().toggleSidebar(),
      'toggle-browser': () => void useBrowserPanelStore.getState().toggleBrowser(),
      'go-back': () => latest().goBack(),
      'go-forward': () => latest().goForward(),
    }
    // Without a bridge this returns undefined, which React takes as an effect with nothing to
    // clean up; otherwise the bridge's own return value is the cleanup. A command that isn't in
    // the table is ignored.
    return desktopBridge()?.onAppCommand?.((command) => commands[command]?.())
  }, [latest])
}

const EMPTY_TRAY: TrayMenuData = { agents: [], projects: [], agentTotal: 0, projectTotal: 0 }

interface TrayContent {
  projects: readonly Project[]
  /** Each list begins with the newest activity. */
  projectAgentsByProjectId: Readonly<Record<string, readonly AgentThread[]>>
  workspaceName: string | undefined
}

export function trayMenuData({
  projects,
  projectAgentsByProjectId,
  workspaceName,
}: TrayContent): TrayMenuData {
  // `||` and not `??`, because an empty `project_id` also has to fall back to the key of the list.
  const lists = Object.entries(projectAgentsByProjectId).map(([projectId, threads]) =>
    dropStaleEmptyThreads(threads).map((thread) => ({
      ...thread,
      projectId: thread.project_id || projectId,
    })),
  )
  // As each list begins with its newest, the latest threads overall are among the first few of
  // each, so cutting before sorting loses none. With a limit of 5, lists of 100 and 3 threads
  // leave 8 to sort. An unsorted list would break this.
  const latest = sortThreadsByActivity(lists.flatMap((threads) => threads.slice(0, TRAY_ENTRIES)))
  return {
    agents: latest
      .slice(0, TRAY_ENTRIES)
      .map(({ id, title, projectId }) => ({ id, title: threadDisplayTitle(title), projectId })),
    projects: projects
      .slice(0, TRAY_ENTRIES)
      .map(({ id, name }) => ({ id, name: name.trim() || 'Untitled project' })),
    agentTotal: lists.flat().length,
    projectTotal: projects.length,
    ...(workspaceName ? { workspaceName } : {}),
  }
}

/** Keeps the tray and the unread badge of the desktop current, and opens the pages that the desktop asks for. */
export function useDesktopTrayBridge({
  projects,
  projectAgentsByProjectId,
  workspaceName,
  unreadCount,
}: TrayContent & { unreadCount: number }): void {
  const navigate = useLatest(useNavigate())
  useEffect(
    () =>
      desktopBridge()?.onAppNavigate?.((path: unknown) => {
        // The value comes from outside the window's code, so anything but a non-empty text is
        // dropped. Without the leading slash the router would resolve the path relative to the
        // current route.
        if (typeof path === 'string' && path) void navigate()(path.startsWith('/') ? path : `/${path}`)
      }),
    [navigate],
  )
  useEffect(() => {
    const tray = desktopBridge()?.setTrayMenuData
    if (!tray) return
    try {
      // Building the data can throw, for example at `name.trim()` for a project without a name,
      // and an error that escapes an effect would take down the tree around it.
      void tray(trayMenuData({ projects, projectAgentsByProjectId, workspaceName }))
    } catch (error) {
      // An event may have brought a damaged record. The window goes on without the tray.
      console.error('[Dashboard] The tray could not be filled:', error)
    }
  }, [projects, projectAgentsByProjectId, workspaceName])
  // Kept apart from the menu, so that a new count doesn't rebuild the menu's data.
  useEffect(() => void desktopBridge()?.setTrayUnreadCount?.(unreadCount), [unreadCount])
  // The empty dependencies make this cleanup run at unmount. As the cleanup of the effects above,
  // it would also blank the tray before each update.
  useEffect(
    () => () => {
      void desktopBridge()?.setTrayMenuData?.(EMPTY_TRAY)
      void desktopBridge()?.setTrayUnreadCount?.(0)
    },
    [],
  )
}
