// @vitest-environment happy-dom
import { cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import type { MemoryGroup } from '@/core/endpoints/memory'
import { gatewayPage, refuse } from '@/workspace/testing'
import { showSettings } from '../testing'

// Without this the page of one test would stay in the document, and the next test's queries by
// role could match elements of both.
afterEach(cleanup)

/**
 * `getByRole` throws unless exactly one button matches, so a press also checks that the button is
 * there now. A string has to match the whole name: 'Delete' doesn't find "Delete memory system".
 */
const press = (name: string | RegExp) => fireEvent.click(screen.getByRole('button', { name }))
const project = (id: string, fields = {}) => ({ id, name: id, is_personal: false, ...fields })
/**
 * An empty group that the viewer may manage, with `fields` overriding the defaults. The count
 * isn't derived from `projects`, so a test sets both, or leaves them at odds on purpose.
 */
const system = (id: string, fields: Partial<MemoryGroup> = {}): MemoryGroup => ({
  id,
  name: id,
  project_count: 0,
  projects: [],
  created_at: '2025-01-05T12:00:00Z',
  can_manage: true,
  ...fields,
})

it('shows of the projects what the viewer may see, and how many there are beside', async () => {
  const groups = [
    system('Shop', { project_count: 5, projects: ['A', 'B'].map((id) => project(id)), can_manage: false }),
    // Its service doesn't count them.
    system('Other', { projects: ['C', 'D', 'E', 'F'].map((id) => project(id)) }),
    system('Empty'),
  ]
  await showSettings('/settings/memory-groups', {}, { 'GET /memory/groups': groups })
  await screen.findByText('No projects')
  // The slice drops the header row and keeps the first two groups. Shop lists 2 of 5, hence
  // "AB+3". Other lists four but counts 0, and the table shows three of them and "+1".
  expect(
    screen
      .getAllByRole('row')
      .map(({ textContent }) => textContent)
      .slice(1, 3),
  ).toEqual([expect.stringContaining('AB+3'), expect.stringContaining('CDE+1')])
  // Shop has `can_manage` set to false, so its dialog must offer none of the buttons that change
  // something.
  press('Shop')
  screen.getByText("+3 projects you can't see")
  expect(screen.queryByRole('button', { name: /^(Edit|Add project|Remove|Delete)/ })).toBeNull()
})

it('opens a new system for its projects, and offers those that may join', async () => {
  // Stands for what the service has stored. The handler for GET is a function, so a later read
  // sees what POST and DELETE have put here.
  let groups: MemoryGroup[] = []
  const { written } = await showSettings(
    '/settings/memory-groups',
    {},
    {
      'GET /memory/groups': () => groups,
      'GET /projects': [
        project('Storefront'),
        project('Mine', { is_personal: true }),
        project('Old', { status: 'archived' }),
      ],
      'POST /memory/groups': () => {
        groups = [system('Clients')]
        return groups[0]!
      },
      'PUT /memory/groups/Clients/projects/Storefront': refuse(409, { error: 'It is full.' }),
      'DELETE /memory/groups/Clients': () => {
        groups = []
        return {}
      },
    },
  )
  fireEvent.click(await screen.findByRole('button', { name: 'New memory system' }))
  // Blanks alone don't count as a name.
  fireEvent.change(screen.getByLabelText('Name'), { target: { value: '  ' } })
  expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Create' }).disabled).toBe(true)
  fireEvent.change(screen.getByLabelText('Name'), { target: { value: ' Clients ' } })
  press('Create')
  await screen.findByText('No projects yet. Add at least two so their agents can share memory.')
  press('Add project')
  // Of the three projects, "Mine" is personal and "Old" is archived, which leaves one option.
  expect((await screen.findAllByRole('option')).map(({ textContent }) => textContent)).toEqual(['Storefront'])
  fireEvent.click(screen.getByRole('option'))
  await screen.findByText('It is full.')

  // The first press opens the confirmation and the second one confirms it.
  press('Delete')
  press('Delete memory system')
  await screen.findByText('No memory systems yet')
  // Waits, because the dialog closes after the deletion has resolved, which needn't be the moment
  // when the empty list appears.
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  // The writes in the order in which they were sent, including the PUT that was refused. The name
  // arrives without its blanks.
  expect(written()).toEqual([
    'POST /memory/groups {"name":"Clients","description":""}',
    'PUT /memory/groups/Clients/projects/Storefront',
    'DELETE /memory/groups/Clients',
  ])
})

// The id decides the action: Hiring is in the group already and can be removed, while Storefront
// is not and can be added.
it.each([
  ['adding', 'Storefront', "Couldn't add the project. Try again."],
  ['removing', 'Hiring', "Couldn't remove the project. Try again."],
])('says in words of its own when a gateway keeps %s a project from the service', async (_, id, text) => {
  // Adding and removing use the same path with different methods, so both are answered with the
  // gateway's page and either case can run.
  const path = `/memory/groups/Clients/projects/${id}`
  await showSettings(
    '/settings/memory-groups',
    {},
    {
      'GET /memory/groups': [system('Clients', { project_count: 1, projects: [project('Hiring')] })],
      'GET /projects': [project('Storefront')],
      [`PUT ${path}`]: gatewayPage,
      [`DELETE ${path}`]: gatewayPage,
    },
  )
  fireEvent.click(await screen.findByRole('button', { name: 'Clients' }))
  if (id === 'Hiring') press(/^Remove/)
  else {
    press('Add project')
    fireEvent.click(await screen.findByRole('option'))
  }
  expect(await screen.findByText(text)).toBeTruthy()
})
