/*
 * Shows an empty conversation for a project and turns its first message into a new agent thread.
 * Text handed over in the router state is put into the draft first, and the composer then calls
 * `createAgent` on sending. That shows the message at once, uploads the attachments, starts the
 * thread and moves the draft and canvas selection along to the thread's page. A failure takes the
 * shown message back and reports the error, so the page can be used for another try.
 */
import { useEffect, useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { artifactThreadKey } from '@/core/artifacts'
import { useAuth } from '@/core/accounts/auth-provider'
import { useProjects } from '@/core/data/shared-lists'
import { isDesktopApp } from '@/core/desktop/bridge'
import { isRecord } from '@/core/json-record'
import { messageOf } from '@/core/message-of'
import { conversationDraftKey, handOnDraft, keepUnsentText, newAgentDraftKey } from '@/core/stores/drafts'
import { NEW_THREAD_ID } from '@/core/threads'
import { useStillHere } from '@/core/use-still-here'
import { isPageAwaited } from '@/core/waiting-keys'
import { syncGitProjectFiles } from '@/files/local-clone'
import { beginAnew, readSessionReuseRequest, startProjectThread, tellNotStarted } from '@/projects/new-thread'
import { unsavedTextsOf } from '@/projects/unsaved-texts'
import { threadDraftName } from '@/workspace/draft-key'
import { projectVisual } from '@/workspace/project-visual'
import { AgentAvatarToneContext } from '@/ui/mascot'
import type { AgentLocation } from '@/chat/composer/agent-location'
import { usePersistedModelType } from '@/chat/composer/model-type'
import { Conversation } from '@/chat/conversation/conversation'
import { ConversationUnavailable } from '@/chat/conversation/conversation-unavailable'
import { useConversation } from '@/chat/conversation/use-conversation'
import { userRow } from '@/chat/engine/outgoing-messages'
import { appendMessageSuffix, uploadChatAttachments } from '@/chat/media/attachments'
import { conversationErrorReason } from '@/chat/place/message-links'
import { cacheUploadedFiles, createFilePreviewUrls, revokePreviewUrls } from '@/chat/media/upload-cache'
import { useArtifactSlot } from '../parts/use-artifact-slot'
import { useChromeExecutorStatus } from '../parts/use-chrome-executor-status'
import { AgentThreadHeader } from './agent-thread-header'
import { CanvasSelectionStrip } from './canvas-selection-strip'
import { defaultBranchOf } from './git/git-session-target'
import { WorktreePullRequest } from './git/worktree-pull-request'
import { agentGreeting, agentMentions, isReadyForAgents, NOT_READY } from './project-rules'
import { useOpenedProject } from './thread-records'
import { useCanvasSelection } from './use-canvas-selection'
import { useLocalRepository } from './use-files-ahead'

/** What another page has written for the agent comes into the composer, once. */
function usePrefill(projectId: string, draftKey: string | null): void {
  const navigate = useNavigate()
  const { pathname, search, state } = useLocation()
  // The text is taken out of the router state in the same step that keeps it as a draft. The
  // replaced history entry has no `prefill`, so the next run of this effect returns early and
  // coming back to the entry doesn't insert the text again. Other state, which the session reuse
  // request may be read from, is kept.
  useEffect(() => {
    const { prefill, ...kept } = isRecord(state) ? state : {}
    if (typeof prefill !== 'string') return
    beginAnew(projectId)
    keepUnsentText(draftKey, prefill)
    void navigate(pathname + search, { replace: true, state: kept })
  }, [projectId, draftKey, navigate, pathname, search, state])
}

/** An agent that doesn't exist yet: its first message makes it. */
export function NewAgentPage({ projectId }: { projectId: string }) {
  const navigate = useNavigate()
  const { pathname, search, state } = useLocation()
  const { activeWorkspaceId: companyId } = useAuth()
  const { project, error } = useOpenedProject(projectId)
  const { isLoading } = useProjects()
  const draftKey = newAgentDraftKey(companyId, projectId)
  usePrefill(projectId, draftKey)
  const reuse = readSessionReuseRequest(projectId, new URLSearchParams(search), state)
  const [modelType, setModelType] = usePersistedModelType()
  const [chosenType, setChosenType] = useState<AgentLocation | null>(null)
  // What the user picks here wins over the location in the reuse request, and cloud is the
  // fallback. With a request for `local` and no pick the agent is local; picking `cloud` then
  // overrides it.
  const agentType = chosenType ?? reuse?.agentType ?? 'cloud'
  const { online: isChromeOnline } = useChromeExecutorStatus()
  const canvas = useCanvasSelection()
  useLocalRepository(project, agentType === 'local')
  useArtifactSlot(companyId, artifactThreadKey(projectId, NEW_THREAD_ID))

  const conversation = useConversation({
    threadId: null,
    projectId,
    sessionId: null,
    isNew: true,
    cacheName: `${projectId}/${NEW_THREAD_ID}`,
    workerId: 'main',
  })
  const { engine } = conversation
  const { setMessages, startProcessing, stopProcessing, setError } = engine.operations
  const stillHere = useStillHere()

  const createAgent = async (written: string, files: File[]): Promise<boolean> => {
    // One message makes one agent. The next waits in the composer until the thread is there.
    if (!companyId || engine.getSnapshot().isProcessing) return false
    // A project that isn't known yet passes this check, because `isReadyForAgents` refuses only a
    // known project that is still preparing. The refusal comes before any row is added, so there
    // is nothing to undo.
    if (!isReadyForAgents(project)) {
      setError(NOT_READY)
      return false
    }
    // Started without waiting for it, so a slow sync doesn't hold up the message.
    if (isDesktopApp() && agentType === 'local' && project?.file_system_type === 'git')
      void syncGitProjectFiles({ workspaceId: companyId, projectId })
    const isStillHere = stillHere()
    // Held from before the first await, so that `moveTo` and `forget` below both name the
    // selection that went out with this message.
    const { selection } = canvas
    const { text, files: hiddenFiles } = canvas.embed(written)
    const previews = createFilePreviewUrls(files)
    // The row is shown before the upload, with local previews standing in for the media. Its id is
    // what the catch block uses to remove it again.
    const row = userRow(conversation, { text, status: 'processing', media: previews })
    setError(null)
    setMessages((messages) => [...messages, row])
    startProcessing()
    try {
      // The hidden canvas screenshot goes last. `previews` was made from `files` alone, so the
      // picked files keep the same positions in both lists: with two files and a screenshot, the
      // screenshot is the third entry and has no preview.
      const sent = [...files, ...hiddenFiles]
      // The upload has to finish before the thread starts, since the first message carries both
      // the media and the suffix that result from it.
      const { media, messageSuffix } = await uploadChatAttachments(projectId, sent)
      cacheUploadedFiles(sent, media, previews)
      await startProjectThread({
        projectId,
        message: appendMessageSuffix(text, messageSuffix),
        media,
        agentType,
        modelType,
        reuseGitSessionId: reuse?.reuseGitSessionId,
        // If the user has left, or another page is awaited, the thread is still made but nobody is
        // pulled over to it. Otherwise selection and draft go first, because both are stored under
        // a key for their page and the thread's page looks under its own.
        navigate: (path, options, { id }) => {
          if (!isStillHere() || isPageAwaited()) return
          canvas.moveTo(path, selection)
          // What was written since is for the agent too.
          const name = threadDraftName(projectId, id)
          handOnDraft(draftKey, conversationDraftKey(conversation.currentUserId, companyId, name))
          void navigate(path, options)
        },
      })
      canvas.forget(selection)
      return true
    } catch (error) {
      stopProcessing()
      // Removed by id rather than by position, so other rows that have come in meanwhile stay.
      setMessages((messages) => messages.filter(({ id }) => id !== row.id))
      setError(messageOf(error, 'Failed to start agent conversation'))
      // The error set on the engine shows only on this page, so somebody who has left is told
      // separately, with the path and search of the page where it was written.
      if (!isStillHere()) tellNotStarted(error, pathname + search, navigate)
      return false
    } finally {
      revokePreviewUrls(previews)
    }
  }

  // Only errors with a recognised reason replace the page. After any other failed read the project
  // is just null or what was read before, and the composer stays usable.
  if (conversationErrorReason(error))
    return (
      <ConversationUnavailable
        what="project"
        error={error}
        draftKey={draftKey}
        unsaved={unsavedTextsOf(projectId)}
      />
    )
  // While the project list loads, the blank subtitle must be spread after the greeting to override
  // it; otherwise a general line would show first and then change to one with the project's name.
  return (
    <div data-chat-composer-root className="relative flex min-h-0 flex-1 flex-col bg-surface-main">
      <AgentThreadHeader
        project={project}
        thread={null}
        agentType={agentType}
        reusedSessionId={reuse?.reuseGitSessionId}
      />
      {companyId && (
        <WorktreePullRequest
          target={{ workspaceId: companyId, projectId, defaultBranch: defaultBranchOf(project) }}
        />
      )}
      <AgentAvatarToneContext value={project ? projectVisual(project).hueClass : undefined}>
        <Conversation
          conversation={conversation}
          draftKey={draftKey}
          onSend={createAgent}
          {...agentGreeting(null, project)}
          {...(!project && isLoading && { emptySubtitle: '' })}
          composer={{
            placeholder: 'What should we do?',
            focusKey: `${projectId}/${NEW_THREAD_ID}`,
            mentions: agentMentions(project, isChromeOnline),
            agentType,
            onAgentTypeChange: isDesktopApp() ? setChosenType : undefined,
            modelType,
            onModelTypeChange: setModelType,
            headerSlot: canvas.selection && <CanvasSelectionStrip {...canvas} selection={canvas.selection} />,
          }}
        />
      </AgentAvatarToneContext>
    </div>
  )
}
