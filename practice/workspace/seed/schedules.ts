/** Prompts that run by themselves, with what came of the last runs. */
import { DAY, HOUR } from '../world'
import type { PersonKey, WorkspaceKey } from './people'
import type { ProjectKey } from './projects'

/**
 * One past run. Times are in minutes and durations in seconds, so 7 * DAY with 74 seconds is a run
 * of a week ago that took a little over a minute.
 */
export interface RunSeed {
  /** It ran when it was first due after that. */
  minutesAgo: number
  seconds: number
  /**
   * In the samples a run has either a result or an error, never both, though the type allows both
   * or neither.
   */
  result?: string
  error?: string
  /**
   * The order inside a tuple matters: tool, input, result. The labels are for readers alone and
   * aren't checked by name.
   */
  steps?: [tool: string, input: Record<string, unknown>, result: string][]
}

interface ScheduleSeed {
  workspace: WorkspaceKey
  project: ProjectKey
  owner: PersonKey
  name: string
  description: string
  /**
   * Left out where flow is set. Each sample has exactly one of the two, which the type doesn't
   * enforce.
   */
  message?: string
  cron_expression: string
  timezone: string
  enabled?: boolean
  /** The flow that it runs, in place of a prompt. */
  flow?: string
  /**
   * Listed from the newest to the oldest, and empty for a schedule that has no past runs.
   */
  runs: RunSeed[]
}

/**
 * The types check workspace and project one by one, not that the project belongs to that
 * workspace, so keep the pair in step with projects.ts. The figures of the weekly runs fit
 * together too: 1,211 orders and 6 % more make about 1,284.
 */
export const samples: readonly ScheduleSeed[] = [
  {
    workspace: 'northwind',
    project: 'numbers',
    owner: 'yara',
    name: 'Weekly numbers',
    description: 'Orders, baskets and returns, every Monday',
    message: 'Write the report of last week into reports/, and tell me in two sentences what stands out.',
    cron_expression: '0 8 * * 1',
    timezone: 'Europe/Berlin',
    runs: [
      {
        minutesAgo: 7 * DAY,
        seconds: 74,
        steps: [
          ['read', { path: 'data/orders.csv' }, '5 lines'],
          ['write', { path: 'reports/week-14.md' }, '7 lines'],
        ],
        result:
          '1,284 orders, up 6 %. Returns of the rain jacket doubled: most people say that it runs small.',
      },
      {
        minutesAgo: 14 * DAY,
        seconds: 61,
        steps: [['read', { path: 'data/orders.csv' }, '4 lines']],
        result: '1,211 orders, up 2 %. The wool hats are sold out.',
      },
    ],
  },
  {
    workspace: 'northwind',
    project: 'numbers',
    owner: 'yara',
    name: 'Monday digest',
    description: '',
    flow: 'Monday digest',
    cron_expression: '0 8 * * 1',
    timezone: 'Europe/Berlin',
    runs: [{ minutesAgo: 7 * DAY, seconds: 3, result: '3 steps' }],
  },
  {
    workspace: 'northwind',
    project: 'storefront',
    owner: 'jonas',
    name: 'Is the shop quick?',
    description: 'Measures the five busiest pages',
    message:
      'Run the profile of the five busiest pages. Tell me only when one takes longer than two seconds.',
    cron_expression: '30 6 * * *',
    timezone: 'Europe/Berlin',
    runs: [
      {
        minutesAgo: DAY,
        seconds: 38,
        steps: [['bash', { command: 'npm run profile' }, 'checkout 4.0 s, cart 0.9 s, start 0.8 s']],
        result: 'The checkout page takes 4.0 s on phones. The other four are below one second.',
      },
      { minutesAgo: 2 * DAY, seconds: 120, error: 'The test shop did not answer within two minutes.' },
    ],
  },
  {
    workspace: 'northwind',
    project: 'hiring',
    owner: 'mina',
    name: 'New applications',
    description: '',
    message: 'Sum up new applications for the support lead, one line each.',
    cron_expression: '0 17 * * 5',
    timezone: 'Europe/London',
    enabled: false,
    runs: [],
  },
  {
    workspace: 'harbor',
    project: 'orders',
    owner: 'ravi',
    name: 'Late deliveries',
    description: 'What is late, and who has to know',
    message: 'List deliveries that are late, with a note for each customer.',
    cron_expression: '0 */4 * * *',
    timezone: 'Europe/Amsterdam',
    runs: [
      {
        minutesAgo: 4 * HOUR,
        seconds: 22,
        result: 'Three deliveries from Gdansk are late. The notes are drafted.',
      },
    ],
  },
]
