import { useEffect, useRef, useState } from 'react'
import { NavigationType, useLocation, useNavigate, useNavigationType } from 'react-router'
import { artifactThreadKey } from '@/core/artifacts'
import { isDesktopApp } from '@/core/desktop/bridge'
import { isRecord } from '@/core/json-record'
import { messageOf } from '@/core/message-of'
import { projectThreadPath } from '@/core/paths'
import { joinTexts, keepUnsentText, newAgentDraftKey, usePersistedDraft } from '@/core/stores/drafts'
import { NEW_THREAD_ID } from '@/core/threads'
import { useLatest } from '@/core/use-latest'
import { useStillHere } from '@/core/use-still-here'
import { useToldFailure } from '@/ui/tell-failure'
import { syncGitProjectFiles } from '@/files/local-clone'
import { readSessionReuseRequest, startProjectThread } from '@/projects/new-thread'
import { projectVisual } from '@/workspace/project-visual'
import { AgentAvatarToneContext } from '@/ui/mascot'
import type { AgentLocation } from '@/chat/composer/agent-location'
import { appendMessageSuffix, uploadChatAttachments } from '@/chat/media/attachments'
import { ChatComposer, type ChatComposerProps } from '@/chat/composer/chat-composer'
import { usePersistedModelType } from '@/chat/composer/model-type'
import { cacheUploadedFiles, createFilePreviewUrls, revokePreviewUrls } from '@/chat/media/upload-cache'
import { ChatComposerDock } from '@/chat/composer/composer-dock'
import { ConversationMessages } from '@/chat/conversation/conversation-messages'
import { ErrorBanner } from '@/chat/conversation/conversation-notices'
import { useConversationUser } from '@/chat/conversation/conversation-user'
import { useArtifactSlot } from '../parts/use-artifact-slot'
import { useChromeExecutorStatus } from '../parts/use-chrome-executor-status'
import { useLasting } from '@/chat/conversation/use-lasting'
import { userRow } from '@/chat/engine/outgoing-messages'
import { useConversationEngine } from '@/chat/conversation/use-chat-engine'
import { AgentThreadHeader } from './agent-thread-header'
import { CanvasSelectionStrip } from './canvas-selection-strip'
import { defaultBranchOf } from './git/git-session-target'
import { WorktreePullRequest } from './git/worktree-pull-request'
import { AGENT_NAME, agentGreeting, agentMentions, isReadyForAgents, NOT_READY } from './project-rules'
import { useThreadProject } from './thread-records'
import { useCanvasSelection } from './use-canvas-selection'
import { useLocalRepository } from './use-files-ahead'

/** The text of the agent's first message: what was left, what another page has written, or nothing. */
function useFirstDraft(projectId: string, draftKey: string | null) {
  const navigate = useNavigate()
  const { pathname, search, state, key: locationKey } = useLocation()
  const [text, setText, clearText, failure] = usePersistedDraft(draftKey)
  useToldFailure("Your text can't be kept here", failure)
  const reuse = readSessionReuseRequest(projectId, new URLSearchParams(search), state)

  const navigationType = useNavigationType()
  const arrivedAt = useRef<string>(undefined)
  useEffect(() => {
    if (arrivedAt.current === locationKey) return
    arrivedAt.current = locationKey
    const prefill = isRecord(state) ? state.prefill : undefined
    if (typeof prefill === 'string') {
      setText(prefill)
      const kept = reuse && { reuseGitSessionId: reuse.reuseGitSessionId, agentType: reuse.agentType }
      void navigate(pathname + search, { replace: true, state: kept })
    } else if (reuse && navigationType === NavigationType.Push) clearText() // Whoever reloads or comes back keeps the text.
  })
  return { text, setText, clearText, reuse }
}

/** An agent that doesn't exist yet: its first message makes it. */
export function NewAgentPage({ projectId }: { projectId: string }) {
  const navigate = useNavigate()
  const { companyId, currentUserId, currentUserName, orgUsers, resolveUserId } = useConversationUser()
  const project = useThreadProject(projectId)
  const draftKey = newAgentDraftKey(companyId, projectId)
  const { text, setText, clearText, reuse } = useFirstDraft(projectId, draftKey)
  const [modelType, setModelType] = usePersistedModelType()
  const [chosenType, setChosenType] = useState<AgentLocation | null>(null)
  const agentType = chosenType ?? reuse?.agentType ?? 'cloud'
  const { online: isChromeOnline } = useChromeExecutorStatus()
  const canvas = useCanvasSelection()
  useLocalRepository(project, agentType === 'local')
  useArtifactSlot(companyId, artifactThreadKey(projectId, NEW_THREAD_ID))

  const engine = useConversationEngine({
    sessionId: null,
    workerId: 'main',
    workerName: AGENT_NAME,
    currentUserId,
    currentUserName,
    enabled: false,
    history: {
      enabled: false,
      loadKey: `${companyId}/${projectId}/${NEW_THREAD_ID}`,
      cacheKey: null,
      fetch: () => Promise.reject(new Error('A new agent has no history')),
      resolveUserId,
    },
  })
  const { setMessages, startProcessing, stopProcessing, setError } = engine.operations

  const [isCreating, setIsCreating] = useState(false)
  const isCreatingLong = useLasting(isCreating)
  /** Refuses a second agent before the first one has redrawn the page. */
  const isMaking = useRef(false)
  const stillHere = useStillHere()
  const latestText = useLatest(text)

  async function createAgent(written: string, files: File[]): Promise<boolean> {
    const isStillHere = stillHere()
    const { selection } = canvas
    const { text, files: hiddenFiles } = canvas.embed(written)
    const previews = createFilePreviewUrls(files)
    const writer = { workerId: 'main' as const, currentUserId, currentUserName }
    const row = userRow(writer, { text, status: 'processing', media: previews })
    setMessages((messages) => [...messages, row])
    startProcessing()
    try {
      const sent = [...files, ...hiddenFiles]
      const { media, messageSuffix } = await uploadChatAttachments(projectId, sent)
      cacheUploadedFiles(sent, media, previews)
      const thread = await startProjectThread({
        projectId,
        message: appendMessageSuffix(text, messageSuffix),
        media,
        agentType,
        modelType,
        reuseGitSessionId: reuse?.reuseGitSessionId,
        navigate: (path, options) => {
          if (isStillHere()) void navigate(path, options)
        },
      })
      if (isStillHere()) canvas.moveTo(projectThreadPath(projectId, thread.id), selection)
      else canvas.forget(selection)
      return true
    } catch (error) {
      stopProcessing()
      setMessages((messages) => messages.filter(({ id }) => id !== row.id))
      setError(messageOf(error, 'Failed to start agent conversation'))
      return false
    } finally {
      revokePreviewUrls(previews)
    }
  }

  const submit: ChatComposerProps['onSubmit'] = (event, files, given) => {
    event.preventDefault()
    const written = given.trim()
    if (!companyId || isMaking.current || (!written && files.length === 0)) return 'not taken'
    if (!isReadyForAgents(project)) {
      setError(NOT_READY)
      return 'not taken'
    }
    if (isDesktopApp() && agentType === 'local' && project?.file_system_type === 'git')
      void syncGitProjectFiles({ workspaceId: companyId, projectId })
    isMaking.current = true
    setIsCreating(true)
    setError(null)
    const making = createAgent(written, files)
    clearText(making)
    return making.then((isMade) => {
      isMaking.current = false
      if (isMade) return undefined
      setIsCreating(false)
      keepUnsentText(draftKey, written)
      setText(joinTexts(written, latestText()))
      return 'not taken'
    })
  }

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
      <ErrorBanner engine={engine} />
      <AgentAvatarToneContext value={project ? projectVisual(project).hueClass : undefined}>
        <ConversationMessages
          conversation={{ engine, threadId: null, orgUsers, currentUserId }}
          {...agentGreeting(null, project)}
          onSuggestedPromptClick={setText}
        />
      </AgentAvatarToneContext>
      <ChatComposerDock>
        <ChatComposer
          value={text}
          onChange={setText}
          onSubmit={submit}
          isConnected
          isConnecting={isCreatingLong}
          placeholder="What should we do?"
          orgUsers={orgUsers}
          mentionProjectId={projectId}
          focusKey={`${projectId}/${NEW_THREAD_ID}`}
          enableSkillSuggestions
          mentions={agentMentions(project, isChromeOnline)}
          agentType={agentType}
          onAgentTypeChange={isDesktopApp() ? setChosenType : undefined}
          modelType={modelType}
          onModelTypeChange={setModelType}
          headerSlot={
            canvas.selection && (
              <CanvasSelectionStrip
                selection={canvas.selection}
                image={canvas.image}
                onRemove={canvas.clear}
              />
            )
          }
        />
      </ChatComposerDock>
    </div>
  )
}
