import { useMemo, useState } from 'react'
import { useLocation } from 'react-router'
import { useProjects } from '@/core/data/shared-lists'
import { sortProjectsByActivity } from '@/projects/project-activity'
import type { ShellActions } from '../actions/use-shell-actions'
import { openConversation } from '@/workspace/open-conversation'
import { useProjectAgents } from '@/workspace/lists/project-threads'
import { ProjectRow } from './project-row'
import type { RowNavigation } from './row-navigation'
import { SectionRows } from './section-rows'
import { SidebarSection } from './sidebar-section'

interface ProjectsSectionProps {
  selectedProjectId: string | null
  actions: ShellActions
  openProject: RowNavigation['openProject']
}

/** The projects, the most recently active first. */
export function ProjectsSection({ selectedProjectId, actions, openProject }: ProjectsSectionProps) {
  const { openCreateProjectModal, onCreateAgent, onRenameProject } = actions
  const [open, setOpen] = useState(true)
  const [showAll, setShowAll] = useState(false)
  const { projects, ...query } = useProjects()
  const threadsByProject = useProjectAgents()
  const ordered = useMemo(
    () => sortProjectsByActivity(projects, threadsByProject),
    [projects, threadsByProject],
  )
  const { threadId } = openConversation(useLocation().pathname)
  return (
    <SidebarSection
      title="Projects"
      open={open}
      onToggle={() => setOpen(!open)}
      action={{ label: 'New project', onClick: openCreateProjectModal }}
      isLoading={query.isPending}
      showsAll={showAll}
    >
      <SectionRows
        items={ordered}
        query={query}
        name="projects"
        none="No projects yet"
        activeId={selectedProjectId}
        showAll={showAll}
        onToggleAll={() => setShowAll(!showAll)}
      >
        {(project) => (
          <ProjectRow
            project={project}
            isSelected={project.id === selectedProjectId}
            openThreadId={project.id === selectedProjectId ? threadId : null}
            onSelect={openProject}
            onCreateAgent={onCreateAgent}
            onRenameProject={onRenameProject}
          />
        )}
      </SectionRows>
    </SidebarSection>
  )
}
