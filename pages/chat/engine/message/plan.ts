/** An agent keeps the plan of a turn by calling one tool with all of its steps each time something changes. */
import { isRecord, parseJsonRecord, textValue } from '@/core/json-record'
import type { PlanItem, ToolDetail } from './chat-message'

const PLAN_TOOL_NAME = 'todo'

const planItemOf = (entry: unknown): PlanItem[] => {
  const { content, status }: Record<string, unknown> = isRecord(entry) ? entry : {}
  const text = textValue(content)
  return text === undefined ? [] : [{ content: text, status: typeof status === 'string' ? status : '' }]
}

/** None when no step is named. */
export const planItemsOf = (todos: unknown): PlanItem[] | undefined => {
  const plan = Array.isArray(todos) ? todos.flatMap(planItemOf) : []
  return plan.length > 0 ? plan : undefined
}

export const planItemsFromTodoArguments = (argumentsText: unknown): PlanItem[] | undefined =>
  typeof argumentsText === 'string' ? planItemsOf(parseJsonRecord(argumentsText)?.todos) : undefined

export const planFromToolDetails = (details: readonly ToolDetail[] | undefined): PlanItem[] | undefined =>
  planItemsFromTodoArguments(details?.findLast(({ name }) => name === PLAN_TOOL_NAME)?.arguments)

export const completedPlanItems = (plan: readonly PlanItem[]): number =>
  plan.filter(({ status }) => status === 'completed').length

/** A version of the plan that was kept aside wins only when more of it is done. */
export const preferMoreCompletedPlan = (
  current: PlanItem[] | undefined,
  incoming: PlanItem[] | undefined,
): PlanItem[] | undefined =>
  incoming && completedPlanItems(incoming) > (current ? completedPlanItems(current) : -1) ? incoming : current
