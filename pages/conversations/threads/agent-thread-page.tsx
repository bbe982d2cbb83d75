/*
 * Puts together the page of one agent's thread. It reads the project and the thread, derives from
 * them the session in which the files live, and opens the conversation's engine. That engine feeds
 * the git state, the running marks and the panel beside the page, while the conversation's
 * callbacks write titles and activity back to shared lists and refresh git. A message goes out
 * from the composer through send, or arrives as the initial message in the history's entry; after
 * either, a thread without a real name waits for its title.
 */
import { useLocation, useNavigate } from 'react-router'
import { isDesktopApp } from '@/core/desktop/bridge'
import { messageHasSelection } from '@/core/markup/canvas-selection'
import { artifactThreadKey } from '@/core/artifacts'
import { useAuth } from '@/core/accounts/auth-provider'
import { isUser } from '@/core/accounts/user-key'
import { threadGitSessionId } from '@/core/git-sessions'
import { projectThreadPath } from '@/core/paths'
import { useCompanyEvents } from '@/core/realtime/company-events'
import { isPlaceholderThreadTitle, NEW_THREAD_ID } from '@/core/threads'
import { clearPendingSessionReuse } from '@/projects/new-thread'
import { unsavedTextsOf } from '@/projects/unsaved-texts'
import { threadDraftName } from '@/workspace/draft-key'
import { projectVisual } from '@/workspace/project-visual'
import { AgentAvatarToneContext } from '@/ui/mascot'
import { outdateGitSessions } from '@/workspace/lists/cached-lists'
import { touchThreadActivity } from '@/workspace/lists/project-threads'
import { setThreadPendingApproval, setThreadRunning } from '@/workspace/lists/thread-marks'
import { useDashboardOutletContext } from '@/workspace/outlet-context'
import { usePersistedModelType } from '@/chat/composer/model-type'
import { Conversation } from '@/chat/conversation/conversation'
import { useInitialMessage } from '../parts/initial-message'
import { sendConversationMessage } from '@/chat/conversation/send-message'
import { useConversation } from '@/chat/conversation/use-conversation'
import type { ConversationPlace } from '@/chat/place/conversation-place'
import { useArtifactSlot } from '../parts/use-artifact-slot'
import { useArtifactsOfNextRun, useLongRun } from '../parts/use-run-end'
import { useChromeExecutorStatus } from '../parts/use-chrome-executor-status'
import { useChatEngineState } from '@/chat/engine/use-engine'
import { ConversationUnavailable } from '@/chat/conversation/conversation-unavailable'
import { useDiscussionPanelStore } from '@/chat/place/discussion-panel'
import { openFileFromMention, refreshProjectFiles } from '@/chat/place/selected-project-files'
import { AgentThreadHeader } from './agent-thread-header'
import { CanvasSelectionStrip } from './canvas-selection-strip'
import { defaultBranchOf, type GitSessionTarget } from './git/git-session-target'
import { ThreadGit } from './git/thread-git'
import { useGitSession } from './git/use-git-session'
import { agentGreeting, agentMentions, NOT_READY, isReadyForAgents } from './project-rules'
import { useAgentThread, useThreadProject } from './thread-records'
import { useCanvasSelection } from './use-canvas-selection'
import { useDiscussionCounts } from './use-discussion-counts'
import { useLocalAgentWake } from './use-local-agent-wake'
import { useThreadTitle } from './use-thread-title'
import { useLocalRepository, useWorktreeAhead } from './use-files-ahead'
import { useWrittenFiles } from './use-written-files'

/** One agent of a project at work, and the people who talk with it. */
export function AgentThreadPage({ projectId, threadId }: { projectId: string; threadId: string }) {
  const navigate = useNavigate()
  const { pathname } = useLocation()
  const { activeWorkspaceId: companyId, dbUser } = useAuth()
  const project = useThreadProject(projectId)
  const { thread, error } = useAgentThread(projectId, threadId)
  const { openProjectSettings } = useDashboardOutletContext()
  const [modelType, setModelType] = usePersistedModelType()
  const { online: isChromeOnline } = useChromeExecutorStatus()

  const sessionId = thread?.session_id || null
  // The thread's git session can differ from its own session, which stands in where there is no
  // other. Both are null until the thread has loaded.
  const gitSessionId = (thread && threadGitSessionId(thread)) ?? sessionId
  // Undefined outside git projects, which also leaves gitTarget null and the git controls out of
  // the header.
  const fileSessionId = project?.file_system_type === 'git' ? (gitSessionId ?? undefined) : undefined
  const isCloud = thread?.agent_type === 'cloud'

  useArtifactSlot(companyId, artifactThreadKey(projectId, threadId))
  const { applyTitle, awaitTitle } = useThreadTitle(threadId)
  // Runs after a message has gone out. A thread that already has a real name is left alone.
  const nameAfterFirstMessage = () => {
    if (isPlaceholderThreadTitle(thread?.title)) void awaitTitle()
  }
  const canvas = useCanvasSelection()
  const initialMessage = useInitialMessage()
  const noteFileWritten = useWrittenFiles(project, fileSessionId)

  const conversation = useConversation({
    // Whoever is let in later reads it then.
    threadId: error ? null : threadId,
    projectId,
    sessionId,
    cacheName: `${projectId}/${threadId}`,
    workerId: 'main',
    analyticsSurface: 'agent_thread',
    resolveRunThreadId: () => threadId,
    // The parameter hides the page's threadId: the mark goes to the thread that the engine names.
    onRunStart: (threadId) => setThreadRunning(threadId, true),
    onRunStop: (threadId) => setThreadRunning(threadId, false),
    onPendingApprovalChange: setThreadPendingApproval,
    onTouchActivity: touchThreadActivity,
    onTitleEvent: (id, title) => applyTitle(title, id),
    // git is declared further down, because useGitSession needs this conversation's engine. So
    // this callback, like the next, must not be called while the page is still rendering.
    onFileWritten: (path) => {
      noteFileWritten(path)
      git.refreshSoon()
    },
    // Both sessions count, since the worktree may belong to another session than the thread's own.
    // Events of other sessions are passed over.
    onGitSessionEvent: ({ session_id }) => {
      if (session_id !== sessionId && session_id !== gitSessionId) return
      void git.refresh()
      outdateGitSessions(projectId)
      refreshProjectFiles()
    },
    initialMessage,
    onInitialMessageConsumed: () => {
      // A selection is let go only if the message that was handed over contains it; another one
      // stays for the user's next message.
      if (canvas.selection && messageHasSelection(initialMessage?.content ?? '', canvas.selection))
        canvas.forget(canvas.selection)
      // The message lives in the history's entry. Replacing the entry with an empty state keeps a
      // reload from handing it over again.
      void navigate(pathname, { replace: true, state: null })
      nameAfterFirstMessage()
    },
  })
  const { engine } = conversation
  // Sets the mark anew each minute of a long run, since onRunStart tells of the beginning alone.
  useLongRun(engine, () => setThreadRunning(threadId, true))
  const isEmpty = useChatEngineState(engine, ({ messages }) => messages.length === 0)
  // Null until the workspace and the session are known, and for projects without git. The hooks
  // below are called all the same and have to cope with null.
  const gitTarget: GitSessionTarget | null =
    fileSessionId && companyId
      ? {
          workspaceId: companyId,
          projectId,
          sessionId: fileSessionId,
          isLocal: !isCloud,
          defaultBranch: defaultBranchOf(project),
        }
      : null
  const git = useGitSession({ target: gitTarget, engine })
  useLocalRepository(project, thread?.agent_type === 'local')
  useWorktreeAhead(gitTarget)
  useArtifactsOfNextRun(engine)
  // The agent's type is passed on for a cloud agent, or to the user who created the thread. For
  // somebody else's local agent the hook gets null, as that agent belongs to another person's
  // computer.
  useLocalAgentWake(engine, {
    agentType: isCloud || isUser(dbUser, thread?.created_by) ? (thread?.agent_type ?? null) : null,
    sessionId,
    workspaceId: companyId,
  })

  useCompanyEvents({
    companyId,
    projectId,
    // The events cover the whole project, so those of other threads are dropped here, as is an
    // empty title.
    onThreadRenamed: ({ thread_id, title }) => {
      if (thread_id === threadId && title) applyTitle(title)
    },
  })
  const discussionCounts = useDiscussionCounts(projectId, threadId)

  // Turns the message away before anything is sent if the project isn't ready for agents, and
  // shows the reason as the engine's error.
  const send = async (written: string, files: File[]): Promise<boolean> => {
    if (!isReadyForAgents(project)) {
      engine.operations.setError(NOT_READY)
      return false
    }
    // Holds on to the selection that goes out with this message, so that exactly this one is
    // forgotten after the sending.
    const { selection } = canvas
    // The selection travels inside the text and in hidden files, which are kept apart from the
    // files the user attached.
    const { text, files: hiddenFiles } = canvas.embed(written)
    return sendConversationMessage(conversation, {
      text,
      files,
      hiddenFiles,
      modelType,
      invokesAgent: true,
      runThreadId: threadId,
      onAfterSend: () => {
        canvas.forget(selection)
        nameAfterFirstMessage()
      },
    })
  }

  // The options come last, so a caller that names a session or a preference of its own overrides
  // the page's.
  const openFile: ConversationPlace['openFile'] = (path, options) =>
    openFileFromMention(path, projectId, {
      ...(fileSessionId && { sessionId: fileSessionId }),
      preferCloud: isCloud,
      ...options,
    })

  const draftName = threadDraftName(projectId, threadId)
  // This return has to stay below all the hooks: they must run in the same order on each render,
  // with or without an error. The draft's name and the unsaved texts go along, so the notice can
  // still reach what the user wrote.
  if (error)
    return <ConversationUnavailable error={error} draftName={draftName} unsaved={unsavedTextsOf(projectId)} />
  return (
    <div data-chat-composer-root className="relative flex min-h-0 flex-1 flex-col bg-surface-main">
      <AgentThreadHeader project={project} thread={thread} branchName={git.session?.branch_name}>
        {gitTarget && <ThreadGit target={gitTarget} git={git} engine={engine} />}
      </AgentThreadHeader>
      <AgentAvatarToneContext value={project ? projectVisual(project).hueClass : undefined}>
        <Conversation
          conversation={conversation}
          draftName={draftName}
          onSend={send}
          onNewAgent={
            project
              ? () => {
                  // Drops a session reuse still pending for the project, so that the new agent
                  // doesn't start with it.
                  clearPendingSessionReuse(projectId)
                  void navigate(projectThreadPath(projectId, NEW_THREAD_ID))
                }
              : undefined
          }
          worktreeSessionId={fileSessionId}
          openFile={openFile}
          {...agentGreeting(thread?.title, project)}
          onAddGroupMentionMembers={() => openProjectSettings('members')}
          discussionCounts={discussionCounts}
          onStartDiscussion={(messageId) => useDiscussionPanelStore.getState().toggle(threadId, messageId)}
          composer={{
            mentions: agentMentions(project, isChromeOnline),
            placeholder: isEmpty ? 'What should we do?' : 'Type your message',
            focusKey: `${projectId}/${threadId}`,
            modelType,
            onModelTypeChange: setModelType,
            headerSlot: canvas.selection && <CanvasSelectionStrip {...canvas} selection={canvas.selection} />,
            note:
              thread?.agent_type === 'local' && !isDesktopApp()
                ? "This agent answers while the desktop app runs on its owner's computer."
                : undefined,
          }}
        />
      </AgentAvatarToneContext>
    </div>
  )
}
