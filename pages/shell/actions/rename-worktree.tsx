import { useState } from 'react'
import { RenameThreadDialog } from '@/conversations/rename-thread-dialog'
import { desktopBridge } from '@/core/desktop/bridge'
import { projectsApi } from '@/core/endpoints/projects'
import { messageOf } from '@/core/message-of'
import { shownWorkspaceId } from '@/workspace/lists/load-target'
import { reloadProjectFiles } from '../selected-project-files'
import { actionState, type WorktreeToRename } from '../action-state'

const FAILURE = 'Failed to rename worktree'

/** On the desktop the branch of the local worktree is renamed first, and back when the service refuses the name. */
async function renameBranch(
  { branchName, ...session }: WorktreeToRename,
  branch_name: string,
): Promise<void> {
  const workspaceId = shownWorkspaceId()
  const renameLocally = workspaceId ? desktopBridge()?.gitSessionRenameBranch : undefined
  const rename = async (oldBranchName: string, newBranchName: string) => {
    const answer = await renameLocally?.({
      workspaceId: workspaceId!,
      ...session,
      oldBranchName,
      newBranchName,
    })
    if (answer && !answer.success) throw new Error(answer.error || 'Local rename failed')
  }
  await rename(branchName, branch_name)
  try {
    const branch_renamed_locally = renameLocally !== undefined
    const { projectId, sessionId } = session
    await projectsApi.renameGitSessionBranch(projectId, sessionId, { branch_name, branch_renamed_locally })
  } catch (error) {
    await rename(branch_name, branchName).catch((failure: unknown) => console.error(FAILURE, failure))
    throw error
  }
}

const close = () => actionState.setState({ worktreeToRename: null })

export function RenameWorktree({ worktree }: { worktree: WorktreeToRename }) {
  const [name, setName] = useState(worktree.branchName)
  const [isSaving, setIsSaving] = useState(false)

  const submit = async () => {
    const newName = name.trim()
    if (!newName || newName === worktree.branchName) return
    setIsSaving(true)
    try {
      await renameBranch(worktree, newName)
      reloadProjectFiles()
      close()
    } catch (error) {
      console.error(FAILURE, error)
      alert(messageOf(error, FAILURE))
      setIsSaving(false)
    }
  }

  return (
    <RenameThreadDialog
      open
      onOpenChange={close}
      title={name}
      onTitleChange={setName}
      onSubmit={() => void submit()}
      isSaving={isSaving}
      entityLabel="worktree branch"
    />
  )
}
