/*
 * Handles tasks and the approvals that hang on them. `tasksApi.list` brings approvals along inside
 * each task, and `taskApprovalsApi` reads them per task. A decision is addressed by approval id
 * alone, without the task.
 */
import { kindOf } from '../sound-records'
import { at, del, get, patch, post, put } from './operation'

export interface TaskApproval {
  id: string
  task_id: string
  title: string
  description?: string | null
  status: 'pending' | 'approved' | 'declined' | 'custom'
  custom_status?: string | null
  created_at: string
}

export interface Task {
  id: string
  title: string
  status: string
  position: number
  pending_approvals?: TaskApproval[]
}

const soundTask = kindOf<Task>({ title: 'Untitled task', pending_approvals: [] })
const soundApproval = kindOf<TaskApproval>({ title: 'Untitled approval' })

export const tasksApi = {
  // Approvals are nested records, so they need a pass of their own through `soundApproval` after
  // the tasks have been through `soundTask`. The spread keeps the task's other fields.
  list: async (): Promise<Task[]> =>
    soundTask.list(await get(at`/tasks`)).map((task) => ({
      ...task,
      pending_approvals: soundApproval.list(task.pending_approvals),
    })),
  create: (task: Partial<Task>) => post<Task>(at`/tasks`, task),
  get: (taskId: string) => get<Task>(at`/tasks/${taskId}`),
  update: (taskId: string, changes: Partial<Task>) => put<Task>(at`/tasks/${taskId}`, changes),
  // Status and position travel in one request, so a move to another status arrives with its place
  // there.
  updatePosition: (taskId: string, status: string, position: number) =>
    patch(at`/tasks/${taskId}/position`, { status, position }),
  delete: (taskId: string) => del(at`/tasks/${taskId}`),
}

/**
 * The union ties the text to its status: `{ status: 'custom' }` alone does not compile.
 */
export type ApprovalDecision =
  | { status: 'approved' | 'declined' }
  | { status: 'custom'; custom_status: string }

export const taskApprovalsApi = {
  list: (taskId: string) => get<TaskApproval[]>(at`/tasks/${taskId}/approvals`),
  decide: (approvalId: string, decision: ApprovalDecision) =>
    post<TaskApproval>(at`/tasks/approvals/${approvalId}/decision`, decision),
}
