/**
 * Puts the records of held tool calls on the messages and trace steps that made the calls. One record ends on one
 * message, and a message that gains nothing stays the same object.
 */
import { deepEqual } from '@/core/deep-equal'
import { groupBy } from '@/core/group-by'
import { mapChanged } from '@/core/map-changed'
import { remember } from '@/core/remember'
import type { AgentTraceStep, ChatMessage, ToolCallPolicy, ToolDetail } from '../message/chat-message'
import { isToolCallAwaitingApproval } from '../message/message-status'
import {
  isAskPolicy,
  isNewerPolicy,
  isOpenPolicyStatus,
  isPolicyAwaitingApproval,
  policyResult,
} from '../message/policy'
import { canonicalToolArguments, parseRunToolArguments, runToolMatchKey } from '../steps/tool-arguments'
import {
  attachToolDetails,
  insertAfterLastUserMessage,
  toolCallMessageFor,
  toolDetailFor,
} from './tool-call-rows'
import { usedToolsSummary } from '../steps/tool-labels'
import { isRunTool } from '../steps/tool-names'

const actionKey = ({ integration_provider, integration_action_name }: ToolCallPolicy): string =>
  runToolMatchKey(integration_provider, integration_action_name)

/** The records of a pass, by all that a step can know of its own one. */
const indexPolicies = (policies: readonly ToolCallPolicy[], messages: readonly ChatMessage[]) => {
  const byId = new Map(policies.map((policy) => [policy.tool_call_id, policy]))
  const named = new Set<string>()
  const noteName = (id = '') => byId.has(id) && named.add(id)
  for (const { agentTrace } of byId.size > 0 ? messages : [])
    for (const { toolCallId, policy } of agentTrace ?? []) {
      noteName(toolCallId)
      noteName(policy?.tool_call_id)
    }
  const unnamed = [...byId.values()].filter((policy) => !named.has(policy.tool_call_id))
  const asks = unnamed.filter(isAskPolicy)
  const calls = unnamed.filter((policy) => !isAskPolicy(policy))
  const openCalls = calls.filter((policy) => !policy.chat_message_id && isOpenPolicyStatus(policy.status))
  return {
    byId,
    // These hold only records that no step names by id: the others are never guessed at.
    asksByArguments: groupBy(asks, (policy) => canonicalToolArguments(policy.arguments_canonical) || null),
    asksByMessage: groupBy(asks, (policy) => policy.chat_message_id),
    callsByMessage: groupBy(calls, (policy) => policy.chat_message_id),
    openCallsByAction: groupBy(openCalls, actionKey),
  }
}

type PolicyIndex = ReturnType<typeof indexPolicies>

/** The record that a step has asked for by id, else the first that fits what the step does. */
const policyForStep = (
  step: AgentTraceStep,
  index: PolicyIndex,
  messageId: string,
  attached: ReadonlySet<string>,
): ToolCallPolicy | undefined => {
  const isFree = (policy: ToolCallPolicy | undefined) => policy && !attached.has(policy.tool_call_id)
  const own = index.byId.get(step.toolCallId ?? '') ?? index.byId.get(step.policy?.tool_call_id ?? '')
  if (isFree(own)) return own
  // The record of another call has nothing to say to a step that holds one.
  if (step.policy) return undefined
  if (step.name?.trim() === 'ask') {
    const alike = index.asksByArguments.get(canonicalToolArguments(step.arguments))?.find(isFree)
    return alike ?? index.asksByMessage.get(messageId)?.find(isFree)
  }
  const calls = index.callsByMessage.get(messageId)
  if (!isRunTool(step.name) || (!calls && index.openCallsByAction.size === 0)) return undefined
  const call = parseRunToolArguments(step.arguments)
  if (!call) return undefined
  const key = runToolMatchKey(call.provider, call.actionName)
  return (
    calls?.find((policy) => isFree(policy) && actionKey(policy) === key) ??
    index.openCallsByAction.get(key)?.find(isFree)
  )
}

/** `attached` holds the ids that steps of this pass have, in whatever message. */
const attachPoliciesToTraceSteps = (
  message: ChatMessage,
  index: PolicyIndex,
  attached: Set<string>,
): ChatMessage => {
  const { agentTrace = [] } = message
  const steps = mapChanged(agentTrace, (step) => {
    const policy = policyForStep(step, index, message.id, attached)
    if (!policy || !isNewerPolicy(step.policy, policy)) return step
    attached.add(policy.tool_call_id)
    return deepEqual(step.policy, policy) ? step : { ...step, policy }
  })
  return steps === agentTrace ? message : { ...message, agentTrace: steps }
}

const withPolicy = (detail: ToolDetail, policy: ToolCallPolicy): ToolDetail => ({
  ...detail,
  policy,
  ...policyResult(policy),
})

const updateToolDetails = (message: ChatMessage, { byId }: PolicyIndex): ChatMessage => {
  const { toolDetails = [] } = message
  const details = mapChanged(toolDetails, (detail) => {
    const policy = byId.get(detail.id ?? '')
    const isNews = policy && isNewerPolicy(detail.policy, policy) && !deepEqual(detail.policy, policy)
    return isNews ? withPolicy(detail, policy) : detail
  })
  if (details === toolDetails) return message
  const updated = attachToolDetails(message, details)
  return message.isToolCall ? { ...updated, message: usedToolsSummary(details) } : updated
}

/** A step that waits for a person becomes one of the row's tool calls: those carry the cards. */
const promoteAwaitingTracePolicies = (message: ChatMessage): ChatMessage => {
  const { agentTrace = [], toolDetails = [], isStreaming } = message
  const awaiting = agentTrace.filter(({ policy }) => isPolicyAwaitingApproval(policy))
  const listed = new Set(
    awaiting.length > 0 ? toolDetails.flatMap(({ id, policy }) => [id, policy?.tool_call_id]) : [],
  )
  const missing: ToolDetail[] = []
  for (const { name, arguments: stepArguments, policy } of awaiting) {
    const id = policy!.tool_call_id
    if (listed.has(id)) continue
    listed.add(id)
    const toolName = name || (isAskPolicy(policy) ? 'ask' : 'run_tool')
    const callArguments = stepArguments || policy!.arguments_canonical || undefined
    missing.push({ ...toolDetailFor(toolName, { id, arguments: callArguments }), policy: policy! })
  }
  const isLate = isStreaming && toolDetails.some(isToolCallAwaitingApproval)
  return missing.length > 0 || isLate ? attachToolDetails(message, [...toolDetails, ...missing]) : message
}

const heldBy = (rows: readonly Pick<ToolDetail, 'policy'>[] = []): string[] =>
  rows.flatMap(({ policy }) => policy?.tool_call_id ?? [])

/** The calls whose records a message holds. Asked of every message after each piece of an answer. */
const heldCallIds = remember(
  ({ toolDetails, agentTrace }: ChatMessage) => new Set([...heldBy(toolDetails), ...heldBy(agentTrace)]),
)

const detailOfRecord = (policy: ToolCallPolicy): ToolDetail => {
  const { tool_call_id: id, integration_provider: provider, integration_action_name: name } = policy
  return withPolicy(toolDetailFor('run_tool', { id, arguments: JSON.stringify({ provider, name }) }), policy)
}

const groupRowOf = (policy: ToolCallPolicy, now: number): ChatMessage => {
  const details = [detailOfRecord(policy)]
  return {
    id: `tool-group-${policy.tool_call_id}`,
    message: usedToolsSummary(details),
    timestamp: new Date(Date.parse(policy.created_at ?? '') || now),
    isUser: false,
    isToolCall: true,
    toolName: 'run_tool',
    toolDetails: details,
  }
}

const addOwnedCalls = (
  messages: ChatMessage[],
  policies: readonly ToolCallPolicy[],
  now: number,
): ChatMessage[] => {
  if (policies.length === 0) return messages
  const owned = groupBy(policies, (policy) => policy.chat_message_id!)
  const known = new Set(messages.map(({ id }) => id))
  const placeholders = [...owned.keys()]
    .filter((id) => !known.has(id))
    .map((id) => toolCallMessageFor(id, owned.get(id)!.map(detailOfRecord), now))
  return insertAfterLastUserMessage(messages, placeholders).map((message) => {
    const calls = known.has(message.id) ? owned.get(message.id) : undefined
    const { toolDetails = [] } = message
    const missing = calls?.filter((call) => toolDetails.every(({ id }) => id !== call.tool_call_id)) ?? []
    return missing.length > 0
      ? attachToolDetails(message, [...toolDetails, ...missing.map(detailOfRecord)])
      : message
  })
}

/** Before an answer that has just begun, so that the calls stand above its text. */
const addGroupRows = (messages: ChatMessage[], rows: readonly ChatMessage[]): ChatMessage[] => {
  if (rows.length === 0) return messages
  const last = messages.at(-1)
  const isBeginning = last && !last.isUser && last.isStreaming && !last.message.trim()
  return messages.toSpliced(isBeginning ? -1 : messages.length, 0, ...rows)
}

export const mergeToolCallSnapshots = (
  messages: ChatMessage[],
  policies: readonly ToolCallPolicy[],
  now = Date.now(),
): ChatMessage[] => {
  const index = indexPolicies(policies, messages)
  const attached = new Set<string>()
  const placed = new Set<string>()
  const merged = mapChanged(messages, (message) => {
    const traced = attachPoliciesToTraceSteps(message, index, attached)
    const result = promoteAwaitingTracePolicies(updateToolDetails(traced, index))
    for (const id of heldCallIds(result)) placed.add(id)
    return result
  })
  const unplaced = [...index.byId.values()].filter(({ tool_call_id }) => !placed.has(tool_call_id))
  const owned = unplaced.filter((policy) => policy.chat_message_id)
  const others = unplaced.filter((policy) => !policy.chat_message_id)
  const listed = addOwnedCalls(merged, owned, now)
  return dedupeToolCallPolicies(
    addGroupRows(
      listed,
      others.map((policy) => groupRowOf(policy, now)),
    ),
  )
}

/** The records that the rows hold. Each names the message that it is to go back to. */
export const heldPolicies = (messages: readonly ChatMessage[]): ToolCallPolicy[] =>
  messages.flatMap(({ id, isToolCall, toolDetails = [], agentTrace = [] }) =>
    [...toolDetails, ...agentTrace].flatMap(({ policy }) =>
      policy ? [isToolCall || policy.chat_message_id ? policy : { ...policy, chat_message_id: id }] : [],
    ),
  )

/** The message that keeps a record which several hold. */
const ownerOf = (id: string, holders: readonly ChatMessage[]): ChatMessage => {
  const listing = holders.filter(({ toolDetails }) => heldBy(toolDetails).includes(id))
  const named = holders
    .flatMap(({ toolDetails = [], agentTrace = [] }) => [...toolDetails, ...agentTrace])
    .find(({ policy }) => policy?.tool_call_id === id && policy.chat_message_id)?.policy?.chat_message_id
  return (
    listing.find((holder) => holder.id === named) ??
    listing.find((holder) => !holder.isToolCall) ??
    holders.find(({ agentTrace }) => heldBy(agentTrace).includes(id)) ??
    holders[0]!
  )
}

/** Nothing is left of a row that stood for these calls alone. */
const withoutPolicies = (message: ChatMessage, ids: ReadonlySet<string>): ChatMessage | null => {
  const isLost = ({ policy }: { policy?: ToolCallPolicy }) => policy && ids.has(policy.tool_call_id)
  const details = message.toolDetails?.filter((detail) => !isLost(detail)) ?? []
  const agentTrace = message.agentTrace?.map((step) => (isLost(step) ? { ...step, policy: undefined } : step))
  const isBare = !message.message.trim() && !agentTrace?.length && message.status === 'paused'
  if (details.length === 0 && !message.isUser && (message.isToolCall || isBare)) return null
  return { ...message, toolDetails: details.length > 0 ? details : undefined, agentTrace }
}

/** The calls that more than one message holds, with these messages. */
const sharedCalls = (messages: readonly ChatMessage[]): ReadonlyMap<string, ChatMessage[]> => {
  const seen = new Set<string>()
  const shared = new Map<string, ChatMessage[]>()
  for (const message of messages)
    for (const id of heldCallIds(message))
      if (seen.has(id)) shared.set(id, [])
      else seen.add(id)
  for (const message of shared.size > 0 ? messages : [])
    for (const id of heldCallIds(message)) shared.get(id)?.push(message)
  return shared
}

/** Leaves each record on one message: a live row and its stored copy may both have come to hold it. */
export const dedupeToolCallPolicies = (messages: ChatMessage[]): ChatMessage[] => {
  const shared = sharedCalls(messages)
  if (shared.size === 0) return messages
  const losses = new Map<ChatMessage, Set<string>>()
  for (const [id, holders] of shared) {
    const owner = ownerOf(id, holders)
    for (const holder of holders)
      if (holder !== owner) losses.set(holder, (losses.get(holder) ?? new Set()).add(id))
  }
  return messages.flatMap((message) => {
    const lost = losses.get(message)
    return (lost ? withoutPolicies(message, lost) : message) ?? []
  })
}

/** Shows the agent at work again as soon as its call may run. */
export const resumeMessageForToolCall = (
  messages: ChatMessage[],
  policy: ToolCallPolicy,
  now = Date.now(),
): ChatMessage[] => {
  if (!['executing', 'completed', 'succeeded'].includes(policy.status)) return messages
  const isOwner = ({ id, isUser }: ChatMessage) => !isUser && id === policy.chat_message_id
  const lists = ({ isUser, toolDetails }: ChatMessage) =>
    !isUser &&
    toolDetails?.some(
      (detail) => detail.id === policy.tool_call_id || detail.policy?.tool_call_id === policy.tool_call_id,
    )
  const owner = messages.find(isOwner) ?? messages.find(lists)
  // A quick agent may have ended its turn before the decision's own answer comes.
  if (!owner || owner.isStreaming || owner.status === 'done' || owner.status === 'stopped') return messages
  // Another call of the row may still wait for a person.
  if (owner.toolDetails?.some(isToolCallAwaitingApproval)) return messages
  const resumed: ChatMessage = {
    ...owner,
    isStreaming: true,
    status: 'processing',
    thinkingStartTime: owner.thinkingStartTime ?? now,
  }
  return messages.with(messages.indexOf(owner), resumed)
}
