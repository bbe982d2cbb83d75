/*
 * Checks what the user gets from a raw notification: its texts in the inbox and in native
 * notifications, whether it may wait for an answer, and where it leads. A small builder makes
 * notifications from records or mere text, and most tests are tables that send such bodies through
 * the real parser and kinds, without mocking them. Expected values therefore depend on several
 * modules at once, and a changed wording in the kinds shows up here.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { OrgUser } from '@/core/records'
import {
  type InboxNotification,
  notificationsForOpenSessions,
  parseNotificationBody,
} from './notification-body'
import { isActionCandidate, needsActorResolution } from './notification-kinds'
import { notificationMessagePath, notificationRunPath } from './notification-routes'
import { buildNativeNotificationContent, inboxRowText } from './notification-texts'

/**
 * The same id serves as user, tool call and session, since the cases only need a well-formed one.
 */
const ID = '0b2d3f60-1111-4222-8333-0123456789ab'
const mina = { id: ID, name: 'Mina Kovacs', email: 'mina@x.example' } as OrgUser

/**
 * A string goes in untouched, so that cases can hold broken JSON or mere text. An object becomes a
 * record of version 1 unless it brings its own "v", and the fields in "more" win over all the
 * others.
 */
const notification = (body: object | string, more: Partial<InboxNotification> = {}): InboxNotification => ({
  id: 'n1',
  isRead: false,
  body: typeof body === 'string' ? body : JSON.stringify({ v: 1, ...body }),
  ...more,
})

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Vitest runs a function returned from beforeEach as cleanup after each test, so the silenced
  // console.warn doesn't outlast it.
  return () => vi.restoreAllMocks()
})

// The version must be the number 1 in a plain object: the string "1", a missing version and an
// array around a valid record all give null. Spaces around the JSON do no harm.
it.each([
  [' {"v":1,"kind":"approval"} ', true],
  ['{"kind":"approval"}', false],
  ['{"v":"1","kind":"approval"}', false],
  ['[{"v":1,"kind":"approval"}]', false],
  ['{"v":1,"kind":', false],
  ['', false],
])('the body %j is a record: %j', (body, isRecord) =>
  expect(parseNotificationBody(notification(body)) !== null).toBe(isRecord),
)

const call = { kind: 'approval', tool_call_id: ID }
// Each case gives the body, its inbox row, then heading and summary. Row and summary can differ:
// with only tool_name "run_tool" and the label "Shop", the row falls back to the tool and says
// "run_tool in Shop", while the summary looks at action_name alone and says "Action needs your
// approval". "single_select" becomes a question only without a provider; with "mail" it stays an
// approval. The kind "constructor" is a name that plain objects inherit, so it must not be found
// among the known kinds.
it.each<[object | string, [title: string, line: string], heading: string, summary: string]>([
  [
    {
      kind: 'thread_message',
      actor_user_id: ID,
      actor_display_name: 'M',
      content_preview: `<<user:${ID}>> hi`,
    },
    ['Mina Kovacs', '@Mina Kovacs hi'],
    'New message',
    'Mina Kovacs: @Mina Kovacs hi',
  ],
  [
    {
      kind: 'thread_message',
      actor_display_name: ' ',
      content_preview: '**Rates**\n| Land | Now |\n|---|---|',
    },
    ['Someone', 'Rates\nLand · Now'],
    'New message',
    'Someone: Rates\nLand · Now',
  ],
  [
    { kind: 'topic_mention', actor_display_name: '\u202EMina' },
    ['Mina mentioned you', ''],
    'Mention',
    'Mina mentioned you',
  ],
  [{ kind: 'topic_mention' }, ['Someone mentioned you', ''], 'Mention', 'Someone mentioned you'],
  [
    { kind: 'jam_started', actor_display_name: 'Mina', thread_title: ' ', topic_title: 'launch' },
    ['Mina started a jam', 'In launch'],
    'Notification',
    'Mina started a jam in launch',
  ],
  [
    {
      kind: 'integration_access_requested',
      actor_display_name: 'Jo',
      provider: 'github',
      artifact_name: 'Board',
    },
    ['Jo requested access to github to use Board', 'github'],
    'Notification',
    'Jo requested access to github to use Board',
  ],
  [
    { ...call, connection_label: 'Shop', action_name: 'publish' },
    ['publish in Shop', ''],
    'Notification',
    'Shop · publish needs your approval',
  ],
  [
    { ...call, connection_label: 'Shop', tool_name: 'run_tool' },
    ['run_tool in Shop', ''],
    'Notification',
    'Action needs your approval',
  ],
  [
    { ...call, tool_name: 'single_select' },
    ['Agent has a question', 'Needs your answer'],
    'Agent has a question',
    'Needs your answer',
  ],
  [{ kind: 'run_completed' }, ['Agent run', 'Run finished'], 'Run completed', 'Agent run complete'],
  // Of newer services.
  [
    { kind: 'task_due', thread_title: 'Invoices', content_preview: 'Send **all**' },
    ['Invoices', 'Send all'],
    'Notification',
    'Send all',
  ],
  [{ kind: 'task_due' }, ['Task due', ''], 'Notification', 'Task due'],
  [{ kind: 'constructor' }, ['Constructor', ''], 'Notification', 'Constructor'],
  // Of older ones.
  [
    `ToolCall: ${ID}\nsingle_select`,
    ['Agent has a question', 'Needs your answer'],
    'Agent has a question',
    'Needs your answer',
  ],
  [
    `ToolCall: ${ID}\nProvider: github\nShop · publish`,
    ['publish in Shop', ''],
    'Notification',
    'Shop · publish needs your approval',
  ],
  [
    `ToolCall: ${ID}\nProvider: mail\nsingle_select`,
    ['single_select in mail', ''],
    'Notification',
    'single_select needs your approval',
  ],
  [`ToolCall: ${ID}\n · publish`, ['publish', ''], 'Notification', 'publish needs your approval'],
  [`Someone: hi\nActorUser: ${ID}`, ['Notification', 'Someone: hi'], 'New message', 'Mina Kovacs: hi'],
  [
    `Someone mentioned you\nActorUser: ${ID}`,
    ['Notification', 'Someone mentioned you'],
    'Mention',
    'Mina Kovacs mentioned you',
  ],
  ['Your agent run failed.', ['Agent run', 'Run failed'], 'Run failed', 'Agent run failed'],
  [`Session: ${ID}`, ['Notification', ''], 'New message', 'Someone: New message'],
])('%j says %j in the inbox, and “%s”, “%s” elsewhere', (body, [title, line], threadTitle, summaryLine) => {
  const one = notification(body)
  // No details are passed, so nothing counts as waiting: a jam reads "In launch" and not "Live now
  // in launch", and an approval isn't phrased as "Run …?". Mina is the only known user, so her
  // full name in place of "M" shows that the id wins over the name in the body.
  expect(inboxRowText(one, undefined, { users: [mina] })).toEqual({ title, line })
  expect(buildNativeNotificationContent(one, undefined, { users: [mina] })).toEqual({
    workspaceName: 'Workspace',
    threadTitle,
    summaryLine,
  })
})

it('names the sender of a direct message once', () => {
  const body = { kind: 'thread_message', actor_display_name: 'Mina', content_preview: 'Lunch?' }
  const { threadTitle, summaryLine } = buildNativeNotificationContent(
    notification(body, { subject: 'Mina' }),
    ' ',
    {},
  )
  // The subject already is the sender's name, so the summary drops the "Mina: " that it would
  // otherwise begin with.
  expect([threadTitle, summaryLine]).toEqual(['Mina', 'Lunch?'])
})

// Approvals, questions, jams and access requests may wait whatever their fields, finished runs
// never, not even with a tool call. Messages, mentions and unknown kinds need a tool_call_id,
// which must be a field of the record: the same words inside content_preview don't count.
it.each<[object | string, boolean]>([
  [{ kind: 'approval' }, true],
  [{ kind: 'approval', tool_name: 'ask_user' }, true],
  [{ kind: 'integration_access_requested' }, true],
  [{ kind: 'integration_access_approved' }, false],
  [{ kind: 'jam_started' }, true],
  [{ kind: 'run_completed', tool_call_id: ID }, false],
  [{ kind: 'run_failed', tool_call_id: ID }, false],
  [{ kind: 'topic_mention' }, false],
  [{ kind: 'topic_mention', tool_call_id: ID }, true],
  [{ kind: 'thread_message', tool_call_id: ID }, true],
  // Words of people that look like a mark.
  [{ kind: 'thread_message', content_preview: `ToolCall: ${ID}` }, false],
  [{ kind: 'task_due', tool_call_id: ID }, true],
  [`ToolCall: ${ID}\ntext`, true],
  ['someone: hello', false],
])('%j may wait for the user: %s', (body, mayWait) => {
  expect(isActionCandidate(notification(body))).toBe(mayWait)
})

it('waits for the people of the workspace where a mere text names nobody', () => {
  const bodies = ['someone: hello', `ToolCall: ${ID}\ntext`, { kind: 'jam_started' }]
  // Only the first is a text message that begins with "Someone", in whatever case. The second has
  // a tool call and so is an approval; the third is a record, whose kind is never one of the text
  // kinds.
  expect(bodies.map((body) => needsActorResolution(notification(body)))).toEqual([true, false, false])
})

it('finds what the user reads in the conversations that are open', () => {
  const list = [
    notification({ kind: 'thread_message', session_id: 's1' }),
    notification({ kind: 'run_completed', session_id: 's2', viewing_session_id: 's1' }),
    notification({ kind: 'approval', session_id: 's1' }),
    notification({ kind: 'thread_message', session_id: 's2' }),
    notification({ kind: 'thread_message', session_id: 's1' }, { isRead: true }),
  ]
  // The first matches by session_id and the second by viewing_session_id, though its own session
  // is another. The rest drop out as an approval, as belonging to a session that isn't open, and
  // as already read.
  expect(notificationsForOpenSessions(list, ['s1'])).toEqual(list.slice(0, 2))
  expect(notificationsForOpenSessions(list, [])).toEqual([])
})

// "toString" guards against a lookup that would accept inherited names as conversation types, and
// " h " shows that ids are trimmed before they enter a path.
it.each([
  [{ target_type: 'topic', target_id: 't', message_id: 'm' }, '/topics/t?messageId=m'],
  [{ target_type: 'dm', target_id: 'd' }, '/dms/d'],
  [{ target_type: 'thread', target_id: ' h ' }, '/threads/h'],
  [{ target_type: 'page', target_id: 'p' }, null],
  [{ target_type: 'toString', target_id: 'p' }, null],
  [{ target_type: 'topic', target_id: '../settings' }, null],
  [{ target_type: 'topic' }, null],
])('%j leads to %j', (target, path) => {
  expect(notificationMessagePath(notification({ kind: 'thread_message', ...target }))).toBe(path)
  expect(notificationRunPath(notification({ kind: 'run_failed', ...target }))).toBe(path)
  // The target may be valid, yet the kind decides first: a failed run has no message path.
  expect(notificationMessagePath(notification({ kind: 'run_failed', ...target }))).toBeNull()
})
