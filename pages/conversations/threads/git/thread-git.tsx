import { useNavigate } from 'react-router'
import { isPrEligibleStatus } from '@/projects/pull-requests/pull-requests'
import type { AgentThread } from '@/core/records'
import { openNewThreadReusingSession } from '@/projects/new-thread'
import { useLatestShell } from '@/workspace/outlet-context'
import type { ChatEngine } from '@/chat/engine/chat-engine'
import { useMergePanelStore } from '@/chat/place/merge-panel'
import { CommitChangesDialog } from './commit-changes-dialog'
import { GitSessionStatusBar } from './git-session-status-bar'
import type { GitSessionTarget } from './git-session-target'
import { PullRequestDraftDialog } from './pull-request-draft-dialog'
import { useCommits } from './use-commits'
import type { GitSessionOfThread } from './use-git-session'

interface ThreadGitProps {
  target: GitSessionTarget
  git: GitSessionOfThread
  thread: AgentThread | null
  engine: ChatEngine
}

/** In the header of an agent thread: what its agent has changed, and the dialogs that make something of it. */
export function ThreadGit({ target, git, thread, engine }: ThreadGitProps) {
  const navigate = useNavigate()
  const shell = useLatestShell()
  const { session, dirtyCount, aheadCount, statusError, isLoading, refresh, noteDirtyFiles } = git
  const refreshFiles = () => shell().refreshProjectFiles()
  const { isBusy, mode, failure, setMode, push, confirm } = useCommits({
    target,
    session,
    dirtyCount,
    refresh,
    refreshFiles,
    onError: engine.operations.setError,
  })
  const { dialogOpen, activeProjectId, activeSessionId, closeMergeDialog } = useMergePanelStore()
  // The sidebar opens the dialog too, for other sessions of the project.
  const merged =
    activeProjectId === target.projectId && activeSessionId
      ? { ...target, sessionId: activeSessionId }
      : target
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
      {dialogOpen && (
        <PullRequestDraftDialog
          key={merged.sessionId}
          target={merged}
          onClose={closeMergeDialog}
          onDiscarded={() => void refresh()}
          onPrCreated={() => void refresh()}
          onCreateAgentOnWorktree={(reuseGitSessionId) => {
            closeMergeDialog()
            openNewThreadReusingSession({
              projectId: target.projectId,
              reuseGitSessionId,
              navigate,
              agentType: thread?.agent_type,
              existingThreads: thread ? [thread] : [],
            })
          }}
        />
      )}
    </>
  )
}
