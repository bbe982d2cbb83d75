/** Everything of a message below the name of its sender. */
import { memo, type ReactNode, useCallback, useMemo, useState } from 'react'
import { cutPartialArtifact, hasArtifactBlock } from '@/core/markup/artifact-blocks'
import { cutPartialMention } from '@/core/markup/mentions'
import type { OrgUser, ToolCallPolicy } from '@/core/records'
import { PlanChecklist } from '../activity/plan-checklist'
import {
  isAskPolicy,
  isClientToolPolicy,
  isPolicyAwaitingApproval,
  policyStatusRank,
} from '../engine/message/policy'
import { segmentTurnTrace } from '../activity/trace-segments'
import type { RenderNarration } from '../activity/trace-view'
import { AgentStepsPanel } from '../cards/agent-steps-panel'
import { parseAskPayload } from '../cards/ask-payloads'
import { ToolDetailsPanel } from '../cards/tool-details-panel'
import type { AgentTraceStep, ChatMessage, SubagentRun, ToolDetail } from '../engine/message/chat-message'
import { wordsSoFar } from '../engine/rows/narration'
import { useRevealedText } from '../markup/revealed-text'
import { CanvasSelectionCard } from './canvas-selection-card'
import { JamTranscriptButton } from './jam-transcript'
import { MergeConflictCard } from './merge-conflict-card'
import { MessageAttachments } from '../media/message-attachments'
import { type MessageContent, messageContentOf } from './message-content'
import { useMovingPlace } from './moving-place'
import { ForwardedMessage, LinkedMessagePreviews } from './quoted-message'
import { type MessageContentOptions, renderMessageContent } from '../mentions/render-message-content'
import { useMessageSubagentRuns } from './use-message-subagent-runs'
import { extractWebSources, WebSourcesChip } from './web-sources'

interface MessageBodyProps {
  msg: ChatMessage
  orgUsers: readonly OrgUser[]
}

/**
 * When the answers that came in live began, by the clock of this page. Their artifacts are known by that time, which
 * the stored message tells by another clock: each would lie in the panel twice.
 */
const begunAt = new Map<string, number>()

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

/** It stands where it was asked for, whether the tool still runs or is done: words may follow before that is known. */
const isDecided = ({ status }: ToolCallPolicy): boolean => policyStatusRank(status) >= 2

/** What people were asked about: what is decided stays to be read, what waits waits for the end of the words. */
const showsPolicy = (policy: ToolCallPolicy, isStreaming: boolean): boolean =>
  isDecided(policy) ? !isClientToolPolicy(policy) : !isStreaming && isPolicyAwaitingApproval(policy)

/** Not every backend keeps a record of a question that was answered: the agent's step holds both. */
function answeredAsk({ name, id, toolCallId, ...step }: AgentTraceStep): ToolCallPolicy | undefined {
  const isAnswered = name?.trim() === 'ask' && step.status === 'completed' && step.content?.trim()
  if (!isAnswered || !parseAskPayload({ arguments_canonical: step.arguments })) return undefined
  return {
    tool_call_id: toolCallId ?? id,
    kind: 'ask',
    status: 'completed',
    revision: 0,
    viewer_actions: [],
    arguments_canonical: step.arguments,
    result_summary: step.content,
  }
}

/** The calls that somebody decides or has decided about, wherever the message holds them. */
export function heldToolDetails({
  toolDetails = [],
  agentTrace = [],
  isStreaming = false,
}: Pick<ChatMessage, 'toolDetails' | 'agentTrace' | 'isStreaming'>): ToolDetail[] {
  const held = toolDetails.filter(({ policy }) => policy && showsPolicy(policy, isStreaming))
  const known = new Set(toolDetails.flatMap(({ id, policy }) => (policy ? [id, policy.tool_call_id] : [])))
  for (const step of agentTrace) {
    const policy = step.policy ?? answeredAsk(step)
    if (!policy || known.has(policy.tool_call_id) || !showsPolicy(policy, isStreaming)) continue
    known.add(policy.tool_call_id)
    held.push({
      id: policy.tool_call_id,
      name: step.name || (isAskPolicy(policy) ? 'ask' : 'run_tool'),
      arguments: step.arguments ?? policy.arguments_canonical ?? undefined,
      policy,
    })
  }
  return held
}

interface BodyProps extends MessageBodyProps {
  content: MessageContent
  options: MessageContentOptions
}

function AgentBody({ msg, content, options, orgUsers }: BodyProps) {
  const { id, isStreaming = false, agentTrace, toolDetails, plan } = msg
  const { streamStatus, fileConflicts, jamId, forwardedFrom } = msg
  const { text } = content
  const sources = useMemo(() => (isStreaming ? [] : extractWebSources(agentTrace)), [isStreaming, agentTrace])
  const subagents = useMessageSubagentRuns(msg)
  const [openSubagent, onOpenSubagentChange] = useState<SubagentRun>()
  const held = useMemo(
    () => heldToolDetails({ toolDetails, agentTrace, isStreaming }),
    [isStreaming, toolDetails, agentTrace],
  )
  const [decided, waiting] = useMemo(
    () => [held.filter(({ policy }) => isDecided(policy!)), held.filter(({ policy }) => !isDecided(policy!))],
    [held],
  )
  const { segments, tail } = useMemo(
    () => segmentTurnTrace({ trace: agentTrace, text, isActive: isStreaming, decided }),
    [agentTrace, text, isStreaming, decided],
  )
  const answer = useMovingPlace(
    <AnswerText text={tail} revealKey={id} live={isStreaming} options={options} />,
    isStreaming,
  )
  const { place } = answer
  const renderHeld = (toolDetails: readonly ToolDetail[]) => (
    <ToolDetailsPanel toolDetails={toolDetails} timestamp={msg.timestamp} />
  )
  const renderNarration = useCallback<RenderNarration>(
    (narration, { streaming }) =>
      // What it hands over has opened while it was written.
      streaming ? place : renderMessageContent(narration, { ...options, autoOpenArtifacts: false }),
    [place, options],
  )
  return (
    <>
      {answer.content}
      {isStreaming && <PlanChecklist plan={plan} />}
      <AgentStepsPanel
        {...{ toolDetails, subagents, openSubagent, onOpenSubagentChange }}
        trace={agentTrace}
        isActive={isStreaming}
        segments={segments}
        tailText={tail}
        renderNarration={renderNarration}
        renderDecisions={renderHeld}
        streamStatus={streamStatus}
      >
        {!isStreaming && forwardedFrom && <ForwardedMessage forward={forwardedFrom} orgUsers={orgUsers} />}
        {!isStreaming && text && (
          <>
            <LinkedMessagePreviews text={text} orgUsers={orgUsers} />
            <WebSourcesChip sources={sources} />
          </>
        )}
      </AgentStepsPanel>
      {waiting.length > 0 && renderHeld(waiting)}
      {!isStreaming && (
        <>
          {fileConflicts && fileConflicts.length > 0 && (
            <MergeConflictCard conflicts={fileConflicts} messageId={id} />
          )}
          {jamId && <JamTranscriptButton jamId={jamId} />}
        </>
      )}
      {/* Below the answer while it is written, when it has ended, and as a row of its own when it is loaded. */}
      <MessageAttachments {...content} />
    </>
  )
}

function PersonBody({ msg, content, options, orgUsers }: BodyProps) {
  const { text, selection, selectionImageKey } = content
  return (
    <>
      <MessageAttachments {...content} />
      {text && renderMessageContent(text, options)}
      {msg.forwardedFrom && <ForwardedMessage forward={msg.forwardedFrom} orgUsers={orgUsers} />}
      {text && <LinkedMessagePreviews text={text} orgUsers={orgUsers} />}
      {selection && <CanvasSelectionCard selection={selection} imageKey={selectionImageKey} />}
    </>
  )
}

export const MessageBody = memo(({ msg, orgUsers }: MessageBodyProps) => {
  const isStreaming = Boolean(msg.isStreaming)
  // What an agent hands over while the conversation is open opens by itself; what is read of old doesn't.
  const [wasStreaming, setWasStreaming] = useState(isStreaming)
  if (isStreaming && !wasStreaming) setWasStreaming(true)
  // The answer may get its own id only as it ends.
  if (wasStreaming && !begunAt.has(msg.id)) begunAt.set(msg.id, msg.timestamp.getTime())
  const messageTimestamp = begunAt.get(msg.id) ?? msg.timestamp.getTime()

  const options = useMemo<MessageContentOptions>(
    () => ({ orgUsers, messageTimestamp, autoOpenArtifacts: wasStreaming }),
    [orgUsers, messageTimestamp, wasStreaming],
  )
  const { media, isUser } = msg
  const message = !isUser && msg.status === 'paused' && !isStreaming ? wordsSoFar(msg) : msg.message
  const content = useMemo(() => messageContentOf({ message, media, isUser }), [message, media, isUser])
  if (msg.isError) {
    return (
      <p className="rounded-lg border border-danger/30 bg-danger/5 px-3 py-2 wrap-anywhere whitespace-pre-wrap">
        {content.plainText || message}
      </p>
    )
  }
  const Body = isUser ? PersonBody : AgentBody
  return <Body {...{ msg, orgUsers, content, options }} />
})
