/*
 * Runs the commits and pushes of a session and holds the state of the dialog that asks for them.
 * Each operation goes through `run`, which clears the old error, does the work, and reads the
 * session and the project files again whatever the outcome. The work goes to the desktop host if
 * the worktree has one, and otherwise to the backend, except that a local commit needs the host. A
 * push by the host is noted beforehand and told to the backend afterwards.
 */
import { useState } from 'react'
import { refreshProjectFiles } from '@/chat/place/selected-project-files'
import { useAuth } from '@/core/accounts/auth-provider'
import { messageOf } from '@/core/message-of'
import { commitSession, pushSession } from '@/files/git-actions'
import { useWork } from '@/ui/use-work'
import { type GitSessionTarget, pushToken, succeeded, worktreeHost, worktreeRef } from './git-session-target'
import { notePush, tellPush } from './pushed-branches'
import type { GitSessionOfThread } from './use-git-session'

export type CommitMode = 'commit' | 'commitAndPush'

interface CommitOptions {
  target: GitSessionTarget
  /** As the page knows it. */
  git: Pick<GitSessionOfThread, 'session' | 'dirtyCount' | 'refresh'>
  onError: (error: string | null) => void
}

/** Commits and pushes, where the worktree is. One at a time. */
export function useCommits({ target, git, onError }: CommitOptions) {
  const { session, dirtyCount, refresh } = git
  const { dbUser } = useAuth()
  const { running, failure, setFailure, run: begin } = useWork()
  const [mode, setMode] = useState<CommitMode | null>(null)
  // Empty while the session is unknown or has no branch; pushes then go through the backend.
  const branchName = session?.branch_name?.trim() ?? ''
  const author = { authorName: dbUser?.name ?? '', authorEmail: dbUser?.email ?? '' }

  async function commit(commitMessage: string): Promise<void> {
    if (!target.isLocal) {
      await commitSession(target, commitMessage)
      return
    }
    const commitLocally = worktreeHost(target)?.gitSessionCommit
    // There is no way round by the backend here: a local worktree is committed by the host or not
    // at all.
    if (!commitLocally) throw new Error('Commit is only available in the desktop app')
    succeeded(await commitLocally({ ...worktreeRef(target), commitMessage, ...author }), 'Commit failed')
  }

  async function push(): Promise<void> {
    const pushLocally = worktreeHost(target)?.gitSessionPushBranch
    if (!pushLocally || !branchName) {
      await pushSession(target)
      return
    }
    const authToken = await pushToken()
    // After the token, so that a failure to get one leaves no note, and before the push, so that a
    // page closed midway still leaves one.
    notePush(target, branchName)
    succeeded(await pushLocally({ ...worktreeRef(target), branchName, authToken }), 'Push failed')
    // If this throws, the run counts as failed though the branch is pushed. The note stays, and a
    // later look at the session can tell it.
    await tellPush(target)
  }

  async function commitAndPush(commitMessage: string): Promise<void> {
    const runLocally = worktreeHost(target)?.gitSessionCommitAndPush
    if (!runLocally || !branchName) {
      // The push alone may have failed before.
      if (dirtyCount > 0) await commitSession(target, commitMessage)
      // Reached with no dirty files too, so a retry after a refused push sends the commit that
      // already stands.
      await pushSession(target)
      return
    }
    const authToken = await pushToken()
    const order = { ...worktreeRef(target), branchName, authToken, commitMessage, ...author }
    notePush(target, branchName)
    succeeded(await runLocally(order), 'Commit & push failed')
    await tellPush(target)
  }

  async function run(work: () => Promise<void>, otherwise: string): Promise<void> {
    // A second call during a run does nothing and resolves at once; it isn't queued.
    if (running) return
    const step = async (isStillHere: () => boolean) => {
      onError(null)
      try {
        await work()
        setMode(null)
      } catch (error) {
        // Once the page has gone, its `onError` is left alone. The error is still thrown on, so
        // that `useWork` can record or announce it.
        if (isStillHere()) onError(messageOf(error, otherwise))
        throw error
      } finally {
        // After a failure too: a commit stands when its push has failed.
        await refresh()
        refreshProjectFiles()
      }
    }
    await begin('commit', step, otherwise)
  }

  return {
    isBusy: running !== undefined,
    /** Of the open dialog. */
    mode,
    /** Of the last attempt: the dialog stands before the page, which shows it too. */
    failure,
    setMode: (mode: CommitMode | null) => {
      // A failure belongs to the last attempt, so opening, switching or closing the dialog clears
      // it.
      setFailure(undefined)
      setMode(mode)
    },
    push: () => run(push, 'Push failed'),
    confirm: (message: string) =>
      mode === 'commitAndPush'
        ? run(() => commitAndPush(message), 'Commit & push failed')
        : run(() => commit(message), 'Commit failed'),
  }
}

export type Commits = ReturnType<typeof useCommits>
