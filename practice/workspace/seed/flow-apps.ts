/** What flows can do with the services of a workspace, and which of their events can start one. */
import type { FlowAction, FlowTriggerEvent } from '@/core/endpoints/flows'

import { services } from './services'

/**
 * The type is a JSON Schema type name, such as 'integer', and ends up in the schema as it stands.
 */
type Field = [type: string, description: string]

/**
 * Builds a JSON Schema for an object. With no required names the length is 0, and spreading 0 adds
 * nothing, so the key is left out instead of being an empty list. The names in required are not
 * checked against the fields, so a renamed field has to be changed in both places.
 */
const record = (fields: Record<string, Field>, required: string[] = []) => ({
  type: 'object',
  properties: Object.fromEntries(
    Object.entries(fields).map(([name, [type, description]]) => [name, { type, description }]),
  ),
  ...(required.length && { required }),
})

/**
 * The list sits under a name of its own and is required: listOf('issues', issue) describes {
 * issues: [...] }.
 */
const listOf = (name: string, items: object) => ({
  type: 'object',
  properties: { [name]: { type: 'array', items } },
  required: [name],
})

/**
 * One object shared by the search results, the read action and the event for a new message, so a
 * field added here appears in all three. None of its fields is required.
 */
const message = record({
  id: ['string', 'Of the message.'],
  from: ['string', 'Who sent it.'],
  subject: ['string', 'Its first line.'],
  body: ['string', 'The text.'],
  received_at: ['string', 'When it came.'],
})
/**
 * Shared in the same way by listing issues, creating one and the event for an opened one.
 */
const issue = record({
  number: ['integer', 'Of the issue.'],
  title: ['string', 'What it is about.'],
  state: ['string', '"open" or "closed".'],
  created_at: ['string', 'When it was opened.'],
})

/** By "service.action". Others take any record and give one. */
const shapes: Record<string, Pick<FlowAction, 'input_schema' | 'output_schema'>> = {
  'google-mail.search_messages': {
    input_schema: record(
      { query: ['string', 'Words, a sender, or both.'], limit: ['integer', 'How many at most.'] },
      ['query'],
    ),
    output_schema: listOf('messages', message),
  },
  'google-mail.read_message': {
    input_schema: record({ id: ['string', 'Of the message.'] }, ['id']),
    output_schema: message,
  },
  'google-mail.send_message': {
    input_schema: record(
      {
        to: ['string', 'Who gets it.'],
        subject: ['string', 'Its first line.'],
        body: ['string', 'The text.'],
        is_draft: ['boolean', 'Keep it as a draft.'],
      },
      ['to', 'subject'],
    ),
    output_schema: record({ id: ['string', 'Of the message.'] }),
  },
  'github.list_issues': {
    input_schema: record({ repository: ['string', 'As "owner/name".'], state: ['string', ''] }, [
      'repository',
    ]),
    output_schema: listOf('issues', issue),
  },
  'github.create_issue': {
    input_schema: record(
      {
        repository: ['string', 'As "owner/name".'],
        title: ['string', 'What it is about.'],
        body: ['string', 'All the rest.'],
      },
      ['repository', 'title'],
    ),
    output_schema: issue,
  },
}

/**
 * The order matters: the empty schemas come first, and an entry in shapes replaces them. An action
 * without an entry, such as hubspot.list_deals, spreads undefined, which adds nothing, and so
 * keeps the empty ones. The graphs in flows.ts take their schemas from here too, so both places
 * agree.
 */
export const flowAppAction = (provider: string, name: string) => ({
  input_schema: { type: 'object', properties: {} },
  output_schema: { type: 'object', properties: {} },
  output_source: 'declared' as const,
  ...shapes[`${provider}.${name}`],
})

/**
 * Names and descriptions come from the service, schemas from flowAppAction. A provider that is not
 * among the services gives an empty list instead of an error.
 */
export const flowActionsOf = (provider: string): FlowAction[] =>
  (services.find(({ unique_key }) => unique_key === provider)?.actions ?? []).map(
    ({ name, description }) => ({
      name,
      description,
      ...flowAppAction(provider, name),
    }),
  )

/**
 * Keyed by provider. The provider and the event id, joined by a dot, form the key into newsOf, so
 * the two must change together. The calendar event has no entry there, which the undefined in the
 * type of newsOf allows for.
 */
export const flowEvents: Record<string, FlowTriggerEvent[]> = {
  'google-mail': [
    {
      id: 'message_received',
      name: 'New message',
      description: 'Starts when a message arrives.',
      input_schema: record({ label: ['string', 'Only messages with this label.'] }),
      output_schema: message,
    },
  ],
  github: [
    {
      id: 'issue_opened',
      name: 'Issue opened',
      description: 'Starts when somebody opens an issue.',
      input_schema: record({ repository: ['string', 'As "owner/name".'] }, ['repository']),
      output_schema: issue,
    },
  ],
  'google-calendar': [
    {
      id: 'event_started',
      name: 'Event started',
      description: 'Starts with an event of the calendar.',
      input_schema: record({}),
      output_schema: record({ title: ['string', ''], starts_at: ['string', ''] }),
    },
  ],
}

/** What happens in the apps by itself, by "service.event". Others tell of anything that fits. */
export const newsOf: Readonly<Record<string, Record<string, unknown>[] | undefined>> = {
  'google-mail.message_received': [
    {
      from: 'kim@example.com',
      subject: 'Jacket too small',
      body: 'Please exchange order 4711 for a size L.',
    },
    { from: 'lou@example.com', subject: 'Where is my hat?', body: 'It should have come on Monday.' },
    { from: 'ana@example.com', subject: 'Broken zip', body: 'I would like a refund for order 4698.' },
  ],
  'github.issue_opened': [
    { number: 218, title: 'The cart forgets its coupon', state: 'open' },
    { number: 219, title: 'Search is slow on phones', state: 'open' },
  ],
}
