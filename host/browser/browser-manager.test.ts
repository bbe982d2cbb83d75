/*
 * Tests the browser from the outside: requests go in through the bridge, and the results are read
 * from the answers, the pushed events, the stored file and the fake pages and windows. openBrowser
 * sets up a host for each test, optionally over a given store, and its open() gives a first tab
 * with its view. Calling pushes() hands over the events since the last call and empties the list,
 * so a bare pushes() discards what the setup caused. Where delays matter, fake timers are switched
 * on before the browser is opened, so that its timers are the fake ones.
 */
import { describe, expect, it, vi } from 'vitest'

import type { BrowserTabState } from '../bridge'
import { openBrowser } from './testing'
import { isNewTabUrl } from './types'

const names = (pushes: (readonly [string, unknown])[]) => pushes.map(([name]) => name)
/**
 * A profile as the store holds it, with no account and not the default. A test passes only the
 * fields it is about, which override these.
 */
const profile = (id: string, more: object = {}) => ({
  id,
  name: id,
  partition: `persist:${id}`,
  homeUrl: 'about:blank',
  savedTabs: [],
  bookmarks: [],
  lastActiveAt: 1,
  isDefault: false,
  ...more,
})

describe('profiles', () => {
  it('begin with a default one, which is written a little later', async () => {
    // Only the timers are faked, so the awaited bridge calls still settle by themselves.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    const { bridge, readStore } = await openBrowser()
    const first = await bridge.ensureDefaultProfile()
    expect(first).toMatchObject({ profile: { name: 'Default', color: '#6366f1', homeUrl: 'about:blank' } })
    expect(await bridge.ensureDefaultProfile()).toEqual(first)
    // The profile exists in memory, but its write is still waiting for a timer, so there is no
    // file to read. 400 ms are enough for it to appear.
    expect(readStore).toThrow('ENOENT')
    vi.advanceTimersByTime(400)
    expect(readStore()).toMatchObject({ version: 1, profiles: [{ isDefault: true, name: 'Default' }] })
    vi.useRealTimers()
  })

  it('are written while a site changes its title without end', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
    const { browser, bridge, readStore } = await openBrowser()
    await bridge.ensureDefaultProfile()
    // Sixty requests 100 ms apart cover six seconds. A delay that merely started again with each
    // request would not run out while they keep coming, so this asks for a write in spite of them.
    for (let change = 0; change < 60; change++) {
      browser.profiles.schedulePersist()
      vi.advanceTimersByTime(100)
    }
    expect(readStore()).toMatchObject({ profiles: [{ name: 'Default' }] })
    vi.useRealTimers()
  })

  it('are found by their id, and the default one by none', async () => {
    const store = { profiles: [profile('a', { isDefault: true }), profile('b', { lastActiveAt: 9 })] }
    const { browser, bridge } = await openBrowser({ store })
    const { profiles } = browser
    // Case and blanks around the word default do not matter, and an empty id means the same. An
    // unknown id gives null here; it is the bridge's openProfile that turns it into the default
    // profile, as the next expectation shows.
    expect([' DEFAULT ', '', 'b', 'c'].map((id) => profiles.resolveProfileId(id))).toEqual([
      'a',
      'a',
      'b',
      null,
    ])
    expect(await bridge.openProfile({ profileId: 'c' })).toMatchObject({ profile: { id: 'a' } })
    expect(await bridge.openProfile({ profileId: 'b' })).toMatchObject({ profile: { id: 'b' } })
    expect(profiles.createProfile({ name: ' ' })).toMatchObject({
      error: 'Only one browser profile is supported',
    })
    // Removing the default profile hands its role to the one that is left, so there is still a
    // default to fall back to.
    expect(await browser.deleteProfile('a')).toEqual({ success: true })
    expect(profiles.listProfiles()).toMatchObject([{ id: 'b', isDefault: true }])
  })

  it('bring their tabs back, and ask for the panel each time', async () => {
    // One ordinary page and one new-tab page. The store keeps the latter under a short address of
    // its own, which is turned into the real page address on opening and back again on saving.
    const savedTabs = [
      { id: 't1', url: 'https://one.example/', title: 'One', isActive: false },
      { id: 't2', url: 'orvel:newtab', title: '', isActive: true },
    ]
    const { browser, bridge, pushes, readStore, viewOf } = await openBrowser({
      store: { profiles: [profile('a', { savedTabs, isDefault: true })] },
    })
    const opened = await bridge.openProfile({})
    expect(opened).toMatchObject({
      tabs: [
        { id: 't1', title: 'One', isActive: false, isLoading: true },
        { id: 't2', title: 'New Tab', isActive: true },
      ],
    })
    // The tab in the background is loaded as well, not only the active one.
    expect(viewOf('a', 't1').page.loads).toEqual(['https://one.example/'])
    expect(isNewTabUrl(viewOf('a', 't2').page.loads[0])).toBe(true)
    expect(names(pushes())).toEqual(['onTabCreated', 'onTabCreated', 'onTabUpdated', 'onOpenPanel'])
    await bridge.openProfile({})
    // The profile is already open, so the second request makes no tabs and only asks for the
    // panel.
    expect(pushes()).toEqual([['onOpenPanel', { profileId: 'a' }]])
    viewOf('a', 't1').page.arrive('https://two.example/', 'Two')
    expect(browser.closeProfile('a')).toEqual({ success: true })
    // Closing the profile writes it without waiting for a timer, and with the address and title
    // the page had reached, not those it was opened with.
    expect(readStore().profiles[0].savedTabs).toEqual([
      { id: 't1', url: 'https://two.example/', title: 'Two', isActive: false },
      { id: 't2', url: 'orvel:newtab', title: 'New Tab', isActive: true },
    ])
    expect(await bridge.listTabs({ profileId: 'a' })).toEqual([])
  })

  it('write many changes once, and bookmarks at once', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    const { browser, open, readStore } = await openBrowser()
    const { profileId, view } = await open()
    const persist = vi.spyOn(browser.profiles, 'persistNow')
    for (let count = 0; count < 20; count++) {
      view.page.title = `Title ${count}`
      view.page.emit('page-title-updated', view.page.title)
      // The tenth round, at 900 ms, adds a bookmark, which is written immediately.
      if (count === 9) browser.bookmarks.addBookmark(profileId, { url: 'one.example' })
      vi.advanceTimersByTime(100)
    }
    // The one write so far is the bookmark's. Titles come every 100 ms and keep putting off their
    // own write. The last comes at 1900 ms, the loop ends at 2000, and 300 ms more make 400 ms of
    // quiet, after which the second write holds Title 19.
    expect(persist).toHaveBeenCalledOnce()
    vi.advanceTimersByTime(300)
    expect(persist).toHaveBeenCalledTimes(2)
    expect(readStore().profiles[0]).toMatchObject({
      savedTabs: [{ title: 'Title 19' }],
      bookmarks: [{ url: 'https://one.example/' }],
    })
    vi.useRealTimers()
  })
})

describe('accounts', () => {
  // Starts from one stored profile that belongs to no account. partitionOf finds the place where a
  // profile's site data lives, and openFirst opens whatever profile the shown account gets when it
  // names none.
  const sites = async () => {
    const opened = await openBrowser({ store: { profiles: [profile('old', { isDefault: true })] } })
    const { bridge, browser, host } = opened
    const partitionOf = (id: string) =>
      host.runtime.guests.partition(browser.profiles.get(id)!.record.partition)
    const openFirst = async () => {
      const answer = await bridge.openProfile({})
      if (!answer.success) throw new Error(answer.error)
      return { profileId: answer.profile.id, tabs: answer.tabs.map(({ url }) => url) }
    }
    return { ...opened, partitionOf, openFirst }
  }

  it('have sites of their own, which show with their account alone and stay as they are', async () => {
    const { bridge, browser, window, openFirst, partitionOf, viewOf } = await sites()
    await bridge.showAccount({ account: 'yara' })
    await bridge.setViewportBounds({ x: 0, y: 0, width: 9, height: 9 })
    const yaras = await openFirst()
    // The first account to be shown takes over the stored profile that had no owner. The next
    // account finds nothing unowned and gets a new profile.
    expect(yaras.profileId, 'what an earlier version kept for everybody').toBe('old')
    await bridge.createTab({ profileId: 'old', url: 'https://bank.example/' })
    const [, bank] = browser.tabs.listTabs('old')
    expect(window.contentView.children).toEqual([viewOf('old', bank!.id)])

    await bridge.showAccount({ account: 'mina' })
    // Changing the account takes the view out of the window and also hides the windows that belong
    // to the first account's partition.
    expect([window.contentView.children, partitionOf('old').areWindowsShown]).toEqual([[], false])
    const minas = await openFirst()
    expect(minas).toEqual({
      profileId: expect.not.stringMatching('old'),
      tabs: [expect.stringMatching('^data:')],
    })
    // Naming another account's profile is treated like an unknown id: she gets her own, and learns
    // nothing of the other.
    expect(await bridge.openProfile({ profileId: 'old' })).toMatchObject({ profile: { id: minas.profileId } })
    expect(await bridge.listProfiles()).toMatchObject([{ id: minas.profileId }])

    await bridge.showAccount({}) // her session has ended
    await bridge.showAccount({ account: 'yara' })
    expect([await openFirst(), partitionOf('old').areWindowsShown]).toMatchObject([
      { profileId: 'old', tabs: [{}, 'https://bank.example/'] },
      true,
    ])
    // Hiding and showing kept the same page alive. A second load would have lost whatever was
    // being done in it.
    expect(viewOf('old', bank!.id).page.loads, 'loaded once').toHaveLength(1)
  })

  it('let their agents go on where nobody sees it, and never on those of another account', async () => {
    const { bridge, host, pushes, openFirst, readStore, browser } = await sites()
    const { service } = host.browserAgents!
    // waitUntil none lets the call return without waiting for a load. The third argument of
    // callTool is the account the agent works for.
    const visit = (account: string | undefined, args: object) =>
      service.callTool('navigate', { newTab: true, waitUntil: 'none', ...args }, account)
    await bridge.showAccount({ account: 'yara' })
    await openFirst()
    await bridge.showAccount({ account: 'mina' })
    const { profileId } = await openFirst()
    pushes()
    // Yara's agent names Mina's profile, which does not resolve for her account, so the call falls
    // back to her own. As Mina is the one shown, the panel must not open.
    await visit('yara', { url: 'https://yaras.example/', profileId })
    expect(names(pushes())).not.toContain('onOpenPanel')
    // Without an account the call means the one that is shown. The id old is not Mina's, so the
    // page opens in her profile, this time with the panel.
    await visit(undefined, { url: 'https://minas.example/', profileId: 'old' })
    expect(names(pushes())).toContain('onOpenPanel')
    const last = (id: string) => browser.tabs.listTabs(id).at(-1)?.url
    expect([last('old'), last(profileId)]).toEqual(['https://yaras.example/', 'https://minas.example/'])
    browser.profiles.persistNow()
    expect(readStore().profiles).toMatchObject([
      { account: 'yara', savedTabs: [{}, { url: 'https://yaras.example/' }] },
      { account: 'mina' },
    ])
  })

  it('leave nothing once they are signed out, also where the application ends in the middle of it', async () => {
    const { bridge, host, openFirst, partitionOf, readStore, viewOf, browser } = await sites()
    await bridge.showAccount({ account: 'mina' })
    await bridge.showAccount({ account: 'yara' })
    const { profileId } = await openFirst()
    const [tab] = browser.tabs.listTabs(profileId)
    const { page } = viewOf(profileId, tab!.id)
    const partition = partitionOf(profileId)
    let cleared = () => {}
    // Holds the clearing of the site data open until cleared() is called, so the test can look at
    // the state in the middle of signing out.
    partition.clearing = new Promise((resolve) => (cleared = resolve))
    const { service } = host.browserAgents!
    // Keeps the agent busy with a page for up to 500 ms, so that the three calls below are still
    // unanswered when the account is forgotten. Its own answer does not matter here.
    void service.callTool('navigate', { url: 'https://slow.example/', timeoutMs: 500 }, 'yara')
    const late = ['list_tabs', 'get_web_content', 'screenshot'].map((name) =>
      service.callTool(name, {}, 'yara'),
    )
    const forgotten = bridge.forgetAccount({ account: 'yara' })
    await bridge.showAccount({ account: 'mina' })
    const minas = await openFirst()
    await expect.poll(() => page.isDestroyed()).toBe(true)
    // While the clearing goes on, the store keeps just enough to finish it later: the id, the
    // partition and the mark. Account, tabs and bookmarks are already gone.
    expect(readStore().profiles.at(-1)).toEqual({
      id: profileId,
      partition: expect.any(String),
      isRemoved: true,
    })
    // A second browser over the same store plays the next start after a sudden end. It clears the
    // marked partition and drops the entry, which leaves only Mina's profile.
    const killed = await openBrowser({ store: readStore() })
    const left = killed.host.runtime.guests.partition(readStore().profiles.at(-1).partition)
    await expect.poll(() => [left.isCleared, killed.readStore().profiles.length]).toEqual([true, 1])

    for (const answer of await Promise.all(late))
      expect(answer).toMatchObject({ isError: true, content: [{ text: 'This account is signed out.' }] })
    // The late calls must fail and not fall back to the active tab, which is Mina's by now: no
    // script has run in her page.
    expect(viewOf(minas.profileId, browser.tabs.listTabs(minas.profileId)[0]!.id).page.scripts).toEqual([])
    // An empty id normally means the default profile, but a signed-out account has none and must
    // not be given a new one.
    expect(browser.profiles.resolveProfileId('', 'yara')).toBeNull()
    cleared()
    await forgotten
    expect([partition.isCleared, readStore().profiles.length]).toEqual([true, 1])
  })
})

describe('tabs', () => {
  it('are replaced when the last one closes, and the last one follows an active one', async () => {
    const { bridge, open, pushes } = await openBrowser()
    const { profileId, tabId } = await open()
    const closed = await bridge.closeTab({ profileId, tabId })
    expect(closed).toMatchObject({ tabs: [{ isActive: true, title: 'New Tab' }] })
    // The new tab is made after the old one is reported closed, so the pages see an empty list for
    // a moment and then the replacement.
    expect(names(pushes())).toEqual(['onTabClosed', 'onTabCreated', 'onTabUpdated'])

    const ids: string[] = []
    for (const url of ['a.example', 'b.example', 'c.example']) {
      const created = await bridge.createTab({ profileId, url })
      if (created.success) ids.push(created.tab.id)
    }
    await bridge.activateTab({ profileId, tabId: ids[0]! })
    await bridge.closeTab({ profileId, tabId: ids[0]! })
    const isActive = (await bridge.listTabs({ profileId })).map((tab) => tab.isActive)
    // Left are the first new tab, b and c. The last in the list becomes active, not the neighbour
    // of the closed one.
    expect(isActive).toEqual([false, false, true])
    pushes()
    await bridge.closeTab({ profileId, tabId: ids[1]! })
    // b was not active, so no other tab changes and no update follows.
    expect(names(pushes())).toEqual(['onTabClosed'])
  })

  it.each([
    [false, 'New Tab'],
    [true, 'A shop'],
  ])('close with a site that closes itself, unless the application quits (%s)', async (isQuitting, left) => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    const { host, bridge, open } = await openBrowser()
    const { profileId, view } = await open()
    view.page.arrive('https://shop.example/', 'A shop')
    view.page.close()
    // Set after the page has closed itself on purpose: whether the application quits is looked at
    // when the timer runs. When it does quit, the tab stays in the list as the shop and can be
    // saved as such.
    host.isQuitting = isQuitting
    vi.runAllTimers()
    expect(await bridge.listTabs({ profileId })).toMatchObject([{ title: left }])
    vi.useRealTimers()
  })

  it('let the pages hear once of what a site tells in one go, and nothing more once they have closed', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    const { bridge, open, pushes } = await openBrowser()
    const { view, ...tab } = await open()
    const tellTitles = (news: string[]) => {
      for (const title of news) view.page.emit('page-title-updated', (view.page.title = title))
    }
    const heard = () =>
      pushes().map(([name, event]) => [name, (event as { tab?: BrowserTabState }).tab?.title])
    // Three titles in one go make a single update, which carries the last.
    tellTitles(['One', 'Two', 'Three'])
    vi.advanceTimersByTime(300)
    expect(heard()).toEqual([['onTabUpdated', 'Three']])
    tellTitles(['Four'])
    await bridge.closeTab(tab)
    vi.advanceTimersByTime(300)
    // Title Four was still waiting when its tab closed, and must not be sent after onTabClosed.
    // The filter leaves out the events of the new tab that replaces it; onTabClosed carries no
    // tab, hence undefined.
    expect(heard().filter(([, title]) => title !== 'New Tab')).toEqual([['onTabClosed', undefined]])
    vi.useRealTimers()
  })

  it('end at twenty, also for pages that open windows', async () => {
    const { bridge, open } = await openBrowser()
    const { profileId, view } = await open()
    // A page gets null both when a tab was opened for it and when the limit refused one. With the
    // first tab, 19 of these 24 succeed.
    for (let count = 1; count < 25; count++) expect(view.page.open(`https://${count}.example/`)).toBeNull()
    expect(await bridge.listTabs({ profileId })).toHaveLength(20)
    expect(await bridge.createTab({ profileId })).toMatchObject({ error: 'Maximum of 20 tabs per browser' })
  })

  // The columns are the address, the features, the width of the window granted and the address of
  // the tab made instead. A width of null means no window; undefined means no tab. Features that
  // ask for a popup, or an empty page, get a window of 520 whatever width they name, while
  // noopener alone still gives a tab.
  it.each([
    ['https://a.example/', '', null, 'https://a.example/'],
    ['https://a.example/', 'noopener', null, 'https://a.example/'],
    ['https://a.example/', 'left=1, width=300', 520, undefined],
    ['https://a.example/', 'popup=1', 520, undefined],
    ['about:blank', '', 520, undefined],
    ['', '', 520, undefined],
    ['mailto:ada@example.com', '', null, 'new tab'],
  ])('answer a page that opens "%s" with "%s"', async (url, features, width, tab) => {
    const { browser, open } = await openBrowser()
    const { profileId, view } = await open()
    expect(view.page.open(url, features)?.width ?? null).toBe(width)
    const [, created] = browser.tabs.listTabs(profileId)
    expect(created && isNewTabUrl(created.url) ? 'new tab' : created?.url).toBe(tab)
  })

  it('keep the keys of the browser from the page', async () => {
    const { open, pushes } = await openBrowser()
    const { profileId, tabId, view } = await open()
    // press answers false when the browser has kept the key from the page. The capital F counts
    // too.
    expect(view.page.press({ key: 'F', control: true })).toBe(false)
    expect(pushes()).toEqual([['onFindRequested', { profileId, tabId }]])
    for (const key of ['+', '=', '-']) expect(view.page.press({ key, meta: true })).toBe(false)
    // Plus and equals both enlarge by a tenth and minus takes one back: 1 + 0.1 + 0.1 - 0.1. The
    // sum is compared loosely because of floating-point rounding.
    expect(view.page.zoom).toBeCloseTo(1.1)
    expect(view.page.press({ key: '0', control: true })).toBe(false)
    expect(view.page.zoom).toBe(1)
    for (const key of [{ key: 'f' }, { key: 'f', control: true, alt: true }, { key: 'g', control: true }])
      expect(view.page.press(key)).toBe(true)
  })

  // Factors are held between 0.5 and 3, and a missing one means 1. The answer, the page and the
  // pushed tab must agree on the result.
  it.each([
    [5, 3],
    [0.1, 0.5],
    [undefined as unknown as number, 1],
  ])('zoomed to %s show their page at %s', async (factor, zoomFactor) => {
    const { bridge, open, pushes } = await openBrowser()
    const { profileId, tabId, view } = await open()
    expect(await bridge.setZoom({ profileId, tabId, factor })).toEqual({ success: true, zoomFactor })
    expect(view.page.zoom).toBe(zoomFactor)
    expect(pushes()).toMatchObject([['onTabUpdated', { tab: { zoomFactor } }]])
  })

  it('follow their page, and keep what they last knew of one that is gone', async () => {
    const { browser, open, pushes } = await openBrowser()
    const { profileId, tabId, view } = await open()
    const [address] = view.page.loads
    // The page reports its own address as its title, which is not taken over: the tab goes on
    // being called New Tab.
    view.page.arrive(address!, address) // as it goes by before it has a title
    expect(browser.tabs.listTabs(profileId)).toMatchObject([{ title: 'New Tab' }])
    view.page.arrive('https://a.example/', '')
    expect(browser.tabs.listTabs(profileId)).toMatchObject([{ url: 'https://a.example/', isLoading: false }])
    view.page.emit('did-fail-load', {
      code: -2,
      description: '',
      url: 'https://frame.example/',
      isMainFrame: false,
    })
    view.page.close()
    pushes()
    view.page.emit('did-stop-loading')
    expect(pushes()).toEqual([])
    // A tab whose page is gone is still listed and has an error of its own, different from that of
    // an id that was never there.
    expect(browser.tabs.getTabPageState(profileId, tabId)).toEqual({ success: false, error: 'Tab destroyed' })
    expect(browser.tabs.navigate(profileId, tabId, 'localhost:3000')).toMatchObject({ error: 'Invalid URL' })
    expect(browser.tabs.reload(profileId, 'gone')).toEqual({ success: false, error: 'Tab not found' })
  })
})

describe('the view', () => {
  it('shows the active tab where the panel has room for it', async () => {
    const { browser, bridge, open, window } = await openBrowser()
    const { view, profileId } = await open()
    const shown = () => window.contentView.children
    expect([shown(), view.bounds, view.visible]).toEqual([
      [view],
      { x: 10, y: 20, width: 800, height: 600 },
      true,
    ])
    // Bounds are rounded to whole pixels: 20.5 becomes 21, 99.5 becomes 100 and 0.4 becomes 0.
    // Without any height the view leaves the window.
    await bridge.setViewportBounds({ x: 10.4, y: 20.5, width: 99.5, height: 0.4 })
    expect([browser.viewport.bounds, shown()]).toEqual([{ x: 10, y: 21, width: 100, height: 0 }, []])
    await bridge.setViewportBounds({ x: 0, y: 0, width: 2, height: 2 })
    expect(shown()).toEqual([view])
    await bridge.hideViewport({ profileId: 'another' })
    expect(shown()).toEqual([view])
    await bridge.hideViewport({ profileId })
    // Once the panel has hidden the view, showViewport is not enough. It comes back when the panel
    // next says where it has room.
    await bridge.showViewport()
    expect(shown()).toEqual([])
    await bridge.setViewportBounds({ x: 0, y: 0, width: 9, height: 9 })
    expect(shown()).toEqual([view])
  })

  it('gives way to overlays, with one picture for all of them', async () => {
    const { browser, bridge, open, window } = await openBrowser()
    const { view } = await open()
    const suppress = (suppressed: boolean) => bridge.setOverlaySuppressed({ suppressed })
    const freezeDataUrl = `data:image/jpeg;base64,${Buffer.from('jpeg').toString('base64')}`
    // Overlays are counted. The first gets a picture to show in place of the live view, and the
    // second gets only the count.
    expect(await Promise.all([suppress(true), suppress(true)])).toEqual([
      { success: true, count: 1, freezeDataUrl },
      { success: true, count: 2 },
    ])
    await bridge.showViewport()
    expect(window.contentView.children).toEqual([])
    // Three releases for two overlays: the count stops at 0, so the extra one cannot throw off
    // later overlays.
    expect(await Promise.all([suppress(false), suppress(false), suppress(false)])).toMatchObject([
      { count: 1 },
      { count: 0 },
      { count: 0 },
    ])
    expect(window.contentView.children).toEqual([view])
    browser.viewport.hideViewport()
    // With the view hidden there is nothing to take a picture of, so the answer has none.
    expect(await suppress(true)).toEqual({ success: true, count: 1 })
  })

  it('waits for the panel of a page that is loaded anew, whatever the last one had open', async () => {
    const { bridge, open, window } = await openBrowser()
    const { view } = await open()
    window.page.emit('did-navigate')
    expect(window.contentView.children).toEqual([])
    await bridge.setOverlaySuppressed({ suppressed: true })
    // The page that opened the overlay is gone and can no longer release it. Loading anew
    // therefore resets the count, or the view would stay hidden for good.
    window.page.emit('did-navigate')
    await bridge.showViewport()
    await bridge.setViewportBounds({ x: 0, y: 0, width: 9, height: 9 })
    expect(window.contentView.children).toEqual([view])
  })

  it('outlives the main window', async () => {
    const { host, open, window } = await openBrowser()
    const { view, profileId } = await open()
    host.isQuitting = true
    window.close()
    // The view is hidden, but the manager and its tabs live on without the window.
    expect([view.visible, host.browser?.tabs.listTabs(profileId).length]).toEqual([false, 1])
  })
})

describe('bookmarks', () => {
  it('keep the page of the active tab, once, and show on new-tab pages', async () => {
    const { bridge, open, pushes } = await openBrowser()
    const { profileId, tabId, view } = await open()
    expect(await bridge.addBookmark({ profileId })).toMatchObject({ error: 'Nothing to bookmark' })
    await bridge.createTab({ profileId })
    // The page arrives while another tab is active, so it is the activation below that makes it
    // the one to be bookmarked.
    view.page.arrive('https://a.example/', 'A')
    await bridge.activateTab({ profileId, tabId })
    pushes()
    const added = await bridge.addBookmark({ profileId, title: '  ' })
    expect(added).toMatchObject({ bookmark: { url: 'https://a.example/', title: 'https://a.example/' } })
    // The update after the bookmark event comes from the other tab, a new-tab page that is
    // refreshed to show the bookmark.
    expect(names(pushes())).toEqual(['onBookmarksUpdated', 'onTabUpdated'])
    expect(await bridge.addBookmark({ profileId })).toMatchObject({ error: 'Already bookmarked' })
    // Ninety-nine more on top of the first fill the profile to its limit of 100.
    for (let count = 1; count < 100; count++) await bridge.addBookmark({ profileId, url: `${count}.example` })
    expect(await bridge.addBookmark({ profileId, url: 'more.example' })).toMatchObject({
      error: 'Maximum of 100 bookmarks reached',
    })
    const bookmarkId = added.success ? added.bookmark.id : ''
    expect(await bridge.removeBookmark({ profileId, bookmarkId })).toMatchObject({ success: true })
    expect(await bridge.removeBookmark({ profileId, bookmarkId })).toMatchObject({
      error: 'Bookmark not found',
    })
  })
})

describe('the theme of new-tab pages', () => {
  it('follows the system until the pages choose one', async () => {
    const { host, bridge, open } = await openBrowser()
    const { view } = await open()
    // A new-tab page is a data address with its markup percent-encoded, so the theme is read from
    // the text data-theme=" in its encoded form, in the latest load.
    const theme = () => /data-theme%3D%22(\w+)/.exec(view.page.loads.at(-1)!)?.[1]
    expect(theme()).toBe('light')
    host.runtime.system.setDark(true)
    expect(theme()).toBe('dark')
    await bridge.setNewTabTheme({ theme: 'light' })
    host.runtime.system.setDark(true)
    expect(theme()).toBe('light')
    // No theme given means the system's again, which has been dark since before the pages chose
    // light.
    await bridge.setNewTabTheme({})
    expect(theme()).toBe('dark')
  })

  it('loads no page anew that has it, and loses nothing that was typed into one', async () => {
    const { bridge, open } = await openBrowser()
    const { view } = await open()
    // Each window tells it as it opens, that of an incoming call too.
    await bridge.setNewTabTheme({ theme: 'dark' })
    await bridge.setNewTabTheme({ theme: 'dark' })
    // One load for opening the tab and one for the change to dark. The repeated dark adds none.
    expect(view.page.loads).toHaveLength(2)
  })
})

describe('ways out of a tab', () => {
  it('open the page once more in a window, or elsewhere', async () => {
    const { host, bridge, open } = await openBrowser()
    const { profileId, tabId, view } = await open()
    expect(await bridge.openTabInWindow({ profileId, tabId })).toMatchObject({ error: 'Nothing to open' })
    view.page.arrive('https://a.example/', 'A')
    await bridge.openTabInWindow({ profileId, tabId })
    const [popout] = host.runtime.guests.windows
    // The window uses the partition of the tab, so the page finds the same site data there.
    expect([popout?.options, popout?.page.loads]).toMatchObject([
      { title: 'A', width: 1100, partition: view.partition },
      ['https://a.example/'],
    ])
    for (const url of ['file:///etc/passwd', 'about:blank', 'data:text/plain,x'])
      expect(await bridge.openExternalUrl({ url })).toMatchObject({ error: 'Invalid URL' })
    await bridge.openExternalUrl({ url: 'a b' })
    // Words that are no address become a search. The list has this one entry, so none of the three
    // refused addresses has reached the system.
    expect(host.runtime.system.openedUrls).toEqual(['https://www.google.com/search?q=a%20b'])
    expect(await bridge.openUrlInProfile({ url: 'b.example' })).toMatchObject({ success: true, profileId })
    expect(await bridge.listTabs({ profileId })).toHaveLength(2)
  })
})

describe('after the end', () => {
  it('everything is written, and requests fail', async () => {
    const { host, bridge, open, readStore } = await openBrowser()
    const { view, profileId } = await open()
    view.page.arrive('https://a.example/', 'A')
    host.runtime.app.quit()
    const { disposeBrowserIpc } = await import('./browser-ipc')
    disposeBrowserIpc(host)
    expect(readStore().profiles[0].savedTabs).toMatchObject([{ url: 'https://a.example/' }])
    expect(view.page.isDestroyed()).toBe(true)
    await expect(bridge.listTabs({ profileId })).rejects.toThrow('The browser has ended.')
    expect(await bridge.getMcpInfo()).toBeNull()
    // No browser is needed for these two, so they answer without one: null for the information,
    // and a failure result for the context instead of a rejection.
    expect(await bridge.setAgentContext({})).toMatchObject({ error: 'Browser agent host not running' })
  })
})
