import { CircleAlert, Sparkles, Undo2, Workflow, X } from 'lucide-react'
import { useLayoutEffect } from 'react'
import { usePersistedModelType } from '@/chat/composer/model-type'
import { Conversation } from '@/chat/conversation/conversation'
import { sendConversationMessage } from '@/chat/conversation/send-message'
import { useConversation } from '@/chat/conversation/use-conversation'
import { useChatEngineState } from '@/chat/engine/use-engine'
import { ArtifactPanelStore } from '@/chat/place/artifact-panel'
import { artifactThreadKey } from '@/core/artifacts'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { flowApi } from '@/core/endpoints/flows'
import { queryKeys } from '@/core/query/query-keys'
import { Button } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'
import { Spinner } from '@/ui/spinner'
import { EmptyState } from '@/ui/states'
import { useFlowBuilderStore } from '../builder/flow-store'
import { useFlowAgentLock } from './use-flow-agent-lock'

interface FlowAiBuilderPanelProps {
  flowId: string
  onClose: () => void
}

/** The conversation with the agent that builds the flow. */
export function FlowAiBuilderPanel({ flowId, onClose }: FlowAiBuilderPanelProps) {
  const { data: thread, isError } = useWorkspaceQuery({
    queryKey: (company) => queryKeys.flows.aiThread(company, flowId),
    queryFn: () => flowApi.aiThread(flowId),
    staleTime: Infinity,
  })
  return (
    <section
      aria-label="AI Builder"
      data-chat-composer-root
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
      {thread ? (
        <BuildingConversation key={thread.id} flowId={flowId} thread={thread} />
      ) : isError ? (
        <p role="alert" className="flex items-center gap-2 px-4 py-2 text-danger">
          <CircleAlert />
          Could not open the flow chat.
        </p>
      ) : (
        <Spinner label="Opening the flow chat" className="m-auto" />
      )}
    </section>
  )
}

function UndoButton() {
  const canUndo = useFlowBuilderStore(({ past, readOnly }) => past.length > 0 && !readOnly)
  const undo = useFlowBuilderStore((state) => state.undo)
  return (
    <Button variant="ghost" icon={<Undo2 />} title="Undo last change" disabled={!canUndo} onClick={undo}>
      Undo
    </Button>
  )
}

interface BuildingConversationProps {
  flowId: string
  thread: Awaited<ReturnType<typeof flowApi.aiThread>>
}

function BuildingConversation({ flowId, thread }: BuildingConversationProps) {
  const conversation = useConversation({
    threadId: thread.id,
    projectId: thread.project_id,
    sessionId: thread.session_id,
    cacheName: `thread/${thread.id}`,
    workerId: 'flow-ai',
    workerName: 'Orvel',
    requireSessionReadyToSend: true,
    hiddenPrefix: `<<flow:${flowId}>> `,
  })
  const [modelType, setModelType] = usePersistedModelType()
  const { engine } = conversation
  const { setError } = engine.operations
  // What this agent writes must not open beside the conversation that showed before.
  const slot = artifactThreadKey(thread.project_id, thread.id)
  useLayoutEffect(() => ArtifactPanelStore.getState().switchThread(slot), [slot])
  useFlowAgentLock(
    flowId,
    useChatEngineState(engine, ({ isProcessing }) => isProcessing),
    setError,
  )

  const send = async (text: string, files: File[]): Promise<boolean> => {
    const { hasDraftChanges, saveFlow } = useFlowBuilderStore.getState()
    if (hasDraftChanges) {
      // The agent begins with what the backend has.
      await saveFlow()
      const { saveError } = useFlowBuilderStore.getState()
      if (saveError !== null) {
        setError(`Save the flow before asking the agent: ${saveError}`)
        return false
      }
    }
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
