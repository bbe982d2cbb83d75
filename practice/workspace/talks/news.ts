/** What happens in the workspace and finds people in their notification inbox. */
import type { InboxItemDetails } from '@/core/endpoints/notifications'
import type { IntegrationAccessRequest } from '@/core/endpoints/integrations'
import type { IntegrationConnection, Jam } from '@/core/records'

import { Refusal } from '../http/call'
import type { CallContext } from '../http/call'
import type { Conversation, StoredMessage, ToolCall } from './conversation-records'
import { audienceOf } from './conversations'
import { inboxes, subscriberOf } from './inboxes'
import type { Workflow } from './inboxes'
import { wantsToHear } from './topic-prefs'
import { accountOf, requireCompany } from '../people/people'
import { services } from '../seed/services'
import { newId, worldPart } from '../world'
import type { World } from '../world'

/**
 * The body is written into the inbox as it is when the notification goes out. The details are a
 * function that runs at each lookup, so they can show what has changed since, as far as they read
 * from live records.
 */
interface Matter {
  workflow: Workflow
  subject?: string
  /** What the notification itself says. */
  body: Record<string, unknown>
  /** How the thing stands when somebody looks at it. */
  details: () => InboxItemDetails
  /** For one of the past. */
  at?: string
  isRead?: boolean
}

/**
 * By transaction id. The subscriber is kept beside the details, so that a lookup can check whose
 * notification it is.
 */
const matters = worldPart(() => new Map<string, { subscriber: string; details: () => InboxItemDetails }>())

/**
 * The way by which every notification here goes out. Without a time of its own it gets the present
 * one, and without isRead it counts as unread.
 */
function notify(world: World, companyId: string, userId: string, matter: Matter): void {
  const { workflow, subject = '', body, details, at, isRead } = matter
  const subscriber = subscriberOf(companyId, userId)
  const transactionId = newId()
  // Comes before the inbox is told, so that the details are there as soon as the live event
  // arrives. It is kept even if the person's preferences then drop the notification.
  matters(world).set(transactionId, { subscriber, details })
  inboxes(world).notify(subscriber, {
    workflow,
    subject,
    body: { v: 1, ...body },
    transactionId,
    createdAt: at,
    isRead,
  })
}

/** The details of one of the caller's notifications, by its transaction. */
export function matterOf(context: CallContext, transactionId: string): InboxItemDetails {
  const matter = matters(context.world).get(transactionId)
  // An unknown id gives undefined, which equals no subscriber, so it ends in the same refusal as
  // somebody else's notification. The company counts too: one person has a separate inbox in each.
  if (matter?.subscriber !== subscriberOf(requireCompany(context), context.userId))
    throw new Refusal(404, 'There is no such notification.')
  return { notification_id: transactionId, ...matter.details() }
}

const LONGEST_PREVIEW = 240

/**
 * Kinds other than channels and direct messages all count as threads. A project that is null
 * becomes undefined, which JSON leaves out.
 */
const placeOf = ({ id, kind, session_id, project_id }: Conversation) => ({
  target_type: kind === 'topic' || kind === 'dm' ? kind : 'thread',
  target_id: id,
  session_id,
  project_id: project_id ?? undefined,
})

const actorOf = (world: World, userId: string) => ({
  actor_user_id: userId,
  actor_display_name: accountOf(world, userId).name,
})

/**
 * Gives only people who can read the conversation, whoever the text names.
 */
function mentionedIn(world: World, conversation: Conversation, content: string): Set<string> {
  const readers = audienceOf(world, conversation)
  // For example, "<<user:u1>> <<group:g1>>", where g1 holds u2 and u3, names u1, u2 and u3. If u3
  // isn't among the readers, u1 and u2 remain.
  const named = [...content.matchAll(/<<(?:(user|group):([^>]+)|all|here|channel)>>/g)].flatMap(
    ([, type, id = '']) => {
      // The forms all, here and channel capture no type and stand for the whole audience.
      if (!type) return readers
      // A group that doesn't exist names nobody.
      return type === 'group' ? (world.groups.get(id)?.user_ids ?? []) : [id]
    },
  )
  return new Set(readers.filter((userId) => named.includes(userId)))
}

/** Those who want to hear of the channel do so, and the others of a direct message. */
export function notifyOfMessage(world: World, conversation: Conversation, message: StoredMessage): void {
  const { id: message_id, content, sender_user_id: sender, timestamp: at } = message
  // A message without a sending person, such as the record of a call, notifies nobody.
  if (!sender) return
  const mentioned = mentionedIn(world, conversation, content)
  const isDm = conversation.kind === 'dm'
  for (const userId of isDm ? conversation.user_ids : audienceOf(world, conversation)) {
    // In a direct message a mention makes no difference: it goes out as an ordinary message.
    const isMention = !isDm && mentioned.has(userId)
    // Senders never hear of their own messages. The channel's preferences are asked only outside
    // direct messages, so those can be silenced only by the inbox's own preferences.
    if (userId === sender || !(isDm || wantsToHear(world, userId, conversation.id, isMention))) continue
    const workflow = isMention ? 'topic-mention' : 'thread-message'
    // Used for both the body and the details, so a later lookup shows the preview as it was when
    // the message was sent.
    const told = {
      ...actorOf(world, sender),
      ...placeOf(conversation),
      content_preview: content.slice(0, LONGEST_PREVIEW),
      thread_title: conversation.title || undefined,
    }
    // An untitled conversation goes by the sender's name. The notification arrives already read if
    // the person's read mark is at or past the message's time; the two are compared as strings, so
    // they must share one format.
    notify(world, conversation.company_id, userId, {
      workflow,
      subject: conversation.title || told.actor_display_name,
      body: { kind: isMention ? 'topic_mention' : 'thread_message', message_id, ...told },
      details: () => ({ kind: 'message', workflow_key: workflow, payload: told }),
      at,
      isRead: (conversation.read_at[userId] ?? '') >= at,
    })
  }
}

/** Whoever has asked hears that the agent is done, and what it has said last. */
export function notifyOfRun(
  world: World,
  conversation: Conversation,
  question: StoredMessage,
  reply: StoredMessage,
  lastWords = reply.content,
): void {
  // The question's sender is the one to tell; a run that no person has asked for stays silent.
  if (!question.sender_user_id) return
  // Every status but 'stopped' counts as done, and this one choice sets the workflow, the kind and
  // the status in the details alike.
  const isDone = reply.status !== 'stopped'
  const workflow = isDone ? 'run-completed' : 'run-failed'
  const place = placeOf(conversation)
  notify(world, conversation.company_id, question.sender_user_id, {
    workflow,
    subject: conversation.title,
    body: { kind: isDone ? 'run_completed' : 'run_failed', ...place, message_id: reply.id },
    // The outcome and the place were settled when the run ended, so a later lookup gives the same
    // run.
    details: () => ({
      kind: 'run',
      workflow_key: workflow,
      thread_id: conversation.id,
      run: {
        ...place,
        thread_id: conversation.id,
        status: isDone ? 'done' : 'stopped',
        started_at: question.timestamp,
        content_preview: lastWords.slice(0, LONGEST_PREVIEW),
      },
    }),
    at: reply.timestamp,
    isRead: (conversation.read_at[question.sender_user_id] ?? '') >= reply.timestamp,
  })
}

/** How a call of an agent's tool stands that needs a person. */
export function toolCallDetails(conversation: Conversation, toolCall: ToolCall): InboxItemDetails {
  // The snapshot is the tool call itself and not a copy, so whoever keeps the result sees later
  // changes made to that object.
  const { session_id, project_id, id, title } = conversation
  const { tool_call_id, integration_provider, integration_action_name } = toolCall
  return {
    kind: toolCall.kind === 'ask' ? 'ask' : 'approval',
    workflow_key: 'approval-requested',
    thread_id: id,
    payload: {
      tool_call_id,
      session_id,
      project_id,
      thread_title: title,
      provider: integration_provider,
      action_name: integration_action_name,
    },
    snapshot: toolCall,
  }
}

/** The kind of the first question that an agent asks. */
function questionKind({ arguments_canonical }: ToolCall): string {
  // Without arguments or without questions the kind is 'text'. With
  // {"questions":[{"kind":"choice"},{"kind":"text"}]} it is 'choice', as only the first one
  // counts. Arguments that aren't valid JSON throw.
  const { questions } = JSON.parse(arguments_canonical ?? '{}') as { questions?: { kind?: string }[] }
  return questions?.[0]?.kind ?? 'text'
}

/** "create_issue" as "Create issue". */
const readable = (action: string): string =>
  (action.charAt(0).toUpperCase() + action.slice(1)).replaceAll('_', ' ')

export function notifyOfToolCall(world: World, conversation: Conversation, toolCall: ToolCall): void {
  const { tool_call_id, kind, requested_by_user_id, integration_provider, summary } = toolCall
  // May find nothing, and then the notification carries no connection label.
  const service = services.find(({ unique_key }) => unique_key === integration_provider)
  const action = toolCall.integration_action_name
  // Needs a person who has asked for the call, and leaves out calls of the kind client_tool.
  if (!requested_by_user_id || kind === 'client_tool') return
  notify(world, conversation.company_id, requested_by_user_id, {
    workflow: 'approval-requested',
    subject: kind === 'ask' ? conversation.title : undefined,
    body: {
      kind: 'approval',
      tool_call_id,
      tool_name: kind === 'ask' ? questionKind(toolCall) : undefined,
      action_name: action ? readable(action) : summary,
      provider: integration_provider,
      connection_label: service?.display_name,
      thread_title: conversation.title,
      session_id: conversation.session_id,
    },
    // Built anew at each lookup, so an answer written into the same tool call shows up in the
    // details.
    details: () => toolCallDetails(conversation, toolCall),
  })
}

/** Those who aren't in the call yet hear that it has begun. */
export function notifyOfJam(world: World, jam: Jam, userIds: readonly string[]): void {
  // The caller chooses whom to tell. If the conversation is gone, nobody is told.
  const anchor = world.conversations.get(jam.anchor_id)
  if (!anchor) return
  const told = {
    ...actorOf(world, jam.started_by),
    target_type: jam.anchor_type,
    target_id: jam.anchor_id,
    thread_title: anchor.title || undefined,
  }
  for (const userId of userIds)
    notify(world, jam.company_id, userId, {
      workflow: 'jam-started',
      body: { kind: 'jam_started', ...told },
      // Reads the status at lookup: endJam sets it to 'ended' on the stored call, so an old
      // notification shows a call that is over, while its payload stays as it was.
      details: () => ({
        kind: 'jam',
        workflow_key: 'jam-started',
        payload: told,
        jam: { status: jam.status },
      }),
    })
}

interface StoredConnection extends IntegrationConnection {
  company_id: string
  owner_id: string
}

/** The owner hears that somebody wants to use a connection, and then that person what became of it. */
export function notifyOfAccess(
  world: World,
  connection: StoredConnection,
  request: IntegrationAccessRequest,
): void {
  const { id: integration_id, company_id, owner_id, provider, label } = connection
  // The status sets the direction. Once approved, the requester is told and the owner is named as
  // the one who acted; with any other status it is the other way round.
  const isAnswered = request.status === 'approved'
  const connection_label = label ?? undefined
  const workflow = isAnswered ? 'integration-access-approved' : 'integration-access-requested'
  notify(world, company_id, isAnswered ? request.requester_id : owner_id, {
    workflow,
    body: {
      kind: isAnswered ? 'integration_access_approved' : 'integration_access_requested',
      ...actorOf(world, isAnswered ? owner_id : request.requester_id),
      provider,
      connection_label,
    },
    // Copies the request at lookup and not when notifying, so a status changed on the same object
    // is seen. The fields after the spread win over those of the request.
    details: () => ({
      kind: 'integration_access',
      workflow_key: workflow,
      payload: { integration_id, request_id: request.id, provider, connection_label },
      access_request: { ...request, integration_id, provider, connection_label },
    }),
  })
}
