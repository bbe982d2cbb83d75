/**
 * Branches that this computer was about to push, until the backend has heard of them. Unless it does, nothing offers a
 * pull request, and the page can close or the line break between the push and the word of it.
 */
import { projectsApi } from '@/core/endpoints/projects'
import { readStored, writeStored } from '@/core/page-storage'
import type { GitSessionTarget } from './git-session-target'

const keyOf = (sessionId: string) => `orvel:pushed-branch:${sessionId}`

export const notePush = ({ sessionId }: GitSessionTarget, branchName: string): void =>
  writeStored('localStorage', keyOf(sessionId), branchName)

export const forgetPush = ({ sessionId }: GitSessionTarget): void =>
  writeStored('localStorage', keyOf(sessionId), null)

/** Answers whether there was anything to tell. */
export async function tellPush(target: GitSessionTarget): Promise<boolean> {
  const head_branch = readStored('localStorage', keyOf(target.sessionId))
  if (!head_branch) return false
  const { projectId, sessionId } = target
  await projectsApi.commitAndPushSession(projectId, sessionId, { branch_pushed: true, head_branch })
  forgetPush(target)
  return true
}
