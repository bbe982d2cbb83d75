/*
 * Serves a workspace's tasks and takes people's decisions on the questions attached to them. The
 * tasks sit in a map set up through `worldPart`, and both routes read it by way of `tasksOf`,
 * which passes it through `ownRecords` and sorts by position. A decision changes the stored
 * question in place, so the next listing no longer carries it as pending.
 */
import type { Task, TaskApproval } from '@/core/endpoints/tasks'

import { get, post, Refusal, text, withId } from '../http/call'
import type { CallContext } from '../http/call'
import { omit } from '../fields'
import { ownRecords } from '../people/people'
import { isoAgo, isoNow, stableId, worldPart } from '../world'

/**
 * What is stored beyond the public task; `recordOf` strips both fields and sends only the pending
 * approvals.
 */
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
    // The id derives from the title alone, so two sample tasks need different titles or the later
    // would replace the earlier in the map.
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

const tasksOf = (context: CallContext) =>
  ownRecords(context, tasks(context.world)).sort((a, b) => a.position - b.position)

const recordOf = (task: StoredTask): Task => ({
  ...omit(task, 'company_id', 'approvals'),
  pending_approvals: task.approvals.filter((one) => one.status === 'pending'),
})

const DECISIONS = ['approved', 'declined', 'custom'] as const

export const taskCalls = [
  get<Task[]>('/tasks', (context) => tasksOf(context).map(recordOf)),
  post<TaskApproval>('/tasks/approvals/:id/decision', (context) => {
    const approvals = tasksOf(context).flatMap((task) => task.approvals)
    const approval = withId(approvals, context.params.id, 'approval')
    // Decided questions stay in the task, so a second decision finds the record and ends here
    // instead of overwriting the first.
    if (approval.status !== 'pending') throw new Refusal(409, 'This has already been decided.')
    // Matching against the list turns an unknown status into undefined, which is refused below
    // together with a `custom` that has no words.
    const status = DECISIONS.find((one) => one === context.body.status)
    const custom_status = text(context.body.custom_status).trim()
    if (!status || (status === 'custom' && !custom_status))
      throw new Refusal(400, 'Approve it, decline it or say what else.')
    // Assigning into the stored object is what saves the decision; a copy would leave the question
    // pending.
    return Object.assign(approval, {
      status,
      ...(status === 'custom' && { custom_status }),
      decided_at: isoNow(context.world),
    })
  }),
]
