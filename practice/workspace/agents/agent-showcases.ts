/** One conversation for each thing that an agent can show, and what to type for it. */
import type { FlowRecord } from '@/core/endpoints/flows'
import type { Move, Request } from './agent-script'
import { buildingCanvas } from './canvas-showcases'
import { sampleFlows } from '../seed/flows'
import type { PersonKey } from '../seed/people'
import { stableId } from '../world'

/**
 * What `askedFor`, `meantBy` and `menu` need to know of a showcase. The moves are left out because
 * the two lists differ there: a showcase here holds a finished array, while one for the user's own
 * machine has a function that takes the address of the sites.
 */
export interface Offer {
  /** What to type; more words around it do no harm. */
  ask: string
  /** How others say it, in small letters and without signs. */
  like: RegExp
  /**
   * Stands after the `ask` and a colon in the menu, so it reads as the end of that line: a phrase
   * in small letters, without a full stop.
   */
  shows: string
}

interface Showcase extends Offer {
  /**
   * `movesFor` returns this array itself and makes no copy, so whoever plays the moves must leave
   * them as they are. A change would show up in each later conversation that picks the same
   * showcase.
   */
  moves: readonly Move[]
}

/**
 * For plain text only. A move with `firstTry` is written out as an object, as “Try it until it
 * works” does.
 */
export const say = (text: string): Move => ({ kind: 'say', text })

/**
 * Taken from `Move` by its `kind`, so that the optional fields which `tool` accepts follow the
 * type there.
 */
type ToolMove = Extract<Move, { kind: 'tool' }>

/**
 * `more` is spread last and so wins over the 900 milliseconds: the profile run passes 1800 and
 * takes twice as long. Its type admits just three fields, which keeps it from replacing the name,
 * the input or the result. Without an `outcome` the field stays absent, and `finishTool` takes an
 * absent one for “completed”.
 */
export const tool = (
  name: string,
  input: Record<string, unknown>,
  result: string,
  more: Partial<Pick<ToolMove, 'milliseconds' | 'outcome' | 'meanwhile'>> = {},
): Move => ({ kind: 'tool', name, input, result, milliseconds: 900, ...more })

/**
 * Gives the whole list each time, not a change to the one before. Statuses go to the four steps by
 * position, and steps without one are pending: `plan('completed', 'in_progress')` has the first
 * step done, the second under way and the last two waiting. To finish the plan, all four must be
 * named.
 */
const plan = (...statuses: string[]): Move => ({
  kind: 'plan',
  todos: ['Read what is there', 'Measure it', 'Write it better', 'Sum up'].map((content, place) => ({
    content,
    status: statuses[place] ?? 'pending',
  })),
})

/** Asks for an approval, then does what it was for. */
export const publishing: readonly Move[] = [
  {
    kind: 'approval',
    provider: 'vercel',
    action: 'create_deployment',
    input: { branch: 'checkout-speed', target: 'preview' },
    summary: 'Publish the branch checkout-speed to the preview server',
    result: 'Published in 21 s',
  },
  say('Done: the preview of `checkout-speed` is up. It opens in 1.1 s on a phone.'),
]

/**
 * Words of one's own are allowed beside the options of a select. For the kind “text” the flag is
 * false, since such a question has no options that an own answer could stand beside.
 */
const question = (question: string, kind: string, options: string[] = []) => ({
  question,
  kind,
  options,
  allow_custom: kind !== 'text',
})

/**
 * Passes `input` on unread, and its keys tell what is asked: the showcases below put in
 * `questions`, a `proposal`, a `secret_name` or `connector_ids`, some of them together. There is
 * no `result`, unlike in the other requests, because the answer has to come from a person.
 */
const ask = (summary: string, input: Record<string, unknown>): Request => ({ kind: 'ask', summary, input })

/**
 * The narrow return type is needed: a move of the kind “approvals” takes approval requests and no
 * others, so a plain `Request` wouldn't compile there. Used directly in `map`, it gets the index
 * as well and ignores it. `singleMoves` takes the group apart again, so the issues 12, 15 and 31
 * become three approvals in a row.
 */
const closing = (issue: number): Extract<Request, { kind: 'approval' }> => ({
  kind: 'approval',
  provider: 'github',
  action: 'close_issue',
  input: { issue, comment: 'Thank you. We close this, as nobody has asked for it in a year.' },
  summary: `Close issue ${issue}`,
  result: `Closed issue ${issue}`,
})

/**
 * One string with spaces between the ids, in the order given, because a proposal carries its
 * `content` as text. The ids come from the prefix “user ” and the person's key, so the prefix must
 * match the one with which the people are created. `PersonKey` lets the compiler refuse a person
 * who isn't in the seed.
 */
const ids = (...people: PersonKey[]): string => people.map((person) => stableId(`user ${person}`)).join(' ')

/**
 * What `content` holds depends on `kind`: ids of people for a new channel and for members, plain
 * text for instructions and for a thread. `name` varies too; for “channel_members” it is the id of
 * the channel and not its title. The summary is the same each time, which is why the skill, with a
 * question of its own, calls `ask` directly.
 */
const propose = (kind: string, name: string, content: string, description = ''): Request =>
  ask('A proposal', { proposal: { kind, name, content, description } })

/**
 * One flow as lines of “key: value”; the list of flows joins such blocks with a line of three
 * dashes. Only the id and the name come from the record, and a flow without a version gets an
 * empty name. The other three lines are the same for each flow.
 */
const flowBlock = ({ id, version }: FlowRecord): string =>
  `id: ${id}\nname: ${version?.display_name ?? ''}\nstatus: ENABLED\npublished: true\napplied: false`

/**
 * The common beginning of both versions in the conflict. It must end with a line break, as the
 * agent and the colleague each add a line of their own right behind it. In shared files
 * `changeFiles` then leaves the colleague's text in `notes/opening-hours.md` and puts the agent's
 * into `notes/opening-hours.conflict.md`.
 */
const HOURS = '# Opening hours\n\nMonday to Friday, 9 to 18\n'

/**
 * The order counts twice: `askedFor` takes the first entry that fits, and `meantBy` falls back on
 * the order when two patterns match at the same place. Patterns see text that went through
 * `plain`, so an apostrophe is a space in them: “week s numbers”, “don t give up”. `movesFor`
 * looks up “Ask me what matters” by its words and relies on finding it. For the upload and the
 * change of a flow the result given here is replaced: `finishTool` and `changeFiles` work out the
 * real one.
 */
export const showcases: readonly Showcase[] = [
  {
    ask: 'Speed up the checkout page',
    like: /\b(checkout|cart|faster|slow|slowly|quicker|performance|takes? too long)\b/,
    shows: 'a plan that fills up while the agent reads, measures and edits',
    moves: [
      plan('in_progress'),
      {
        kind: 'think',
        text: 'Four seconds are too long for a list of items. The sums are the first suspect.',
      },
      tool('read', { path: 'src/checkout/page.tsx' }, '120 lines'),
      say('The page asks for the totals of the cart each time one item changes. Let me measure that.'),
      plan('completed', 'in_progress'),
      tool('bash', { command: 'npm run profile' }, 'recalculateTotals: 2.7 s of 4.0 s', {
        milliseconds: 1800,
      }),
      plan('completed', 'completed', 'in_progress'),
      tool(
        'edit',
        {
          path: 'README.md',
          block:
            '<<<<<<< SEARCH\n| `src/checkout` | the page on which people pay, and the sums on it |\n=======\n' +
            '| `src/checkout` | the page on which people pay; its sums are made once a change |\n>>>>>>> REPLACE',
        },
        '+1 −1',
      ),
      plan('completed', 'completed', 'completed', 'completed'),
      say(
        'Two thirds of the time went into `recalculateTotals()`: it ran **once for each item**, each time for the ' +
          'whole cart.\n\n- It now runs once a change, and the page is ready in 1.1 s instead of 4.0 s.\n- Nothing ' +
          'else on the page depends on the calls in between.\n\nShall I publish a preview?',
      ),
    ],
  },
  {
    ask: "Build a canvas of the week's numbers",
    like: /\b(canvas|charts?|graph|diagram|dashboard|plot|visuali[sz]e|bars)\b|\b(build|make|create)\b.*\bapp\b|\bweek s numbers\b/,
    shows: 'a small app beside the conversation, which you can point at to have it changed',
    moves: buildingCanvas,
  },
  {
    ask: 'Run the tests',
    like: /\b(tests?|checks)\b/,
    shows: 'what the agent is doing, in words: it searches the files and uses a test runner',
    moves: [
      tool('grep', { pattern: 'test(', path: 'src' }, '42 tests in 9 files', { milliseconds: 1500 }),
      tool('test_runner', { path: 'src' }, '1 of 42 tests failed: cart keeps its items between visits', {
        milliseconds: 1800,
        outcome: 'failed',
      }),
      say('One test fails. It may be the stored cart of an earlier run; I try to clear it.'),
      tool(
        'bash',
        { command: 'rm -rf ~/.cache' },
        'This project doesn’t let agents delete files outside of it.',
        {
          outcome: 'denied',
        },
      ),
      say('41 of 42 tests pass. The last one needs a clean cache, which only you can clear.'),
    ],
  },
  {
    ask: 'Publish the preview',
    like: /\b(publish|deploy|release|ship|preview)\b|\b(put|bring|go)\b.*\b(online|live)\b/,
    shows: 'an approval',
    moves: [say('The branch is ready. Publishing it needs your approval.'), ...publishing],
  },
  {
    ask: 'Close the old issues',
    like: /\b(close|archive|clean up|tidy up|get rid of)\b.*\b(issues?|tickets?|bugs|backlog)\b/,
    shows: 'several actions that are decided together',
    moves: [
      say('Three issues have had no word for a year. I can close them.'),
      { kind: 'approvals', requests: [12, 15, 31].map(closing) },
      say('The issues that you let me close are closed, each with a word of thanks.'),
    ],
  },
  {
    ask: 'Fill in the stock list',
    like: /\b(stock|inventory|spreadsheet)\b/,
    shows: 'an app of your computer, which the agent may only use with your leave',
    moves: [
      {
        kind: 'app',
        summary: 'Operate Numbers on this computer',
        input: { bundle_id: 'com.example.numbers', app_name: 'Numbers' },
        result: 'Numbers is open.',
      },
      say('Numbers is open, and the list has the stock of this morning.'),
    ],
  },
  {
    ask: 'Ask me what matters',
    like: /\b(ask|interview) me\b|\bask what\b|\bquestions? (for|to) me\b|\byou (need|want) to know\b/,
    shows: 'questions with one answer, several answers and words of your own',
    moves: [
      ask('What matters most to you here?', {
        questions: [
          question('What matters most to you here?', 'single_select', [
            'That it is quick to do',
            'That it lasts',
            'That it looks good',
          ]),
          question('Who should hear of it?', 'multi_select', ['The team', 'Our customers', 'The press']),
          question('Is there anything else to know?', 'text'),
        ],
      }),
      say('Thank you. I keep that in mind and come back with a proposal that puts it first.'),
    ],
  },
  {
    ask: 'Suggest a skill',
    like: /\bskills?\b/,
    shows: 'a proposal to save',
    moves: [
      say('We did this three times now. It could be a skill of the workspace.'),
      ask('Save "release-notes" as a skill?', {
        proposal: {
          kind: 'skill',
          name: 'release-notes',
          description: 'How we write release notes: for customers, in the order of what they notice.',
          content:
            '# Release notes\n\n1. Begin with what customers notice.\n2. One sentence for each change.\n3. No ticket numbers.',
        },
      }),
      say('All right. Then I go on with the notes of this release.'),
    ],
  },
  {
    ask: 'Prepare the summer sale',
    like: /\b(sale|discount|campaign|promotion)\b/,
    shows: 'proposals for a channel, for people, for instructions and for a thread',
    moves: [
      say('A few things would help. I may do none of them myself, so I ask you one by one.'),
      propose(
        'channel_create',
        'summer-sale',
        ids('mina', 'ines'),
        'Prices, pictures and dates of the sale.',
      ),
      propose('channel_members', stableId('channel northwind finance'), ids('ines')),
      propose('project_members', '', ids('ines')),
      propose('project_instructions', '', 'Prices are in euros and end in 9.\nThe sale begins on 1 July.'),
      propose('project_thread', 'Sale prices', 'Take 20 % off every rain jacket and list the new prices.'),
      say('That is all I need for the sale. I begin with the pictures.'),
    ],
  },
  {
    ask: 'Look after the flows',
    like: /\b(flows?|workflows?|automations?)\b/,
    shows: 'the flows that an agent reads and changes, linked and beside the conversation',
    moves: [
      tool(
        'flows',
        { action: 'list' },
        Object.values(sampleFlows)
          .map((flow) => flowBlock(flow))
          .join('\n---\n'),
      ),
      tool('flows', { action: 'update', flow_id: sampleFlows.digest.id, change: 'Every Monday at 7' }, ''),
      say(
        `I read two flows. <<flow:${sampleFlows.returns.id}>> is fine as it is.\n\n` +
          `<<flow:${sampleFlows.digest.id}>> now starts at 7, so that the numbers are there before you are.`,
      ),
    ],
  },
  {
    ask: 'Set up the payment key',
    like: /\b(secret|password|credentials?|token)\b|\b(api|access|payment) key\b/,
    shows: 'a request for a secret, which no agent ever sees',
    moves: [
      ask('Add PAYMENT_API_KEY', {
        secret_name: 'PAYMENT_API_KEY',
        questions: [question('The test shop needs the key of the payment service.', 'text')],
      }),
      say('All right. The test shop takes payments as soon as it has this key.'),
    ],
  },
  {
    ask: 'Connect the issue tracker',
    like: /\b(issue|bug|ticket) tracker\b|\b(connect|link|hook up|turn on)\b.*\b(github|linear|issues?|tickets?)\b/,
    shows: 'a suggestion of apps to turn on',
    moves: [
      ask('Turn on GitHub and Linear?', {
        connector_ids: ['integration:github', 'integration:linear'],
        questions: [
          question('With these I can read the issues myself.', 'single_select', ['Done', 'Not now']),
        ],
      }),
      say('All right. Once both are connected, I look through the open issues for you.'),
    ],
  },
  {
    ask: 'What is open in Linear',
    like: /\bin linear\b|\blinear (issues|tickets)\b/,
    shows:
      'a tool server that you sign in to, and that I then really ask; any that you have connected will do',
    moves: [
      ask('Connect Linear?', {
        connector_ids: ['mcp:linear'],
        questions: [question('I need Linear for that.', 'single_select', ['Done', 'Not now'])],
      }),
      { kind: 'again' },
    ],
  },
  {
    ask: 'Send out helpers',
    like: /\b(helpers?|sub ?agents?|assistants|delegate|in parallel|(other|several|more) agents)\b/,
    shows: 'subagents at work for half a minute, each with a conversation of its own',
    moves: [
      say('That is two questions at once. I let two helpers look into them.'),
      {
        kind: 'subagents',
        agents: [
          {
            name: 'researcher',
            title: 'Prices of other shops',
            tools: [
              { name: 'websearch', input: { query: 'rain jacket price' }, result: '8 results' },
              { name: 'webfetch', input: { url: 'https://shop.example/jackets' }, result: '24 jackets' },
              { name: 'webfetch', input: { url: 'https://outdoor.example/rain' }, result: '31 jackets' },
              { name: 'webfetch', input: { url: 'https://harbour.example/sale' }, result: '9 jackets' },
            ],
            answer: 'Rain jackets cost between 79 € and 129 € elsewhere; ours costs 99 €.',
          },
          {
            name: 'analyst',
            title: 'Our own sales',
            tools: [
              { name: 'read', input: { path: 'data/orders.csv' }, result: '1,284 lines' },
              { name: 'grep', input: { pattern: 'jacket', path: 'data' }, result: '252 lines' },
              { name: 'read', input: { path: 'reports/week-13.md' }, result: '12 lines' },
              { name: 'read', input: { path: 'reports/week-14.md' }, result: '14 lines' },
            ],
            answer: 'We sold 212 rain jackets in week 14, 40 more than the week before.',
          },
        ],
      },
      say(
        'Other shops ask between 79 € and 129 €, we ask 99 €, and we sell more each week: I would leave the price as ' +
          'it is.',
      ),
    ],
  },
  {
    ask: 'Write the weekly report',
    like: /\breport\b|\b(summary|sum up|summari[sz]e|write up)\b.*\bweek\b/,
    shows: 'a file written, a file attached and an artifact',
    moves: [
      tool(
        'write',
        { path: 'reports/this-week.md', content: '# This week\n\n1,284 orders, up 6 %.\n' },
        '+3',
      ),
      tool('upload_file', { path: 'this-week.csv', content: 'day,orders\nMonday,203\nTuesday,188\n' }, ''),
      say(
        'The report is in `reports/this-week.md`. The days side by side:\n\n' +
          '<<artifact:this-week title="Orders of this week" type="image/svg+xml">>\n' +
          '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 200 110" font-family="sans-serif" font-size="11">' +
          '<rect x="30" y="20" width="50" height="70" rx="4" fill="#0b7285"/><text x="35" y="105">Monday</text>' +
          '<rect x="110" y="26" width="50" height="64" rx="4" fill="#0b7285"/><text x="115" y="105">Tuesday</text>' +
          '</svg>\n<</artifact>>',
      ),
    ],
  },
  {
    ask: 'Change the opening hours',
    like: /\b(opening|business|shop|store|our) (hours|times)\b|\bwe (are |re )?(open|closed)\b/,
    shows:
      'a conflict with what a colleague wrote meanwhile, which holds up the next message; not in a repository, where each thread has a branch of its own',
    moves: [
      tool('write', { path: 'notes/opening-hours.md', content: HOURS }, '+3'),
      tool('write', { path: 'notes/opening-hours.md', content: `${HOURS}Saturday, 10 to 14\n` }, '+1', {
        meanwhile: `${HOURS}Closed on 1 May\n`,
      }),
      say(
        'The new hours are written. If somebody changed the same file meanwhile, please look which of the two should stay.',
      ),
    ],
  },
  {
    ask: 'Try it until it works',
    like: /\b(try|going)\b.*\b(until|again)\b|\buntil it (works|succeeds|passes)\b|\bkeep trying\b|\bdon t give up\b/,
    shows: 'an answer that breaks off and begins again',
    moves: [
      {
        kind: 'say',
        firstTry: 'The numbers of last week are on their w',
        text: 'The numbers of last week: 1,284 orders, 6 % more than the week before.',
      },
    ],
  },
  {
    ask: 'Look it up in Chrome',
    like: /\bchrome\b|\bmy (own )?browser\b/,
    shows: 'a tool that waits for your own Chrome, and goes on without it',
    moves: [
      {
        kind: 'client',
        name: 'chrome_navigate',
        summary: 'Open the delivery page',
        input: { url: 'https://delivery.example/status' },
        result: 'No Chrome has answered.',
      },
      say('I can’t reach your Chrome. Is Orvel’s extension on?'),
    ],
  },
]

/**
 * Turns each run of characters that are neither letters nor digits into one space, so “Don’t give
 * up!” becomes “don t give up ”. Straight and curly apostrophes thus come out alike. Letters of
 * other alphabets and those with accents stay, thanks to the Unicode classes, which need the `u`
 * flag. Signs at either end leave a space there, as nothing is trimmed.
 */
const plain = (text: string): string => text.toLowerCase().replaceAll(/[^\p{L}\p{N}]+/gu, ' ')

/**
 * Both sides go through `plain`, so case and signs between the words don't matter: “Please run the
 * TESTS, now” contains “run the tests”. The words must stand together and in this order. An `ask`
 * should not begin or end with a sign: it would turn into a space that the message then needs as
 * well, and “What is open in Linear” has no question mark for that reason to hold.
 */
export const asksFor = (message: string, ask: string): boolean => plain(message).includes(plain(ask))

/**
 * Goes by the order of the list and not by the place in the message, unlike `meantBy`; undefined
 * when no `ask` occurs. The type parameter keeps the kind of showcase, so that `movesFor` can read
 * `moves` as an array from one list and call it as a function from the other.
 */
export const askedFor = <One extends Offer>(message: string, offers: readonly One[]): One | undefined =>
  offers.find(({ ask }) => asksFor(message, ask))

/** In other words than its own. What a message names first is what it is about. */
export function meantBy<One extends Offer>(message: string, offers: readonly One[]): One | undefined {
  // The patterns know small letters and single spaces only, so they must be tried on this form and
  // not on the message itself.
  const text = plain(message)
  // Where the match begins, or -1 without one. A pattern of several words counts from its first:
  // in “can we put it online” the place is 7, that of “put”.
  const placeOf = ({ like }: Offer) => text.search(like)
  // Those at -1 have to go before the sorting, or they would come first; 0 is a real match at the
  // very start. In “a report on the deploy” the report stands at 2 and the deploy at 16, so the
  // report wins, while “deploy the report” publishes. Equal places keep the order of the list,
  // because the sort is stable. If nothing matches, the first element is undefined.
  return offers
    .filter((offer) => placeOf(offer) >= 0)
    .toSorted((one, other) => placeOf(one) - placeOf(other))[0]
}

/** The same list as a message. */
export const menu = (offered: readonly Pick<Showcase, 'ask' | 'shows'>[]): string =>
  `I follow a script here. Write one of these:\n\n${offered
    .map(({ ask, shows }) => `- **${ask}**: ${shows}`)
    .join('\n')}\n\nWrite several messages while I work, and they wait for their turn.`
