// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen, within } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { schedulesApi } from '@/core/endpoints/schedules'
import { queryClient } from '@/core/query/query-cache'
import type { Schedule } from '@/core/records'
import { loseProjects, showPage } from '@/workspace/testing'
import { Schedules } from './schedules'

/**
 * Runs at nine on the 1st and the 15th. The monthly mode has room for one day of the month, so
 * this table can't be shown by it.
 */
const briefing: Schedule = {
  id: 'S',
  schedule_type: 'prompt',
  name: 'Briefing',
  message: 'What is new?',
  project_id: 'P',
  cron_expression: '0 9 1,15 * *',
  timezone: 'Asia/Kathmandu',
  enabled: true,
}
/**
 * The page calls these same functions on the shared object, so the spies see its requests and
 * decide what the service answers.
 */
const list = vi.spyOn(schedulesApi, 'list')
const create = vi.spyOn(schedulesApi, 'create')
const update = vi.spyOn(schedulesApi, 'update')

/**
 * The answer has to be set before the page is shown, because the list is read on mounting. The
 * `main` element is there for the test that follows the focus after a deletion.
 */
const open = (schedules: Schedule[], projects = [{ id: 'P', name: 'Shop' }]) => {
  list.mockResolvedValue(schedules)
  showPage(() => null, {
    projects,
    screen: (
      <main>
        <Schedules />
      </main>
    ),
  })
}
/**
 * Throws when no such button exists or several do, so a press also checks what is on screen.
 */
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))
/**
 * Replaces the whole text of the field at once instead of adding to it.
 */
const type = (label: string, value: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value } })

// The query cache is shared by all tests of this module and would show the schedules of the former
// one. The calls are forgotten too, since some tests count them or expect none.
beforeEach(() => {
  queryClient.removeQueries()
  create.mockReset()
  update.mockReset()
})
// Takes the page down, or the next test would find its buttons twice.
afterEach(cleanup)

// Edits just the name of a schedule while its prompt changes elsewhere, and lets the first attempt
// to save fail.
it('keeps a time table that it cannot show, what others change, and all that was typed when saving fails', async () => {
  open([briefing])
  fireEvent.keyDown(await screen.findByRole('button', { name: 'Actions for Briefing' }), { key: 'Enter' })
  fireEvent.click(await screen.findByRole('menuitem', { name: 'Edit' }))
  // Spaces alone don't make a name.
  type('Name', '  ')
  expect(screen.getByRole('button', { name: 'Continue' })).toHaveProperty('disabled', true)
  type('Name', ' Morning ')
  press('Continue')
  // From here on the service has a newer prompt than the one the dialog opened with. It must
  // survive, as the user hasn't touched that field.
  list.mockResolvedValue([{ ...briefing, message: 'What is new today?' }])
  // An error without a message brings up the dialog's own wording. The second attempt succeeds.
  update.mockRejectedValueOnce(new Error('')).mockResolvedValue(briefing)
  press('Save changes')
  await screen.findByText("Couldn't save the schedule. Try again.")
  // Pressed again without typing anything, so the body below shows that the form outlived the
  // failure.
  press('Save changes')
  await vi.waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  // The name comes trimmed, the prompt is the newer one, and the cron expression is still the one
  // that no mode could show.
  expect(update).toHaveBeenLastCalledWith('S', {
    schedule_type: 'prompt',
    project_id: 'P',
    name: 'Morning',
    description: '',
    message: 'What is new today?',
    cron_expression: '0 9 1,15 * *',
    timezone: 'Asia/Kathmandu',
    enabled: true,
  })
})

// Loses the answer to a creation and then to an update, and expects later attempts to find the
// stored schedule instead of creating another.
it('makes no second schedule of one whose answer got lost, whatever has been changed since', async () => {
  // Already listed, and with the name, prompt and project that are typed below. It must never be
  // taken for the new one.
  const twin = { ...briefing, id: 'T', name: 'Briefing', message: 'What is new?', timezone: 'UTC' }
  open([twin])
  fireEvent.click((await screen.findAllByRole('button', { name: 'New schedule' }))[0]!)
  type('Prompt', 'What is new?')
  type('Name', 'Briefing')
  fireEvent.click(screen.getByRole('combobox', { name: 'Project' }))
  fireEvent.click(screen.getByRole('option', { name: 'Shop' }))
  press('Continue')
  // Acts as a service that stores what was sent but whose answer never arrives. Both records get
  // the sent members, and T stands first, so only the ids noted before the dialog opened can tell
  // S apart.
  const lose = async (made: Partial<Schedule>) => {
    list.mockResolvedValue([
      { ...twin, ...made, id: 'T' },
      { ...briefing, ...made, id: 'S' },
    ])
    throw new Error('The request timed out.')
  }
  create.mockImplementation(lose)
  press('Create schedule')
  await screen.findByText('The request timed out.')
  // Renames before saving again, so the form no longer equals what the service has. The update
  // must still go to S.
  const saveAs = async (name: string) => {
    press('Back')
    type('Name', name)
    press('Continue')
    await act(async () => press('Create schedule'))
    await vi.waitFor(() => expect(update).toHaveBeenLastCalledWith('S', expect.objectContaining({ name })))
  }
  // This answer gets lost too, after the name has become "Morning". The next attempt can then find
  // S only if every form sent is remembered, not just the first.
  update.mockImplementationOnce((_id, made) => lose(made))
  await saveAs('Morning')
  await screen.findByText('The request timed out.')
  update.mockResolvedValue(briefing)
  await saveAs('Evening')
  await vi.waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  // Three attempts to save, one creation.
  expect(create).toHaveBeenCalledOnce()
})

// Covers a double click that runs on into the save button, and Escape while a save is under way.
it('stays open until it is saved, so that no failure is missed', async () => {
  open([briefing])
  fireEvent.keyDown(await screen.findByRole('button', { name: 'Actions for Briefing' }), { key: 'Enter' })
  fireEvent.click(await screen.findByRole('menuitem', { name: 'Edit' }))
  type('Name', 'Morning')
  press('Continue')
  // The second press of a double click.
  await act(async () => fireEvent.click(screen.getByRole('button', { name: 'Save changes' }), { detail: 2 }))
  // A `detail` of 2 marks the second click of a pair, which must not save a form the user has only
  // just reached.
  expect(update).not.toHaveBeenCalled()
  let refuse = (_failure: Error) => {}
  // The executor runs at once, so `refuse` is the real rejection by the time the button is
  // pressed, and the save hangs until it is called.
  update.mockReturnValue(new Promise((_, reject) => (refuse = reject)))
  press('Save changes')
  await vi.waitFor(() => expect(update).toHaveBeenCalled())
  // Pressed while the answer is still open. Had the dialog closed, the failure below would have
  // nowhere to appear.
  fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape' })
  refuse(new Error('The service is down'))
  await screen.findByText('The service is down')
})

it('offers a time zone of its own again after a look at another', async () => {
  open([briefing])
  fireEvent.keyDown(await screen.findByRole('button', { name: 'Actions for Briefing' }), { key: 'Enter' })
  fireEvent.click(await screen.findByRole('menuitem', { name: 'Edit' }))
  press('Continue')
  // The second round is the point: the original zone is no longer the chosen one, and `getByRole`
  // throws unless it is still offered.
  for (const zone of ['Asia/Tokyo', 'Asia/Kathmandu']) {
    fireEvent.click(screen.getByRole('combobox', { name: 'Timezone' }))
    fireEvent.click(screen.getByRole('option', { name: zone }))
  }
  expect(screen.getByRole('combobox', { name: 'Timezone' }).textContent).toBe('Asia/Kathmandu')
})

// A step of 15 minutes opens with the "Run every" field. 90 is above the limit of 59, so saving is
// blocked and the range is named; 30 clears the message again.
it('says why a time table cannot be saved', async () => {
  open([{ ...briefing, cron_expression: '*/15 * * * *' }])
  fireEvent.keyDown(await screen.findByRole('button', { name: 'Actions for Briefing' }), { key: 'Enter' })
  fireEvent.click(await screen.findByRole('menuitem', { name: 'Edit' }))
  press('Continue')
  type('Run every', '90')
  expect(screen.getByRole('button', { name: 'Save changes' })).toHaveProperty('disabled', true)
  screen.getByText('Enter a number from 1 to 59.')
  type('Run every', '30')
  expect(screen.queryByText('Enter a number from 1 to 59.')).toBeNull()
})

it('lists and edits a schedule of which the service tells next to nothing', async () => {
  // The cast lets in nulls that the type rules out.
  open([{ id: 'S', name: '', cron_expression: null, timezone: null } as unknown as Schedule])
  fireEvent.keyDown(await screen.findByRole('button', { name: 'Actions for Untitled schedule' }), {
    key: 'Enter',
  })
  fireEvent.click(await screen.findByRole('menuitem', { name: 'Edit' }))
  // The placeholder name belongs to the list. In the form it would be saved as if the user had
  // typed it.
  expect(screen.getByLabelText('Name')).toHaveProperty('value', '')
})

// A failed pause names the action that failed and leaves the switch on. The same page also shows
// that a schedule of type flow has a shorter menu.
it('leaves the switch as it was when a schedule could not be paused', async () => {
  open([briefing, { ...briefing, id: 'T', name: 'Flow', schedule_type: 'flow', flow_id: 'F' }])
  update.mockRejectedValue(new Error(''))
  fireEvent.click(await screen.findByRole('switch', { name: 'Briefing is active' }))
  await screen.findByText("Couldn't pause the schedule. Try again.")
  // Nothing but the switch is sent, so a pause can't overwrite other members with old values.
  expect(update).toHaveBeenCalledWith('S', { enabled: false })
  screen.getByRole('switch', { name: 'Briefing is active' })
  fireEvent.keyDown(screen.getByRole('button', { name: 'Actions for Flow' }), { key: 'Enter' })
  const menu = within(await screen.findByRole('menu'))
  expect(menu.getAllByRole('menuitem').map(({ textContent }) => textContent)).toEqual([
    'Edit in flow',
    'Delete',
  ])
})

// The service pauses the schedule and then the answer fails. The page must show the error and
// still follow the list, which by now says paused.
it('shows a schedule as it is also where the answer to its switch got lost', async () => {
  open([briefing])
  update.mockImplementation(async () => {
    list.mockResolvedValue([{ ...briefing, enabled: false }])
    throw new Error('The request timed out.')
  })
  fireEvent.click(await screen.findByRole('switch', { name: 'Briefing is active' }))
  await screen.findByText('The request timed out.')
  expect(await screen.findByRole('switch', { name: 'Briefing is paused' })).toBeTruthy()
})

it('keeps the focus on the page when a schedule is deleted by key', async () => {
  vi.spyOn(schedulesApi, 'delete').mockResolvedValue(undefined)
  open([briefing])
  const actions = await screen.findByRole('button', { name: 'Actions for Briefing' })
  actions.focus()
  fireEvent.keyDown(actions, { key: 'Enter' })
  fireEvent.click(await screen.findByRole('menuitem', { name: 'Delete' }))
  let answer = (_schedules: Schedule[]) => {}
  // Drops the former answer and holds back the next one, so the moment between the deletion and
  // the fresh list can be looked at.
  list.mockReset().mockReturnValue(new Promise((resolve) => (answer = resolve)))
  fireEvent.click(await screen.findByRole('button', { name: 'Delete' }))
  await vi.waitFor(() => expect(list).toHaveBeenCalled())
  // Lets pending work finish, which would give a dialog that closes too early the time to do so.
  await act(async () => {})
  expect(screen.getByRole('alertdialog')).toBeTruthy()
  answer([])
  await screen.findByText('No schedules yet')
  // The row and its button are gone by now, so the focus has to land on something that remains.
  await vi.waitFor(() => expect(document.activeElement).toBe(screen.getByRole('main')))
})

it('asks for a project first', async () => {
  open([], [])
  await screen.findByText('Schedules run inside a project. Create a project first, then come back here.')
  expect(screen.getByRole('button', { name: 'New schedule' })).toHaveProperty('disabled', true)
  // Having no projects and failing to load them look alike in an empty array, but they need
  // different advice.
  await loseProjects()
  expect(screen.queryByText(/Create a project first/)).toBeNull()
  // The text of the message and of its button run together in `textContent`.
  expect(screen.getByRole('alert').textContent).toBe("Couldn't load projectsTry again")
})

// A failed read leaves the page with an empty array as well. The failure has to win over the note
// for an empty list.
it('says that a list which could not be read is not empty', async () => {
  list.mockRejectedValueOnce(new Error('The service is down'))
  showPage(() => null, { projects: [], screen: <Schedules /> })
  const told = await screen.findByText("Couldn't load schedules")
  expect(told.closest('[role=alert]')!.textContent).toContain('The service is down')
  expect(screen.queryByText('No schedules yet')).toBeNull()
})
