/*
 * Fetches files before they are needed: the project's repository for a local agent, and the
 * worktree of a session. Both hooks start the work in an effect and don't wait for it or return
 * its state. They do nothing until the needed ids are known.
 */
import { useEffect } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { isDesktopApp } from '@/core/desktop/bridge'
import type { Project } from '@/core/records'
import { syncGitProjectFiles } from '@/files/local-clone'
import { waitForSessionWorktree } from '@/files/project-file-access'
import type { GitSessionTarget } from './git/git-session-target'

/** Has the repository on this computer when an agent is to work here. */
export function useLocalRepository(project: Project | null, isAgentLocal: boolean): void {
  const { activeWorkspaceId: workspaceId } = useAuth()
  const projectId = project?.id
  const isReady = project?.file_system_type === 'git' && project.git_binding?.provisioning_status === 'ready'
  useEffect(() => {
    if (!isDesktopApp() || !isAgentLocal || !isReady || !workspaceId || !projectId) return
    void syncGitProjectFiles({ workspaceId, projectId })
  }, [isAgentLocal, isReady, workspaceId, projectId])
}

/** Has the session's files ready before somebody opens one. */
export function useWorktreeAhead(target: GitSessionTarget | null): void {
  // Taken apart into plain values so that the effect depends on these and not on the object. A new
  // target with equal values doesn't start the work again.
  const { workspaceId, projectId, sessionId, isLocal, defaultBranch } = target ?? {}
  useEffect(() => {
    // A local session is prepared only in the desktop app, a cloud session anywhere.
    if (!workspaceId || !projectId || !sessionId || (isLocal && !isDesktopApp())) return
    void waitForSessionWorktree({
      workspaceId,
      projectId,
      sessionId,
      preferCloud: !isLocal,
      defaultBranch,
    })
  }, [workspaceId, projectId, sessionId, isLocal, defaultBranch])
}
