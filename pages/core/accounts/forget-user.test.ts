// @vitest-environment happy-dom
import 'fake-indexeddb/auto'
import { beforeEach, expect, it, vi } from 'vitest'
import { pageDatabase } from '../page-database'
import { draftPresenceStore } from '../stores/drafts'
import { claimFormerKeys } from './former-keys'
import { forgetUser, namesOf } from './forget-user'
import { saveKnownAccount } from './known-accounts'

/**
 * Vitest moves `vi.mock` above the imports, so the mock that its factory returns has to be made in
 * `vi.hoisted` to exist by then.
 */
const oidc = vi.hoisted(() => ({ hasStoredUser: vi.fn<() => boolean>() }))
vi.mock('./oidc', () => oidc)

beforeEach(() => {
  // One case below sets this to true, and the value would stay for the cases after it.
  oidc.hasStoredUser.mockReturnValue(false)
  localStorage.clear()
  sessionStorage.clear()
})

it('a sign-out takes what lies under keys that name the user, by any of their names', async () => {
  const account = { email: '', name: '', workspaces: [] }
  saveKnownAccount({ ...account, sessionId: 'ada', userId: 'id-ada', email: 'ada@x.org' })
  saveKnownAccount({ ...account, sessionId: 'bob', userId: 'id-bob' })
  // Keys are split at colons and spaces, and one whole part has to equal a name of ada: the user
  // id, the address, or the session id, as in `p ada`.
  const own = [
    'orvel:draft:conv:id-ada:acme:unsent:s:1',
    'orvel:draft:conv:ada@x.org:acme:dm:1',
    'orvel:draft:new-agent:acme:p ada',
    'orvel:dashboard-pinned-threads:ada:acme',
  ]
  // The last key names ada but begins with `orvel_`, which marks what the sign-in itself has
  // stored, so it stays.
  const others = [
    'orvel:draft:conv:id-bob:acme:dm:1',
    'orvel:draft:new-agent:acme:p bob',
    'orvel:chat-model-type',
    'orvel_connected_workspace_ids:ada',
  ]
  for (const key of [...own, ...others]) localStorage.setItem(key, 'text')
  sessionStorage.setItem('orvel:last-thread:p ada', 't')
  const ask = pageDatabase('orvel-things', 'things', (database) => database.createObjectStore('things'))
  for (const key of ['id-ada acme dm', 'id-bob acme dm'])
    await ask('readwrite', (things) => things.put('text', key))
  const { setHasDraft } = draftPresenceStore.getState()
  for (const key of [own[0]!, others[0]!]) setHasDraft(key, true)
  await forgetUser(namesOf('ada'))
  expect([...draftPresenceStore.getState().keysWithDraft]).toEqual([others[0]])
  expect(Object.keys(localStorage).sort()).toEqual([...others, 'orvel_known_accounts'].sort())
  expect(sessionStorage).toHaveLength(0)
  expect(await ask('readonly', (things) => things.getAllKeys())).toEqual(['id-bob acme dm'])
})

it.each([
  ['the account that was active last', () => localStorage.setItem('orvel_active_auth_session', 'ada'), 'ada'],
  [
    'the account whose session has ended',
    () => saveKnownAccount({ sessionId: 'bob', email: '', name: '', workspaces: [] }),
    'bob',
  ],
  [
    'the account to whose workspace it belongs, whoever was active last',
    () => {
      // ada was active last but has no workspace acme, which the key names. bob is the only
      // member, so the draft goes to bob.
      localStorage.setItem('orvel_active_auth_session', 'ada')
      const acme = { companyId: 'acme', name: '', imageUrl: null }
      for (const [sessionId, workspaces] of [
        ['bob', [acme]],
        ['ada', []],
      ] as const)
        saveKnownAccount({ sessionId, email: '', name: '', workspaces })
    },
    'bob',
  ],
  [
    'the user whom the identity provider alone knows',
    () => void oidc.hasStoredUser.mockReturnValue(true),
    '__oidc__',
  ],
  ['nobody where all have signed out', () => {}, null],
])('what former versions kept for nobody goes to %s, once', (_, prepare, owner) => {
  prepare()
  localStorage.setItem('orvel:draft:new-agent:acme:p', 'half a sentence')
  claimFormerKeys()
  // The claimed key now ends in a space and the owner, which the pattern for former keys doesn't
  // match. Hence the second call finds nothing and doesn't append the owner again.
  claimFormerKeys()
  const drafts = Object.entries(localStorage).filter(([key]) => key.startsWith('orvel:draft'))
  // Without an owner the draft is deleted, not left under its former key, so the list is empty.
  expect(drafts).toEqual(owner ? [[`orvel:draft:new-agent:acme:p ${owner}`, 'half a sentence']] : [])
})

it('what is written by now isn’t replaced by what a window of a former version still writes', () => {
  localStorage.setItem('orvel_active_auth_session', 'ada')
  const key = 'orvel:draft:new-agent:acme:p'
  localStorage.setItem(`${key} ada`, 'by now')
  localStorage.setItem(key, 'formerly')
  const pages = 'orvel:dashboard-nav-history'
  for (const one of [pages, `${pages} ada`]) localStorage.setItem(one, '[]')
  // Both new keys are taken already. The former navigation history is dropped, while the former
  // draft stays under its old key and waits.
  claimFormerKeys()
  expect(localStorage.getItem(pages)).toBeNull()
  expect(localStorage.getItem(`${key} ada`)).toBe('by now')
  localStorage.removeItem(`${key} ada`)
  // With its place free, the waiting draft moves there.
  claimFormerKeys()
  expect(localStorage.getItem(`${key} ada`)).toBe('formerly')
})
