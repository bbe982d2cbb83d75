/** Everything of a message below the name of its sender. */
import { memo, type ReactNode, useCallback, useContext, useMemo, useState } from 'react'
import { cutPartialArtifact, hasArtifactBlock } from '@/core/markup/artifact-blocks'
import { cutPartialMention } from '@/core/markup/mentions'
import type { IntegrationConnection, OrgUser, ToolCallPolicy } from '@/core/records'
import { PlanChecklist } from '../activity/plan-checklist'
import { segmentTurnTrace } from '../activity/trace-segments'
import { type RenderNarration, TurnTimeline } from '../activity/trace-view'
import type { ChatMessage } from '../engine/chat-message'
import { useRevealedText } from '../markup/revealed-text'
import { messageContentOf } from './message-content'
import { useMovingPlace } from './moving-place'
import { type MessageContentOptions, renderMessageContent } from './render-message-content'
import { PiiValuesContext } from './use-pii-reveal'

export interface MessageBodyProps {
  msg: ChatMessage
  orgUsers?: readonly OrgUser[] | undefined
  integrationConnections?: readonly IntegrationConnection[] | undefined
  connectionLogoLookup?: ((provider: string, connectionId?: string) => string | undefined) | undefined
  onFileMentionClick?: ((path: string) => void) | undefined
  onScheduleMentionClick?: ((scheduleId: string) => void) | undefined
  onFlowMentionClick?: ((flowId: string) => void) | undefined
  traceProjectId?: string | undefined
  traceThreadId?: string | undefined
  onToolCallUpdated?: ((policy: ToolCallPolicy) => void) | undefined
  onDecisionSubmitted?: (() => void) | undefined
  onConflictResolved?: (() => void) | undefined
  /** The git session that merge conflicts belong to. */
  sessionId?: string | undefined
  /** The git session whose worktree holds the files that the text names. */
  fileWorktreeSessionId?: string | undefined
  currentUserId?: string | undefined
}

const holdsWholeArtifact = (text: string): boolean => {
  if (hasArtifactBlock(text)) return true
  const start = text.search(/^:::artifact/m)
  return start >= 0 && /^:::[ \t]*$/m.test(text.slice(start + 1))
}

/** A text that grows: what is half there at its end waits. */
const renderGrowing = (text: string, options: MessageContentOptions): ReactNode => {
  const shown = cutPartialArtifact(cutPartialMention(text))
  return renderMessageContent(shown, {
    ...options,
    streaming: true,
    artifactsEnabled: holdsWholeArtifact(shown),
  })
}

interface AnswerTextProps {
  text: string
  revealKey: string
  live: boolean
  options: MessageContentOptions
}

/** An agent's text, typed out while it comes in and to its end afterwards. */
const AnswerText = memo(({ text, revealKey, live, options }: AnswerTextProps) => {
  const shown = useRevealedText(text, revealKey, live)
  return live || shown.length < text.length
    ? renderGrowing(shown, options)
    : renderMessageContent(text, options)
})

function AgentBody({ msg, options }: { msg: ChatMessage; options: MessageContentOptions }) {
  const { id, message, media, isStreaming = false, agentTrace, plan } = msg
  const { text } = useMemo(() => messageContentOf({ message, media }), [message, media])
  const { place, content } = useMovingPlace(
    <AnswerText text={text} revealKey={id} live={isStreaming} options={options} />,
  )
  const renderNarration = useCallback<RenderNarration>(
    (narration, { streaming }) => (streaming ? place : renderMessageContent(narration, options)),
    [place, options],
  )
  return (
    <>
      {isStreaming ? (
        <>
          <PlanChecklist plan={plan} />
          <TurnTimeline
            live
            segments={segmentTurnTrace(agentTrace ?? [], text)}
            tailText={text}
            renderNarration={renderNarration}
          />
        </>
      ) : (
        text && place
      )}
      {content}
    </>
  )
}

export const MessageBody = memo((props: MessageBodyProps) => {
  const { msg, orgUsers, integrationConnections, connectionLogoLookup } = props
  const { onFileMentionClick, onScheduleMentionClick, onFlowMentionClick } = props
  const { traceProjectId, fileWorktreeSessionId } = props
  const piiValues = useContext(PiiValuesContext)
  const messageTimestamp = msg.timestamp.getTime()
  const isStreaming = Boolean(msg.isStreaming)
  // What an agent hands over while the conversation is open opens by itself; what is read of old doesn't.
  const [wasStreaming, setWasStreaming] = useState(isStreaming)
  if (isStreaming && !wasStreaming) setWasStreaming(true)

  const options = useMemo<MessageContentOptions>(
    () => ({
      orgUsers,
      integrationConnections,
      connectionLogoLookup,
      onFileMentionClick,
      onScheduleMentionClick,
      onFlowMentionClick,
      messageTimestamp,
      autoOpenArtifacts: wasStreaming,
      projectId: traceProjectId,
      sessionId: fileWorktreeSessionId,
      piiValues,
    }),
    [
      orgUsers,
      integrationConnections,
      connectionLogoLookup,
      onFileMentionClick,
      onScheduleMentionClick,
      onFlowMentionClick,
      messageTimestamp,
      wasStreaming,
      traceProjectId,
      fileWorktreeSessionId,
      piiValues,
    ],
  )
  const { plainText, text } = useMemo(() => messageContentOf(msg), [msg])
  if (msg.isError) {
    return (
      <p className="rounded-lg border border-danger/30 bg-danger/5 px-3 py-2 wrap-anywhere whitespace-pre-wrap">
        {plainText || msg.message}
      </p>
    )
  }
  if (!msg.isUser) return <AgentBody msg={msg} options={options} />
  return text && renderMessageContent(text, options)
})
