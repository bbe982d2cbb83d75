/** What a session's worktree holds that isn't committed, and words for it. */
import type { GitDirtyDiff } from '@host/bridge-records'
import { projectsApi } from '@/core/endpoints/projects'
import { getSessionDirtyDiff, getSessionFileStatuses, restoreSessionPath } from '@/files/git-actions'
import {
  fileStatusesToNameStatus,
  type GitChange,
  gitChangeEntries,
  parseGitChangedFiles,
} from '@/projects/git-changes'
import { DEFAULT_COMMIT_MESSAGE } from '@/projects/pull-requests/pull-requests'
import { type GitSessionTarget, succeeded, worktreeHost, worktreeRef } from './git-session-target'

const UNREADABLE = 'Failed to read local changes'

/**
 * A host that can read the worktree has the last word: its failure is thrown and the backend isn't
 * asked. Without one, the file statuses are tried first and the dirty diff stands in when they
 * fail.
 */
export async function loadChangedFiles(target: GitSessionTarget): Promise<GitChange[]> {
  // This is undefined for a session that isn't local, without a bridge, or with a bridge that
  // lacks the method. All three cases take the backend's way below.
  const readLocally = worktreeHost(target)?.gitSessionDirtyDiff
  if (readLocally)
    return parseGitChangedFiles(succeeded(await readLocally(worktreeRef(target)), UNREADABLE).name_status)
  try {
    return gitChangeEntries(await getSessionFileStatuses(target))
  } catch {
    // Nothing catches a failure here, so the caller learns of the second failure, not the first.
    return parseGitChangedFiles((await getSessionDirtyDiff(target)).name_status)
  }
}

/** The changes of an agent on another computer can't be reached from here. */
export const canRevert = (target: GitSessionTarget): boolean =>
  !target.isLocal || worktreeHost(target)?.gitSessionRestorePath !== undefined

export async function revertFile(target: GitSessionTarget, path: string): Promise<void> {
  const revertLocally = worktreeHost(target)?.gitSessionRestorePath
  if (revertLocally)
    succeeded(await revertLocally({ ...worktreeRef(target), path }), `Failed to revert ${path}`)
  else await restoreSessionPath({ ...target, path })
}

type ChangeDetails = Pick<GitDirtyDiff, 'name_status' | 'diff_stat' | 'diff_patch' | 'head_branch'>

/**
 * Asks the backend in the reverse order of `loadChangedFiles`: the dirty diff comes first because
 * the patch is wanted here, and the statuses can't supply one.
 */
async function readChangeDetails(target: GitSessionTarget, branchName: string): Promise<ChangeDetails> {
  const readLocally = worktreeHost(target)?.gitSessionDirtyDiff
  // Gaps become empty strings, so the callers can trim without checks. The branch uses `||`, so an
  // empty name is replaced by `branchName` as well.
  const pick = ({ name_status, diff_stat, diff_patch, head_branch }: Partial<ChangeDetails>) => ({
    name_status: name_status ?? '',
    diff_stat: diff_stat ?? '',
    diff_patch: diff_patch ?? '',
    head_branch: head_branch || branchName,
  })
  if (readLocally) return pick(succeeded(await readLocally(worktreeRef(target)), UNREADABLE))
  try {
    return pick(await getSessionDirtyDiff(target))
  } catch {
    // Only names and a count can be won from the statuses, so the patch stays empty. Three entries
    // give "3 file(s) changed", none gives an empty stat.
    const statuses = (await getSessionFileStatuses(target)) as Record<string, string>
    const { length } = Object.keys(statuses)
    return pick({
      name_status: fileStatusesToNameStatus(statuses),
      diff_stat: length > 0 ? `${length} file(s) changed` : '',
    })
  }
}

interface CommitDraft {
  message: string
  isByAI: boolean
  notice: string | null
}

/** Words for the changes, by the backend's model. Fails with a sentence for the user. */
export async function draftCommitMessage(
  target: GitSessionTarget,
  { branchName, dirtyCount }: { branchName: string; dirtyCount: number },
): Promise<CommitDraft> {
  const details = await readChangeDetails(target, branchName)
  // The backend isn't asked when both the names and the patch are blank. The count then picks the
  // sentence: with 2 dirty files the details must have failed to load, with 0 there is nothing to
  // describe.
  if (!details.name_status.trim() && !details.diff_patch.trim())
    throw new Error(
      dirtyCount > 0
        ? 'Could not load change details for AI draft. Try again, or write a message manually.'
        : 'No uncommitted changes to draft from.',
    )
  const { projectId, sessionId } = target
  const answer = await projectsApi.draftSessionCommitMessage(projectId, sessionId, { ...details })
  const message = answer.message?.trim() ?? ''
  // The notice needs a message that the model didn't write and a positive count. A blank answer
  // becomes the default message without any notice.
  const isByAI = Boolean(answer.used_llm)
  return {
    message: message || DEFAULT_COMMIT_MESSAGE,
    isByAI,
    notice:
      !isByAI && message && dirtyCount > 0
        ? 'AI draft was unavailable; showing a simple template. You can edit it before committing.'
        : null,
  }
}
