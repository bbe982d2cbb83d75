import { countText } from '@/core/count-text'
import { GitCommitHorizontal, GitPullRequest, TriangleAlert, Upload } from 'lucide-react'
import { gitSessionActions } from '@/core/git-sessions'
import type { GitSession } from '@/core/records'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Tooltip } from '@/ui/tooltip'
import { useMergePanelStore } from '@/chat/place/merge-panel'
import { prButtonState } from '@/projects/pull-requests/pull-requests'

interface GitSessionStatusBarProps {
  projectId: string
  sessionId: string
  sessionState: GitSession | null
  dirtyCount: number
  aheadCount: number
  statusError: string | null
  /** A commit or a push goes on. */
  commitPushBusy: boolean
  onCommit: () => void
  onPush: () => void
  onCommitAndPush: () => void
}

/** What the agent has changed, and what can be done with it. */
export function GitSessionStatusBar({
  projectId,
  sessionId,
  sessionState,
  dirtyCount,
  aheadCount,
  statusError,
  commitPushBusy: isBusy,
  onCommit,
  onPush,
  onCommitAndPush,
}: GitSessionStatusBarProps) {
  const prNumber = sessionState?.pr_number
  const { hasPr, showPrimary, primaryLabel } = prButtonState({
    status: sessionState?.status,
    prNumber,
    prState: sessionState?.pr_state,
    dirtyCount,
    aheadCount,
  })
  const { showCommit, showCommitAndPush, showPush } = gitSessionActions({
    dirty_count: dirtyCount,
    ahead_count: aheadCount,
  })
  const openPrPanel = useMergePanelStore((state) => state.openPrPanel)
  const openMergeDialog = useMergePanelStore((state) => state.openMergeDialog)
  return (
    <>
      {hasPr && prNumber && (
        <Tooltip label={`Pull request #${prNumber}`}>
          <span className="text-sm text-muted-foreground @max-md:hidden">#{prNumber}</span>
        </Tooltip>
      )}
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
            onClick={onCommit}
          >
            <span className="@max-2xl:sr-only">Commit</span>
          </Button>
        </Tooltip>
      )}
      {showCommitAndPush && (
        <Tooltip label={`Commit ${countText(dirtyCount, 'file')} and push branch to GitHub`}>
          <Button busy={isBusy} icon={<Upload />} onClick={onCommitAndPush}>
            <span className="@max-2xl:sr-only">Commit & push</span>
          </Button>
        </Tooltip>
      )}
      {showPush && (
        <Tooltip label={`Push ${countText(aheadCount, 'commit')} (creates branch on GitHub if needed)`}>
          <Button busy={isBusy} icon={<Upload />} onClick={onPush}>
            <span className="@max-2xl:sr-only">Push</span>
          </Button>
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
