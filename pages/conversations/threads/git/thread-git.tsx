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
  const { session, dirtyCount, aheadCount, statusError, isLoading, refresh, noteDirtyFiles } = git
  const { setError: onError } = engine.operations
  const { isBusy, mode, failure, setMode, push, confirm } = useCommits({ target, git, onError })
  const isShown = session ? isPrEligibleStatus(session.status) : !isLoading
  return (
    <>
      {isShown && (
        <GitSessionStatusBar
          projectId={target.projectId}
          sessionId={target.sessionId}
          sessionState={session}
          dirtyCount={dirtyCount}
          aheadCount={aheadCount}
          statusError={statusError}
          commitPushBusy={isBusy}
          onCommit={() => setMode('commit')}
          onPush={() => void push()}
          onCommitAndPush={() => setMode('commitAndPush')}
        />
      )}
      {mode && (
        <CommitChangesDialog
          key={mode}
          target={target}
          mode={mode}
          branchName={session?.branch_name ?? ''}
          dirtyCount={dirtyCount}
          isSubmitting={isBusy}
          failure={failure}
          onClose={() => !isBusy && setMode(null)}
          onConfirm={(message) => void confirm(message)}
          onDirtyFilesChanged={noteDirtyFiles}
        />
      )}
      <WorktreePullRequest target={target} onChange={() => void refresh()} />
    </>
  )
}
