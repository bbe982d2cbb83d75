/** How the events of a workspace's activity log read. */
import { cutText } from '@/core/cut-text'
import type { AuditLogEntry } from '@/core/endpoints/usage-logs'
import { textValue } from '@/core/json-record'
import { lookUp } from '@/core/look-up'
import { isUuid } from '@/core/uuid'

/**
 * These name the groups of the events listed below. An event that isn't listed gets its family out
 * of its own key instead, which is why AuditEventLabel holds a plain string.
 */
type AuditFamily =
  | 'auth'
  | 'org'
  | 'project'
  | 'agent'
  | 'thread'
  | 'topic'
  | 'message'
  | 'model'
  | 'tool'
  | 'error'

interface AuditEventLabel {
  label: string
  /** One of the known families, or the first word of an event that isn't known here. */
  family: string
}

/**
 * Keys have to match an event's type exactly. The family is written out rather than taken from the
 * key, since the two can differ: 'memory_group.created' belongs to 'org'. An entry added here also
 * turns up among the filter choices, and the test that expects 45 of them has to follow.
 */
const AUDIT_EVENT_TYPES: Readonly<Record<string, { label: string; family: AuditFamily }>> = {
  'auth.login': { label: 'Signed in', family: 'auth' },
  'auth.logout': { label: 'Signed out', family: 'auth' },
  'org.created': { label: 'Created workspace', family: 'org' },
  'org.user.joined': { label: 'Joined workspace', family: 'org' },
  'org.user.invited': { label: 'Invited member', family: 'org' },
  'org.invite.revoked': { label: 'Revoked invite', family: 'org' },
  'org.user.deactivated': { label: 'Deactivated member', family: 'org' },
  'org.user.activated': { label: 'Activated member', family: 'org' },
  'org.user.role_changed': { label: 'Changed member role', family: 'org' },
  'org.group.created': { label: 'Created group', family: 'org' },
  'org.group.updated': { label: 'Updated group', family: 'org' },
  'org.group.deleted': { label: 'Deleted group', family: 'org' },
  'org.group.member_added': { label: 'Added member to group', family: 'org' },
  'org.group.member_removed': { label: 'Removed member from group', family: 'org' },
  'org.user.groups_assigned': { label: 'Assigned groups to member', family: 'org' },
  'org.role.created': { label: 'Created role', family: 'org' },
  'org.role.updated': { label: 'Updated role', family: 'org' },
  'org.role.deleted': { label: 'Deleted role', family: 'org' },
  'memory_group.created': { label: 'Created memory system', family: 'org' },
  'memory_group.updated': { label: 'Updated memory system', family: 'org' },
  'memory_group.deleted': { label: 'Deleted memory system', family: 'org' },
  'memory_group.project_added': { label: 'Added project to memory system', family: 'org' },
  'memory_group.project_removed': { label: 'Removed project from memory system', family: 'org' },
  'project.created': { label: 'Created project', family: 'project' },
  'project.updated': { label: 'Updated project', family: 'project' },
  'project.deleted': { label: 'Deleted project', family: 'project' },
  'project.archived': { label: 'Archived project', family: 'project' },
  'project.unarchived': { label: 'Unarchived project', family: 'project' },
  'project.members_updated': { label: 'Updated project members', family: 'project' },
  'agent.created': { label: 'Created agent', family: 'agent' },
  'thread.updated': { label: 'Updated thread', family: 'thread' },
  'thread.deleted': { label: 'Deleted thread', family: 'thread' },
  'thread.forked': { label: 'Forked thread', family: 'thread' },
  'thread.members_updated': { label: 'Updated thread members', family: 'thread' },
  'topic.created': { label: 'Created channel', family: 'topic' },
  'topic.updated': { label: 'Updated channel', family: 'topic' },
  'topic.deleted': { label: 'Deleted channel', family: 'topic' },
  'topic.members_updated': { label: 'Updated channel members', family: 'topic' },
  message_received: { label: 'Message received', family: 'message' },
  message_sent: { label: 'Message sent', family: 'message' },
  llm_input: { label: 'LLM request', family: 'model' },
  llm_output: { label: 'LLM response', family: 'model' },
  tool_call: { label: 'Tool call', family: 'tool' },
  tool_result: { label: 'Tool result', family: 'tool' },
  error: { label: 'Error', family: 'error' },
}

/**
 * The order goes by label, as the reader sees it, and not by key. The sort works on the new array
 * that map returns, so the table stays as it is.
 */
export const auditEventTypeOptions = (): { value: string; label: string }[] =>
  Object.entries(AUDIT_EVENT_TYPES)
    .map(([value, { label }]) => ({ value, label }))
    .sort((one, other) => one.label.localeCompare(other.label))

export const ACTOR_TYPE_OPTIONS = [
  { value: 'user', label: 'Users' },
  { value: 'worker', label: 'Agents' },
  { value: 'workflow', label: 'Workflows' },
  { value: 'system', label: 'System' },
]

/**
 * 'system' has no entry because actorTypeLabel falls back to 'System', for that type as for a
 * missing or unknown one.
 */
const ACTOR_TYPE_LABELS: Readonly<Record<string, string>> = {
  user: 'User',
  worker: 'Agent',
  workflow: 'Workflow',
}

export const actorTypeLabel = (type: string | undefined): string =>
  lookUp(ACTOR_TYPE_LABELS, type ?? '') ?? 'System'

const spaced = (key: string): string => key.replaceAll('_', ' ')

/** Events that came after this version are read out of their keys. */
export function auditEventLabel(key: string | undefined): AuditEventLabel {
  // An empty key counts as a missing one, so neither reaches the splitting below.
  if (!key) return { label: 'Unknown event', family: 'other' }
  // Keys come from the log, so one may be called like something that objects inherit.
  // 'constructor' has to miss here and be read out of its key, as 'Constructor'.
  const known = lookUp(AUDIT_EVENT_TYPES, key)
  if (known) return known
  // 'team.seat_added' splits into the family 'team' and the rest 'seat_added', and reads 'Team
  // seat added'. A key without a dot is wholly family, and its underscores stay: 'custom_event'
  // reads 'Custom_event'.
  const [family = '', ...rest] = key.split('.')
  const first = family.charAt(0).toUpperCase() + family.slice(1)
  // The trim takes off the space that is left over when there is no rest, or no family because the
  // key starts with a dot. In the latter case the family becomes 'other'.
  return { label: `${first} ${spaced(rest.join(' '))}`.trim(), family: family || 'other' }
}

/** Where the thing can be seen that the event is about. */
export function auditEntryLink({
  metadata = {},
}: AuditLogEntry): { href: string; label: string } | undefined {
  // The channel wins over the thread when an event names both. A blank id such as ' ' counts as
  // none. The default above covers undefined alone, so the ?. is what keeps metadata of null from
  // throwing.
  const topicId = textValue(metadata?.topic_id)
  if (topicId) return { href: `/topics/${encodeURIComponent(topicId)}`, label: 'Open channel' }
  const projectId = textValue(metadata?.project_id)
  const threadId = textValue(metadata?.thread_id)
  // The path to a thread holds both ids, so a project alone leads nowhere.
  if (!projectId || !threadId) return undefined
  return {
    href: `/p/${encodeURIComponent(projectId)}/${encodeURIComponent(threadId)}`,
    label: 'Open agent',
  }
}

interface Detail {
  key: string
  value: string
}

/**
 * Strings stay without quotes, while other values are written as JSON: 3 becomes '3' and [1]
 * becomes '[1]'.
 */
const plainText = (value: unknown): string => (typeof value === 'string' ? value : JSON.stringify(value))

/** All that is known of an event, whole. */
export const auditEntryDetails = (metadata: AuditLogEntry['metadata']): Detail[] =>
  Object.entries(metadata ?? {})
    .filter(([, value]) => value !== null && value !== undefined && value !== '')
    .map(([key, value]) => ({ key: spaced(key), value: plainText(value) }))

/**
 * The order counts: auditEntrySummary takes these from left to right and has room for two details.
 */
const TELLING_KEYS = ['email', 'title', 'name', 'role', 'previous_role', 'agent_type', 'via']
const LONGEST_VALUE = 40

/**
 * Up to 40 characters stay whole. Longer text is cut at 37, so 50 times 'x' becomes 37 of them and
 * an ellipsis.
 */
const shortened = (text: string): string => (text.length > LONGEST_VALUE ? cutText(text, 37) : text)

/** What the workspace calls the things that events name by their ids. */
export type ThingNames = Readonly<
  Record<'user' | 'topic' | 'thread' | 'project', (id: string) => string | null | undefined>
>

/** The two details that tell most: of whom or what, and where. Ids tell nothing. */
export function auditEntrySummary(metadata: AuditLogEntry['metadata'], names: ThingNames): Detail[] {
  // Reads the id under '<kind>_id' and asks for its name. Without an id, or with one that has no
  // name (yet), the result is an empty list, which adds nothing when it is spread below.
  const nameOf = (kind: keyof ThingNames): Detail[] => {
    const id = textValue(metadata?.[`${kind}_id`])
    const value = id && textValue(names[kind](id))
    return value ? [{ key: kind, value }] : []
  }
  // A thread says more than its project.
  const place = [...nameOf('topic'), ...nameOf('thread'), ...nameOf('project')].slice(0, 1)
  // Entries go through auditEntryDetails one at a time, so that the raw name can be kept beside
  // the spaced key. TELLING_KEYS are raw names: 'previous_role' would no longer match 'previous
  // role'.
  const shown = Object.entries(metadata ?? {}).flatMap(([name, value]) =>
    auditEntryDetails({ [name]: value })
      .filter((detail) => !isUuid(detail.value))
      .map((detail) => ({ ...detail, name })),
  )
  // Going through TELLING_KEYS rather than the metadata makes their order decide: { role, email }
  // gives the email first. The title is dropped only if the place got a name; with a thread that
  // can't be named, 'New agent' still shows.
  const telling = TELLING_KEYS.flatMap((key) =>
    // A place has its title of today, whatever it was called then.
    shown.filter(({ name }) => name === key && !(name === 'title' && place.length > 0)),
  )
  // Whom it is about comes first, then the telling details, then the place. For a role change of
  // 'u', that is 'Mina' and 'admin', and the previous role falls off the end.
  const named = [...nameOf('user'), ...telling, ...place]
  // If nothing was named, the first details of the metadata stand in, such as '3' and 'true'. The
  // map drops repeated values: a project called 'Storefront' in both name and project_id shows
  // once. This comes before the slice, so that a repeat takes no room, and before shortening, so
  // that long values are compared whole.
  return [...new Map((named.length > 0 ? named : shown).map((detail) => [detail.value, detail])).values()]
    .slice(0, 2)
    .map(({ key, value }) => ({ key, value: shortened(value) }))
}
