import { beforeEach, describe, expect, it, vi } from 'vitest'
import type { OrgUser } from '@/core/records'
import { inboxRowText } from './inbox-row-text'
import {
  type InboxNotification,
  isActionCandidate,
  isAskNotification,
  isMessageNotification,
  needsActorResolution,
  notificationsForOpenSessions,
  parseNotificationBody,
} from './notification-body'
import { notificationMessagePath, notificationRunPath } from './notification-routes'
import {
  approvalActionFromNotification,
  buildNativeNotificationContent,
  notificationDescription,
} from './notification-texts'

const ID = '0b2d3f60-1111-4222-8333-0123456789ab'
const mina = { id: ID, name: 'Mina Kovacs', email: 'mina@x.example' } as OrgUser

const notification = (body: object | string, more: Partial<InboxNotification> = {}): InboxNotification => ({
  id: 'n1',
  isRead: false,
  body: typeof body === 'string' ? body : JSON.stringify({ v: 1, ...body }),
  ...more,
})

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  return () => vi.restoreAllMocks()
})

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

describe('what a notification says in the inbox and on the desktop', () => {
  const call = { kind: 'approval', tool_call_id: ID }
  it.each<[string, object | string, string, string, string]>([
    [
      'a message',
      {
        kind: 'thread_message',
        actor_user_id: ID,
        actor_display_name: 'M',
        content_preview: `<<user:${ID}>> hi`,
      },
      'M: @Mina Kovacs hi',
      'New message',
      'Mina Kovacs: @Mina Kovacs hi',
    ],
    [
      'a message with a table',
      {
        kind: 'thread_message',
        actor_display_name: 'M',
        content_preview: '**Rates**\n| Land | Now |\n|---|---|',
      },
      'M: **Rates**\n| Land | Now |\n|---|---|',
      'New message',
      'M: Rates\nLand · Now',
    ],
    [
      'a mention by nobody known',
      { kind: 'topic_mention' },
      'Someone mentioned you',
      'Mention',
      'Someone mentioned you',
    ],
    [
      'a jam',
      { kind: 'jam_started', actor_display_name: 'Mina', topic_title: 'launch' },
      'Mina started a jam in launch',
      'Notification',
      'Mina started a jam in launch',
    ],
    [
      'a request for access',
      {
        kind: 'integration_access_requested',
        actor_display_name: 'Jo',
        provider: 'github',
        artifact_name: 'Board',
      },
      'Jo requested access to github to use Board',
      'Notification',
      'Jo requested access to github to use Board',
    ],
    [
      'an approval',
      { ...call, connection_label: 'Shop', action_name: 'publish' },
      'Shop · publish',
      'Notification',
      'Shop · publish needs your approval',
    ],
    [
      'an approval of a tool without a name for people',
      { ...call, connection_label: 'Shop', tool_name: 'run_tool' },
      'run_tool',
      'Notification',
      'Action needs your approval',
    ],
    [
      'a question',
      { ...call, tool_name: 'single_select' },
      'single_select',
      'Agent has a question',
      'Needs your answer',
    ],
    [
      'a finished run',
      { kind: 'run_completed' },
      'Your agent run finished.',
      'Run completed',
      'Agent run complete',
    ],
    ['an unknown kind', { kind: 'news' }, '', 'Notification', 'New notification'],
    [
      'a text question',
      `ToolCall: ${ID}\nsingle_select`,
      'single_select',
      'Agent has a question',
      'Needs your answer',
    ],
    [
      'a text approval',
      `ToolCall: ${ID}\nProvider: github\nShop · publish`,
      'Shop · publish',
      'Notification',
      'Shop · publish needs your approval',
    ],
    ['a text message', `Someone: hi\nActorUser: ${ID}`, 'Someone: hi', 'New message', 'Mina Kovacs: hi'],
    [
      'a text mention',
      `Someone mentioned you\nActorUser: ${ID}`,
      'Someone mentioned you',
      'Mention',
      'Mina Kovacs mentioned you',
    ],
    [
      'a failed run as text',
      'Your agent run failed.',
      'Your agent run failed.',
      'Run failed',
      'Agent run failed',
    ],
    ['ids alone', `Session: ${ID}`, '', 'New message', 'Someone: New message'],
  ])('%s', (_what, body, description, threadTitle, summaryLine) => {
    const one = notification(body)
    expect(notificationDescription(one, { users: [mina] })).toBe(description)
    expect(buildNativeNotificationContent(one, { orgUsers: [mina] })).toEqual({
      workspaceName: 'Workspace',
      threadTitle,
      summaryLine,
    })
  })
})

it.each<[object | string, object | null]>([
  [
    `ToolCall: ${ID}\nProvider: mail\nsingle_select`,
    { provider: 'mail', connectionLabel: null, actionName: 'single_select' },
  ],
  [`ToolCall: ${ID}\n · publish`, { provider: null, connectionLabel: null, actionName: 'publish' }],
  [`ToolCall: ${ID}\ntext`, null],
  [`publish`, null],
  [{ kind: 'approval', tool_call_id: ID, tool_name: 'run_tool' }, null],
  [{ kind: 'topic_mention', tool_call_id: ID, action_name: 'publish' }, null],
])('the action of %j', (body, action) =>
  expect(approvalActionFromNotification(notification(body))).toEqual(action),
)

it('knows which notifications wait for the user, and which for the people of the workspace', () => {
  const facts = (body: object | string) => {
    const one = notification(body)
    return [
      isActionCandidate(one),
      isAskNotification(one),
      isMessageNotification(one),
      needsActorResolution(one),
    ]
  }
  expect(facts({ kind: 'jam_started' })).toEqual([true, false, false, false])
  expect(facts({ kind: 'run_completed', tool_call_id: ID })).toEqual([false, false, false, false])
  expect(facts(`ToolCall: ${ID}\ntext`)).toEqual([true, true, false, false])
  expect(facts('someone: hello')).toEqual([false, false, true, true])
  // Words of people that look like a mark.
  expect(facts({ kind: 'thread_message', content_preview: `ToolCall: ${ID}` })).toEqual([
    false,
    false,
    true,
    false,
  ])
})

it('finds what the user reads in the conversations that are open', () => {
  const list = [
    notification({ kind: 'thread_message', session_id: 's1' }),
    notification({ kind: 'run_completed', session_id: 's2', viewing_session_id: 's1' }),
    notification({ kind: 'approval', session_id: 's1' }),
    notification({ kind: 'thread_message', session_id: 's2' }),
    notification({ kind: 'thread_message', session_id: 's1' }, { isRead: true }),
  ]
  expect(notificationsForOpenSessions(list, ['s1'])).toEqual(list.slice(0, 2))
  expect(notificationsForOpenSessions(list, [])).toEqual([])
})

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
  expect(notificationMessagePath(notification({ kind: 'run_failed', ...target }))).toBeNull()
})

it.each<[object, string, string]>([
  [
    { kind: 'jam_started', actor_display_name: ' ', thread_title: ' ' },
    'Someone started a jam',
    'In a conversation',
  ],
  [{ kind: 'thread_message', actor_display_name: ' ', content_preview: '| a |\n|---|' }, 'Someone', 'a'],
  [{ kind: 'a new kind', content_preview: 'It is **new**' }, 'Notification', 'It is new'],
])('%j is a row of the inbox', (body, title, line) =>
  expect(inboxRowText(notification(body), undefined, {})).toEqual({ title, line }),
)
