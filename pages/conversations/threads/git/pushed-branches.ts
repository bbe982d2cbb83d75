/**
 * Branches that this computer was about to push, until the backend has heard of them. Unless it does, nothing offers a
 * pull request, and the page can close or the line break between the push and the word of it.
 */
import { ownKey } from '@/core/accounts/user-key'
import { projectsApi } from '@/core/endpoints/projects'
import { readStored, writeStored } from '@/core/page-storage'
import type { GitSessionTarget } from './git-session-target'

/** By session id, for a page whose storage is full. */
const noted = new Map<string, string>()

const keyOf = (sessionId: string) => ownKey(`orvel:pushed-branch:${sessionId}`)

export function notePush({ sessionId }: GitSessionTarget, branchName: string): void {
  noted.set(sessionId, branchName)
  writeStored('localStorage', keyOf(sessionId), branchName)
}

export function forgetPush({ sessionId }: GitSessionTarget): void {
  noted.delete(sessionId)
  writeStored('localStorage', keyOf(sessionId), null)
}

/** Answers whether there was anything to tell. */
export async function tellPush(target: GitSessionTarget): Promise<boolean> {
  const { projectId, sessionId } = target
  const head_branch = noted.get(sessionId) ?? readStored('localStorage', keyOf(sessionId))
  if (!head_branch) return false
  await projectsApi.commitAndPushSession(projectId, sessionId, { branch_pushed: true, head_branch })
  forgetPush(target)
  return true
}
