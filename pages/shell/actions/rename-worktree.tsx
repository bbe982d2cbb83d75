/*
 * Renames the git branch of a worktree through a dialog, in up to two places: on this computer
 * through the desktop bridge, and at the service. The dialog's handler first reads the branch name
 * that the service has now, compares it with the one that the edit began from, and then renames.
 * Only once that has succeeded are the open session's branch name, the project's git sessions and
 * its files brought up to date.
 */
import { RenameThreadDialog } from '@/conversations/rename-thread-dialog'
import { noteBranchName } from '@/conversations/threads/git/use-git-session'
import { desktopBridge } from '@/core/desktop/bridge'
import { projectsApi } from '@/core/endpoints/projects'
import { messageOf } from '@/core/message-of'
import { checkName, type MemberEdit } from '@/core/shared-edit'
import { isWorktreeNotFoundError } from '@/files/project-file-access'
import { outdateGitSessions } from '@/workspace/lists/cached-lists'
import { shownWorkspaceId } from '@/workspace/lists/load-target'
import { reloadProjectFiles } from '@/chat/place/selected-project-files'
import { actionState, type WorktreeToRename } from '../action-state'

const FAILURE = 'Failed to rename worktree'

/**
 * A worktree that is on this computer has its branch renamed here first, and back when the service refuses the name.
 * Those of agents in the cloud are the service's alone.
 */
async function renameBranch(
  { branchName, ...session }: WorktreeToRename,
  branch_name: string,
): Promise<void> {
  const workspaceId = shownWorkspaceId()
  // Undefined without a workspace or a desktop bridge; `rename` then answers false and calls
  // nothing.
  const renameLocally = workspaceId ? desktopBridge()?.gitSessionRenameBranch : undefined
  const rename = async (oldBranchName: string, newBranchName: string): Promise<boolean> => {
    const answer = await renameLocally?.({
      workspaceId: workspaceId!,
      ...session,
      oldBranchName,
      newBranchName,
    })
    if (!answer || answer.success) return answer !== undefined
    // A worktree that isn't on this computer is no failure: the service gets
    // `branch_renamed_locally: false`. Any other error throws, before the service is asked.
    if (isWorktreeNotFoundError(answer.error)) return false
    throw new Error(answer.error || 'Local rename failed')
  }
  const branch_renamed_locally = await rename(branchName, branch_name)
  try {
    const { projectId, sessionId } = session
    await projectsApi.renameGitSessionBranch(projectId, sessionId, { branch_name, branch_renamed_locally })
  } catch (error) {
    // The names are swapped to undo the first call. A failure of this is only logged, so that the
    // dialog shows the service's error.
    await rename(branch_name, branchName).catch((failure: unknown) => console.error(FAILURE, failure))
    throw error
  }
}

export function RenameWorktree({ worktree }: { worktree: WorktreeToRename }) {
  const { projectId, sessionId } = worktree
  const rename = async (name: MemberEdit<string>) => {
    const { branch_name } = await projectsApi.getGitSession(projectId, sessionId)
    // The row may show an outdated name, so the service's counts; the row's is used where that is
    // missing or blank.
    const branchName = branch_name?.trim() || worktree.branchName
    checkName(name, branchName)
    await renameBranch({ ...worktree, branchName }, name.mine)
    noteBranchName(sessionId, name.mine)
    outdateGitSessions(projectId)
    reloadProjectFiles()
  }
  return (
    <RenameThreadDialog
      entityLabel="worktree branch"
      name={worktree.branchName}
      onRename={rename}
      failure={FAILURE}
      onFailure={(error) => {
        console.error(FAILURE, error)
        alert(messageOf(error, FAILURE))
      }}
      onDone={() => actionState.setState({ worktreeToRename: null })}
    />
  )
}
