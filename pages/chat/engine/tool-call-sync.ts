import { messagesApi } from '@/core/endpoints/messages'
import { isPolicyAwaitingApproval, policyStatusRank, toolCallPoliciesOf } from './message/policy'
import { mergeToolCallSnapshots, resumeMessageForToolCall } from './rows/policy-merge'
import type { ToolCallPolicy } from './message/chat-message'
import type { EngineCore } from './engine-core'

/** The backend may tell of a call a moment before it lists it. */
const SECOND_LOOK = 700

/** Keeps the records of held tool calls on the messages that made them. */
export class ToolCallSync {
  private timer: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly core: EngineCore) {}

  /** With `immediatePending` somebody is known to be asked, before the records say so. */
  readonly refreshToolCallSnapshots = async (
    threadId: string | null,
    { immediatePending = false, isSecond = false }: { immediatePending?: boolean; isSecond?: boolean } = {},
  ): Promise<void> => {
    if (!threadId) return
    const { core } = this
    const { conversation } = core
    if (immediatePending && !isSecond) core.options.onPendingApprovalChange?.(threadId, true)
    let isPending = false
    try {
      const records = toolCallPoliciesOf(await messagesApi.listThreadToolCalls(threadId))
      if (conversation !== core.conversation) return
      core.setMessages((messages) => mergeToolCallSnapshots(messages, records))
      isPending = records.some(isPolicyAwaitingApproval)
      core.options.onPendingApprovalChange?.(threadId, isPending)
    } catch (error) {
      if (conversation !== core.conversation) return
      console.warn('Failed to fetch tool call snapshots:', error)
    }
    if (!immediatePending || isSecond || isPending) return
    clearTimeout(this.timer)
    this.timer = setTimeout(
      () => void this.refreshToolCallSnapshots(threadId, { immediatePending, isSecond: true }),
      SECOND_LOOK,
    )
  }

  /** Shows a decision's outcome at once, and the agent at work again. */
  readonly applyToolCallSnapshot = (snapshot: ToolCallPolicy): void => {
    const [policy] = toolCallPoliciesOf([snapshot])
    // A decision may be answered without a record: the next list has it.
    if (!policy) return
    this.core.setMessages((messages) => {
      const held = messages
        .flatMap(({ toolDetails = [] }) => toolDetails)
        .find((detail) => detail.policy?.tool_call_id === policy.tool_call_id)?.policy
      const merged = mergeToolCallSnapshots(messages, [policy])
      // An answer that comes after the call has ended starts nothing.
      return policyStatusRank(held?.status) === 3 ? merged : resumeMessageForToolCall(merged, policy)
    })
  }

  end(): void {
    clearTimeout(this.timer)
  }
}
