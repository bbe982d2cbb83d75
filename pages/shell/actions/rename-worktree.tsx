import { useState } from 'react'
import { RenameThreadDialog } from '@/conversations/rename-thread-dialog'
import { desktopBridge } from '@/core/desktop/bridge'
import { projectsApi } from '@/core/endpoints/projects'
import { messageOf } from '@/core/message-of'
import { shownWorkspaceId } from '@/workspace/lists/load-target'
import { reloadProjectFiles } from '../selected-project-files'
import { actionState, type WorktreeToRename } from '../action-state'

const FAILURE = 'Failed to rename worktree'

/** On the desktop the branch of the local worktree is renamed first. The answer tells whether there was one. */
async function renameLocally({ branchName, ...worktree }: WorktreeToRename, newBranchName: string) {
  const workspaceId = shownWorkspaceId()
  const rename = desktopBridge()?.gitSessionRenameBranch
  if (!workspaceId || !rename) return false
  const answer = await rename({ workspaceId, ...worktree, oldBranchName: branchName, newBranchName })
  if (!answer.success) throw new Error(answer.error || 'Local rename failed')
  return true
}

async function renameBranch(worktree: WorktreeToRename, branch_name: string): Promise<void> {
  const branch_renamed_locally = await renameLocally(worktree, branch_name)
  const { projectId, sessionId } = worktree
  await projectsApi.renameGitSessionBranch(projectId, sessionId, { branch_name, branch_renamed_locally })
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
