/*
 * Draws the title bar of an agent's thread: its project, status, title, kind and git branch, then
 * what the page adds and the buttons for the project and the side panel. What the caller leaves
 * out is filled in from the thread, so the header also serves an agent that is still to be made.
 * While the records are awaited, the title's group is invisible but keeps its place. The project's
 * instructions open as an artifact, its settings through the surrounding layout's context.
 */
import { GitBranch, ScrollText, Settings2 } from 'lucide-react'
import type { ReactNode } from 'react'
import { useProjects } from '@/core/data/shared-lists'
import type { AgentThread, Project } from '@/core/records'
import { DEFAULT_THREAD_TITLE, isPlaceholderThreadTitle, threadDisplayTitle } from '@/core/threads'
import { AgentStatusGlyph } from '@/projects/agent-status-glyph'
import { ProjectIcon } from '@/workspace/project-tile'
import { Badge } from '@/ui/badge'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { headerTitleClass } from '@/ui/text-styles'
import { TopBar } from '@/workspace/layout-slots'
import { RightPanelToggleButton } from '../right-panel-toggle-button'
import { useDashboardOutletContext } from '@/workspace/outlet-context'
import { openProjectInstructionsArtifact } from '@/chat/place/artifact-panel'

interface AgentThreadHeaderProps {
  /**
   * While it is null, its name and its two buttons are left out.
   */
  project: Project | null
  /** None for an agent that is still to be made. */
  thread: AgentThread | null
  /**
   * Has to be given where there is no thread, or the title stays invisible as if it were still
   * loading.
   */
  agentType?: AgentThread['agent_type']
  /**
   * Goes before reusedSessionId where both are there. Either shows only in a project whose file
   * system is git.
   */
  branchName?: string | null | undefined
  /** The session of another thread, in whose worktree this one works. */
  reusedSessionId?: string | null | undefined
  /** What can be done with the agent's changes. */
  children?: ReactNode
}

/**
 * The defaults stand in for undefined alone: a caller that passes null for reusedSessionId hides
 * the one the thread has.
 */
export function AgentThreadHeader({
  project,
  thread,
  agentType = thread?.agent_type,
  branchName,
  reusedSessionId = thread?.reuse_git_session_id,
  children,
}: AgentThreadHeaderProps) {
  const { openProjectSettings } = useDashboardOutletContext()
  // Tells a project that is still loading from one that isn't in the list: once loading is over, a
  // missing project no longer hides the title.
  const { isLoading } = useProjects()
  /** Its name is still to come, or that of the project before it. */
  const isAwaited = (!project && isLoading) || (!thread && !agentType)
  const title = thread ? threadDisplayTitle(thread.title) : DEFAULT_THREAD_TITLE
  // An empty description is passed over like a missing one, so the tooltip always has a text.
  const about = thread?.description || (project ? `Agent in ${project.name}` : 'Agent conversation')
  return (
    <TopBar>
      {project && <ProjectName project={project} />}
      <div className={cn('contents', isAwaited && 'invisible')}>
        <AgentStatusGlyph {...(thread && { thread })} />
        <h1
          title={about}
          className={cn(
            'min-w-12 truncate',
            headerTitleClass,
            isPlaceholderThreadTitle(thread?.title) && 'font-normal text-muted-foreground',
          )}
        >
          {title}
        </h1>
        {agentType && (
          <Badge tone={agentType === 'local' ? 'success' : 'neutral'} className="@max-xl:hidden">
            {agentType === 'local' ? 'Local' : 'Cloud'}
          </Badge>
        )}
        {project?.file_system_type === 'git' && (branchName || reusedSessionId) && (
          <span
            title={branchName || `Reuse worktree ${reusedSessionId}`}
            className="flex max-w-36 shrink-0 items-center gap-1 text-sm text-muted-foreground @max-4xl:hidden [&_.lucide]:size-3.5"
          >
            <GitBranch />
            <span className="truncate">{branchName || `worktree ${reusedSessionId?.slice(0, 8)}`}</span>
          </span>
        )}
      </div>
      {/* What is still to come stands at the beginning of the rest, where it moves nothing. */}
      <span className="ml-auto" />
      {children}
      {project && (
        <>
          <IconButton
            label="Project instructions"
            className="@max-sm:hidden"
            onClick={() => openProjectInstructionsArtifact(project.id)}
          >
            <ScrollText />
          </IconButton>
          <IconButton
            label="Project settings"
            className="@max-sm:hidden"
            onClick={() => openProjectSettings()}
          >
            <Settings2 />
          </IconButton>
        </>
      )}
      <RightPanelToggleButton />
    </TopBar>
  )
}

/**
 * As the bar gets narrower, the name goes first and leaves the icon and the slash; then the whole
 * group goes. The tooltip keeps the full name where the text is cut off.
 */
function ProjectName({ project }: { project: Project }) {
  return (
    <span
      title={project.name}
      className="flex shrink-0 items-center gap-1.5 text-muted-foreground @max-sm:hidden"
    >
      <ProjectIcon project={project} />
      <span className="max-w-[25cqi] truncate @max-md:hidden">{project.name}</span>
      <span className="text-faint-foreground">/</span>
    </span>
  )
}
