// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen, within } from '@testing-library/react'
import type { ReactElement } from 'react'
import { Route, Routes, useLocation, useNavigate } from 'react-router'
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { useOpenChatSessions } from '@/chat/engine/open-chat-sessions'
import { authState } from '@/core/accounts/auth-state'
import { notificationsApi } from '@/core/endpoints/notifications'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { setUserTimeZoneResolver } from '@/core/time-zone'
import { usePendingApprovalThreadIds } from '@/workspace/lists/thread-marks'
import { playBackend, showPage, toldWindows } from '@/workspace/testing'
import { InboxActivity } from './inbox-activity'
import { useInboxStore } from './inbox-store'
import type { InboxNotification } from './notification-body'
import { NotificationDetail } from './notification-detail'
import { useNotificationUiStore } from './notification-ui'
import { Notifications } from './notifications'
import { NotificationsList } from './notifications-list'

/**
 * Read once, so that the ages of all notifications count from the same instant.
 */
const NOW = Date.now()

/**
 * The body is JSON text, as the pages have to parse it. The transaction id is the id after "t-",
 * so the details of "a" are asked for at `/notifications/t-a`, the path that the played backends
 * answer.
 */
const notification = (id: string, body: object, minutesAgo = 0): InboxNotification => ({
  id,
  transactionId: `t-${id}`,
  body: JSON.stringify({ v: 1, ...body }),
  isRead: false,
  createdAt: new Date(NOW - minutesAgo * 60_000).toISOString(),
})
/**
 * Its id is also its text, so a test can look for a message on the screen by its id.
 */
const message = (id: string, minutesAgo?: number) =>
  notification(id, { kind: 'thread_message', actor_display_name: 'Mina', content_preview: id }, minutesAgo)

/**
 * Replaces the whole list instead of adding to it, so a test has to repeat what should stay. Other
 * fields, such as `read` or `olderCandidates`, keep what the test has set before.
 */
const fill = (...notifications: InboxNotification[]) =>
  act(async () => useInboxStore.setState({ subscriberId: 'me', status: 'ready', notifications }))

const show = (element: ReactElement) => act(async () => showPage(() => null, { screen: element }))

// Tests share ids such as "a", so answers cached by one would show in the next. The `true`
// replaces the state of the store instead of merging into it, so functions that a test has put
// there go too.
beforeEach(() => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  queryClient.removeQueries()
  useInboxStore.setState(useInboxStore.getInitialState(), true)
})
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

describe('what has just come', () => {
  // What the browser was asked to show, as text, and the notification objects themselves, so that
  // a test can click on one.
  const shown: string[] = []
  const played: EventTarget[] = []
  // Takes the place of the browser's notifications. Permission is already granted, so nothing has
  // to ask for it, and as an event target it can receive a click.
  class PlayedNotification extends EventTarget {
    static permission = 'granted'
    close = () => {}
    constructor(title: string, { body }: { body: string }) {
      super()
      shown.push(`${title}: ${body}`)
      played.push(this)
    }
  }
  // Both are set apart from each other, because a window can be in sight while another one has the
  // focus.
  const look = (isVisible: boolean, isFocused: boolean) => {
    vi.spyOn(document, 'hidden', 'get').mockReturnValue(!isVisible)
    vi.spyOn(document, 'hasFocus').mockReturnValue(isFocused)
  }
  // The global has to be set before each test, as it is taken away after each. Only the texts are
  // emptied; `played` goes on growing, so its last entry is the one that belongs to the running
  // test.
  beforeEach(() => {
    shown.length = 0
    playBackend()
    vi.stubGlobal('Notification', PlayedNotification)
  })
  // The text of the button joins title and message without a space, which is why "New messageMina:
  // new" is expected below.
  const toast = () => screen.queryByRole('button', { name: /^New message/ })?.textContent

  // A visible page shows a toast, and a window without focus also asks the browser to notify. The
  // desktop host, or another tab that has the same user's inbox on screen, keeps a hidden page
  // from notifying.
  it.each([
    { isVisible: true, isFocused: true, toasts: true, notifies: false },
    { isVisible: true, isFocused: false, toasts: true, notifies: true },
    { isVisible: false, isFocused: false, toasts: false, notifies: true },
    { isVisible: false, isFocused: false, isDesktop: true, toasts: false, notifies: false },
    { isVisible: false, isFocused: false, otherTab: 'me', toasts: false, notifies: false },
    { isVisible: false, isFocused: false, otherTab: 'somebody else', toasts: false, notifies: true },
  ])('shows where the user sees it: $isVisible, $isFocused, $isDesktop, $otherTab', async (place) => {
    if (place.isDesktop) vi.stubGlobal('desktopBridge', { platform: 'linux' })
    // The name of the lock ends with the subscriber whose inbox that tab shows. `fill` makes this
    // one "me", so a lock for "me" silences the page and one for "somebody else" doesn't.
    const held = [{ name: `orvel.inbox-on-screen ${place.otherTab}` }]
    const locks = { request: async () => {}, query: async () => ({ held }) } as unknown as LockManager
    if (place.otherTab) vi.spyOn(navigator, 'locks', 'get').mockReturnValue(locks)
    look(place.isVisible, place.isFocused)
    await show(<InboxActivity />)
    // The first list is what was there already, so nothing in it is announced.
    await fill(message('old', 5))
    expect([toast(), shown]).toEqual([undefined, []])
    // Two are new to the list, but "ancient" is nine minutes old and so older than "old", which
    // was known. Only "new" is announced.
    await fill(message('new'), message('old', 5), message('ancient', 9))
    expect(toast()).toBe(place.toasts ? 'New messageMina: new' : undefined)
    expect(shown).toEqual(place.notifies ? ['Workspace: New message\nMina: new'] : [])
  })

  it('shows the newest of several until it is read, and none that has been read elsewhere', async () => {
    look(true, false)
    await show(<InboxActivity />)
    // An empty list is the starting point here, so everything in the next one counts as new.
    await fill()
    // The browser hears of both unread ones, the older first, while the toast has room for the
    // newest alone. The one already read comes first in the list and still appears nowhere.
    await fill({ ...message('read'), isRead: true }, message('newest'), message('older', 1))
    expect([toast(), shown]).toEqual([
      'New messageMina: newest',
      ['Workspace: New message\nMina: older', 'Workspace: New message\nMina: newest'],
    ])
    // Once the newest has been read the toast goes, and doesn't fall back to "older", though that
    // is still unread.
    await fill({ ...message('newest'), isRead: true }, message('older', 1))
    expect(toast()).toBe(undefined)
  })

  it.each([
    ['another workspace', { activeWorkspaceId: 'W2' }],
    ['another account', { activeAccountSessionId: 'you' }],
  ])('opens where it has come, though the window has gone to %s', async (_, change) => {
    look(true, false)
    authState.setState({ activeAccountSessionId: 'me' })
    const page = showPage(
      () => {
        const { pathname, search } = useLocation()
        return pathname + search
      },
      { screen: <InboxActivity /> },
    )
    await fill()
    await fill(
      notification('a', { kind: 'topic_mention', target_type: 'topic', target_id: 't', message_id: 'm' }),
    )
    // The window moves on after the notification has come and before it is clicked, so the click
    // can't rely on what is active by then.
    act(() => authState.setState(change))
    await act(async () => void played.at(-1)?.dispatchEvent(new Event('click')))
    // The address names the workspace in which the mention came, and the account is "me" again
    // even where the window had changed to "you".
    expect(page.value()).toBe('/topics/t?messageId=m&company=W')
    expect(authState.getState().activeAccountSessionId).toBe('me')
  })

  it('has the connections read anew to which the user has got access', async () => {
    await show(<InboxActivity />)
    await fill()
    // With an endless stale time the second fetch would be answered from the cache. A second call
    // of `readList` therefore shows that the notification has made the list stale.
    const list = { queryKey: queryKeys.integrations.mine('W'), staleTime: Infinity }
    const readList = vi.fn(async () => [])
    await queryClient.fetchQuery({ ...list, queryFn: readList })
    await fill(notification('a', { kind: 'integration_access_approved' }))
    await queryClient.fetchQuery({ ...list, queryFn: readList })
    expect(readList).toHaveBeenCalledTimes(2)
  })

  it('leaves out what the user is reading, and marks it read once', async () => {
    const read = vi.fn(async () => {})
    look(true, true)
    await show(<InboxActivity />)
    await fill()
    // The session counts as open until the returned function is called. `beforeEach` doesn't reset
    // that store, so the test closes it at its end.
    const close = useOpenChatSessions.getState().open('s1')
    useInboxStore.setState({ read })
    const own = notification('own', { kind: 'thread_message', session_id: 's1', content_preview: 'Hi' })
    await fill(own)
    // The mocked `read` doesn't change the store, so "own" is still unread in this second list. It
    // must not be reported again all the same.
    await fill(message('new'), own)
    expect(toast()).toBe('New messageMina: new')
    expect(read.mock.calls).toEqual([['own']])
    close()
  })

  it('marks what the user reads later, where the inbox could not be told', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    look(true, true)
    const close = useOpenChatSessions.getState().open('s')
    // Only the first attempt fails. The list that comes next gives the occasion for the second
    // one, with nothing but another message added.
    const read = vi.fn().mockRejectedValueOnce(new Error('503')).mockResolvedValue(undefined)
    act(() => useInboxStore.setState({ read }))
    await show(<InboxActivity />)
    const own = notification('own', { kind: 'thread_message', session_id: 's' })
    await fill(own)
    expect(read).toHaveBeenCalledOnce()
    await fill(message('other'), own)
    expect(read.mock.calls).toEqual([['own'], ['own']])
    close()
  })

  it('opens what the desktop host has shown, though the page hears of it later, unless the user goes on', async () => {
    let click: (id: string) => void = () => {}
    // Keeps the handler that the page registers, so that the test can play the host and click
    // whenever it likes.
    const onNotificationClick = (onClick: typeof click) => void (click = onClick)
    vi.stubGlobal('desktopBridge', { platform: 'linux', onNotificationClick })
    let goOn: ReturnType<typeof useNavigate>
    const Address = () => {
      goOn = useNavigate()
      return <output>{useLocation().pathname}</output>
    }
    await show(
      <>
        <InboxActivity />
        <Address />
      </>,
    )
    await fill()
    const mention = (id: string) =>
      notification(id, { kind: 'topic_mention', target_type: 'topic', target_id: id })
    // Both clicks come before the page knows either notification. When the two arrive together,
    // the last click decides, so "late" opens and "missed" doesn't.
    click('missed')
    click('late')
    await fill(mention('missed'), mention('late'))
    expect(await screen.findByText('/topics/late')).toBeDefined()
    // Faked only from here on, since `findByText` above polls with real timers.
    vi.useFakeTimers({ toFake: ['setTimeout'] })
    onTestFinished(() => void vi.useRealTimers())
    // The user goes elsewhere between the click and the arrival of its notification. The second
    // that passes afterwards gives a late navigation the time to happen, and none may.
    click('later')
    await act(async () => goOn('/elsewhere'))
    await fill(mention('later'))
    await act(() => vi.advanceTimersByTimeAsync(1000))
    expect(screen.getByText('/elsewhere')).toBeDefined()
  })
})

describe('the list', () => {
  const approval = (id: string) =>
    notification(id, {
      kind: 'approval',
      tool_call_id: `call-${id}`,
      action_name: `Publish ${id}`,
      thread_title: 'Shop',
    })
  // A call waits for the viewer only while its status awaits approval and `viewer_actions` isn't
  // empty, so tests steer the row with these two.
  const details = (id: string, status: string, viewer_actions: string[]) => ({
    kind: 'approval',
    snapshot: { tool_call_id: `call-${id}`, status, viewer_actions, revision: 1 },
  })

  it('puts what needs the user first, and moves it on once they have decided', async () => {
    const ids = Array.from({ length: 20 }, (_, place) => `${place}`)
    const states = new Map(ids.map((id) => [id, details(id, 'paused', ['allow', 'reject'])]))
    // This one may be rejected but not approved, so its row has no button to approve.
    states.set('1', details('1', 'paused', ['reject']))
    // Each answer is looked up when it is asked for, so a decision that changes `states` shows in
    // the next request.
    const backend = playBackend({
      ...Object.fromEntries(ids.map((id) => [`GET /notifications/t-${id}`, () => states.get(id)!])),
      'POST /tool-calls/call-0/approve': () => {
        states.set('0', details('0', 'completed', []))
        return {}
      },
      'POST /tool-calls/call-2/deny': () => Response.json({ error: 'No' }, { status: 500 }),
      'POST /tool-calls/call-3/deny': () => {
        // Somebody else was quicker: the service refuses the decision, and the call is already
        // settled when it is read again.
        states.set('3', details('3', 'completed', []))
        return Response.json({ error: 'Somebody else has decided.' }, { status: 409 })
      },
    })
    await fill(...ids.map(approval))
    await show(<NotificationsList variant="page" />)
    const section = (name: string) => within(screen.getByRole('region', { name }))
    const rowsOf = (name: string) => section(name).getAllByRole('listitem')
    // At most 15 waiting ones are looked after at once. The first 15 of the 20 all wait and use
    // that up, so the other 5 aren't asked about and stand among the updates.
    expect([rowsOf('Needs you').length, rowsOf('Today').length]).toEqual([15, 5])
    expect(rowsOf('Needs you')[0]!.textContent).toContain('Run Publish 0?')
    expect(within(rowsOf('Needs you')[1]!).queryByRole('button', { name: 'Approve' })).toBeNull()

    const press = (row: number, name: string) =>
      act(async () => fireEvent.click(within(rowsOf('Needs you')[row]!).getByRole('button', { name })))
    // The service fails with 500 and "2" still waits, so its row stays where it is and tells of
    // the failure.
    await press(2, 'Deny')
    expect(rowsOf('Needs you')[2]!.textContent).toContain("Couldn't save that. Try again.")
    // A click fired by the test doesn't move the focus, so it is set by hand. The button vanishes
    // with the decision, and the focus has to go somewhere useful.
    act(() => within(rowsOf('Needs you')[0]!).getByRole('button', { name: 'Approve' }).focus())
    await press(0, 'Approve')
    // Nobody who works by keyboard has to begin at the top of the page again.
    expect(document.activeElement).toBe(screen.getByRole('tabpanel'))
    expect(backend.written()).toContain('POST /tool-calls/call-0/approve')
    // "0" has moved to the updates and freed a place, which one of the five that weren't asked
    // about takes. So there are 15 again.
    expect([rowsOf('Needs you').length, rowsOf('Today')[0]!.textContent]).toEqual([
      15,
      expect.stringContaining('Approved · Shop'),
    ])
    // With "0" gone, the rows begin with "1", "2" and "3", so the third is now "3". After the
    // refused decision it leaves as well, and "4" moves up.
    expect(rowsOf('Needs you')[2]!.textContent).toContain('Publish 3')
    await press(2, 'Deny')
    expect(rowsOf('Needs you')[2]!.textContent).toContain('Publish 4')
  })

  it('finds what waits below what has been decided, which nobody has to read any more', async () => {
    const ids = Array.from({ length: 40 }, (_, place) => `${place}`)
    const asked: string[] = []
    playBackend(
      Object.fromEntries(
        ids.map((id) => [
          `GET /notifications/t-${id}`,
          () => {
            asked.push(id)
            // The first 38 are decided, and only "38" and "39" wait. Those decided use up none of
            // the 15 places, so the search goes on in batches: 0 to 14, 15 to 29, then 30 to 38.
            return Number(id) < 38 ? details(id, 'completed', []) : details(id, 'paused', ['allow'])
          },
        ]),
      ),
    )
    const read = vi.fn(async () => {})
    // The last one isn't in the list but among the older candidates, which are looked through on
    // their own. The section needs both sources to reach two rows.
    useInboxStore.setState({ read, olderCandidates: [approval('39')] })
    await fill(...ids.slice(0, 39).map(approval))
    await show(
      <>
        <InboxActivity />
        <NotificationsList variant="page" />
      </>,
    )
    const needs = await screen.findByRole('region', { name: 'Needs you' })
    await vi.waitFor(() => expect(within(needs).getAllByRole('listitem')).toHaveLength(2))
    // Compared as sets, because the order in which the answers come doesn't matter here. The two
    // that wait stay unread.
    expect(new Set(read.mock.calls.flat())).toEqual(new Set(ids.slice(0, 38)))
    // One more makes nobody ask again for what is settled.
    asked.length = 0
    // A changed list is a new query, but it starts from the details already known. The 38 settled
    // ones are skipped, and the two that wait are asked about again. "39a" has no handler here, so
    // it can't appear in `asked`.
    await fill(approval('39a'), ...ids.map(approval))
    await vi.waitFor(() => expect(asked.toSorted()).toEqual(['38', '39']))
  })

  it('leaves unread what may still wait in a way that only newer services know', async () => {
    // None of them offers the viewer an action, so none counts as waiting for this user. That
    // alone doesn't make them decided: the status has to rank at least as high as "executing",
    // which only "c" does.
    const states = { a: 'waiting_votes', b: 'waiting_client', c: 'executing' }
    const ids = Object.keys(states)
    playBackend(
      Object.fromEntries(
        Object.entries(states).map(([id, state]) => [`GET /notifications/t-${id}`, details(id, state, [])]),
      ),
    )
    const read = vi.fn(async () => {})
    useInboxStore.setState({ read })
    await fill(...ids.map(approval))
    await show(<InboxActivity />)
    await vi.waitFor(() => expect(read.mock.calls).toEqual([['c']]))
  })

  it('marks the threads that have waited since before, until somebody has decided', async () => {
    // Every request takes the next state, so the thread waits at the first answer and is decided
    // at the second.
    const states = [details('a', 'paused', ['allow']), details('a', 'completed', [])]
    playBackend({ 'GET /notifications/t-a': () => ({ ...states.shift(), thread_id: 'thread' }) })
    const Waiting = () => <output>{[...usePendingApprovalThreadIds()].join()}</output>
    await fill(approval('a'))
    await show(
      <>
        <InboxActivity />
        <Waiting />
      </>,
    )
    const marked = () => screen.getByRole('status').textContent
    await vi.waitFor(() => expect(marked()).toBe('thread'))
    // Makes the details stale, which brings the second answer without any change to the list.
    await act(() => queryClient.invalidateQueries({ queryKey: queryKeys.notifications.all('W') }))
    await vi.waitFor(() => expect(marked()).toBe(''))
  })

  it('shows what there is to read also where nobody tells what waits for the user', async () => {
    // The timers are faked before the page is shown, so that the limit on waiting is set on the
    // faked clock.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    onTestFinished(() => void vi.useRealTimers())
    // The promise never settles, so only the limit can end the waiting.
    vi.spyOn(notificationsApi, 'getApprovalDetails').mockReturnValue(new Promise(() => {}))
    await fill(approval('0'), message('lunch'))
    await show(<NotificationsList variant="page" />)
    expect(screen.queryByText(/lunch/)).toBeNull()
    // Ten seconds are well beyond the five after which the inbox shows what it has, with or
    // without the details.
    await act(() => vi.advanceTimersByTimeAsync(10_000))
    expect(screen.getByText(/lunch/)).toBeDefined()
  })

  it('finds what waits for the user also after the service was away for a while', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    onTestFinished(() => void vi.useRealTimers())
    // Only the first request fails, and nothing in the test asks again: the query has to retry by
    // itself. A minute on the faked clock leaves it room for that.
    vi.spyOn(notificationsApi, 'getApprovalDetails')
      .mockRejectedValueOnce(new Error('Away'))
      .mockResolvedValue(details('0', 'paused', ['allow']))
    await fill(approval('0'))
    await show(<NotificationsList variant="page" />)
    expect(screen.queryByRole('button', { name: 'Approve' })).toBeNull()
    await act(() => vi.advanceTimersByTimeAsync(60_000))
    expect(screen.getByRole('button', { name: 'Approve' })).toBeDefined()
  })

  it('parts the days where they end for the user', async () => {
    // Half past midnight in UTC on 1 January is 19:30 on 31 December in New York. "evening" came
    // at 18:00 on that same day there, and "night" at 23:00 on the day before. By UTC neither
    // would have come today.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.UTC(2027, 0, 1, 0, 30) })
    setUserTimeZoneResolver(() => 'America/New_York')
    // The resolver belongs to the module and not to the test, so it is set back for the tests that
    // follow.
    onTestFinished(() => {
      vi.useRealTimers()
      setUserTimeZoneResolver(() => null)
    })
    playBackend()
    await fill(
      { ...message('evening'), createdAt: '2026-12-31T23:00:00Z' },
      { ...message('night'), createdAt: '2026-12-31T04:00:00Z' },
    )
    await show(<NotificationsList variant="page" />)
    expect(screen.getByRole('region', { name: 'Today' }).textContent).toContain('evening')
    expect(screen.getByRole('region', { name: 'Earlier' }).textContent).toContain('night')
  })

  it('shows what the user waits for also under a pointer that moves on', async () => {
    playBackend()
    // A pointer moving over the list says that the user may be about to press something, when rows
    // shouldn't shift beneath it.
    const aim = () => fireEvent.pointerMove(screen.getByRole('tabpanel').firstElementChild!)
    await show(<NotificationsList variant="page" />)
    aim()
    await fill(message('lunch'))
    expect(screen.getByText(/lunch/)).toBeDefined()

    /** The pointer is back before the answer comes. */
    const press = async (name: string, notifications: InboxNotification[]) => {
      // The test decides when the service answers. The new notifications reach the store just
      // then, after the pointer has come back over the list.
      let answer = () => {}
      const answered = new Promise<void>((resolve) => (answer = resolve)).then(() =>
        useInboxStore.setState({ notifications }),
      )
      // Both functions get the same answer, so `press` serves either button. `hasMore` is set
      // because loading older ones needs some to be left.
      act(() => useInboxStore.setState({ hasMore: true, fetchMore: () => answered, readAll: () => answered }))
      await act(async () => fireEvent.click(screen.getByRole('button', { name })))
      aim()
      await act(async () => answer())
    }
    await press('Load older', [message('lunch'), message('breakfast', 1)])
    expect(screen.getByText(/breakfast/)).toBeDefined()

    await act(async () => fireEvent.mouseDown(screen.getByRole('tab', { name: /Unread/ }), { button: 0 }))
    // In the unread tab "breakfast" has to go, as it has been read, and "just come" has to appear,
    // though the pointer is over the list.
    await press('Mark all read', [message('just come'), { ...message('breakfast', 1), isRead: true }])
    expect(screen.getByText(/just come/)).toBeDefined()
    expect(screen.queryByText(/breakfast/)).toBeNull()
  })

  it('tells an empty inbox from one without unread notifications', async () => {
    playBackend()
    await fill({ ...message('read'), isRead: true })
    await show(<NotificationsList variant="popover" />)
    await act(async () => fireEvent.mouseDown(screen.getByRole('tab', { name: 'Unread' }), { button: 0 }))
    expect(screen.getByText('No unread notifications')).toBeTruthy()
    // The unread tab is still chosen. With nothing in the inbox at all, its text is the general
    // one.
    await fill()
    expect(screen.getByText('All caught up')).toBeTruthy()

    // Its service has begun anew, and doesn't know the user yet.
    act(() => useInboxStore.setState(useInboxStore.getInitialState(), true))
    expect(screen.getByRole('list', { name: 'Loading notifications' })).toBeTruthy()
  })
})

describe('the details', () => {
  it('keep a decision that the service has answered, whatever older details say', async () => {
    const call = { tool_call_id: 'c', integration_action_name: 'publish' }
    // The service goes on telling this older state at revision 1, while the answer to the decision
    // carries revision 3. The page has to keep the newer one, whichever it hears last.
    const waiting = {
      ...call,
      status: 'waiting_approval',
      viewer_actions: ['allow', 'allow_always'],
      revision: 1,
    }
    playBackend({
      'GET /notifications/t-a': { kind: 'approval', snapshot: waiting },
      'POST /tool-calls/c/allow-always': {
        snapshot: {
          ...call,
          status: 'failed',
          error_message: 'Out of space',
          viewer_actions: [],
          revision: 3,
        },
      },
    })
    await fill(notification('a', { kind: 'approval', tool_call_id: 'c' }))
    await show(<NotificationDetail notificationId="a" onLeave={() => {}} />)
    expect(screen.getByText('Awaiting review')).toBeTruthy()
    // Rejecting isn't among the viewer's actions, so there is no button for it.
    expect(screen.queryByRole('button', { name: 'Deny' })).toBeNull()
    await act(async () => fireEvent.click(screen.getByRole('button', { name: 'Allow always' })))
    expect(screen.getByText('Execution failed')).toBeTruthy()
    expect(screen.getAllByText('Out of space')).toHaveLength(2)
    expect(screen.queryByRole('button', { name: 'Approve' })).toBeNull()
  })

  it('keep an answered request for access, whatever older details say, and wait for no inbox', async () => {
    // Marking as read never finishes here. A decision that waited for it would never show its
    // outcome.
    useInboxStore.setState({ read: () => new Promise(() => {}) })
    const request = { id: 'r', integration_id: 'i', status: 'pending' }
    // The details keep saying "pending" even after the decision, so only the answer to the
    // decision itself can tell that access was granted.
    playBackend({
      'GET /notifications/t-a': { kind: 'integration_access', access_request: request },
      'POST /integrations/i/access-requests/r/decide': { ...request, status: 'approved' },
    })
    await fill(notification('a', { kind: 'integration_access_requested' }))
    await show(<NotificationDetail notificationId="a" onLeave={() => {}} />)
    await act(async () => fireEvent.click(screen.getByRole('button', { name: 'Approve access' })))
    expect(screen.getAllByText('Access granted')).toHaveLength(2)
    // Other windows hear that the list of access requests is stale, so that they don't go on
    // offering this one.
    expect(toldWindows()).toContain(JSON.stringify(queryKeys.integrations.accessRequests('W')))
  })

  it.each([{ status: 204 }, { status: 200 }])(
    'follow a decision that is answered without a word: $status',
    async (init) => {
      const request = { id: 'r', integration_id: 'i', status: 'pending' }
      // The details are copied from `request` at every call, so the next reading after the
      // decision finds it approved.
      playBackend({
        'GET /notifications/t-a': () => ({ kind: 'integration_access', access_request: { ...request } }),
        'POST /integrations/i/access-requests/r/decide': () => {
          request.status = 'approved'
          // A response with status 204 may have no body, and its constructor throws if it gets
          // one. With 200 the body is an empty object, which tells as little.
          return new Response(init.status === 204 ? null : '{}', init)
        },
      })
      await fill(notification('a', { kind: 'integration_access_requested' }))
      await show(<NotificationDetail notificationId="a" onLeave={() => {}} />)
      const list = { queryKey: queryKeys.integrations.accessRequests('W'), staleTime: Infinity }
      const readList = vi.fn(async () => [])
      await queryClient.fetchQuery({ ...list, queryFn: readList })
      await act(async () => fireEvent.click(screen.getByRole('button', { name: 'Approve access' })))
      await queryClient.fetchQuery({ ...list, queryFn: readList })
      // The list counts as fresh forever, so the second reading happens only because the decision
      // has made it stale.
      expect(readList).toHaveBeenCalledTimes(2)
      expect(screen.getAllByText('Access granted')).toHaveLength(2)
      expect(screen.queryByRole('alert')).toBeNull()
    },
  )

  it('tell of a tool call that somebody else has decided meanwhile', async () => {
    const call = { tool_call_id: 'c', status: 'paused', viewer_actions: ['allow'], revision: 1 }
    playBackend({
      'GET /notifications/t-a': () => ({ kind: 'approval', snapshot: { ...call } }),
      'POST /tool-calls/c/approve': () => {
        // The call changes before the refusal is sent, so the details that are read afterwards
        // already say "denied". The page shows that outcome instead of an approval.
        Object.assign(call, { status: 'denied', viewer_actions: [], revision: 2 })
        return Response.json({ error: 'This has already been decided.' }, { status: 409 })
      },
    })
    await fill(notification('a', { kind: 'approval', tool_call_id: 'c' }))
    await show(<NotificationDetail notificationId="a" onLeave={() => {}} />)
    await act(async () => fireEvent.click(screen.getByRole('button', { name: 'Approve' })))
    expect(screen.getByText('Denied')).toBeTruthy()
  })

  it('tell what somebody else has decided meanwhile', async () => {
    const request = { id: 'r', integration_id: 'i', status: 'pending' }
    playBackend({
      'GET /notifications/t-a': () => ({ kind: 'integration_access', access_request: { ...request } }),
      'POST /integrations/i/access-requests/r/decide': () => {
        // As with a tool call, the request is settled by the time the refusal arrives. Here the
        // service's own words are shown, and the buttons go.
        request.status = 'denied'
        return Response.json({ error: 'This request has already been decided.' }, { status: 409 })
      },
    })
    await fill(notification('a', { kind: 'integration_access_requested' }))
    await show(<NotificationDetail notificationId="a" onLeave={() => {}} />)
    await act(async () => fireEvent.click(screen.getByRole('button', { name: 'Approve access' })))
    expect(screen.getByText('This request has already been decided.')).toBeTruthy()
    expect(screen.queryByRole('button', { name: 'Approve access' })).toBeNull()
  })

  // Without a status in the details, the kind of the notification says how the run ended. A status
  // that is there outweighs it: a cancelled run gets the neutral title and no sentence, even
  // though its kind says that it failed.
  it.each<[string, object, string[]]>([
    ['run_completed', {}, ['Run completed', 'The agent finished this run successfully.']],
    ['run_failed', {}, ['Run failed', 'The agent run stopped with an error.']],
    ['run_failed', { run: { status: 'cancelled' } }, ['Agent run', '']],
  ])('call no run of the kind %s a success that was none: %j', async (kind, details, [title, text]) => {
    playBackend({ 'GET /notifications/t-a': { kind: 'run', ...details } })
    await fill(notification('a', { kind }))
    await show(<NotificationDetail notificationId="a" onLeave={() => {}} />)
    expect(screen.getByRole('heading').textContent).toBe(title)
    expect(screen.queryByText(/agent (finished|run stopped)/)?.textContent ?? '').toBe(text)
  })

  it('name a project as the lists do, also while it is still being read', async () => {
    // The project itself is never answered, so its name can come only from the list of projects
    // given to the page below.
    playBackend({
      'GET /projects/project': () => new Promise(() => {}),
      'GET /notifications/t-a': { kind: 'run', run: { project_id: 'project' } },
    })
    await fill(notification('a', { kind: 'run_completed' }))
    const screenOf = <NotificationDetail notificationId="a" onLeave={() => {}} />
    showPage(() => null, { projects: [{ id: 'project', name: 'Storefront' }], screen: screenOf })
    expect(await screen.findByText('Storefront')).toBeTruthy()
  })

  it('say so when the notification is not in the inbox, and show the text of one without details', async () => {
    playBackend({ 'GET /notifications/t-a': () => Response.json({ error: 'Gone' }, { status: 404 }) })
    // This body isn't JSON but plain text with markup. The subject becomes the heading, and the
    // text shows without its asterisks.
    await fill({ ...message('a'), subject: 'Hello', body: 'Session: x\nSee **this**' })
    await show(<NotificationDetail notificationId="a" onLeave={() => {}} />)
    expect(screen.getByRole('heading', { name: 'Hello' })).toBeTruthy()
    expect(screen.getByText(/See this/)).toBeTruthy()
    // Takes the earlier page away within the test, so that the next queries don't find its texts
    // too.
    cleanup()
    await fill(notification('a', { kind: 'task_due', content_preview: 'Send the invoice' }))
    await show(<NotificationDetail notificationId="a" onLeave={() => {}} />)
    expect(screen.getByText('Send the invoice')).toBeTruthy()
    cleanup()
    await show(<NotificationDetail notificationId="older" onLeave={() => {}} />)
    expect(screen.getByText('Notification unavailable')).toBeTruthy()
    // The same view changes its words once the inbox is off, since then nobody can say whether the
    // notification exists.
    act(() => useInboxStore.setState({ status: 'off', notifications: [] }))
    expect(screen.getByText("Notifications can't be reached")).toBeTruthy()
  })
})

it('opens the notification that the address names, and takes it away with the address', async () => {
  playBackend()
  // The hook given here runs inside the page, so `value()` is its navigate function and
  // `value()('/skills')` goes there.
  const { value } = showPage(useNavigate, {
    path: '/notifications/a',
    screen: (
      <Routes>
        <Route path="/notifications/:notificationId" element={<Notifications />} />
        <Route path="/skills" />
      </Routes>
    ),
  })
  const shown = () => useNotificationUiStore.getState().detailId
  expect(shown()).toBe('a')
  // The route stays the same and only its parameter changes, so the details have to follow the
  // address and not just the first showing.
  await act(async () => value()('/notifications/b'))
  expect(shown()).toBe('b')
  await act(async () => value()('/skills'))
  // Leaving the route closes the details, though nobody has closed them by hand.
  expect(shown()).toBeNull()
})
