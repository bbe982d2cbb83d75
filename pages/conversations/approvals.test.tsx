// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen, within } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { type Task, taskApprovalsApi, tasksApi } from '@/core/endpoints/tasks'
import { queryClient } from '@/core/query/query-cache'
import { Approvals } from './approvals'
import { policyWith, showCard } from '@/chat/cards/testing'
import { playBackend, refuse, toldWindows } from '@/workspace/testing'

// The spies of one test must not answer the calls of the next.
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

/**
 * `hour` has to be a single digit, since a 0 is put before it: 2 becomes 02:00. Only `mail`
 * belongs to the first task.
 */
const approval = (id: string, hour: number, status = 'pending') => ({
  id,
  task_id: id === 'mail' ? 't1' : 't2',
  title: `Approve ${id}`,
  status,
  created_at: `2026-09-15T0${hour}:00:00Z`,
})
/**
 * `old` is the newest of all but declined, so it must not show up. The third task has no
 * `pending_approvals` at all, which the page has to bear.
 */
const TASKS = [
  { id: 't1', title: 'Newsletter', pending_approvals: [approval('mail', 1), approval('old', 9, 'declined')] },
  { id: 't2', title: 'Refunds', pending_approvals: [approval('refund', 2)] },
  { id: 't3', title: 'Size chart' },
]
const show = () => showCard(policyWith(), () => <Approvals />)
/**
 * Taken in the order of the document, so a comparison checks the sorting too.
 */
const cards = () => screen.queryAllByRole('article').map((card) => card.getAttribute('aria-label'))
const press = (card: string, button: string) =>
  fireEvent.click(within(screen.getByRole('article', { name: card })).getByRole('button', { name: button }))

it('lists what waits, the newest first, and lets go of what is decided', async () => {
  const { sent, written } = playBackend({
    'GET /tasks': TASKS,
    'POST /tasks/approvals/refund/decision': { ...approval('refund', 2), status: 'approved' },
    'POST /tasks/approvals/mail/decision': { ...approval('mail', 1), status: 'custom' },
  })
  show()
  await screen.findByText('Approve mail')
  expect(cards()).toEqual(['Approve refund', 'Approve mail'])
  // The answer carries a `task_id`, so the cached list is patched and the card goes without
  // another reading.
  press('Approve refund', 'Approve')
  await vi.waitFor(() => expect(cards()).toEqual(['Approve mail']))
  expect(toldWindows()).toContain('approvals')
  // With the field still empty, this reports the missing status and sends nothing, as the two
  // entries of `written` show further down.
  press('Approve mail', 'Set Custom')
  expect(screen.getByRole('alert').textContent).toBe('Custom status is required')
  fireEvent.change(screen.getByPlaceholderText('Custom status'), { target: { value: ' Next week ' } })
  press('Approve mail', 'Set Custom')
  await screen.findByText('No pending approvals')
  expect(written()).toEqual([
    'POST /tasks/approvals/refund/decision {"status":"approved"}',
    'POST /tasks/approvals/mail/decision {"status":"custom","custom_status":"Next week"}',
  ])
  // The first reading is the only one: both decisions were worked into the cached list.
  expect(sent.filter((call) => call === 'GET /tasks')).toHaveLength(1)
})

it('takes an answer without a word for a decision that counts', async () => {
  let tasks = TASKS
  playBackend({
    'GET /tasks': () => tasks,
    'POST /tasks/approvals/refund/decision': () => {
      // From here on the server lists only the first task. The empty answer names no task to
      // patch, so the page can learn of this only by reading the list again.
      tasks = TASKS.slice(0, 1)
      return new Response(null, { status: 204 })
    },
  })
  show()
  await screen.findByText('Approve refund')
  press('Approve refund', 'Approve')
  await vi.waitFor(() => expect(cards()).toEqual(['Approve mail']))
  expect(screen.queryByRole('alert')).toBeNull()
})

it('lets go of what is decided also while an older list is on its way', async () => {
  // Replaced by the `resolve` of the second reading, so the test chooses when the older list
  // arrives. From the third reading on, the refund is gone.
  let answer = (_tasks: Task[]) => {}
  const list = vi
    .spyOn(tasksApi, 'list')
    .mockResolvedValueOnce(TASKS as Task[])
    .mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
    .mockResolvedValue(TASKS.slice(0, 1) as Task[])
  vi.spyOn(taskApprovalsApi, 'decide').mockResolvedValue(null as never)
  show()
  await screen.findByText('Approve refund')
  void queryClient.invalidateQueries()
  // The second reading must be under way before the decision, or there would be no older list to
  // compete with.
  await vi.waitFor(() => expect(list).toHaveBeenCalledTimes(2))
  press('Approve refund', 'Approve')
  // This list still holds the refund as pending. It must not bring the card back for good.
  await act(async () => answer(TASKS as Task[]))
  await vi.waitFor(() => expect(cards()).toEqual(['Approve mail']))
})

it('says that somebody else was first, and shows what is left', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  let tasks = TASKS
  playBackend({
    'GET /tasks': () => tasks,
    'POST /tasks/approvals/refund/decision': () => {
      // The refusal comes together with a shorter list, so the card can only leave through the
      // reading that follows a failure.
      tasks = TASKS.slice(0, 1)
      return refuse(409, {})()
    },
  })
  show()
  await screen.findByText('Approve refund')
  press('Approve refund', 'Decline')
  await screen.findByText('Failed to update approval')
  await vi.waitFor(() => expect(cards()).toEqual(['Approve mail']))
})
