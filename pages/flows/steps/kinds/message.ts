/*
 * Describes the step that posts a message, to a person, a channel or an agent session. The map of
 * destinations is what the rest leans on: it gives the label, the config fields that hold the
 * address and the text for a missing one. The card, the check and destinationLabel all look there,
 * so a new destination is mostly a new entry in it.
 */
import { MessageSquare } from 'lucide-react'
import { type JsonRecord, textValue } from '@/core/json-record'
import { isBlank, outputObject, type StepKind } from '../step-kind'

/** What each destination is called, and needs to be found. */
const DESTINATIONS = new Map([
  ['dm', { label: 'Direct message', fields: ['dm_id'], missing: 'DM id is required' }],
  ['topic', { label: 'Channel', fields: ['topic_id'], missing: 'Channel id is required' }],
  [
    'agent_session',
    {
      label: 'Existing agent session',
      fields: ['session_id', 'thread_id'],
      missing: 'Session id or thread id is required',
    },
  ],
  [
    'new_agent_session',
    { label: 'New agent session', fields: ['project_id'], missing: 'Project id is required' },
  ],
])

/**
 * Gives one problem at most.
 */
function checkDestination(config: JsonRecord): string[] {
  const destination = textValue(config.destination)
  if (!destination) return ['Destination is required']
  // Has to come before the lookup: "project" isn't in the map and would pass there without a word.
  if (destination === 'project')
    return ['Project channels were removed — post to a channel or an agent thread instead']
  const address = DESTINATIONS.get(destination)
  // One filled field is enough: an agent session with a thread_id but no session_id is fine. A
  // destination that the map doesn't know gives no problem.
  return address?.fields.every((field) => isBlank(config[field])) ? [address.missing] : []
}

/**
 * An unknown destination is shown by its stored name.
 */
export const destinationLabel = (destination: string): string =>
  DESTINATIONS.get(destination)?.label ?? destination

export const messageStep: StepKind = {
  type: 'MESSAGE',
  name: 'Send Message',
  look: { icon: MessageSquare, accent: 'bg-hue-pink/12 text-hue-pink', label: 'Message' },
  card: {
    kind: 'utilityNode',
    hidesOutput: true,
    subtitle(config, places) {
      if (isBlank(config.message)) return 'Configure destination'
      const destination = DESTINATIONS.get(textValue(config.destination) ?? '')
      // Takes the first field whose value has a known place. With none, the card shows the label
      // of the destination, and "Message" if that is unknown too.
      const place = destination?.fields.map((field) => places.get(config[field])).find(Boolean)
      return place ?? destination?.label ?? 'Message'
    },
  },
  offer: {
    id: 'message',
    description: 'Send to a DM, channel, agent session, or create a new agent session',
    category: 'utility',
    config: () => ({ destination: 'new_agent_session', message: '', project_id: '', title: '' }),
  },
  // The problems of the text, the avatar and the destination are gathered, so the user sees them
  // together.
  check({ config }) {
    // May be left out. A link that begins with "{{" is let through, as a template gets its value
    // in the run.
    const avatar = textValue(config.icon_url)
    return [
      ...(isBlank(config.message) ? ['Message is required'] : []),
      ...(avatar && !/^(https:\/\/|\{\{)/.test(avatar) ? ['Avatar link must start with https://'] : []),
      ...checkDestination(config),
    ]
  },
  outputSchema: outputObject({
    session_id: { type: 'string', description: 'Destination chat session id.' },
    message_id: { type: 'string', description: 'Created message id.' },
    thread_id: { type: 'string', description: 'Thread id when applicable.', isOptional: true },
    project_id: { type: 'string', description: 'Project id when applicable.', isOptional: true },
    destination: { type: 'string', description: 'Destination kind that was used.' },
    agent_queued: {
      type: 'boolean',
      description: 'Whether the agent was woken to process the message.',
      isOptional: true,
    },
  }),
}
