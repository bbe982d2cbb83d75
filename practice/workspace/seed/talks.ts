/** Channels and direct messages. Times are minutes ago. */
import { DAY, HOUR, stableId } from '../world'
import type { PersonKey, WorkspaceKey } from './people'
import type { Line } from './threads'

/**
 * Yields the marker for a person inside a message text. The id is built from the same words as
 * userId in seed.ts, so it equals the id of the seeded account.
 */
const mention = (person: PersonKey): string => `<<user:${stableId(`user ${person}`)}>>`

interface ChannelSeed {
  workspace: WorkspaceKey
  /**
   * Workspace and title together form the channel's id, so a title may come once per workspace;
   * general exists in both harbor and lumen.
   */
  title: string
  description: string
  /** Everyone of the workspace unless given. */
  members?: readonly PersonKey[]
  /**
   * From the oldest to the newest, so the minutes go down: DAY - 6 is six minutes after DAY. No
   * two lines of a channel may share a minute, because message ids are made from it.
   */
  lines: readonly Line[]
  /**
   * Counts from the last line, for the viewer set in seed.ts. In launch, 5 leaves the lines from
   * minute 52 onwards unread; left out, it means none.
   */
  unread?: number
  /** Who talks there right now: nobody as whom people sign in, or they couldn't join. */
  inCall?: readonly PersonKey[]
}

/**
 * A placeholder in a text must match a key of hiddenData letter for letter. Those values are
 * stored for northwind, so a placeholder in another workspace would find no entry.
 */
export const channels: readonly ChannelSeed[] = [
  {
    workspace: 'northwind',
    title: 'launch',
    description: 'The spring collection goes live on Thursday.',
    unread: 5,
    lines: [
      [DAY, 'yara', 'Two days to go. What is still open?'],
      [DAY - 6, 'jonas', 'The size chart, and the pictures of the green parka.'],
      [52, 'ines', 'The pictures of the parka are in the shared folder now.'],
      [47, 'jonas', 'Thanks! They are on the test shop.'],
      [23, 'mina', `${mention('yara')} The newsletter is ready to go out on Thursday at nine.`],
      [12, 'teo', 'The size chart is done too. Could somebody read it once?'],
      [8, 'ines', 'Reading it now.'],
    ],
  },
  {
    workspace: 'northwind',
    title: 'design',
    description: 'Drafts, colours and opinions.',
    lines: [
      [5 * HOUR, 'ines', 'I tried the product page with one column on phones. Less scrolling than I feared.'],
      [5 * HOUR - 9, 'yara', 'I like it. The price could stand closer to the button.'],
    ],
  },
  {
    workspace: 'northwind',
    title: 'support',
    description: 'What customers ask, and what we answer.',
    inCall: ['teo', 'ines'],
    lines: [
      [
        2 * HOUR,
        'mina',
        'Third question today about washing the wool hat. Let us add it to the product page.',
      ],
      [2 * HOUR - 15, 'teo', 'Done. Cold, by hand, and never in the dryer.'],
      [70, 'mina', '<<NAME::CUSTOMER_1>> asks for a bill to <<EMAIL::CUSTOMER_1>>. I am on it.'],
    ],
  },
  {
    workspace: 'northwind',
    title: 'finance',
    description: 'Budget and bills.',
    members: ['yara', 'mina'],
    lines: [[2 * DAY, 'mina', 'The bill of the photo studio is in. It is 200 € below the offer.']],
  },
  {
    workspace: 'harbor',
    title: 'general',
    description: 'Everything that concerns everyone.',
    lines: [
      [3 * HOUR, 'hanna', 'The new scales arrive on Friday. Please keep the ramp free.'],
      [3 * HOUR - 20, 'ravi', 'I will put up a sign.'],
    ],
  },
  {
    workspace: 'lumen',
    title: 'general',
    description: 'Everything that concerns everyone.',
    lines: [[2 * DAY, 'june', 'The second housing came out of the printer in one piece!']],
  },
]

interface DirectMessageSeed {
  workspace: WorkspaceKey
  /**
   * Everyone in the conversation, the viewer included. The first is stored as its creator, and the
   * order goes into the id, so swapping two names makes a different conversation.
   */
  participants: readonly PersonKey[]
  lines: readonly Line[]
  unread?: number
}

/**
 * Two people or more can take part, as the lunch question to three shows. These conversations have
 * no title, and seed.ts dates them all 30 days back, so a line older than that would precede its
 * own conversation.
 */
export const directMessages: readonly DirectMessageSeed[] = [
  {
    workspace: 'northwind',
    participants: ['yara', 'mina'],
    unread: 1,
    lines: [
      [DAY, 'yara', 'Shall we meet the studio together?'],
      [DAY - 30, 'mina', 'Gladly. I ask them for next week.'],
      [17, 'mina', 'They have time on Tuesday at ten. Does that suit you?'],
    ],
  },
  {
    workspace: 'northwind',
    participants: ['yara', 'jonas'],
    lines: [
      [4 * HOUR, 'jonas', 'The checkout is slow on my old phone. Is somebody looking at it?'],
      [4 * HOUR - 5, 'yara', 'I asked Orvel to find out why.'],
    ],
  },
  {
    workspace: 'northwind',
    participants: ['yara', 'teo', 'mina'],
    lines: [[DAY, 'teo', 'Lunch on Wednesday at the new place?']],
  },
  {
    workspace: 'harbor',
    participants: ['yara', 'ravi'],
    lines: [[2 * DAY, 'ravi', 'Welcome to Harbor Supply! Ask me anything about the order desk.']],
  },
]

/** What stands behind the placeholders in the messages above. */
export const hiddenData = {
  '<<NAME::CUSTOMER_1>>': 'Petra Vogel',
  '<<EMAIL::CUSTOMER_1>>': 'petra.vogel@customers.example',
}
