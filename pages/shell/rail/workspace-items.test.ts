/*
 * Checks how the signed-in accounts become one list of workspaces, which of them show while it is
 * folded, and what a tile says. Companies and accounts are built from single letters, and a list
 * is written as one string, so a case fits in a row of the table. The base is one account with
 * workspaces A, B and C, of which A is open; the cases override only the fields they are about.
 */
import { expect, test } from 'vitest'
import type { Company, CurrentUser, OrgMembership } from '@/core/records'
import { buildWorkspaceSwitcherItems, collapsedItems, tileTexts } from './workspace-items'

const company = (id: string): Company => ({ id, name: id && `The ${id}`, created_at: '', suspended: false })
const memberships = (ids: string): OrgMembership[] =>
  ids.split('').map((id) => ({ company_id: id, company: company(id), role: 'member', deactivated: false }))

/** An account with a workspace for each letter, all of them open. */
const account = (sessionId: string, ids: string, createdAt: number) => ({
  sessionId,
  email: `${sessionId}@x`,
  name: sessionId,
  company: company(ids[0]!),
  workspaces: memberships(ids),
  connectedWorkspaceIds: ids.split(''),
  createdAt,
})
/**
 * Has no memberships, only the known workspaces, whose blank names turn into 'Untitled workspace'.
 * Its A does not count as active although A is the open workspace, because the account has to sign
 * in again.
 */
const expired = {
  ...account('mina', '', 0),
  company: null,
  needsReauth: true as const,
  knownWorkspaces: 'AM'.split('').map((companyId) => ({ companyId, name: ' ', imageUrl: null })),
}

const signedIn: Parameters<typeof buildWorkspaceSwitcherItems>[0] = {
  accountSessions: [account('yara', 'ABC', 1)],
  activeAccountSessionId: 'yara',
  activeWorkspaceId: 'A',
  company: company('A'),
  connectedWorkspaceIds: 'ABC'.split(''),
  dbUser: { email: 'yara@x' } as CurrentUser,
  workspaces: memberships('ABC'),
  workspaceOrder: [],
}

/**
 * Writes an item as account and company, then * for active, ! for the representative of its
 * account and ? for one that must sign in again, as in 'mina:A!?'.
 */
const list = (auth: Partial<typeof signedIn>) =>
  buildWorkspaceSwitcherItems({ ...signedIn, ...auth })
    .map(({ id, isActive, isSessionRepresentative, needsReauth }) =>
      [id, isActive && '*', isSessionRepresentative && '!', needsReauth && '?'].filter(Boolean).join(''),
    )
    .join(' ')

/**
 * Created at 0 and 2, before and after yara's 1. Both share A with her, and teo shares B as well.
 */
const older = account('jonas', 'AX', 0)
const newer = account('teo', 'ABX', 2)

// With teo beside her, yara keeps A because it is open with her, while B goes to teo as the newer
// account; B is then the first of his items and so his representative. In the order C, gone, A the
// unknown id matches nothing, and B, which is not named, goes last. Without any account session
// the active workspace's id stands in for the session id, hence 'A:A'.
test.each([
  ['one account', {}, 'yara:A*! yara:B yara:C'],
  ['some closed', { connectedWorkspaceIds: ['A', 'C'] }, 'yara:A*! yara:C'],
  [
    'an older account beside',
    { accountSessions: [older, ...signedIn.accountSessions] },
    'jonas:X! yara:A*! yara:B yara:C',
  ],
  [
    'a newer account that shares the open workspace too',
    { accountSessions: [newer, ...signedIn.accountSessions] },
    'teo:B! teo:X yara:A*! yara:C',
  ],
  [
    'an expired account',
    { accountSessions: [...signedIn.accountSessions, expired] },
    'yara:A*! yara:B yara:C mina:A!? mina:M?',
  ],
  ['an order of their own', { workspaceOrder: ['C', 'gone', 'A'] }, 'yara:C yara:A*! yara:B'],
  ['an identity provider’s user', { accountSessions: [], activeAccountSessionId: null }, 'A:A*! A:B A:C'],
  ['a user without memberships', { accountSessions: [], workspaces: [] }, 'yara:A*!'],
  [
    'an account whose profile is still loading',
    { accountSessions: [{ ...signedIn.accountSessions[0]!, workspaces: [], connectedWorkspaceIds: [] }] },
    'yara:A*! yara:B yara:C',
  ],
])('the rail lists the workspaces of %s', (_case, auth, items) => expect(list(auth)).toBe(items))

test('of many workspaces four show, and the active one is among them', () => {
  const shown = (activeWorkspaceId: string) => {
    const workspaces = memberships('ABCDEF')
    const connectedWorkspaceIds = 'ABCDEF'.split('')
    return collapsedItems(
      buildWorkspaceSwitcherItems({ ...signedIn, activeWorkspaceId, workspaces, connectedWorkspaceIds }),
    )
      .map(({ companyId }) => companyId)
      .join('')
  }
  // F stands sixth, so it takes the fourth place from D.
  expect([shown('B'), shown('F')]).toEqual(['ABCD', 'ABCF'])
})

test('a tile says whose workspace it is and how it stands', () => {
  const items = buildWorkspaceSwitcherItems({
    ...signedIn,
    accountSessions: [...signedIn.accountSessions, expired],
  })
  // The gap skips yara's C; the fourth item is the A of the expired account.
  const [active, other, , signedOut] = items
  // `Object.values` keeps the order in which `tileTexts` writes its keys, so the label comes first
  // and the tooltip second.
  const texts = (item = active!, { isAlone = false, hasUnread = false } = {}) =>
    Object.values(tileTexts(item, { isAlone, hasUnread }))
  expect(texts()).toEqual(['The A (active workspace)', 'The A (active) · yara@x'])
  expect(texts(active, { isAlone: true })).toEqual(['The A', 'The A (yara@x)'])
  expect(texts(other, { hasUnread: true })).toEqual(['The B', 'The B (yara@x) · Unread'])
  expect(texts({ ...other!, email: '' }, { hasUnread: true })).toEqual(['The B', 'The B · Unread'])
  expect(texts(signedOut)).toEqual([
    'Untitled workspace (signed out — sign in as mina@x)',
    'Untitled workspace — signed out · click to sign in as mina@x',
  ])
})
