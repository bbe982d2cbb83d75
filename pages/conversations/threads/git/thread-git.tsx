/*
 * Joins the status bar, the commit dialog and the pull request dialog of one thread around a
 * single `git` view. The bar and the commit dialog share the state of `useCommits`, whose `mode`
 * decides whether the dialog is open. Its errors go to the chat engine, and a change made through
 * the pull request dialog has the session read again.
 */
import { isPrEligibleStatus } from '@/projects/pull-requests/pull-requests'
import type { ChatEngine } from '@/chat/engine/chat-engine'
import { CommitChangesDialog } from './commit-changes-dialog'
import { GitSessionStatusBar } from './git-session-status-bar'
import type { GitSessionTarget } from './git-session-target'
import { useCommits } from './use-commits'
import type { GitSessionOfThread } from './use-git-session'
import { WorktreePullRequest } from './worktree-pull-request'

interface ThreadGitProps {
  target: GitSessionTarget
  git: GitSessionOfThread
  engine: ChatEngine
}

/** In the header of an agent thread: what its agent has changed, and the dialogs that make something of it. */
export function ThreadGit({ target, git, engine }: ThreadGitProps) {
  const commits = useCommits({ target, git, onError: engine.operations.setError })
  const { session, isLoading, refresh } = git
  // Without a session the bar waits for the first read to end. If that read failed, the bar
  // appears all the same.
  const isShown = session ? isPrEligibleStatus(session.status) : !isLoading
  return (
    <>
      {isShown && <GitSessionStatusBar {...{ target, git, commits }} />}
      {commits.mode && (
        <CommitChangesDialog key={commits.mode} mode={commits.mode} {...{ target, git, commits }} />
      )}
      <WorktreePullRequest target={target} onChange={() => void refresh()} />
    </>
  )
}
