// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen, within } from '@testing-library/react'
import { toast } from 'sonner'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { projectsApi } from '@/core/endpoints/projects'
import type { Project } from '@/core/records'
import { useProjects } from '@/core/data/shared-lists'
import { queryClient } from '@/core/query/query-cache'
import { pressBeside } from '@/ui/testing'
import { showPage } from '@/workspace/testing'
import { NewProjectDialog } from './new-project-dialog'
import { ProjectSettingsDialog } from './project-settings-dialog'

const update = vi.spyOn(projectsApi, 'update')
const updateMembers = vi.spyOn(projectsApi, 'updateMembers')
/**
 * One person and two groups, so that a test can take a group away and still see that the rest is
 * sent along.
 */
const members = { users: [{ user_id: 'u1' }], groups: [{ group_id: 'g1' }, { group_id: 'g2' }] }
const onClose = vi.fn()

beforeEach(() => {
  // The mocks are shared by the whole file. Without the reset, calls and prepared answers of one
  // test would count in the next, and toHaveBeenCalledOnce() would depend on the order of the
  // tests.
  for (const mock of [update, updateMembers, onClose]) mock.mockReset()
  vi.spyOn(projectsApi, 'getMembers').mockResolvedValue(members)
})
afterEach(cleanup)

const project = { id: 'P', name: 'Shop', is_personal: false, file_system_type: 'regular' } satisfies Project

/** As the shell shows them: with the project of the workspace's list. */
function Settings({ section }: { section: 'general' | 'members' }) {
  // Read from the cached list rather than from the constant, so a change that the dialog writes to
  // the cache comes back to it as a new prop.
  const shown = useProjects().projects[0]
  return (
    shown && (
      <ProjectSettingsDialog
        section={section}
        onSectionChange={() => {}}
        onClose={onClose}
        project={shown}
        onRename={() => Promise.reject(new Error('Taken'))}
        tools={null}
      />
    )
  )
}

/**
 * The fields override those of the sample project, and the result goes into the list that Settings
 * reads.
 */
const openSettings = (fields: Partial<Project> = {}, section: 'general' | 'members' = 'general') =>
  showPage(() => null, { projects: [{ ...project, ...fields }], screen: <Settings section={section} /> })

const isPressed = (name: string) => screen.getByRole('button', { name }).getAttribute('aria-pressed')

it('keeps the latest of two quick choices beside what others have chosen, and tells of its fate alone', async () => {
  openSettings()
  // The backend already has an icon that the opened page doesn't know of, as if somebody else had
  // chosen it meanwhile.
  let stored: Project = { ...project, meta: { icon: 'box' } }
  vi.spyOn(projectsApi, 'get').mockImplementation(async () => stored)
  let refuse = (_reason: Error) => {}
  // The first save hangs until refuse() is called, which leaves time for a second choice. Later
  // saves are answered by the implementation below, which also updates what get() returns.
  update.mockReturnValueOnce(new Promise((_resolve, reject) => (refuse = reject)))
  update.mockImplementation(async (_id, changes) => (stored = { ...stored, ...changes }))
  fireEvent.click(screen.getByRole('button', { name: 'Red' }))
  fireEvent.click(screen.getByRole('button', { name: 'Green' }))
  // Green has been pressed too, yet only the save for Red is under way: the second choice waits
  // for the first.
  await vi.waitFor(() => expect(update).toHaveBeenCalledOnce())
  refuse(new Error('Too late'))
  // The foreign icon and the latest colour arrive together, so the change was applied to the
  // fetched look and not to the one on the page.
  await vi.waitFor(() =>
    expect(update).toHaveBeenLastCalledWith('P', { meta: { icon: 'box', color: 'green' } }),
  )
  expect(isPressed('Green')).toBe('true')
  // The refusal belonged to Red, which Green has replaced, so it isn't shown.
  expect(screen.queryByText('Too late')).toBeNull()

  update.mockRejectedValue(new Error('Offline'))
  fireEvent.click(screen.getByRole('button', { name: 'Reset to automatic' }))
  await screen.findByText('Offline')
  expect(update).toHaveBeenLastCalledWith('P', { meta: {} })
  // The refused reset is dropped and the page returns to the last look that was saved.
  expect(isPressed('Green')).toBe('true')
})

it('saves a choice, and nothing else, also where the workspace is left at once', async () => {
  const stored = { ...project, meta: { icon: 'box', color: 'red' } }
  // Holds back the fetch of the latest project, so that the cache can be emptied while the save
  // still waits for it.
  let answer!: (latest: Project) => void
  vi.spyOn(projectsApi, 'get').mockReturnValue(new Promise((resolve) => (answer = resolve)))
  update.mockResolvedValue(stored)
  updateMembers.mockResolvedValue(members)
  openSettings(stored)
  fireEvent.click(screen.getByRole('button', { name: 'Green' }))
  // Stands for leaving the workspace: the cached list, from which a save could otherwise take the
  // project, is gone.
  act(() => queryClient.removeQueries())
  // It may close, too, before it is known what else was chosen.
  window.dispatchEvent(new Event('pagehide'))
  // Only now is the icon known. The full list of calls is compared, so an extra save sent on
  // pagehide without the icon would fail the test.
  answer(stored)
  await vi.waitFor(() =>
    expect(update.mock.calls).toEqual([['P', { meta: { icon: 'box', color: 'green' } }]]),
  )
  cleanup()

  openSettings({}, 'members')
  // The first Remove button belongs to group g1, as the expected request shows: it keeps u1 and
  // g2.
  fireEvent.click((await screen.findAllByRole('button', { name: /^Remove/ }))[0]!)
  act(() => queryClient.removeQueries())
  await vi.waitFor(() =>
    expect(updateMembers).toHaveBeenCalledWith('P', { ...members, groups: [{ group_id: 'g2' }] }),
  )
})

it('shows a personal project without what is about sharing', () => {
  // Asks for the members section, which a personal project doesn't offer. The "Only you" row shows
  // that the general section appears in its place.
  openSettings({ is_personal: true }, 'members')
  const sections = within(screen.getByRole('navigation', { name: 'Project settings sections' }))
  expect(sections.getAllByRole('button').map(({ textContent }) => textContent)).toEqual([
    'General',
    'Integrations',
  ])
  screen.getByText('Only you')
  expect(screen.queryByRole('group', { name: 'Icon' })).toBeNull()
})

it('takes a group away and leaves the people as they are', async () => {
  updateMembers.mockResolvedValue(members)
  openSettings({}, 'members')
  fireEvent.click((await screen.findAllByRole('button', { name: /^Remove/ }))[0]!)
  // The request carries complete lists, not the difference, so the untouched people have to be in
  // it again.
  await vi.waitFor(() =>
    expect(updateMembers).toHaveBeenCalledWith('P', { ...members, groups: [{ group_id: 'g2' }] }),
  )
})

it('stays open while a name is being given up', async () => {
  openSettings()
  fireEvent.click(screen.getByRole('button', { name: 'Rename' }))
  const field = screen.getByRole('textbox', { name: 'Project name' })
  fireEvent.change(field, { target: { value: 'Store' } })
  // The rename given by Settings always rejects with "Taken", which leaves the field open with its
  // message.
  fireEvent.keyDown(field, { key: 'Enter' })
  await screen.findByText('Taken')
  fireEvent.keyDown(field, { key: 'Escape' })
  await screen.findByRole('button', { name: 'Rename' })
  // The Escape ended the renaming alone and didn't reach the dialog as a wish to close.
  expect(onClose).not.toHaveBeenCalled()
})

it('tells whoever has gone on that the project keeps its name', async () => {
  const tell = vi.spyOn(toast, 'error')
  const { unmount } = openSettings()
  fireEvent.click(screen.getByRole('button', { name: 'Rename' }))
  const field = screen.getByRole('textbox', { name: 'Project name' })
  fireEvent.change(field, { target: { value: 'Store' } })
  fireEvent.keyDown(field, { key: 'Enter' })
  // Unmounted while the rename is still unanswered, so no field is left to show the failure and a
  // toast has to.
  unmount()
  await vi.waitFor(() =>
    expect(tell).toHaveBeenCalledWith(
      "Couldn't rename the project",
      expect.objectContaining({ description: 'Taken' }),
    ),
  )
})

it('loses no name to a press beside the dialog', async () => {
  const { unmount } = openSettings()
  fireEvent.click(screen.getByRole('button', { name: 'Rename' }))
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Store' } })
  await pressBeside({ isLate: true })
  // The press beside the dialog sends the typed name off before closing; its refusal is the proof
  // that it was tried.
  await screen.findByText('Taken')
  expect(onClose).toHaveBeenCalledOnce()
  unmount()

  showPage(() => null, { screen: <NewProjectDialog onClose={onClose} /> })
  fireEvent.input(screen.getByRole('textbox', { name: 'Project name' }), { target: { value: 'Sale' } })
  await pressBeside({ isLate: true })
  // The count still stands at one from the first half. The press beside the new dialog, which
  // holds a typed name, has added no call.
  expect(onClose).toHaveBeenCalledOnce()
})

it('creates a project with the look that was chosen, and with a name', async () => {
  // The dialog logs a failed creation, which this test brings about on purpose.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const create = vi.spyOn(projectsApi, 'create').mockRejectedValue(new Error('Offline'))
  showPage(() => null, { screen: <NewProjectDialog onClose={onClose} /> })
  const field = screen.getByRole('textbox', { name: 'Project name' })
  const enter = () => fireEvent.submit(field)
  // A single space is trimmed to an empty name, so the form can't be submitted, not even with
  // Enter.
  fireEvent.change(field, { target: { value: ' ' } })
  enter()
  expect(create).not.toHaveBeenCalled()

  fireEvent.change(field, { target: { value: 'Sale' } })
  // The dialog opens with a random colour and icon pressed. Pressing each again takes it back,
  // which makes the expected meta a fixed {}.
  for (const chosen of screen.getAllByRole('button', { pressed: true })) fireEvent.click(chosen)
  enter()
  await screen.findByText('Offline')
  expect(create).toHaveBeenLastCalledWith(expect.objectContaining({ name: 'Sale', meta: {} }))
  fireEvent.click(screen.getByRole('button', { name: 'Teal' }))
  // The failed try created nothing, so this submit calls create() again. The icon stays out of
  // meta, since only a colour was chosen anew.
  enter()
  const meta = { color: 'teal' }
  await vi.waitFor(() => expect(create).toHaveBeenLastCalledWith(expect.objectContaining({ meta })))
})
