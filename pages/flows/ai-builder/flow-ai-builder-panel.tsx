/*
 * Shows the chat in which an agent builds a flow, and puts off creating its thread until somebody
 * needs it. The outer panel keeps the thread in the query cache, where undefined means loading or
 * failed and null means not begun. The inner conversation shows a first message at once, asks for
 * the thread, uploads the files and hands the thread up; it comes back down through the cache, and
 * later messages take the ordinary way. Unsaved edits are stored before a message goes out, and
 * the flow is locked while the agent works.
 */
import { Sparkles, Undo2, Workflow, X } from 'lucide-react'
import { useLayoutEffect, useState } from 'react'
import { usePersistedModelType } from '@/chat/composer/model-type'
import { Conversation } from '@/chat/conversation/conversation'
import { sendConversationMessage } from '@/chat/conversation/send-message'
import { useConversation } from '@/chat/conversation/use-conversation'
import type { InitialMessage } from '@/chat/engine/engine-contract'
import { useChatEngineState } from '@/chat/engine/use-engine'
import { appendMessageSuffix, uploadChatAttachments } from '@/chat/media/attachments'
import { ArtifactPanelStore } from '@/chat/place/artifact-panel'
import { useAuth } from '@/core/accounts/auth-provider'
import { userKeyOf } from '@/core/accounts/user-key'
import { artifactThreadKey } from '@/core/artifacts'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { flowApi } from '@/core/endpoints/flows'
import { messageOf } from '@/core/message-of'
import { readStored, writeStored } from '@/core/page-storage'
import { tellOtherWindows } from '@/core/query/other-windows'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { Button } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'
import { Spinner } from '@/ui/spinner'
import { EmptyState, FailureNote } from '@/ui/states'
import { useFlowBuilderStore } from '../builder/flow-store'
import { useFlowAgentLock } from './use-flow-agent-lock'

interface FlowAiBuilderPanelProps {
  flowId: string
  /** The user has opened it. */
  isCalled?: boolean
  onClose: () => void
}

/** The conversation with the agent that builds the flow. */
export function FlowAiBuilderPanel({ flowId, isCalled = false, onClose }: FlowAiBuilderPanelProps) {
  const { dbUser } = useAuth()
  // To ask for the thread is to make it, so a look at the flow doesn't. Whoever turns to the conversation about steps
  // that stand already does, to find what was said of them elsewhere.
  const begunKey = `orvel:flow-conversation:${userKeyOf(dbUser)}:${flowId}`
  const {
    data: thread,
    isError,
    queryKey,
  } = useWorkspaceQuery({
    queryKey: (company) => queryKeys.flows.aiThread(company, flowId),
    // The mark in localStorage decides: without it the answer is null and no request goes out. As
    // the data never goes stale, a null stays until keepThread replaces it.
    queryFn: async () => (readStored('localStorage', begunKey) ? flowApi.aiThread(flowId) : null),
    staleTime: Infinity,
  })
  // Sets the mark first, so that a later run of the query asks for the thread instead of answering
  // null. Putting the thread into the cache then shows it here without another request.
  const keepThread = (thread: FlowThread) => {
    writeStored('localStorage', begunKey, '1')
    queryClient.setQueryData(queryKey, thread)
    tellOtherWindows(queryKey)
  }
  // Runs whenever something inside the section gets the focus, as focus events bubble in React.
  // Only null goes on to the request; a thread that is loading or there already needs none. A flow
  // with 1 node counts as empty, one with 2 has steps.
  const findThread = () => {
    const hasSteps = useFlowBuilderStore.getState().graph.nodes.length > 1
    if (thread !== null || !hasSteps) return
    // A failure leaves null in the cache, so the next focus tries again, and so does the first
    // message.
    flowApi.aiThread(flowId).then(keepThread, (error: unknown) => {
      console.warn('[flows] the conversation was not read, and begins with the first message', error)
    })
  }
  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- it reads, and takes no key
    <section
      aria-label="AI Builder"
      data-chat-composer-root
      onFocus={findThread}
      className="relative flex size-full flex-col overflow-hidden rounded-xl border bg-surface-main shadow-raised"
    >
      <header className="flex h-11 shrink-0 items-center gap-2 border-b pr-2 pl-3">
        <span className="grid size-6 place-items-center rounded-md bg-primary-soft text-primary">
          <Sparkles className="size-3.5" />
        </span>
        <h2 className="flex-1 text-sm font-semibold">AI Builder</h2>
        <UndoButton />
        <IconButton label="Close AI Builder" onClick={onClose}>
          <X />
        </IconButton>
      </header>
      {thread !== undefined ? (
        <BuildingConversation flowId={flowId} isCalled={isCalled} thread={thread} onBegin={keepThread} />
      ) : isError ? (
        <FailureNote className="m-3">Could not open the flow chat.</FailureNote>
      ) : (
        <Spinner label="Opening the flow chat" className="m-auto" />
      )}
    </section>
  )
}

function UndoButton() {
  // The agent lock sets readOnly, so nobody can undo while the agent is changing the flow.
  const canUndo = useFlowBuilderStore(({ past, readOnly }) => past.length > 0 && !readOnly)
  const undo = useFlowBuilderStore((state) => state.undo)
  return (
    <Button variant="ghost" icon={<Undo2 />} title="Undo last change" disabled={!canUndo} onClick={undo}>
      Undo
    </Button>
  )
}

type FlowThread = Awaited<ReturnType<typeof flowApi.aiThread>>

interface BuildingConversationProps {
  flowId: string
  isCalled: boolean
  /** None before the first message. */
  thread: FlowThread | null
  onBegin: (thread: FlowThread) => void
}

function BuildingConversation({ flowId, isCalled, thread: found, onBegin }: BuildingConversationProps) {
  // Set as soon as the first message is sent, replaced when its files are uploaded, and cleared
  // once the conversation has taken it or the start has failed. While it is set and there is no
  // thread, send turns further messages away.
  const [firstMessage, setFirstMessage] = useState<InitialMessage | null>(null)
  // Hides a thread that is there already while the first message is being prepared. A focus during
  // the upload can put the thread into the cache through findThread, and the conversation would
  // then begin with a message that lacks its files.
  const [isBeginning, setBeginning] = useState(false)
  // A first message waits for its files.
  const thread = isBeginning ? null : found
  const conversation = useConversation({
    threadId: thread?.id ?? null,
    projectId: thread?.project_id,
    sessionId: thread?.session_id ?? null,
    isNew: !thread,
    initialMessage: firstMessage,
    onInitialMessageConsumed: () => setFirstMessage(null),
    cacheName: thread ? `thread/${thread.id}` : `flow/${flowId}`,
    workerId: 'flow-ai',
    requireSessionReadyToSend: true,
    hiddenPrefix: `<<flow:${flowId}>> `,
  })
  const [modelType, setModelType] = usePersistedModelType()
  // Whoever has just made a flow writes on. Beside steps that stand already, the field waits until somebody turns to it.
  const [isAwaited] = useState(() => isCalled || useFlowBuilderStore.getState().graph.nodes.length <= 1)
  const { engine } = conversation
  const { setError, setMessages, stopProcessing } = engine.operations
  // What this agent writes must not open beside the conversation that showed before.
  const slot = artifactThreadKey(thread?.project_id ?? 'flow', thread?.id ?? flowId)
  // A layout effect runs before the browser paints, so the artifacts of the earlier conversation
  // don't flash up. The slot changes once more when the first message brings a thread.
  useLayoutEffect(() => ArtifactPanelStore.getState().switchThread(slot), [slot])
  useFlowAgentLock(
    flowId,
    useChatEngineState(engine, ({ isProcessing }) => isProcessing),
    setError,
  )

  /** The message shows at once, and goes out when the thread is there. */
  const begin = async (text: string, files: File[]): Promise<boolean> => {
    // Both forms of the message, the one shown at once and the one with its files, share this
    // requestId. The hidden prefix is part of the content from the start.
    const first = { content: conversation.hiddenPrefix + text, modelType, requestId: crypto.randomUUID() }
    setFirstMessage(first)
    setBeginning(true)
    try {
      // The thread comes before the upload, which needs its project.
      const made = await flowApi.aiThread(flowId)
      const { media, messageSuffix } = await uploadChatAttachments(made.project_id, files)
      // The complete message has to be in place before isBeginning falls, because from then on the
      // conversation sees the thread and can send what it finds here.
      setFirstMessage({ ...first, content: appendMessageSuffix(first.content, messageSuffix), media })
      onBegin(made)
      return true
    } catch (thrown) {
      // Takes back all that was shown ahead of time, so that the user can send again. If the
      // upload failed, onBegin has not run, and the next attempt asks for the thread anew.
      setFirstMessage(null)
      setMessages(() => [])
      stopProcessing()
      setError(messageOf(thrown, 'Could not open the flow chat.'))
      return false
    } finally {
      setBeginning(false)
    }
  }

  const send = async (text: string, files: File[]): Promise<boolean> => {
    const { hasDraftChanges, saveFlow } = useFlowBuilderStore.getState()
    if (hasDraftChanges) {
      // The agent begins with what the backend has.
      await saveFlow()
      // The state read above is a snapshot from before the save, so the outcome has to be read
      // afresh.
      const { saveError } = useFlowBuilderStore.getState()
      if (saveError !== null) {
        setError(`Save the flow before asking the agent: ${saveError}`)
        return false
      }
    }
    // The next one waits in the composer until the thread is there.
    if (!thread) return firstMessage === null && begin(text, files)
    // From the second message on, the thread exists and files are uploaded as part of sending.
    return sendConversationMessage(conversation, {
      text,
      files,
      modelType,
      invokesAgent: true,
      tellFailure: (reason) => setError(`Failed to upload files: ${reason}`),
    })
  }
  return (
    <Conversation
      conversation={conversation}
      isPanel
      draftName={`flow:${flowId}`}
      emptyState={<FlowAiBuilderEmptyState />}
      onSend={send}
      composer={{
        placeholder: 'Describe the flow or a change…',
        focusKey: thread?.id ?? (isAwaited ? flowId : null),
        modelType,
        onModelTypeChange: setModelType,
      }}
    />
  )
}

const FlowAiBuilderEmptyState = () => (
  <EmptyState
    icon={<Workflow />}
    title="What should this flow do?"
    description="Describe the automation in plain language. The AI Builder adds and edits the steps using your connected integrations."
  />
)
