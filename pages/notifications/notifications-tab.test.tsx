// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { queryClient } from '@/core/query/query-cache'
import { playBackend, showPage, toldWindows } from '@/workspace/testing'
import { type InboxClient, useInboxStore } from './inbox-store'
import { isDesktopNotificationsEnabled, setDesktopNotificationsPref } from './native-notification'
import { NotificationsTab } from './notifications-tab'

type Channels = Record<string, boolean>

/** The preferences of an inbox service, which refuses changes while it is `down`. */
function playPreferences() {
  // The flags can be switched during a test and take effect from the next call. 'weather' is an
  // identifier that no group knows, and its preference has no `push` channel.
  const service = {
    down: false,
    /** Only the list: changes arrive. */
    unread: false,
    /** Changes arrive, and their answers are lost. */
    unheard: false,
    changes: [] as [string, Channels][],
    stored: [
      { level: 'global', channels: { in_app: true, push: false } },
      {
        level: 'template',
        workflow: { id: 'w1', identifier: 'topic-mention', name: 'Mentions' },
        channels: { in_app: false, push: true },
      },
      {
        level: 'template',
        workflow: { id: 'w2', identifier: 'weather', name: 'Weather' },
        channels: { in_app: true },
      },
    ] as { level: string; workflow?: { id: string; identifier: string; name: string }; channels: Channels }[],
  }
  const list = async () => {
    if (service.down || service.unread) throw new Error('Away')
    // Hands out copies of the channels. Otherwise a stored change would show up in a list that was
    // read earlier, and the tests couldn't tell whether the tab had updated anything itself.
    const data = service.stored.map((preference) => ({
      ...preference,
      channels: { ...preference.channels },
      update: async ({ channels }: { channels: Channels }) => {
        // Recorded before the refusal below, so `changes` holds attempts too, not just what was
        // stored.
        service.changes.push([preference.workflow?.name ?? preference.level, channels])
        if (service.down) return { error: new Error('Away') }
        // Stored before the answer is chosen: with `unheard` the caller gets an error although the
        // change has been made.
        Object.assign(preference.channels, channels)
        return service.unheard ? { error: new Error('Away') } : {}
      },
    }))
    return { data }
  }
  // `on` returns a function that does nothing, in place of the one that ends a subscription. The
  // cast is needed because just these two members are played.
  const client = { on: () => () => {}, preferences: { list } }
  useInboxStore.setState({ status: 'ready', client: client as unknown as InboxClient })
  return service
}

const toggle = (name: string) => screen.getByRole<HTMLButtonElement>('switch', { name: `Toggle ${name}` })
const isOn = (name: string) => toggle(name).getAttribute('aria-checked') === 'true'
/**
 * The async `act` lets the change and what follows from it settle before the test goes on.
 */
const press = (name: string) => act(async () => fireEvent.click(toggle(name)))
const show = () => act(async () => showPage(() => null, { screen: <NotificationsTab /> }))

beforeEach(() => {
  // The query cache outlives a test, so without this one test would start with the preferences
  // read by another.
  queryClient.removeQueries()
  playBackend()
})
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

it('changes channels and kinds, and takes back what the service refuses', async () => {
  const service = playPreferences()
  await show()
  // Agents and Integrations are missing because no stored preference belongs to them; 'weather'
  // ends up under Other.
  expect(screen.getAllByRole('heading').map(({ textContent }) => textContent)).toEqual([
    'Channels',
    'Conversations',
    'Other',
  ])
  await press('Mentions')
  // The row counts as on because `push` is on. Switching it off sends false for both channels,
  // including `in_app`, which was off before.
  expect([service.changes, isOn('Mentions')]).toEqual([[['Mentions', { in_app: false, push: false }]], false])
  expect(toldWindows()).toContain('notification-preferences')

  service.down = true
  await press('Push notifications')
  // The attempt reached the service, but `stored` kept `push: false`, and the switch has to go
  // back to that.
  expect(service.changes.at(-1)).toEqual(['global', { push: true }])
  expect([isOn('Push notifications'), screen.getByRole('alert').textContent]).toEqual([
    false,
    "Couldn't update channel preference. Reverted.",
  ])
  service.down = false
  await press('Push notifications')
  // A change that succeeds also takes the earlier message away.
  expect([isOn('Push notifications'), screen.queryByRole('alert')]).toEqual([true, null])
})

it('shows what was changed also where the preferences cannot be read again', async () => {
  const service = playPreferences()
  await show()
  // Changes still get through, but reading the list fails from here on, so the new state can't
  // come from another reading.
  service.unread = true
  await press('Weather')
  await press('Push notifications')
  expect([isOn('Weather'), isOn('Push notifications'), screen.queryByRole('alert')]).toEqual([
    false,
    true,
    null,
  ])
  // A kind that wasn't touched keeps its state even though the list can't be read.
  expect(isOn('Mentions')).toBe(true)
})

it('shows what was changed also where the answer to that was lost', async () => {
  const service = playPreferences()
  await show()
  // The service keeps the change and answers with an error. The list can still be read, so the tab
  // is able to find out that the change was made and has no failure to report.
  service.unheard = true
  await press('Weather')
  expect([isOn('Weather'), screen.queryByRole('alert')]).toEqual([false, null])
})

it('keeps the choice of this device while the inbox is off, tells the desktop application, and follows other windows', async () => {
  // Returns a promise because the tab calls `catch` on the result.
  const setDesktopNotificationsEnabled = vi.fn(async () => {})
  vi.stubGlobal('desktopBridge', { setDesktopNotificationsEnabled })
  playPreferences()
  await show()
  await press('In-app notifications')
  // With the in-app channel off, the desktop row shows off and can't be used, while the stored
  // choice stays true.
  expect([isOn('Desktop notifications'), toggle('Desktop notifications').disabled]).toEqual([false, true])
  expect(isDesktopNotificationsEnabled()).toBe(true)
  await press('In-app notifications')
  // Possible once the in-app channel is back on. The desktop application is told once, with false;
  // the two presses on the in-app channel told it nothing.
  await press('Desktop notifications')
  expect([isDesktopNotificationsEnabled(), setDesktopNotificationsEnabled.mock.calls]).toEqual([
    false,
    [[false]],
  ])
  // Changes the stored choice behind the back of the tab. Browsers send `storage` events to other
  // windows and not to the one that wrote, so the test sends one itself.
  setDesktopNotificationsPref(true)
  act(() => void dispatchEvent(new StorageEvent('storage')))
  expect(isOn('Desktop notifications')).toBe(true)
})

it('says why the preferences could not be read, and asks for them again', async () => {
  const service = playPreferences()
  service.down = true
  await show()
  // The title and the reason are neighbouring elements, so their text runs together without a
  // space.
  expect(screen.getByRole('alert').textContent).toContain("Couldn't load notification preferencesAway")
  service.down = false
  await act(async () => fireEvent.click(screen.getByRole('button', { name: 'Retry' })))
  expect(isOn('In-app notifications')).toBe(true)
})

it.each([
  ['Out of order', (listen: (event: object) => void) => listen({ error: new Error('Out of order') })],
  ["Their service didn't answer.", () => {}],
])('says so too when the list itself is never answered: %s', async (reason, tell) => {
  // Fakes just the timers that the wait depends on and leaves the clock and other timing functions
  // real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  // Calls back on a timer, after the subscription is in place. In the second case `tell` does
  // nothing, so silence is all that the tab gets.
  const on = (_name: string, listen: (event: object) => void) => {
    const timer = setTimeout(() => tell(listen))
    return () => clearTimeout(timer)
  }
  // This promise never settles, which leaves an error event or a time limit to end the loading.
  const client = { on, preferences: { list: () => new Promise(() => {}) } }
  useInboxStore.setState({ status: 'ready', client: client as unknown as InboxClient })
  await show()
  // Whatever limit there is must have passed within these 30 seconds.
  await act(() => vi.advanceTimersByTimeAsync(30_000))
  expect(screen.getByRole('alert').textContent).toContain(reason)
})
