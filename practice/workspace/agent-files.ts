/** What an agent's tool "write" leaves in its project. */
import { text } from './call'
import type { Conversation } from './conversation-records'
import { cleanPath } from './file-tree'
import { announceWorktree, requireWorktree, type Worktree } from './git-sessions'
import { writeFile } from './project-files'
import type { World } from './world'

/** None in a project without a repository. A thread may go on in the worktree of another. */
export function worktreeOfThread(world: World, thread: Conversation): Worktree | null {
  const project = world.projects.get(thread.project_id ?? '')
  if (project?.file_system_type !== 'git') return null
  return requireWorktree(world, project, thread.reuse_git_session_id ?? thread.session_id)
}

/** A local agent has written into a worktree on its own computer already. */
export function keepWritten(
  world: World,
  thread: Conversation,
  input: Record<string, unknown>,
  isLocal: boolean,
): void {
  const path = cleanPath(input.path)
  const content = Buffer.from(text(input.content))
  const worktree = worktreeOfThread(world, thread)
  const project = world.projects.get(thread.project_id ?? '')
  if (worktree) {
    if (!isLocal) worktree.files.set(path, content)
    announceWorktree(world, worktree, 'git_session_status_invalidate')
  } else if (project) writeFile(world, project, path, content)
}
