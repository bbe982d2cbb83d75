/** Flows that agents build: what the results of the flow tools say of them. */
import { parseJsonRecord, textValue } from '@/core/json-record'
import { actionOf } from './step-text'

type Text = string | null | undefined

const FLOW_TOOL_NAMES: ReadonlySet<string> = new Set([
  'flows',
  'create_flow',
  'update_flow',
  'get_flow',
  'list_flows',
])

/**
 * A missing name becomes an empty one, which isn't in the set.
 */
export const isFlowTool = (name: Text): boolean => FLOW_TOOL_NAMES.has(name?.trim() ?? '')

export const flowToolAction = (argumentsText: Text): string | undefined =>
  actionOf(parseJsonRecord(argumentsText))

export interface FlowResult {
  flowId: string
  flowName?: string
  status?: string
  /**
   * Undefined means that the result didn't say so clearly, which is not the same as false.
   */
  applied?: boolean
  published?: boolean
}

/**
 * The `m` flag lets the key match at the start of any line, and the first such line wins. The key
 * goes into the pattern unescaped, so it has to be a plain word.
 */
const fieldOf = (block: string, key: string): string | undefined =>
  textValue(new RegExp(`^${key}:\\s*(.*)$`, 'm').exec(block)?.[1])

const flagOf = (block: string, key: string): boolean | undefined => {
  const value = fieldOf(block, key)?.toLowerCase()
  // Capitals don't matter, but any other word, such as "yes", gives undefined rather than false.
  return value === 'true' || value === 'false' ? value === 'true' : undefined
}

/** A result lists each flow in a block of its own. */
export const parseFlowResultBlocks = (result: Text): FlowResult[] =>
  (result ?? '')
    .trim()
    .split(/\r?\n---\r?\n/)
    .flatMap((block) => {
      const flowId = fieldOf(block, 'id')
      // A block without an id is dropped. That also covers an empty result, which splits into one
      // empty block and so gives an empty list.
      if (flowId === undefined) return []
      return {
        flowId,
        flowName: fieldOf(block, 'name'),
        status: fieldOf(block, 'status'),
        applied: flagOf(block, 'applied'),
        published: flagOf(block, 'published'),
      }
    })

/** The flow that a step has just changed. */
export const appliedFlowFromToolResult = (step: {
  step_type?: unknown
  name?: unknown
  content?: unknown
}): FlowResult | undefined => {
  if (step.step_type !== 'tool_result' || !isFlowTool(textValue(step.name))) return undefined
  // First among the blocks with an id: those without one are gone by now. Later flows are ignored
  // even if they were applied.
  const [first] = parseFlowResultBlocks(textValue(step.content))
  return first?.applied ? first : undefined
}

export const flowIdFromArguments = (argumentsText: Text): string | undefined => {
  const call = parseJsonRecord(argumentsText)
  // `flow_id` wins over `id` if the call has both. Arguments that yield no record give undefined.
  return textValue(call?.flow_id) ?? textValue(call?.id)
}

export const flowDisplayNameFromArguments = (argumentsText: Text): string | undefined =>
  textValue(parseJsonRecord(argumentsText)?.display_name)
