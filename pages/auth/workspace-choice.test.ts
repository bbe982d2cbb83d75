/*
 * Feeds one set of four accounts to `accountGroups` and checks the order, the names, the open
 * workspaces and the need for a new sign-in of the groups that come back.
 */
import { expect, it } from 'vitest'
import { accountGroups, openWorkspaceIds } from './workspace-choice'

/**
 * The id `nameless` gets an empty company name, which brings out the substitute title.
 */
const membership = (id: string, deactivated = false) => ({
  company_id: id,
  company: { id, name: id === 'nameless' ? '' : id, created_at: '', suspended: false },
  role: 'member',
  deactivated,
})
const view = (sessionId: string, workspaces: ReturnType<typeof membership>[], connected: string[]) => ({
  sessionId,
  email: `${sessionId}@x.org`,
  name: sessionId,
  company: null,
  workspaces,
  connectedWorkspaceIds: connected,
})

it('lists the active account first, and each account’s own open workspaces', () => {
  const groups = accountGroups({
    dbUser: { email: 'ada@x.org' } as never,
    activeAccountSessionId: 'ada',
    workspaces: [membership('acme'), membership('bolt'), membership('gone', true)],
    connectedWorkspaceIds: ['acme', 'gone'],
    accountSessions: [
      view('bob', [membership('acme'), membership('nameless')], ['nameless']),
      // What the list knows of the active account may be older than the account itself.
      view('ada', [], []),
      view('cy', [membership('gone', true)], []),
      {
        ...view('dee', [], []),
        needsReauth: true,
        knownWorkspaces: [{ companyId: 'core', name: 'Core', imageUrl: null }],
      },
    ],
  })
  // Four accounts go in and three come out: the only workspace of `cy` is deactivated, which
  // leaves that group empty. The workspaces of `dee` come from `knownWorkspaces`, as its
  // memberships are empty.
  expect(groups.map((group) => [group.email, group.workspaces.map(({ name }) => name)])).toEqual([
    ['ada@x.org', ['acme', 'bolt']],
    ['bob@x.org', ['acme', 'Untitled workspace']],
    ['dee@x.org', ['Core']],
  ])
  // `gone` is connected for `ada` but deactivated, so it does not count as open.
  expect(groups.map(openWorkspaceIds)).toEqual([['acme'], ['nameless'], []])
  expect(groups.map(({ needsReauth }) => needsReauth)).toEqual([false, false, true])
})
