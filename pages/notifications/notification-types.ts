/** The kinds of notifications, as the settings name and order them. */
import type { NotificationPreference } from './notification-preferences'

/**
 * `as const` keeps each `key` as its literal type rather than a plain string.
 */
export const NOTIFICATION_CHANNELS = [
  { key: 'in_app', label: 'In-app notifications', description: 'Show notifications inside the app.' },
  { key: 'push', label: 'Push notifications', description: 'Receive notifications on your mobile device.' },
] as const

/**
 * Keyed by the same identifiers that `WORKFLOW_GROUPS` lists, so a new kind needs an entry in
 * both.
 */
export const WORKFLOW_DESCRIPTIONS: Readonly<Record<string, string>> = {
  'approval-requested': 'An agent run is paused and is waiting for your approval to call a tool.',
  'run-completed': 'An agent run you started finished successfully.',
  'run-failed': 'An agent run you started failed or was stopped.',
  'topic-mention': 'You were @mentioned in a channel or project thread.',
  'thread-message':
    'A new message was posted in a channel or DM you belong to, or in a project thread you created.',
  'jam-started': 'A new jam was started in a channel you are a member of.',
  'integration-access-requested': 'Someone requested access to an integration you own.',
  'integration-access-approved': 'An owner approved your request to use an integration.',
}

/**
 * The order here is the order of the groups. Titles must differ from each other and from 'Other',
 * because members are matched to a group by its title.
 */
const WORKFLOW_GROUPS: readonly { title: string; workflows: readonly string[] }[] = [
  { title: 'Agents', workflows: ['approval-requested', 'run-completed', 'run-failed'] },
  { title: 'Conversations', workflows: ['topic-mention', 'thread-message', 'jam-started'] },
  { title: 'Integrations', workflows: ['integration-access-requested', 'integration-access-approved'] },
]

/** Kinds that nobody here knows come last. */
export function groupPreferences(preferences: readonly NotificationPreference[]) {
  // A preference without a workflow is looked up as an empty identifier, which no group lists, and
  // so lands in 'Other'.
  const groupOf = ({ workflow }: NotificationPreference) =>
    WORKFLOW_GROUPS.find(({ workflows }) => workflows.includes(workflow?.identifier ?? ''))?.title ?? 'Other'
  // Members keep the order in which they came in. With 'weather' and 'topic-mention' the result is
  // Conversations, then Other; groups without members are dropped.
  return [...WORKFLOW_GROUPS.map(({ title }) => title), 'Other']
    .map((title) => ({ title, members: preferences.filter((one) => groupOf(one) === title) }))
    .filter(({ members }) => members.length > 0)
}
