// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from 'vitest'
import {
  connectWorkspaceId,
  pickActiveWorkspace,
  readConnectedWorkspaceIds,
  reconcileConnectedWorkspaces,
  usableWorkspaceIds,
} from './connected-workspaces'
import {
  knownAccountsNeedingReauth,
  readKnownAccounts,
  removeKnownAccount,
  removeKnownWorkspace,
  saveKnownAccount,
} from './known-accounts'

// Lists and known accounts lie in the storage, which outlives a test, so what one case stored
// would decide the next.
beforeEach(() => {
  localStorage.clear()
  sessionStorage.clear()
})

describe('the connected workspaces of an account', () => {
  it.each([
    ['a fresh sign-in connects an only workspace', 'fresh-signin', null, ['a'], ['a']],
    ['leaves a choice among several open', 'fresh-signin', null, ['a', 'b', 'c'], []],
    ['keeps what was connected before', 'fresh-signin', ['b', 'gone'], ['a', 'b', 'c'], ['b']],
    ['and replaces an only one that is gone', 'fresh-signin', ['gone'], ['a'], ['a']],
    ['a later load connects all when none was ever chosen', 'bootstrap', null, ['a', 'b'], ['a', 'b']],
    ['respects that all were closed', 'bootstrap', [], ['a', 'b'], []],
    ['and drops those that the account has left', 'bootstrap', ['b', 'gone', 'a'], ['a', 'b'], ['b', 'a']],
  ] as const)('%s', (_, mode, stored, memberships, expected) => {
    // An empty list is truthy, so `[]` is stored and only null leaves the key unset. The two
    // differ on a bootstrap: nothing stored connects a and b, a stored `[]` connects none.
    if (stored) localStorage.setItem('orvel_connected_workspace_ids:ada', JSON.stringify(stored))
    expect(reconcileConnectedWorkspaces('ada', memberships, mode)).toEqual(expected)
    // The result must be stored too. For three memberships after a fresh sign-in that is `[]`, so
    // a later bootstrap reads a list instead of null and doesn't connect all three.
    expect(readConnectedWorkspaceIds('ada')).toEqual(expected)
  })

  it('stay as another window has just chosen them, while this one still reads the former list', () => {
    localStorage.setItem('orvel_connected_workspace_ids:ada', '["b"]')
    // The spy plays a window that still reads `[]`. That equals the reconciled list, so nothing is
    // written; a write here would replace the other window's `["b"]`.
    const reading = vi.spyOn(localStorage, 'getItem').mockReturnValue('[]')
    expect(reconcileConnectedWorkspaces('ada', ['a', 'b'], 'bootstrap')).toEqual([])
    reading.mockRestore()
    expect(readConnectedWorkspaceIds('ada')).toEqual(['b'])
  })

  it.each([
    [null, null],
    ['{', []],
    ['{"a":1}', []],
    ['["a",1,"",null,"b"]', ['a', 'b']],
  ])('stored as %s are %j', (text, expected) => {
    // Only a missing key reads as null. Broken text or an object gives an empty list, and entries
    // other than filled text drop out one by one.
    if (text !== null) localStorage.setItem('orvel_connected_workspace_ids:ada', text)
    expect(readConnectedWorkspaceIds('ada')).toEqual(expected)
  })

  it('never include one from which the account is barred', () => {
    const company = { id: '', name: '', created_at: '', suspended: false }
    const membership = (company_id: string, deactivated = false) => ({
      company_id,
      company,
      role: 'member',
      deactivated,
    })
    expect(usableWorkspaceIds([membership('a'), membership('b', true), membership('')])).toEqual(['a'])
  })

  it('offer the preferred one, else the last', () => {
    // d isn't connected and null prefers nothing, so both fall to c, the last one.
    const preferred = ['b', 'd', null].map((id) => pickActiveWorkspace(['a', 'b', 'c'], id))
    expect([...preferred, pickActiveWorkspace([], 'a')]).toEqual(['b', 'c', 'c', null])
  })

  it('grow by one, or become one', () => {
    expect(connectWorkspaceId(['a'], 'b')).toEqual(['a', 'b'])
    expect(connectWorkspaceId(['a', 'b'], 'a')).toEqual(['a', 'b'])
    expect(connectWorkspaceId(['a', 'b'], 'c', 'replace')).toEqual(['c'])
  })
})

it('accounts once signed in are remembered until their last workspace is closed', () => {
  const workspaces = ['a', 'b'].map((companyId) => ({ companyId, name: companyId, imageUrl: null }))
  // Saving ada again moves that account to the end instead of adding a second entry.
  for (const sessionId of ['ada', 'bob', 'ada'])
    saveKnownAccount({ sessionId, email: '', name: '', workspaces })
  saveKnownAccount({ sessionId: 'carl', email: '', name: '', workspaces: [] })
  expect(readKnownAccounts().map(({ sessionId }) => sessionId)).toEqual(['bob', 'ada', 'carl'])
  expect(knownAccountsNeedingReauth(['ada']).map(({ sessionId }) => sessionId)).toEqual(['bob'])
  removeKnownWorkspace('bob', 'a')
  expect(readKnownAccounts()[0]?.workspaces).toHaveLength(1)
  removeKnownWorkspace('bob', 'b')
  removeKnownAccount('unknown')
  // An unknown id removes nobody. bob went with the last workspace, and carl, who never had one,
  // is gone by now too.
  expect(readKnownAccounts().map(({ sessionId }) => sessionId)).toEqual(['ada'])
})
