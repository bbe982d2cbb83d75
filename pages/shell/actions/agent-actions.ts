/*
 * Starts agents in a project and handles the actions on their worktrees. A request with a message
 * creates the thread at once, while one without opens a draft page; both first ask whether the
 * project may have an agent now. A refusal comes back as an outcome with a reason and isn't
 * thrown. The layout is read through the shell function at the time of each action, so the actions
 * see the present selection and rights.
 */
import { useMergePanelStore } from '@/chat/place/merge-panel'
import { isReadyForAgents, NOT_READY } from '@/conversations/threads/project-rules'
import type { NewAgentOutcome, NewAgentRequest } from '@/workspace/outlet-context'
import { messageOf } from '@/core/message-of'
import { projectThreadPath } from '@/core/paths'
import { NEW_THREAD_ID } from '@/core/threads'
import {
  beginAnew,
  clearPendingSessionReuse,
  openNewThreadReusingSession,
  startProjectThread,
} from '@/projects/new-thread'
import { isPageAwaited } from '@/core/waiting-keys'
import { cachedProject } from '@/workspace/lists/cached-lists'
import { shownWorkspaceId } from '@/workspace/lists/load-target'
import { activeThreads } from '@/workspace/lists/project-threads'
import { setSelectedProjectId } from '@/workspace/project-view'
import { actionState } from '../action-state'
import { refreshThreads } from './refresh-threads'
import type { ShellNow } from './shell-now'

const FAILURE = 'Failed to start agent'

/** New agents, and the worktrees that they work in. */
export function agentActions(shell: ShellNow) {
  /** The project in which an agent may be started now, or why there is none. */
  function projectForAgent(
    projectId = shell().selectedProjectId,
  ): string | { started: false; reason: string } {
    // Missing project, workspace or right to send all give the general reason; only a project that
    // isn't ready gets one of its own.
    if (!projectId || !shownWorkspaceId() || !shell().canSendMessages)
      return { started: false, reason: FAILURE }
    const isReady = isReadyForAgents(cachedProject(projectId) ?? null)
    return isReady ? projectId : { started: false, reason: NOT_READY }
  }

  /** Opens the page on which a new agent's first message is written. */
  function openDraft(requested?: string): NewAgentOutcome {
    const projectId = projectForAgent(requested)
    // Anything but a text is the refusal itself and is passed on as the outcome.
    if (typeof projectId !== 'string') return projectId
    beginAnew(projectId)
    setSelectedProjectId(projectId)
    // A session chosen earlier for reuse must not slip into a draft that was opened without one.
    clearPendingSessionReuse(projectId)
    void shell().navigate(projectThreadPath(projectId, NEW_THREAD_ID))
    void refreshThreads(projectId, '[Dashboard] Failed to refresh agents after opening new agent:')
    return { started: true }
  }

  // The caller may pass isAwaited to tell whether the viewer is still waiting. Once it says no,
  // the thread is still created, but the view is left alone.
  async function start({
    projectId: requested,
    message,
    media,
    modelType,
    isAwaited = () => true,
  }: NewAgentRequest & { message: string }): Promise<NewAgentOutcome> {
    const projectId = projectForAgent(requested)
    if (typeof projectId !== 'string') return projectId
    // The check and the flag follow each other without an await, so of two quick presses only the
    // first gets through.
    if (actionState.getState().isCreatingThread) return { started: false, reason: FAILURE }
    actionState.setState({ isCreatingThread: true })
    if (isAwaited()) setSelectedProjectId(projectId)
    try {
      await startProjectThread({
        projectId,
        message,
        media,
        modelType,
        agentType: 'cloud',
        // Asked again at the moment of navigating, since the viewer may have moved on or be
        // waiting for another page by then.
        navigate: (path, options) => {
          if (isAwaited() && !isPageAwaited()) void shell().navigate(path, options)
        },
      })
    } catch (error) {
      console.error('[Dashboard] Failed to create agent:', error)
      // Without this reset, each later start would be refused as already under way.
      actionState.setState({ isCreatingThread: false })
      return { started: false, reason: messageOf(error, FAILURE) }
    }
    // The page is open: on a slow line the list may take much longer.
    actionState.setState({ isCreatingThread: false })
    // Not awaited: the outcome is reported without waiting for the list.
    void refreshThreads(projectId, '[Dashboard] Failed to refresh agents after creating agent:')
    return { started: true }
  }

  return {
    openNewAgent: async (request: NewAgentRequest = {}): Promise<NewAgentOutcome> => {
      // A message of blanks counts as none and leads to the draft; " hi " is sent as "hi".
      const message = request.message?.trim()
      return message ? start({ ...request, message }) : openDraft(request.projectId)
    },
    /** Without a project in the selected one. */
    onCreateAgent: (projectId?: string): void => void openDraft(projectId),
    onCreateAgentOnWorktree: (projectId: string, reuseGitSessionId: string): void => {
      const { canSendMessages, navigate } = shell()
      if (!canSendMessages) return
      setSelectedProjectId(projectId)
      openNewThreadReusingSession({
        projectId,
        reuseGitSessionId,
        navigate,
        existingThreads: activeThreads.of(projectId),
      })
    },
    onMergeWorktree: (projectId: string, sessionId: string, { hasPr }: { hasPr: boolean }): void => {
      // Read from the store at the press, as hooks can't be used here. A worktree with a pull
      // request opens its panel, one without opens the merge dialog.
      const { openPrPanel, openMergeDialog } = useMergePanelStore.getState()
      const open = hasPr ? openPrPanel : openMergeDialog
      open(projectId, sessionId)
    },
    // Only records the worktree; the rename dialog appears because it watches this state.
    onRenameWorktree: (projectId: string, sessionId: string, branchName: string): void =>
      actionState.setState({ worktreeToRename: { projectId, sessionId, branchName } }),
  }
}
