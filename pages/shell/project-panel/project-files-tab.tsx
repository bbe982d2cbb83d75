/*
 * Ties the file tree of a project to the open tabs and to the thread in the address. The path
 * names the thread, and the thread names the worktree whose files are shown. Selecting, moving or
 * deleting a file goes back into the shared project view, so tabs follow what happens in the tree.
 * Once provisioning is ready, the project is fetched again and put into the cached list.
 */
import { useLocation } from 'react-router'
import { projectsApi } from '@/core/endpoints/projects'
import { sessionAgentType, threadGitSessionId } from '@/core/git-sessions'
import { putEntry } from '@/core/query/list-changes'
import type { Project } from '@/core/records'
import { ProjectFilesPanel } from '@/projects/tree/project-files-panel'
import { fileTabKey, followMovedFile, forgetDeletedPath } from '@/workspace/file-tabs'
import { changeProjects } from '@/workspace/lists/cached-lists'
import { useProjectThreads } from '@/workspace/lists/project-threads'
import { openConversation } from '@/workspace/open-conversation'
import { changeProjectView, projectView } from '@/workspace/project-view'
import { openProjectFile, projectFilesRefresh } from '@/chat/place/selected-project-files'

/** The git session that the open thread works in, and where its agent runs. */
function useOpenWorktree({ id, file_system_type }: Project) {
  const { threadId } = openConversation(useLocation().pathname)
  const threads = useProjectThreads(id) ?? []
  // Before the threads are loaded the list is empty, so no thread is found and the result is `{}`.
  // Spread into the panel, that sets neither worktree prop.
  const thread = threads.find(({ id: known }) => known === threadId)
  if (file_system_type !== 'git' || !thread) return {}
  const worktreeSessionId = threadGitSessionId(thread)
  // The agent type is looked up among all threads of the project by session, not read from the
  // open thread alone.
  return { worktreeSessionId, worktreeAgentType: sessionAgentType(threads, worktreeSessionId) }
}

/**
 * Doesn't reject when the request fails, which is why the caller can drop the promise with `void`.
 */
async function reloadProject(projectId: string): Promise<void> {
  try {
    changeProjects(putEntry(await projectsApi.get(projectId)))
  } catch {
    // The list brings it with its next load.
  }
}

/** The files of the selected project, tied to the tabs of those that are open. */
export function ProjectFilesTab({ project }: { project: Project }) {
  const { projectFilesRefreshKey, projectFilesSilentRefreshToken } = projectFilesRefresh()
  const selected = projectView(
    ({ tabs, activeTab }) => tabs.find((tab) => fileTabKey(tab) === activeTab)?.filePath,
  )
  // The two refresh values work differently. A new `projectFilesRefreshKey` changes the `key`, so
  // the panel is mounted afresh and loses its local state; the silent token is a plain prop and
  // leaves it mounted. Moves and deletions carry the session along, because the same path can
  // exist in several worktrees.
  return (
    <ProjectFilesPanel
      key={`${project.id}:${projectFilesRefreshKey}`}
      projectId={project.id}
      fileSystemType={project.file_system_type}
      gitBinding={project.git_binding}
      {...useOpenWorktree(project)}
      filesRefreshToken={projectFilesSilentRefreshToken}
      selectedFilePath={selected ?? null}
      onFileSelect={(path, options) => openProjectFile(path ?? '', options)}
      onFileMoved={(from, to, session) => changeProjectView(followMovedFile(from, to, session))}
      onFileDeleted={(path, session) => changeProjectView(forgetDeletedPath(path, session))}
      onProvisioningReady={() => void reloadProject(project.id)}
    />
  )
}
