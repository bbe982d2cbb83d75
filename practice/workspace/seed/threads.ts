/** Agent threads with their messages. Times are minutes ago. */
import { publishing } from '../agents/agent-showcases'
import { DAY, HOUR } from '../world'
import type { PersonKey } from './people'
import type { ProjectKey } from './projects'

/** A tool that the agent used, as its trace lists it. */
export interface Step {
  name: string
  /**
   * Stored as JSON text in the recorded turn, so it should hold plain values that survive
   * JSON.stringify.
   */
  input: Record<string, unknown>
  result: string
  /**
   * Whole seconds here, milliseconds in the recorded turn: 6 becomes 6000.
   */
  seconds: number
}

/** An agent's line may tell what it did before it spoke. */
export type Line = readonly [
  minutesAgo: number,
  who: PersonKey | 'agent',
  text: string,
  steps?: readonly Step[],
]

/**
 * The result tells how many lines were read, not what they say: read('src/tax/rates.ts', 11) gives
 * '11 lines'. The duration is fixed at one second.
 */
const read = (path: string, lines: number): Step => ({
  name: 'read',
  input: { path },
  result: `${lines} lines`,
  seconds: 1,
})
/**
 * Describes a command without running anything. The tool is recorded as bash, and since commands
 * differ in length, the caller states the seconds, such as 6 for the tests and 3 for the push.
 */
const run = (command: string, result: string, seconds: number): Step => ({
  name: 'bash',
  input: { command },
  result,
  seconds,
})
/**
 * The result is a short count of changed lines, such as '+11 −9', and the duration is fixed at two
 * seconds.
 */
const edit = (path: string, result: string): Step => ({ name: 'edit', input: { path }, result, seconds: 2 })
/**
 * Differs from edit in the tool's name alone; the samples use it for files that the agent creates,
 * with a count of added lines as the result.
 */
const write = (path: string, result: string): Step => ({ name: 'write', input: { path }, result, seconds: 2 })

/**
 * Draws one column that stands on y = 110, two units high for each percent. A share of 33 gives a
 * height of 66 and a top at 44, with its label at 36, eight units above. The texts are centred at
 * x + 30, half the width of 60. From a share of 51 on, the label's baseline reaches the top edge
 * of the picture, and beyond that it leaves the view.
 */
const bar = (x: number, share: number, winter: string) =>
  `<rect x="${x}" y="${110 - share * 2}" width="60" height="${share * 2}" rx="4" fill="#0b7285"/>` +
  `<text x="${x + 30}" y="${102 - share * 2}" text-anchor="middle" font-size="12">${share} %</text>` +
  `<text x="${x + 30}" y="126" text-anchor="middle" font-size="12">${winter}</text>`

/**
 * The artifact stands in the message itself: an opening marker with title and type, the drawing,
 * then a closing marker. The report of week 14 further down names a file instead and has no
 * closing marker. The columns start at 35 and 125 in a width of 220, which leaves 35 free on both
 * sides and 30 between them. The shares 33 and 38 repeat the sentence that the agent writes above
 * the chart, so change them together.
 */
const returningChart =
  '<<artifact:returning title="Customers who came back within 90 days" type="image/svg+xml">>\n' +
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 220 135" font-family="sans-serif">${bar(35, 33, '2024/25')}` +
  `${bar(125, 38, '2025/26')}</svg>\n<</artifact>>`

interface ThreadSeed {
  /**
   * Also settles the workspace, which is looked up from the project and therefore not given here.
   */
  project: ProjectKey
  /**
   * Part of the thread's id together with the project, so it must be unique within one project.
   * Renaming a thread gives it a new id.
   */
  title: string
  /**
   * From the oldest to the newest, each with a minute of its own. The first line sets the creator
   * and the creation time, and an agent line answers the nearest line by a person before it.
   */
  lines: readonly Line[]
  /** How many of the last messages the first sample account has not read. */
  unread?: number
  /**
   * The archive time is one day before the present, whatever the lines say, so the last line
   * should be older than that; the sample ends almost nine days back.
   */
  isArchived?: boolean
  /** Its agent runs on the computer of whoever began it, where there is one. */
  isLocal?: boolean
}

/**
 * Times are written as offsets, so that question and answer keep their distance: 3 * HOUR + 20 is
 * 200 minutes ago, and the answer at + 18 comes two minutes later. Steps belong on agent lines; on
 * a person's line they are not recorded. An agent line without steps still becomes a reply, but no
 * turn is recorded for it. Lines in northwind projects also feed the activity log, one note for
 * each step and one for the message. The week 14 figures appear again in schedules.ts, so keep
 * both alike.
 */
export const threads: readonly ThreadSeed[] = [
  {
    project: 'storefront',
    title: 'Returns e-mail wording',
    unread: 2,
    lines: [
      [95, 'mina', 'Our returns e-mail sounds like a fine. Can you make it friendlier, and shorter?'],
      [
        94,
        'agent',
        'Here is a version with 64 words instead of 140:\n\n> Hello {name},\n>\n> thank you for trying it. Your return is on ' +
          'its way to us, and **your money is back within three days** of its arrival.\n>\n> Did something not fit? A ' +
          'reply to this mail reaches a person.\n\nI kept the return number in the subject, where people look for it.',
        [read('mails/return-received.html', 64)],
      ],
      [31, 'mina', 'Much better. Can we say “two days”?'],
      [
        30,
        'agent',
        'The last 200 refunds took 2.4 days on average, and 31 of them took longer than three. I would stay with three.',
      ],
    ],
  },
  {
    project: 'storefront',
    title: 'Tax rates for 2027',
    isLocal: true,
    lines: [
      [3 * HOUR + 20, 'yara', 'Which of our tax rates change in January?'],
      [
        3 * HOUR + 18,
        'agent',
        'Two of them:\n\n| Country | Now | From January |\n|---|---|---|\n| Estonia | 22 % | 24 % |\n| Slovakia | 23 % | 23 %, books 5 % |' +
          '\n\nThe table in `src/tax/rates.ts` needs both. I can prepare the change and have it start at midnight local time.',
        [read('src/tax/rates.ts', 11)],
      ],
      [3 * HOUR, 'yara', 'Please prepare it, and add a test for New Year’s Eve.'],
      [
        3 * HOUR - 4,
        'agent',
        'It is on the branch `tax-2027`: both rates, and a test that buys one item at 23:59 and one at 00:01.',
        [
          edit('src/tax/rates.ts', '+11 −9'),
          write('src/tax/rates.test.ts', '+7'),
          run('npm test', '42 tests passed', 6),
          run('git push', 'tax-2027 → origin', 3),
        ],
      ],
    ],
  },
  {
    project: 'storefront',
    title: 'Why do pictures load twice?',
    lines: [
      [2 * DAY, 'jonas', 'Product pictures are loaded twice on the start page. Do you see why?'],
      [
        2 * DAY - 3,
        'agent',
        'The carousel makes a copy of the first slide for its endless loop, and the copy asks for another size. ' +
          'With the same `sizes` attribute the browser takes the picture that it has.',
        [run('grep -rn "<img" src/start', '6 places', 1), read('src/start/carousel.tsx', 88)],
      ],
    ],
  },
  {
    project: 'storefront',
    title: 'Clean up old feature flags',
    isArchived: true,
    lines: [
      [9 * DAY, 'teo', 'Please list the feature flags that are on for everyone.'],
      [9 * DAY - 2, 'agent', 'Eleven of 26. I removed them on the branch `flags`, one commit each.'],
    ],
  },
  {
    project: 'numbers',
    title: 'Numbers for week 14',
    lines: [
      [DAY + 120, 'yara', 'The weekly numbers, please, with a sentence on what stands out.'],
      [
        DAY + 118,
        'agent',
        '**1,284 orders, up 6 %.** The average basket is 48.20 €, nearly as last week.\n\nWhat stands out: returns of ' +
          'the rain jacket doubled since Tuesday. Most people say that it runs small.\n\n' +
          '<<artifact:week-14 title="Report of week 14" type="text/markdown" file="reports/week-14.md">>',
        [read('data/orders.csv', 5), write('reports/week-14.md', '+6')],
      ],
    ],
  },
  {
    project: 'numbers',
    title: 'Chart of returning customers',
    lines: [
      [4 * DAY, 'ines', 'How many of our customers came back within 90 days?'],
      [
        4 * DAY - 2,
        'agent',
        `38 % of those who bought in the winter, 33 % the winter before.\n\n${returningChart}`,
        [run('node reports/returning.js --days 90', '2 rows', 4)],
      ],
    ],
  },
  {
    project: 'hiring',
    title: 'Questions for the second interview',
    lines: [
      [6 * HOUR, 'mina', 'Five questions for the second interview of the support lead, please.'],
      [
        6 * HOUR - 1,
        'agent',
        '1. Tell me of an answer to a customer that you would write differently today.\n2. What do you read first on a ' +
          'Monday?\n3. When did you last change a rule because of one person?\n4. How do you notice that a colleague is tired?' +
          '\n5. What would you want to know from us?',
      ],
    ],
  },
  {
    project: 'orders',
    title: 'Late deliveries from Gdansk',
    unread: 1,
    lines: [
      [50, 'ravi', 'Which orders are affected by the strike in Gdansk?'],
      [48, 'agent', 'Fourteen orders, three of them due this week. I drafted a note for each customer.'],
    ],
  },
  {
    project: 'suppliers',
    title: 'Compare the two rope makers',
    lines: [
      [2 * DAY, 'hanna', 'Compare the offers of the two rope makers.'],
      [
        2 * DAY - 2,
        'agent',
        'The first is 8 % cheaper, the second delivers in four days instead of eleven and takes back leftovers.',
      ],
    ],
  },
  {
    project: 'prototype',
    title: 'Flicker below ten percent',
    lines: [
      [DAY, 'samir', 'The lamp flickers when it is dimmed below ten percent. Any idea?'],
      [
        DAY - 4,
        'agent',
        'The driver switches at 240 Hz, which people see at that level. `PWM_HZ = 1200` in `firmware/dim.c` is enough.',
        [read('firmware/dim.c', 8)],
      ],
    ],
  },
]

/** The thread in which the agent waits for an approval from the start. */
export const waitingThread = {
  project: 'storefront',
  title: 'Faster checkout page',
  question: 'The checkout page takes four seconds on phones. Find out why and fix it, please.',
  steps: [
    { name: 'read', input: { path: 'src/checkout/page.tsx' }, result: '120 lines', seconds: 1 },
    {
      name: 'bash',
      input: { command: 'npm run profile' },
      result: 'recalculateTotals: 2.7 s of 4.0 s',
      seconds: 18,
    },
    { name: 'edit', input: { path: 'src/checkout/totals.ts' }, result: '+31 −24', seconds: 2 },
  ],
  answer:
    'Two thirds of the time went into `recalculateTotals()`: it ran once for each item, each time for the whole ' +
    'cart. It now runs once a change, and the page is ready in **1.1 s** instead of 4.0 s.',
  approval: publishing,
} as const
