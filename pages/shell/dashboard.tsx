import { useState } from 'react'
import { useLocation } from 'react-router'
import { openFlowArtifact, openScheduleArtifact } from '@/chat/messages/artifact-panel'
import { useAuth } from '@/core/accounts/auth-provider'
import { isStandaloneSectionPath, projectIdFromPath } from '@/core/paths'
import { ActionDialogs } from './actions/action-dialogs'
import { useShellActions } from './actions/use-shell-actions'
import { useActiveAgentHosts } from './active-agent-hosts'
import { useChannelSectionStore } from './layout-store'
import { useShellLists } from './lists/use-shell-lists'
import { useOrgName } from './org-name'
import { unpinThread } from './pinned-threads'
import { openFileFromMention, refreshProjectFiles, reloadProjectFiles } from './project-files'
import { changeProjectView, selectProject, useSelectedProjectId } from './project-view'
import { WorkspaceRail } from './rail/workspace-rail'
import { GlobalSearchDialog } from './search/global-search-dialog'
import { ShellPage } from './shell-page'
import { SidebarResizeRail } from './sidebar-resize-rail'
import { collapseSidebar } from './sidebar-width'
import { Sidebar } from './sidebar/sidebar'

function revealChannels() {
  collapseSidebar(false)
  useChannelSectionStore.setState({ open: true })
}

/** What the shell's actions change of the layout. */
const layout = {
  setSelectedProjectId: selectProject,
  showThreadsPanel: () => changeProjectView({ panelMode: 'threads' }),
  reloadProjectFiles,
  unpinThread,
  revealChannels,
}

/** The workspace's layout. Each concern has a hook or a module of its own; here they meet. */
export function Dashboard() {
  const { pathname } = useLocation()
  const { logout } = useAuth()
  const orgName = useOrgName()
  const [isSearchOpen, setIsSearchOpen] = useState(false)
  const [isSettingsOpen, setIsSettingsOpen] = useState(false)
  const openSearch = () => setIsSearchOpen(true)

  const selectedProjectId = useSelectedProjectId()
  const { areThreadsLoaded, isLoadingThreads, ...lists } = useShellLists(selectedProjectId)
  const actions = useShellActions({ selectedProjectId, ...layout })
  const { hasActiveHost, hasLoaded } = useActiveAgentHosts()

  const hasSidebar = !isStandaloneSectionPath(pathname)
  return (
    <div className="relative isolate flex h-dvh flex-col overflow-clip bg-surface-chrome">
      {hasSidebar && <SidebarResizeRail />}
      <GlobalSearchDialog open={isSearchOpen} onOpenChange={setIsSearchOpen} />
      <ActionDialogs
        selectedProjectId={selectedProjectId}
        onRenameProject={actions.onRenameProject}
        {...layout}
      />
      <div className="flex min-h-0 flex-1">
        <WorkspaceRail />
        <div className="flex min-w-0 flex-1 overflow-clip rounded-tl-xl bg-background">
          {hasSidebar && (
            <Sidebar
              orgName={orgName}
              selectedProjectId={projectIdFromPath(pathname) && selectedProjectId}
              setSelectedProjectId={selectProject}
              actions={actions}
              localAgentHostOnline={hasActiveHost || !hasLoaded}
              onOpenSearch={openSearch}
              onLogout={() => void logout().catch((error: unknown) => console.error('Logout failed:', error))}
            />
          )}
          <ShellPage
            operations={{
              ...lists,
              orgName,
              selectedProjectId,
              openFileFromMention,
              refreshProjectFiles,
              openScheduleFromMention: openScheduleArtifact,
              openFlowFromMention: openFlowArtifact,
              openSettingsDialog: () => setIsSettingsOpen(true),
              ...actions,
            }}
          />
        </div>
      </div>
    </div>
  )
}
