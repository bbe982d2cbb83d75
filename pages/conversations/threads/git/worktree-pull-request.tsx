import { useNavigate } from 'react-router'
import { useMergePanelStore } from '@/chat/place/merge-panel'
import { sessionAgentType } from '@/core/git-sessions'
import { openNewThreadReusingSession } from '@/projects/new-thread'
import { outdateGitSessions } from '@/workspace/lists/cached-lists'
import { useProjectThreads } from '@/workspace/lists/project-threads'
import type { GitSessionTarget } from './git-session-target'
import { PullRequestDraftDialog } from './pull-request-draft-dialog'

interface WorktreePullRequestProps {
  /** The project of the page, with the session of its thread if it has one. */
  target: Omit<GitSessionTarget, 'sessionId' | 'isLocal'> & Partial<GitSessionTarget>
  /** The pull request is there, or the session is gone. */
  onChange?: () => void
}

/** Makes a pull request of a worktree: of the thread's own, or of any other that the project panel lists. */
export function WorktreePullRequest({ target, onChange = () => {} }: WorktreePullRequestProps) {
  const navigate = useNavigate()
  const { projectId } = target
  const threads = useProjectThreads(projectId) ?? []
  const { dialogOpen, activeProjectId, activeSessionId: sessionId, closeMergeDialog } = useMergePanelStore()
  if (!dialogOpen || !sessionId || activeProjectId !== projectId) return null
  const isLocal =
    sessionId === target.sessionId
      ? target.isLocal === true
      : sessionAgentType(threads, sessionId) === 'local'
  const changed = () => {
    outdateGitSessions(projectId)
    onChange()
  }
  return (
    <PullRequestDraftDialog
      key={sessionId}
      target={{ ...target, sessionId, isLocal }}
      onClose={closeMergeDialog}
      onDiscarded={changed}
      onPrCreated={changed}
      onCreateAgentOnWorktree={(reuseGitSessionId) => {
        closeMergeDialog()
        const agentType = isLocal ? 'local' : 'cloud'
        openNewThreadReusingSession({ projectId, reuseGitSessionId, navigate, agentType })
      }}
    />
  )
}
