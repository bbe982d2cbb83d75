/*
 * Lists the projects by activity and marks the one that the page's address points to. Projects and
 * their threads come from two separate sources and are joined in the sort, while ListSection takes
 * care of the heading, the loading state and the empty text. Each project is then drawn by
 * ProjectRow.
 */
import { useMemo } from 'react'
import { useLocation } from 'react-router'
import { useProjects } from '@/core/data/shared-lists'
import { projectIdFromPath } from '@/core/paths'
import { sortProjectsByActivity } from '@/projects/project-activity'
import { openConversation } from '@/workspace/open-conversation'
import { useProjectAgents } from '@/workspace/lists/project-threads'
import { useShell } from '../actions/use-shell-actions'
import { ListSection } from './list-section'
import { ProjectRow } from './project-row'

/** The projects, the most recently active first. */
export function ProjectsSection() {
  const { openCreateProjectModal } = useShell()
  const { projects, ...query } = useProjects()
  const threadsByProject = useProjectAgents()
  // Sorted again only when the projects or their threads change, not on every navigation, which
  // also renders this component through useLocation.
  const ordered = useMemo(
    () => sortProjectsByActivity(projects, threadsByProject),
    [projects, threadsByProject],
  )
  const { pathname } = useLocation()
  const openProjectId = projectIdFromPath(pathname)
  // Handed to the open project's row alone. The others get null, so going from one thread to
  // another leaves their props as they were and memo can skip them.
  const { threadId } = openConversation(pathname)
  return (
    <ListSection
      title="Projects"
      action={{ label: 'New project', onClick: openCreateProjectModal }}
      items={ordered}
      query={query}
      name="projects"
      empty="No projects yet"
      activeId={openProjectId}
    >
      {(project) => (
        <ProjectRow
          project={project}
          isSelected={project.id === openProjectId}
          openThreadId={project.id === openProjectId ? threadId : null}
        />
      )}
    </ListSection>
  )
}
