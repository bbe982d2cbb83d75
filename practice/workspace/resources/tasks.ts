import type { Task, TaskApproval } from '@/core/endpoints/tasks'

import { del, get, patch, post, put, Refusal, text } from '../http/call'
import type { CallContext } from '../http/call'
import { omit } from '../fields'
import { requireCompany } from '../people/people'
import { isoAgo, isoNow, newId, stableId, worldPart } from '../world'

interface StoredTask extends Task {
  company_id: string
  approvals: TaskApproval[]
}

const tasks = worldPart((world) => {
  const company_id = stableId('workspace northwind')
  const add = (
    title: string,
    status: string,
    position: number,
    questions: [string, string, number][] = [],
  ) => {
    const id = stableId(`task ${title}`)
    const approvals = questions.map(([question, description, minutes]): TaskApproval => ({
      id: stableId(`approval ${question}`),
      task_id: id,
      title: question,
      description,
      status: 'pending',
      created_at: isoAgo(world, minutes),
    }))
    return [id, { id, company_id, title, status, position, approvals }] as const
  }
  return new Map<string, StoredTask>([
    add('Send the April newsletter', 'in_progress', 0, [
      [
        'Send it to 8,412 people?',
        'The list leaves out everyone who unsubscribed in March.\nIt goes out on Thursday at nine.',
        14,
      ],
    ]),
    add('Refund the damaged parcels', 'in_progress', 1, [
      ['Refund 312.40 € to six customers?', 'Each sent a picture of the damage.', 95],
      ['Ask the parcel service for the money back?', '', 90],
    ]),
    add('Rename the size chart', 'done', 0),
  ])
})

const tasksOf = (context: CallContext) => {
  const companyId = requireCompany(context)
  return [...tasks(context.world).values()]
    .filter((task) => task.company_id === companyId)
    .sort((a, b) => a.position - b.position)
}

function requireTask(context: CallContext): StoredTask {
  const task = tasksOf(context).find((one) => one.id === context.params.id)
  if (!task) throw new Refusal(404, 'There is no such task.')
  return task
}

const recordOf = (task: StoredTask): Task => ({
  ...omit(task, 'company_id', 'approvals'),
  pending_approvals: task.approvals.filter((one) => one.status === 'pending'),
})

const DECISIONS = ['approved', 'declined', 'custom'] as const

export const taskCalls = [
  get<Task[]>('/tasks', (context) => tasksOf(context).map(recordOf)),
  post<Task>('/tasks', (context) => {
    const title = text(context.body.title).trim()
    if (!title) throw new Refusal(400, 'A task needs a title.')
    const task: StoredTask = {
      status: 'todo',
      position: tasksOf(context).length,
      ...context.body,
      id: newId(),
      company_id: requireCompany(context),
      title,
      approvals: [],
    }
    tasks(context.world).set(task.id, task)
    return recordOf(task)
  }),
  get<Task>('/tasks/:id', (context) => recordOf(requireTask(context))),
  put<Task>('/tasks/:id', (context) => {
    const task = requireTask(context)
    const { id, company_id, approvals } = task
    return recordOf(Object.assign(task, context.body, { id, company_id, approvals }))
  }),
  patch('/tasks/:id/position', (context) => {
    const { status, position } = context.body
    return recordOf(
      Object.assign(requireTask(context), { status: text(status), position: Number(position) || 0 }),
    )
  }),
  del('/tasks/:id', (context) => void tasks(context.world).delete(requireTask(context).id)),

  get<TaskApproval[]>('/tasks/:id/approvals', (context) => requireTask(context).approvals),
  post<TaskApproval>('/tasks/approvals/:id/decision', (context) => {
    const approval = tasksOf(context)
      .flatMap((task) => task.approvals)
      .find((one) => one.id === context.params.id)
    if (!approval) throw new Refusal(404, 'There is no such approval.')
    if (approval.status !== 'pending') throw new Refusal(409, 'This has already been decided.')
    const status = DECISIONS.find((one) => one === context.body.status)
    const custom_status = text(context.body.custom_status).trim()
    if (!status || (status === 'custom' && !custom_status))
      throw new Refusal(400, 'Approve it, decline it or say what else.')
    return Object.assign(approval, {
      status,
      ...(status === 'custom' && { custom_status }),
      decided_at: isoNow(context.world),
    })
  }),
]
