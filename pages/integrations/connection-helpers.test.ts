/*
 * Pins down the rules for names, groups and connecting by giving the helpers fixed inputs and
 * comparing the results. The helpers are pure, so the cases need no setup and can run in any
 * order.
 */
import { expect, it } from 'vitest'
import {
  actionToggleEntry,
  chooseConnectMode,
  formatToolName,
  groupByRelationship,
  groupToolsByAccess,
  isConnectCancelled,
  mapServiceCategories,
  shareDisplayName,
  uniqueConnectionName,
} from './connection-helpers'

// "v2" turns into "V2" because words are capitalised before acronyms are looked for. "PRs" is
// split into "P" and "Rs", neither of which counts as an acronym.
it.each([
  ['create_pull_request', 'Create pull request'],
  ['get_user_by_ID', 'Get user by ID'],
  ['searchHTMLDocs', 'Search HTML docs'],
  ['sendSMSMessage', 'Send SMS message'],
  ['get_a_record', 'Get a record'],
  ['list-repos-v2', 'List repos V2'],
  ['listGitHubPRs', 'List git hub p rs'],
  ['', ''],
])('shows the tool %j as %j', (name, shown) => {
  expect(formatToolName(name)).toBe(shown)
})

// In the last case only "Slack 2" is taken, so plain "Slack" is still free.
it.each([
  ['GitHub', ['github'], 'GitHub 2'],
  ['GitHub', ['GitHub', 'Git-Hub 2'], 'GitHub 3'],
  ['Google Drive', ['google-drive'], 'Google Drive 2'],
  ['Slack', ['Slack 2'], 'Slack'],
])('names a connection so that it can be told apart: %s beside %j', (base, taken, name) => {
  expect(uniqueConnectionName(base, taken)).toBe(name)
})

it('sorts connections, tools and categories', () => {
  // `constructor` checks that a word which every object inherits doesn't end up in a group.
  const items = ['none', 'owner', 'shared_via_group', 'constructor'].map((relationship) => ({ relationship }))
  expect(groupByRelationship(items)).toEqual({
    owned: [items[1]],
    shared: [],
    sharedViaGroup: [items[2]],
    admin: [],
    available: [items[0]],
  })
  // A missing or empty access belongs to `other`, while the unknown `root` is dropped and the
  // empty `read` group is left out.
  const tools = [{ access: undefined }, { access: 'write' }, { access: 'root' }, { access: '' }]
  expect(groupToolsByAccess(tools)).toEqual([
    { key: 'write', tools: [tools[1]] },
    { key: 'other', tools: [tools[0], tools[3]] },
  ])
  // `crm` and `hr` share a category, which is listed once; `toString` must not find an inherited
  // member.
  expect(mapServiceCategories(['crm', 'hr', 'video', 'toString'])).toEqual(['Productivity', 'Communication'])
})

it('knows how a connection begins and ends', () => {
  const plain = { requiresCredentialForm: false, hasConnectionConfig: false, nameTaken: false }
  expect(chooseConnectMode(plain)).toBe('connect')
  expect(chooseConnectMode({ ...plain, nameTaken: true })).toBe('prompt')
  expect(chooseConnectMode({ ...plain, nameTaken: true, hasConnectionConfig: true })).toBe(
    'load-details-then-prompt',
  )
  // `null` is among the cases because its `typeof` is also `object`.
  expect([{ type: 'window_closed' }, { type: 'blocked' }, null].map(isConnectCancelled)).toEqual([
    true,
    false,
    false,
  ])
  expect([actionToggleEntry(' a ', true), actionToggleEntry(' a ', false)]).toEqual(['a', '-a'])
  expect(shareDisplayName({ subject_name: ' ', subject_id: '0123456789' })).toBe('01234567')
})
