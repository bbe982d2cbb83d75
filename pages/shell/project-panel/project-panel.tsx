/*
 * Draws the side panel of the selected project, with one tab for each panel mode. The mode lives
 * in the shared project view: a tab press writes it there, and the panel renders again from what
 * it reads back. Only the content of the current mode is built. The panel also keeps the list of
 * worktrees fresh, whichever tab is open.
 */
import { Folder, LayoutDashboard, type LucideIcon, MessagesSquare, Wrench } from 'lucide-react'
import { RightSidePanel } from '@/conversations/right-side-panel'
import type { Project } from '@/core/records'
import { isProvisioningFailed, isProvisioningPending } from '@/core/project-readiness'
import { ProjectFilesPanel } from '@/projects/tree/project-files-panel'
import { Tab, TabList, TabPanel, Tabs } from '@/ui/tabs'
import { useProjectThreads } from '@/workspace/lists/project-threads'
import { NO_THREADS } from '@/workspace/lists/thread-lists'
import { changeProjectView, PANEL_MODES, type PanelMode, projectView } from '@/workspace/project-view'
import { projectFilesRefresh } from '@/chat/place/selected-project-files'
import { useIsLoadingThreads } from '../lists/use-thread-loads'
import { useGitSessionsUpkeep } from './git-sessions'
import { OpenPullRequestsList } from './open-pull-requests-list'
import { ProjectCanvasList } from './project-canvas-list'
import { ProjectThreadsPanel } from './project-threads-panel'
import { ProjectToolsPanel } from './tools/project-tools-panel'

/**
 * The `Record` over `PanelMode` makes the type checker ask for an entry here when a mode is added.
 * The order of the tabs comes from `PANEL_MODES`, not from this object.
 */
const PROJECT_PANEL_TABS: Readonly<Record<PanelMode, { label: string; Icon: LucideIcon }>> = {
  threads: { label: 'Threads', Icon: MessagesSquare },
  files: { label: 'Files', Icon: Folder },
  canvas: { label: 'Canvas', Icon: LayoutDashboard },
  tools: { label: 'Tools', Icon: Wrench },
}

/**
 * Gives a tooltip only while a git repository is being cloned or after that has failed. In other
 * cases undefined leaves the tab without a `title`.
 */
function filesTooltip({ file_system_type, git_binding }: Project): string | undefined {
  if (file_system_type !== 'git') return undefined
  const status = git_binding?.provisioning_status
  if (isProvisioningPending(status)) return 'Repository is cloning — open Files to watch progress'
  return isProvisioningFailed(status) ? 'Repository clone failed' : undefined
}

/** What belongs to the selected project, beside its page. */
export function ProjectPanel({ project }: { project: Project }) {
  const mode = projectView((view) => view.panelMode)
  const { projectFilesRefreshKey } = projectFilesRefresh()
  const threads = useProjectThreads(project.id)
  const isLoadingThreads = useIsLoadingThreads(project.id)
  // Called here and not in a tab, so worktrees are read again even while threads and files are out
  // of sight. `NO_THREADS` is one shared value; a literal `[]` would be a new array on each
  // render, and so look like a change.
  useGitSessionsUpkeep(project, threads ?? NO_THREADS, projectFilesRefreshKey)

  const content = () => {
    // The key gives each project its own instance, so the page count and an open dialog don't
    // carry over to the next project.
    if (mode === 'threads') return <ProjectThreadsPanel key={project.id} project={project} />
    if (mode === 'canvas') return <ProjectCanvasList projectId={project.id} />
    // The last mode is reached by exclusion: a mode that is added without a branch of its own
    // would show the tools.
    if (mode !== 'files') return <ProjectToolsPanel projectId={project.id} />
    // The open thread says whose files are shown.
    if (project.file_system_type === 'git' && !threads && isLoadingThreads)
      return <p className="p-4 text-center text-muted-foreground">Loading files...</p>
    // Reached for git projects once threads are there or their loading has ended. A failed load
    // therefore still shows files.
    return (
      <>
        <ProjectFilesPanel key={`${project.id}:${projectFilesRefreshKey}`} project={project} />
        {project.file_system_type === 'git' && <OpenPullRequestsList project={project} />}
      </>
    )
  }
  return (
    <Tabs value={mode} onValueChange={(panelMode) => changeProjectView({ panelMode })} className="contents">
      <RightSidePanel
        label={`${project.name} panel`}
        header={
          <TabList label="Project panel" className="@container min-w-0 flex-1">
            {PANEL_MODES.map((mode) => {
              // This `mode` is the one of the tab being drawn and hides the selected `mode`
              // outside the callback.
              const { label, Icon } = PROJECT_PANEL_TABS[mode]
              return (
                <Tab key={mode} value={mode} title={mode === 'files' ? filesTooltip(project) : undefined}>
                  {/* The narrowest panel has room for the words alone. */}
                  <Icon className="hidden size-3.5 @min-[21.5rem]:block" />
                  {label}
                </Tab>
              )
            })}
          </TabList>
        }
      >
        <TabPanel value={mode} className="flex flex-col">
          {content()}
        </TabPanel>
      </RightSidePanel>
    </Tabs>
  )
}
