/*
 * Lets a person write a first message and starts an agent with it in the chosen project. The
 * project decides the draft key, so the text in the composer changes with it. On submit the text
 * is remembered as started and the draft cleared, then files are uploaded and the agent is opened
 * through the outlet context. Success leaves the page as it is until navigation replaces it, while
 * a failure brings the text back and shows the reason here, or in a notice if the person has moved
 * on.
 */
import { ArrowUp } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { appendMessageSuffix, uploadChatAttachments } from '@/chat/media/attachments'
import { ChatComposer, type ChatComposerProps } from '@/chat/composer/chat-composer'
import { ChatWelcomeScreen } from '@/chat/messages/chat-welcome-screen'
import { usePersistedModelType } from '@/chat/composer/model-type'
import { cacheUploadedFiles } from '@/chat/media/upload-cache'
import { ChatComposerDock } from '@/chat/composer/composer-dock'
import { useAuth } from '@/core/accounts/auth-provider'
import { useOrgUsers, useProjects } from '@/core/data/shared-lists'
import { messageOf } from '@/core/message-of'
import { projectThreadPath } from '@/core/paths'
import {
  draftScopeId,
  keepUnsentText,
  newAgentDraftKey,
  usePersistedDraft,
  useTakenOver,
} from '@/core/stores/drafts'
import { NEW_THREAD_ID } from '@/core/threads'
import { useLatest } from '@/core/use-latest'
import { useStillHere } from '@/core/use-still-here'
import { useAwaitedField } from '@/core/waiting-keys'
import { tellNotStarted } from '@/projects/new-thread'
import { Spinner } from '@/ui/spinner'
import { FailureNote } from '@/ui/states'
import { useToldFailure } from '@/ui/tell-failure'
import { Tooltip } from '@/ui/tooltip'
import { shownWorkspaceId } from '@/workspace/lists/load-target'
import { homeDraftKey } from '@/workspace/draft-key'
import { useDashboardOutletContext } from '@/workspace/outlet-context'
import { NeedsYou } from './needs-you'
import { ProjectPicker, inPickerOrder } from './project-picker'
import { HomeSetupCards } from './setup-cards'
import { StarterPrompts } from './starter-prompts'

const FAILURE = 'Failed to start agent'

/**
 * The composer hands the slot `submit` and `canSend` but not whether a start is running, so that
 * is bound in from here.
 */
const startSlot = (isStarting: boolean): ChatComposerProps['sendSlot'] =>
  function StartButton({ submit, canSend }) {
    const label = isStarting ? 'Starting...' : 'Start agent'
    return (
      <Tooltip label={label} side="top">
        <button
          type="button"
          disabled={!canSend}
          onClick={submit}
          className="inline-flex h-8 items-center gap-1.5 rounded-full bg-primary px-3 text-sm font-medium text-primary-foreground transition hover:brightness-110 disabled:opacity-50 @max-[36rem]/composer:w-8 @max-[36rem]/composer:justify-center @max-[36rem]/composer:px-0"
        >
          {isStarting ? <Spinner /> : <ArrowUp />}
          <span className="@max-[36rem]/composer:sr-only">{label}</span>
        </button>
      </Tooltip>
    )
  }

/** Where people begin: a first message starts an agent in the project of their choice. */
export function DashboardHome() {
  const { activeWorkspaceId, company } = useAuth()
  const { openNewAgent } = useDashboardOutletContext()
  const { projects, ...projectsQuery } = useProjects()
  const { users: orgUsers } = useOrgUsers()

  const choices = useMemo(() => inPickerOrder(projects), [projects])
  const [chosenId, setChosenId] = useState<string | null>(null)
  // The chosen id is kept even when its project drops out of the list. Until it returns the first
  // choice stands in, and an empty list gives undefined.
  const project = choices.find(({ id }) => id === chosenId) ?? choices[0]
  const projectId = project?.id ?? null

  // Each workspace and project pair has its own key, so switching projects swaps the text rather
  // than carrying it along.
  const draftKey = newAgentDraftKey(draftScopeId(activeWorkspaceId, company?.id), projectId)
  const [text, setText, clearText, failure] = usePersistedDraft(draftKey)
  useTakenOver(homeDraftKey(activeWorkspaceId), draftKey)
  useToldFailure("Your text can't be kept here", failure)
  const [modelType, setModelType] = usePersistedModelType()
  /** What starts an agent stays in sight until the agent's page takes this one's place. */
  const [started, setStarted] = useState<{ text: string; from: object } | null>(null)
  const here = useLocation()
  const navigate = useNavigate()
  const latestHere = useLatest(here)
  const stillHere = useStillHere()
  // Compares location objects by identity, not by path. Pressing "Home" while on it gives a new
  // location, so the page is free for another message although the earlier start still runs.
  const isStarting = started?.from === here
  const [error, setError] = useState<string | null>(null)

  /** Answers why no agent was started. */
  async function startAgent(
    projectId: string,
    written: string,
    files: File[],
    isAwaited: () => boolean,
  ): Promise<string | null> {
    // Failures from the upload and from opening the agent both end as a returned string, so the
    // promise does not reject and `submit` needs no catch.
    try {
      // The upload comes first because the message needs its suffix and the agent its media; if it
      // fails, no agent is asked for.
      const { media, messageSuffix } = await uploadChatAttachments(projectId, files)
      cacheUploadedFiles(files, media)
      const message = appendMessageSuffix(written, messageSuffix)
      const outcome = await openNewAgent({ projectId, message, media, modelType, isAwaited })
      // The `||` also replaces an empty reason, so a failure cannot be shown as a blank note.
      return outcome.started ? null : outcome.reason || FAILURE
    } catch (error) {
      return messageOf(error, FAILURE)
    }
  }

  const submit: ChatComposerProps['onSubmit'] = (event, files, given) => {
    event.preventDefault()
    const written = given.trim()
    // Blocks a second press during a start and a message with neither text nor files. Files alone
    // are enough.
    if (!projectId || isStarting || (!written && files.length === 0)) return 'not taken'
    // Set along with clearing the draft below, so the composer goes on showing the words instead
    // of turning empty.
    setStarted({ text: written, from: here })
    setError(null)
    // Taken at the moment of submitting, so it answers for this visit when the request ends later.
    const isStillHere = stillHere()
    // Whoever presses "Home" again means to begin another one.
    const isAwaited = () => isStillHere() && latestHere() === here
    const starting = startAgent(projectId, written, files, isAwaited)
    clearText(starting)
    return starting.then((failure) => {
      // `started` stays set on success, which keeps the text in sight and the composer disabled
      // until the location changes.
      if (failure === null) return undefined
      setStarted(null)
      setError(failure)
      // Uses the key from the time of submitting, so the text returns to the project it was
      // written for even if another has been chosen since.
      keepUnsentText(draftKey, written)
      // Whoever has left the workspace has ended the request.
      if (!isStillHere() && shownWorkspaceId() === activeWorkspaceId)
        tellNotStarted(new Error(failure), projectThreadPath(projectId, NEW_THREAD_ID), navigate)
      // Tells the composer that the message was not accepted, the same answer as for a submit that
      // was refused at once.
      return 'not taken'
    })
  }

  // Without a project there is nowhere to start an agent, so the prompts and the composer are both
  // disabled.
  const isDisabled = !projectId || isStarting
  useAwaitedField(isStarting || projectsQuery.isLoading)
  return (
    <div data-chat-composer-root className="relative flex min-h-0 flex-1 flex-col">
      <div className="@container flex min-h-0 flex-1 flex-col overflow-y-auto pt-6 pb-[calc(var(--chat-composer-dock-height,0px)+1rem)]">
        <HomeSetupCards />
        <ChatWelcomeScreen
          title="Home"
          // Until it is known where, the line is empty: other words would have to move for these.
          subtitle={
            project
              ? `Your first message starts an agent in ${project.name}.`
              : projectsQuery.isLoading
                ? ''
                : undefined
          }
          className="min-h-fit justify-start pt-[14vh] pb-4 short:pt-4 short:[&>:not(h2,section)]:hidden"
        >
          <NeedsYou />
        </ChatWelcomeScreen>
      </div>
      <ChatComposerDock>
        <StarterPrompts isDisabled={isDisabled} onChoose={setText} />
        <ChatComposer
          value={isStarting ? started.text : text}
          onChange={setText}
          onSubmit={submit}
          isConnected
          isDisabled={isDisabled}
          placeholder="Describe a task, ask a question, or paste context to get started"
          orgUsers={orgUsers}
          mentionProjectId={projectId}
          focusKey={projectId}
          visit={here}
          enableSkillSuggestions
          mentions={{ canvas: true }}
          modelType={modelType}
          onModelTypeChange={setModelType}
          toolbarLeading={
            <ProjectPicker
              projects={choices}
              query={projectsQuery}
              selected={project}
              isDisabled={isStarting}
              onChoose={setChosenId}
            />
          }
          sendSlot={startSlot(isStarting)}
        />
        {error && <FailureNote className="text-sm">{error}</FailureNote>}
      </ChatComposerDock>
    </div>
  )
}
