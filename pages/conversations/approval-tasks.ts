/*
 * Reads the tasks of the workspace as one cached list and derives everything else from it: the
 * flat list of waiting approvals, and the list as it stands after a decision. The helpers build
 * new arrays and objects, so the cached tasks are left unchanged.
 */
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { type Task, type TaskApproval, tasksApi } from '@/core/endpoints/tasks'
import { queryKeys } from '@/core/query/query-keys'

/**
 * One shared array, so `tasks` keeps its identity between renders as long as there is no data.
 */
const NO_TASKS: readonly Task[] = []

/** The tasks of the workspace, with what their agents ask. */
export function useApprovalTasks() {
  const query = useWorkspaceQuery({
    queryKey: queryKeys.approvals.tasks,
    queryFn: tasksApi.list,
    staleTime: 30_000,
  })
  return { ...query, tasks: query.data ?? NO_TASKS }
}

export interface TitledApproval {
  approval: TaskApproval
  taskTitle: string
}

/**
 * A date that can't be parsed gives NaN, which would upset the sorting; as 0 it goes last.
 */
const timeOf = ({ approval }: TitledApproval): number => Date.parse(approval.created_at) || 0

/** Of all tasks, the newest first. */
export const pendingApprovals = (tasks: readonly Task[]): TitledApproval[] =>
  tasks
    .flatMap(({ title, pending_approvals }) =>
      (pending_approvals ?? []).map((approval) => ({ approval, taskTitle: title })),
    )
    .filter(({ approval }) => approval.status === 'pending')
    .sort((a, b) => timeOf(b) - timeOf(a))

export const withDecision = (tasks: Task[], decided: TaskApproval): Task[] =>
  tasks.map((task) =>
    task.id === decided.task_id
      ? {
          ...task,
          pending_approvals: (task.pending_approvals ?? []).map((approval) =>
            approval.id === decided.id ? { ...approval, ...decided } : approval,
          ),
        }
      : task,
  )
