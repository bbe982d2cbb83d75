/*
 * Offers the git steps that suit a session's state. The dirty and ahead counts go through
 * `gitSessionActions` for committing and pushing, and through `prButtonState` together with the
 * pull request's state, so both sets of buttons follow the same numbers. The two commit buttons
 * set a mode in `commits`, while pushing starts at once. The pull request button calls the merge
 * panel's store with the ids of the target.
 */
import { countText } from '@/core/count-text'
import { GitCommitHorizontal, GitPullRequest, TriangleAlert, Upload } from 'lucide-react'
import { gitSessionActions } from '@/core/git-sessions'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Tooltip } from '@/ui/tooltip'
import { useMergePanelStore } from '@/chat/place/merge-panel'
import { prButtonState } from '@/projects/pull-requests/pull-requests'
import type { GitSessionTarget } from './git-session-target'
import type { Commits } from './use-commits'
import type { GitSessionOfThread } from './use-git-session'

interface GitSessionStatusBarProps {
  target: GitSessionTarget
  git: GitSessionOfThread
  commits: Commits
}

/** What the agent has changed, and what can be done with it. */
export function GitSessionStatusBar({ target, git, commits }: GitSessionStatusBarProps) {
  const { projectId, sessionId } = target
  const { session, dirtyCount, aheadCount, statusError } = git
  const { isBusy, setMode, push } = commits
  // Stays undefined until the session is loaded. The "#" label asks for this number as well as
  // `hasPr`, so it never shows without a number.
  const prNumber = session?.pr_number
  // `showPrimary` also shapes the Commit button: it turns secondary as soon as the pull request
  // button shows, so the two don't compete. With a pull request already there, that button is
  // secondary too.
  const { hasPr, showPrimary, primaryLabel } = prButtonState({
    status: session?.status,
    prNumber,
    prState: session?.pr_state,
    dirtyCount,
    aheadCount,
  })
  // Takes the same counts under the names of the backend's records. Each flag shows its own
  // button, independently of the others.
  const { showCommit, showCommitAndPush, showPush } = gitSessionActions({
    dirty_count: dirtyCount,
    ahead_count: aheadCount,
  })
  // Both openers take the same two ids, so the click can choose between them by `hasPr`: the panel
  // for an existing pull request, the dialog where there is none yet.
  const openPrPanel = useMergePanelStore((state) => state.openPrPanel)
  const openMergeDialog = useMergePanelStore((state) => state.openMergeDialog)
  return (
    <>
      {statusError && (
        <Tooltip label={statusError}>
          <span>
            <Badge tone="warning" icon={<TriangleAlert />}>
              Status unavailable
            </Badge>
          </span>
        </Tooltip>
      )}
      {showCommit && (
        <Tooltip label={`Commit ${countText(dirtyCount, 'changed file')}`}>
          <Button
            variant={showPrimary ? 'secondary' : 'primary'}
            busy={isBusy}
            icon={<GitCommitHorizontal />}
            onClick={() => setMode('commit')}
          >
            <span className="@max-2xl:sr-only">Commit</span>
          </Button>
        </Tooltip>
      )}
      {showCommitAndPush && (
        <Tooltip label={`Commit ${countText(dirtyCount, 'file')} and push branch to GitHub`}>
          <Button busy={isBusy} icon={<Upload />} onClick={() => setMode('commitAndPush')}>
            <span className="@max-2xl:sr-only">Commit & push</span>
          </Button>
        </Tooltip>
      )}
      {showPush && (
        <Tooltip label={`Push ${countText(aheadCount, 'commit')} (creates branch on GitHub if needed)`}>
          <Button busy={isBusy} icon={<Upload />} onClick={() => void push()}>
            <span className="@max-2xl:sr-only">Push</span>
          </Button>
        </Tooltip>
      )}
      {hasPr && prNumber && (
        <Tooltip label={`Pull request #${prNumber}`}>
          <span className="text-sm text-muted-foreground @max-md:hidden">#{prNumber}</span>
        </Tooltip>
      )}
      {showPrimary && (
        <Button
          variant={hasPr ? 'secondary' : 'primary'}
          icon={<GitPullRequest />}
          onClick={() => (hasPr ? openPrPanel : openMergeDialog)(projectId, sessionId)}
        >
          <span className="@max-2xl:sr-only">{primaryLabel}</span>
        </Button>
      )}
    </>
  )
}
