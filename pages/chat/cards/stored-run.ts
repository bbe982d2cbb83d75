/** A finished run as the backend keeps it, made into the steps that a trace shows. */
import { isRecord } from '@/core/json-record'
import { canonicalToolArguments, parseRunToolArguments } from '../engine/steps/tool-arguments'
import { isHiddenMetaTool, isRunTool } from '../engine/steps/tool-names'
import { isAskPolicy } from '../engine/message/policy'
import type { AgentTraceStep, ToolCallPolicy } from '../engine/message/chat-message'

export interface StoredStep {
  type?: string | null
  name?: string | null
  arguments?: string | null
  content?: string | null
  status?: string | null
  duration_ms?: number | null
}

interface StoredAgentRun {
  steps?: readonly StoredStep[] | null
  content?: string | null
}

const isSpoken = (type: unknown): type is 'thought' | 'message' => type === 'thought' || type === 'message'

/**
 * Spoken steps have no status. For the others a stated "failed" or "running" wins even over
 * content that is there already; otherwise non-blank content counts as completion. An unknown
 * status with blank content therefore reads as "running".
 */
export const storedStepStatus = ({ type, status, content }: StoredStep): AgentTraceStep['status'] => {
  if (isSpoken(type)) return undefined
  const told = status?.trim().toLowerCase()
  if (told === 'failed' || told === 'running') return told
  return told === 'completed' || content?.trim() ? 'completed' : 'running'
}

/**
 * The key has to come out exactly as keyOfStep builds it, such as "mail:send", or the record finds
 * no step. A record without both provider and action is matched by its arguments, and only if it
 * is an ask; empty arguments give no key.
 */
const keyOfPolicy = (policy: ToolCallPolicy): string | undefined => {
  const provider = policy.integration_provider?.trim()
  const action = policy.integration_action_name?.trim()
  if (provider && action) return `${provider}:${action}`
  return isAskPolicy(policy) ? canonicalToolArguments(policy.arguments_canonical) || undefined : undefined
}

const keyOfStep = ({ name, arguments: argumentsText }: StoredStep): string | undefined => {
  const call = isRunTool(name) ? parseRunToolArguments(argumentsText) : undefined
  if (call) return `${call.provider}:${call.actionName}`
  return name?.trim() === 'ask' ? canonicalToolArguments(argumentsText) : undefined
}

/** Hands out each record once, so that equal calls get theirs in turn. */
function createPolicyMatcher(policies: ReadonlyMap<string, ToolCallPolicy>) {
  // Records with equal keys queue up in the order of the map, which decides who gets which.
  const waiting = new Map<string, ToolCallPolicy[]>()
  for (const policy of policies.values()) {
    const key = keyOfPolicy(policy)
    if (key !== undefined) waiting.set(key, [...(waiting.get(key) ?? []), policy])
  }
  return {
    // Taking a record removes it from its queue. A step without a key looks under the empty text,
    // where nothing is ever filed.
    match: (step: StoredStep): ToolCallPolicy | undefined => waiting.get(keyOfStep(step) ?? '')?.shift(),
  }
}

/**
 * A type that isn't known is shown as a tool call, as "other" is.
 */
const typeOf = (type: unknown): AgentTraceStep['type'] =>
  isSpoken(type) || type === 'tool_result' ? type : 'tool_call'

/** What should be text and isn't can't be shown. */
const withTextsOnly = (step: StoredStep): StoredStep =>
  Object.fromEntries(
    Object.entries(step).filter(([member, value]) => typeof value === 'string' || member === 'duration_ms'),
  )

export function traceFromAgentRun(
  run: StoredAgentRun,
  policies: ReadonlyMap<string, ToolCallPolicy> = new Map(),
): AgentTraceStep[] {
  // The order of the filters matters: entries that aren't records go first, because Object.entries
  // throws on null, and members that aren't text go before the name is looked at.
  const matcher = createPolicyMatcher(policies)
  const steps = (run.steps ?? [])
    .filter(isRecord)
    .map(withTextsOnly)
    .filter(({ name }) => !isHiddenMetaTool(name))
  // Matching uses records up, so each step must ask once and in the order of the run. Places count
  // the steps that are left after filtering.
  return steps.map((step, place) => {
    const { type, name, arguments: argumentsText, content, duration_ms } = step
    const status = storedStepStatus(step)
    const policy = matcher.match(step)
    // The id keeps the stored type, not the one shown: an "other" step named bash at place 1
    // becomes "persisted-1-other-bash". Members without a value are left out altogether instead of
    // being set to undefined.
    return {
      id: `persisted-${place}-${type}-${name || 'step'}`,
      type: typeOf(type),
      content: content ?? '',
      ...(name && { name }),
      ...(argumentsText && { arguments: argumentsText }),
      ...(status && { status }),
      ...(typeof duration_ms === 'number' && { durationMs: duration_ms }),
      ...(policy && { policy }),
    }
  })
}
