/**
 * The kinds of notifications, each with all that the application says and shows of it. What the workspace sends beyond
 * them shows by what it says of itself.
 */
import type { NotificationKind } from '@host/bridge-records'
import { Check, Headphones, type LucideIcon, MessageSquare, Plug, ShieldCheck, X } from 'lucide-react'
import { capitalize } from '@/core/capitalize'
import { lookUp } from '@/core/look-up'
import {
  type InboxNotification,
  isAskTool,
  type NotificationFields,
  notificationFields,
  parseNotificationBody,
} from './notification-body'

/** What its texts are made of. */
export interface Told extends NotificationFields {
  /** Who caused it, as people call them. */
  actor: () => string
  /** The beginning of what was written. */
  preview: string
  subject: string | null
  /** Missing where the notification came as mere text. */
  kind?: string
}

interface RowFacts extends Told {
  /** It waits for the user. */
  isWaiting: boolean
  /** The beginning of what the agent's run has answered. */
  result: string
}

interface RowText {
  title: string
  line: string
}

type Picture =
  /** Whoever caused it. */
  | 'person'
  | { icon: LucideIcon; tint: 'success' | 'warning' | 'danger' | 'muted' }
  /** The service that it is about, or the icon where nobody knows its logo. */
  | { logoElse: LucideIcon }

/** The groups of the settings, in their order. Kinds that nobody here knows come last. */
export const SETTING_GROUPS = ['Agents', 'Conversations', 'Integrations', 'Other'] as const

interface KindRecord {
  /** Its title where it has no subject. */
  heading: string
  /** What it says in a line, in toasts and as a notification of the system. */
  summary: (told: Told) => string
  /** Its row in the inbox, where that says more than heading and summary. */
  row?: (told: RowFacts) => RowText
  picture: Picture
  /** Whether it may wait for the user; its details tell. */
  mayWait: (fields: NotificationFields) => boolean
  /** Its line in the settings. A kind without one goes by another's. */
  setting: {
    workflow: string
    group: (typeof SETTING_GROUPS)[number]
    description: string
  } | null
}

const UNNAMED = 'Notification'

const integrationName = ({ connection_label, provider }: Told) =>
  connection_label ?? provider ?? 'an integration'

const jamPlace = ({ thread_title, topic_title }: Told) => thread_title ?? topic_title ?? 'a conversation'

const accessRequest = (told: Told) =>
  `${told.actor()} requested access to ${integrationName(told)}${told.artifact_name ? ` to use ${told.artifact_name}` : ''}`

const accessGrant = (told: Told) => `You now have access to ${integrationName(told)}`

const ofIntegration = (title: (told: Told) => string) => (told: Told) => ({
  title: title(told),
  line: told.connection_label ?? told.provider ?? '',
})

const always = () => true
const never = () => false
const withToolCall = ({ tool_call_id }: NotificationFields) => Boolean(tool_call_id)

/** "question": an approval by which an agent asks people something. */
const KINDS: Readonly<Record<NotificationKind | 'question', KindRecord>> = {
  approval: {
    heading: UNNAMED,
    summary: ({ connection_label, action_name }) =>
      connection_label && action_name
        ? `${connection_label} · ${action_name} needs your approval`
        : `${action_name ?? 'Action'} needs your approval`,
    row({ action_name, tool_name, connection_label, provider, thread_title, subject, isWaiting }) {
      const name = action_name ?? tool_name
      if (!name) return { title: subject ?? UNNAMED, line: 'Needs your approval' }
      const connection = connection_label ?? provider
      const action = connection ? `${name} in ${connection}` : name
      return { title: isWaiting ? `Run ${action}?` : action, line: thread_title ?? subject ?? '' }
    },
    picture: { logoElse: ShieldCheck },
    mayWait: always,
    setting: {
      workflow: 'approval-requested',
      group: 'Agents',
      description: 'An agent run is paused and is waiting for your approval to call a tool.',
    },
  },
  question: {
    heading: 'Agent has a question',
    summary: () => 'Needs your answer',
    picture: { icon: MessageSquare, tint: 'warning' },
    mayWait: always,
    setting: null,
  },
  run_completed: {
    heading: 'Run completed',
    summary: () => 'Agent run complete',
    row: ({ subject, result }) => ({ title: subject ?? 'Agent run', line: result || 'Run finished' }),
    picture: { icon: Check, tint: 'success' },
    mayWait: never,
    setting: {
      workflow: 'run-completed',
      group: 'Agents',
      description: 'An agent run you started finished successfully.',
    },
  },
  run_failed: {
    heading: 'Run failed',
    summary: () => 'Agent run failed',
    row: ({ subject, result }) => ({ title: subject ?? 'Agent run', line: result || 'Run failed' }),
    picture: { icon: X, tint: 'danger' },
    mayWait: never,
    setting: {
      workflow: 'run-failed',
      group: 'Agents',
      description: 'An agent run you started failed or was stopped.',
    },
  },
  topic_mention: {
    heading: 'Mention',
    summary: ({ actor, preview }) => (preview ? `${actor()}: ${preview}` : `${actor()} mentioned you`),
    row: ({ actor, preview }) => ({ title: `${actor()} mentioned you`, line: preview }),
    picture: 'person',
    mayWait: withToolCall,
    setting: {
      workflow: 'topic-mention',
      group: 'Conversations',
      description: 'You were @mentioned in a channel or project thread.',
    },
  },
  thread_message: {
    heading: 'New message',
    summary: ({ actor, preview }) => `${actor()}: ${preview || 'New message'}`,
    row: ({ actor, preview }) => ({ title: actor(), line: preview || 'New message' }),
    picture: 'person',
    mayWait: withToolCall,
    setting: {
      workflow: 'thread-message',
      group: 'Conversations',
      description:
        'A new message was posted in a channel or DM you belong to, or in a project thread you created.',
    },
  },
  jam_started: {
    heading: UNNAMED,
    summary: (told) => `${told.actor()} started a jam in ${jamPlace(told)}`,
    row: (told) => ({
      title: `${told.actor()} started a jam`,
      line: `${told.isWaiting ? 'Live now in' : 'In'} ${jamPlace(told)}`,
    }),
    picture: { icon: Headphones, tint: 'success' },
    mayWait: always,
    setting: {
      workflow: 'jam-started',
      group: 'Conversations',
      description: 'A new jam was started in a channel you are a member of.',
    },
  },
  integration_access_requested: {
    heading: UNNAMED,
    summary: accessRequest,
    row: ofIntegration(accessRequest),
    picture: { logoElse: Plug },
    mayWait: always,
    setting: {
      workflow: 'integration-access-requested',
      group: 'Integrations',
      description: 'Someone requested access to an integration you own.',
    },
  },
  integration_access_approved: {
    heading: UNNAMED,
    summary: accessGrant,
    row: ofIntegration(accessGrant),
    picture: { logoElse: Plug },
    mayWait: never,
    setting: {
      workflow: 'integration-access-approved',
      group: 'Integrations',
      description: 'An owner approved your request to use an integration.',
    },
  },
}

/** "task_due" as "Task due". */
const readable = (kind = ''): string => capitalize(kind.replaceAll('_', ' ').trim())

/** What only newer services know. */
const UNKNOWN: KindRecord = {
  heading: UNNAMED,
  summary: ({ preview, kind }) => preview || readable(kind) || 'New notification',
  row: ({ subject, thread_title, topic_title, preview, kind }) => ({
    title: subject ?? thread_title ?? topic_title ?? (readable(kind) || UNNAMED),
    line: preview,
  }),
  picture: { icon: MessageSquare, tint: 'muted' },
  mayWait: withToolCall,
  setting: null,
}

/** Older services send mere text, whose first line says it all. */
const TEXT_MESSAGE: KindRecord = { ...UNKNOWN, heading: 'New message', picture: 'person' }
const TEXT_MENTION: KindRecord = { ...TEXT_MESSAGE, heading: 'Mention' }

export function kindOf(notification: InboxNotification): KindRecord {
  const { tool_name, provider } = notificationFields(notification)
  const body = parseNotificationBody(notification)
  const kind = body ? (lookUp(KINDS, body.kind) ?? UNKNOWN) : kindOfText(notification)
  return kind === KINDS.approval && !provider && isAskTool(tool_name) ? KINDS.question : kind
}

function kindOfText(notification: InboxNotification): KindRecord {
  const { body, subject } = notification
  const { tool_call_id, session_id, content_preview: line = '' } = notificationFields(notification)
  if (/\bYour agent run finished\b/i.test(body ?? '')) return KINDS.run_completed
  if (/\bYour agent run failed\b/i.test(body ?? '')) return KINDS.run_failed
  if (tool_call_id) return KINDS.approval
  if (!line && !session_id) return UNKNOWN
  return subject?.trim().toLowerCase() === 'mention' || /\b(?:mentioned you|You were mentioned)\b/i.test(line)
    ? TEXT_MENTION
    : TEXT_MESSAGE
}

export const isRunFailedNotification = (notification: InboxNotification): boolean =>
  kindOf(notification) === KINDS.run_failed

export const isRunNotification = (notification: InboxNotification): boolean =>
  isRunFailedNotification(notification) || kindOf(notification) === KINDS.run_completed

export const isTextMention = (notification: InboxNotification): boolean =>
  kindOf(notification) === TEXT_MENTION

export const isTextMessage = (notification: InboxNotification): boolean =>
  isTextMention(notification) || kindOf(notification) === TEXT_MESSAGE

/** Whether it may still wait for the user; its details tell. */
export const isActionCandidate = (notification: InboxNotification): boolean =>
  kindOf(notification).mayWait(notificationFields(notification))

/** It can only name who wrote once the people of the workspace are known. */
export const needsActorResolution = (notification: InboxNotification): boolean =>
  isTextMessage(notification) && /^Someone/i.test(notificationFields(notification).content_preview ?? '')

/** How the settings name the kind of which a workflow of the inbox service tells. */
export const settingOf = (workflow?: string) =>
  Object.values(KINDS).find(({ setting }) => setting?.workflow === workflow)?.setting
