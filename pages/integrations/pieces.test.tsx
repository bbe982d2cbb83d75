// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { queryClient } from '@/core/query/query-cache'
import { playRead } from '@/core/query/testing'
import { playBackend, refuse, showPage } from '@/workspace/testing'
import { ShareRecipientsPicker } from './share-recipients-picker'
import { type ToolListItem, ToolPermissionList } from './tool-permission-list'
import { useIntegrationConnections } from './use-integration-connections'
import { useIntegrationLogos } from './use-integration-logos'

// Renders pieces of the integrations pages against a played backend and checks them by the text of
// the whole document and by the callbacks they make. Because that text spans the body, what one
// test has rendered must be gone before the next begins. The hooks have no screen of their own, so
// a small component prints their results for comparison.
afterEach(cleanup)

/**
 * A function, as the text changes between checks. Neighbouring elements join without a space,
 * hence "tools6" below.
 */
const text = () => document.body.textContent
const tool = (id: string, fields: Partial<ToolListItem> = {}): ToolListItem => ({
  id,
  name: `Tool ${id}`,
  value: false,
  ...fields,
})

it('sets the tools of a group that the search left, and no locked one', () => {
  playBackend()
  const onChange = vi.fn()
  // `a`, `b` and `c` have no `access` and make up the 3 other tools; `d` to `i` are the 6
  // read-only ones.
  const tools = [
    tool('a', { value: true, description: 'mail' }),
    tool('b', { description: 'mail' }),
    tool('c', { description: 'mail', locked: 'Admins only' }),
    ...Array.from('defghi', (id) => tool(id, { access: 'read' })),
  ]
  showPage(() => null, { screen: <ToolPermissionList tools={tools} onChange={onChange} /> })
  expect(text()).toMatch(/Read-only tools6.*Other tools3/)
  // The read-only group stands first, so the first such button belongs to `d`. In these calls true
  // goes with Blocked and false with Allowed.
  fireEvent.click(screen.getAllByRole('button', { name: 'Blocked' })[0]!)
  expect(onChange).toHaveBeenLastCalledWith(['d'], true)
  // Spaces and case don't count, and descriptions are searched too: `a`, `b` and `c` remain.
  fireEvent.change(screen.getByLabelText('Search tools'), { target: { value: ' MAIL ' } })
  // Mixed, because `a` is true and `b` false. The choice then covers both but leaves out `c`,
  // which is locked.
  fireEvent.keyDown(screen.getByRole('button', { name: 'Mixed' }), { key: 'Enter' })
  fireEvent.click(screen.getByRole('menuitem', { name: 'Allowed' }))
  expect(onChange).toHaveBeenLastCalledWith(['a', 'b'], false)
  fireEvent.change(screen.getByLabelText('Search tools'), { target: { value: 'Fax' } })
  expect(text()).toContain('No tools match “Fax”.')
})

it('offers people and groups to share with, but nobody twice', async () => {
  const ann = { id: 'u1', name: 'Ann', email: 'ann@x.example', groups: [] }
  playBackend({ 'GET /users': [ann, { id: 'u2', email: 'bo@x.example', groups: [] }] })
  const onShare = vi.fn()
  const shares = [
    { id: 's1', subject_type: 'user', subject_id: 'u1' },
    { id: 's2', subject_type: 'org_group', subject_id: 'gone-0123456789', subject_name: ' ' },
  ] as const
  const onRevoke = vi.fn()
  showPage(() => null, {
    screen: <ShareRecipientsPicker query={playRead()} {...{ shares, onShare, onRevoke }} />,
  })
  await screen.findByText('ann@x.example')
  // The blank `subject_name` counts as none and the directory doesn't know the group, so the first
  // eight characters of the id stand in.
  expect(text()).toContain('gone-012Group')
  fireEvent.click(screen.getByRole('button', { name: 'Remove Ann' }))
  // By then the next one may stand there.
  fireEvent.click(screen.getByRole('button', { name: 'Remove gone-012' }), { detail: 2 })
  // The second removal was sent as the second press of a double click and must be swallowed.
  expect(onRevoke.mock.calls).toEqual([['s1']])
  fireEvent.click(screen.getByRole('button', { name: 'Add people or groups' }))
  fireEvent.click(await screen.findByRole('option', { name: /Ann/ }))
  // Ann has the share `s1` already, so choosing her does nothing and the list stays open.
  expect(onShare).not.toHaveBeenCalled()
  fireEvent.click(screen.getByRole('option', { name: /bo@/ }))
  expect(onShare).toHaveBeenCalledWith('user', 'u2')
  expect(screen.queryByRole('option')).toBeNull()
})

/**
 * Prints what both hooks give as one line, so that a single comparison covers labels, states,
 * logos and names.
 */
function Connected() {
  const { connections, getConnectionLabel } = useIntegrationConnections()
  const { getLogo, getName } = useIntegrationLogos()
  const rows = connections.map(({ provider, label, is_active }) => `${provider} ${label} ${is_active}`)
  return (
    <p>
      {[...rows, getConnectionLabel(' c1 '), getLogo('Mail Box'), getName('MAIL'), getName('Mail Box')].join(
        '; ',
      )}
    </p>
  )
}

it('lists tool servers among the connections, and knows services by each of their names', async () => {
  let connections = (): object => [
    { id: 'i', provider: 'mail', connection_id: 'c1', label: ' Work ', is_active: true },
  ]
  // The inner call looks up `connections` at each request, which lets the test swap the answer
  // later.
  playBackend({
    'GET /integration-connections': () => connections(),
    'GET /mcp-servers': [
      { id: 's', name: 'github_work', enabled: true, trusted: true, oauth: { connected: false } },
      { id: 'n', name: null, enabled: true, trusted: true },
    ],
    'GET /nango/integrations': {
      data: [{ unique_key: 'mail', provider: 'mail', display_name: 'Mail Box', logo: 'mail.svg' }],
    },
  })
  showPage(() => null, { screen: <Connected /> })
  // The label keeps its spaces in the row, but the lookup of " c1 " gives "Work". An unfinished
  // sign-in makes `s` inactive, and a server without a name gets a general one. The line ends in a
  // separator because the last lookup yields nothing.
  const expected =
    'mail  Work  true; mcp GitHub (work) false; mcp MCP server true; Work; mail.svg; Mail Box; '
  await vi.waitFor(() => expect(text()).toBe(expected))
  // From here on the connections are refused; the rows read before must stay.
  connections = refuse(400, {})
  await act(() => queryClient.invalidateQueries())
  expect(text()).toBe(expected)
})
