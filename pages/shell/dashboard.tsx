/*
 * Puts together the frame around a signed-in page: title bar, rail, sidebar, the page itself and
 * the panels beside it. The selected project's id is read once here and handed to the lists, the
 * actions, the dialogs and the right panel. The actions reach the parts below through
 * `ShellContext`, while search and navigation are passed on as props. Most behaviour sits in hooks
 * that are called here for their effects alone.
 */
import { useRef, useState } from 'react'
import { useLocation } from 'react-router'
import { BrowserSidePanel } from '@/browser/browser-side-panel'
import { useProjectFilesRefresh } from '@/chat/place/selected-project-files'
import { isStandaloneSectionPath } from '@/core/paths'
import { useVoiceHighlight } from '@/core/voice-highlight'
import { keepRest } from '@/core/waiting-keys'
import { ActionDialogs } from './actions/action-dialogs'
import { ShellContext, useShellActions } from './actions/use-shell-actions'
import { useAppCommands } from './desktop-bridges'
import { useShellLists } from './lists/use-shell-lists'
import { useNarrowWindow } from './narrow-window'
import { useNavigationHistory } from './navigation-history'
import { usePageLabel } from '@/workspace/page-names'
import { useSelectedProjectId } from '@/workspace/project-view'
import { PageBoundary } from './page-boundary'
import { useProjectVisit } from './project-visit'
import { WorkspaceRail } from './rail/workspace-rail'
import { RightPanel } from './right-panel'
import { GlobalSearchDialog } from './search/global-search-dialog'
import { ShellPage } from './shell-page'
import { useShellShortcuts } from './shell-shortcuts'
import { ShellUpkeep } from './shell-upkeep'
import { useShownPath } from './shown-path'
import { SidebarResizeRail } from './sidebar-resize-rail'
import { toggleSidebar } from './sidebar-width'
import { Sidebar } from './sidebar/sidebar'
import { AppTitlebar } from './title-bar/app-titlebar'
import { NotificationDetailDialog } from './title-bar/notification-detail-dialog'
import { useHomeOnWorkspaceSwitch } from './workspace-switch'

/** The signed-in layout: each concern of it has a hook or a part of its own, and here they meet. */
export function Dashboard() {
  const { pathname } = useLocation()
  const { highlightTarget } = useVoiceHighlight()
  const pageLabel = usePageLabel(pathname)
  const navigation = useNavigationHistory()
  // Kept here because the shortcuts, the desktop's menu, the title bar and the sidebar all open
  // the same search.
  const [isSearchOpen, setIsSearchOpen] = useState(false)
  const searchField = useRef<HTMLInputElement>(null)
  /** An open search begins anew. Whatever is typed after the key belongs to it, and not to the page behind. */
  const openSearch = () => {
    // Only for a closed search: once it is open, its own field can take the keys.
    if (!isSearchOpen) keepRest()
    setIsSearchOpen(true)
    // While the dialog's field isn't mounted the ref is null, and these two calls do nothing. With
    // the search already open they bring the focus back and select the old text, so that typing
    // replaces it.
    searchField.current?.focus()
    searchField.current?.select()
  }

  // Has to come before the hooks below that take the id.
  const selectedProjectId = useSelectedProjectId()
  const areThreadsLoaded = useShellLists(selectedProjectId)
  // This component stands above the provider that it renders, so neither it nor the hooks it calls
  // can get the actions from `useShell`; they have to be made here.
  const shell = useShellActions(selectedProjectId)

  useHomeOnWorkspaceSwitch()
  useProjectVisit(selectedProjectId)
  useProjectFilesRefresh()
  useNarrowWindow()
  useShellShortcuts({ openSearch, toggleSidebar })
  // `navigation` brings the `goBack` and `goForward` that the desktop's menu needs. The same
  // object goes to the title bar, so both move through one history.
  useAppCommands({ openSearch, toggleSidebar, ...navigation })

  // Follows the path from `useShownPath`, not the `pathname` above, from which the page label
  // comes. On a standalone section both the sidebar and the rail that resizes it are left out, and
  // the title bar is told so.
  const hasSidebar = !isStandaloneSectionPath(useShownPath())
  return (
    <ShellContext value={shell}>
      <div className="relative isolate flex h-dvh flex-col overflow-clip bg-surface-chrome">
        <ShellUpkeep areThreadsLoaded={areThreadsLoaded} />
        {highlightTarget && (
          <div className="pointer-events-none absolute inset-0 z-1302 animate-[veil-in_300ms] bg-black/60" />
        )}
        <AppTitlebar
          pageLabel={pageLabel}
          hasSidebar={hasSidebar}
          navigation={navigation}
          areListsLoaded={areThreadsLoaded}
          onOpenSearch={openSearch}
        />
        <NotificationDetailDialog />
        <PageBoundary loading={null}>
          <GlobalSearchDialog open={isSearchOpen} onOpenChange={setIsSearchOpen} field={searchField} />
        </PageBoundary>
        <ActionDialogs selectedProjectId={selectedProjectId} />
        <div className="relative flex min-h-0 flex-1">
          {hasSidebar && <SidebarResizeRail />}
          <PageBoundary>
            <WorkspaceRail />
          </PageBoundary>
          <div className="relative -ml-px flex min-w-0 flex-1 overflow-clip rounded-tl-xl border-t border-l bg-background">
            {hasSidebar && (
              <PageBoundary>
                <Sidebar onOpenSearch={openSearch} />
              </PageBoundary>
            )}
            <ShellPage label={pageLabel} />
            <RightPanel selectedProjectId={selectedProjectId} />
            <BrowserSidePanel />
          </div>
        </div>
      </div>
    </ShellContext>
  )
}
