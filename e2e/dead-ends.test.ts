/** Whatever shows can be pressed, has a name and leads somewhere. */
import { expect, it } from 'vitest'
import { openCall, shareCanvas } from './kit/guest-links'
import { pressEverything } from './kit/press-everything'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()

/** These walks are long: only a machine that is busy with much else needs so much time. */
const LIMIT_MS = 900_000

/** These leave the application: nothing could be pressed afterwards. */
const spare = /^(Sign out|Logout|Create Workspace|Add to Slack|Continue with)/

const settingUp = ['create-org', 'role', 'source', 'goals', 'invite'].map((step) => `/onboarding/${step}`)

it.each([
  [
    'an owner',
    'yara@northwind.example',
    ['/settings/team-members', '/settings/groups', '/settings/secrets', '/schedules', '/canvas'],
  ],
  [
    'a member who may do less',
    'jonas@northwind.example',
    ['/app/integrations', '/settings/secrets', '/settings/team-members', '/settings/groups'],
  ],
  ['somebody who sets a workspace up', 'yara@northwind.example', settingUp],
])(
  'leads %s nowhere in vain',
  async (_who, email, from) => {
    const { faults, pages, pressed } = await pressEverything(await app.enter(email), {
      from,
      avoid: /^\//,
      spare,
    })
    expect(faults).toEqual([])
    expect(pages).toHaveLength(from.length)
    expect(pressed).toBeGreaterThan(30)
  },
  LIMIT_MS,
)

it(
  'leads a stranger nowhere in vain, nor a guest with a link',
  async () => {
    const page = await app.newPage()
    await page.goto('/login')
    const { faults, pages } = await pressEverything(page, {
      from: [
        '/login',
        '/register',
        '/reset-password',
        await openCall(app.practice),
        await shareCanvas(app.practice),
      ],
      spare,
    })
    expect(faults).toEqual([])
    expect(pages).toHaveLength(5)
  },
  LIMIT_MS,
)
