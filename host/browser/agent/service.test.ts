/*
 * Runs the agent service against a browser held in memory, calling the tools by name and comparing
 * the parsed answer or the error text. One fake plays the profiles, the tabs and the agent side at
 * once, so what one call changes is seen by the next. Both the fake and the service are made anew
 * before each test, while inside a test the order of calls matters, because the service remembers
 * the tab last used. Chords and the cutting of long text are tested directly, without the service.
 */
import { createContext, runInContext } from 'node:vm'

import { beforeEach, describe, expect, test } from 'vitest'

import type { BrowserTabState } from '../../bridge'
import type { BrowserManager } from '../browser-manager'
import type { TabPageState } from './tool-session'
import { parseChord } from './keyboard-tools'
import { BrowserAgentService } from './service'
import { truncate } from './answers'

/** A browser with one profile, whose tabs load at once unless the test says otherwise. */
class FakeBrowser {
  tabs = ['a', 'b', 'c'].map((id) => this.tab(id))
  /**
   * Neither the first nor the last tab, so that "active first" gives another order than the plain
   * list.
   */
  active = 'b'
  loads: Promise<void> = Promise.resolve()
  /**
   * The timeouts that reached waitForTabLoad, after the tools have applied their bounds.
   */
  readonly waits: number[] = []

  tab(id: string): BrowserTabState {
    return { id, url: `https://${id}.example/`, title: id.toUpperCase(), isLoading: false } as BrowserTabState
  }
  find = (id?: string | null) => this.tabs.find((tab) => tab.id === id)
  /**
   * Knows just the profile 'other'; for any other id, such as 'gone', the service has to fall back
   * to the default profile.
   */
  resolveProfileId = (id: string) => (id === 'other' ? id : null)
  ensureDefaultProfile = () => ({ success: true, profileId: 'p' })
  openProfile = () => ({ success: true })
  /**
   * Activity is worked out from `active` at each call, so no tab carries a flag that could go
   * stale.
   */
  listTabs = () => this.tabs.map((tab) => ({ ...tab, isActive: tab.id === this.active }))
  /** How often the user was shown the browser. */
  shown = 0
  /**
   * An unknown id leads to the active tab instead of an error. Tools that must act on exactly the
   * tab named, as close_tabs does, have to cope with that.
   */
  resolveAgentTarget = (profileId: string, id?: string | null) => {
    this.shown++
    const tab = this.find(id) ?? this.find(this.active)!
    return { success: true, profileId, tabId: tab.id, url: tab.url, title: tab.title }
  }
  createTab = (_: string, url = 'new') => {
    // The id comes from the present number of tabs: with a, b and c open, the new one is 't3'.
    const tab = { ...this.tab(`t${this.tabs.length}`), url }
    this.tabs.push(tab)
    return { success: true, tab }
  }
  navigate = (_: string, id: string, url: string) => {
    // The one kind of address that is refused, for testing how a failed navigation is told.
    if (url.includes(':3000')) return { success: false, error: 'Invalid URL' }
    this.find(id)!.url = url
    return { success: true }
  }
  reload = () => ({ success: true })
  goBack = () => ({ success: true })
  activateTab = (_: string, id: string) => {
    this.active = id
    return { success: true }
  }
  closeTab = (_: string, id: string) => {
    if (!this.find(id)) return { success: false, error: 'Tab not found' }
    // The tab is really gone afterwards, so closing the same id twice fails the second time.
    this.tabs = this.tabs.filter((tab) => tab.id !== id)
    return { success: true }
  }
  /** What the page answers to any script. */
  answer: unknown = null
  /**
   * A field and not a method, so that a test can replace it. It reads `answer` at each call, which
   * lets the page change its mind during a wait.
   */
  evaluateInTab: (...given: string[]) => Promise<object> = async () => ({
    success: true,
    result: this.answer,
  })
  /**
   * Holds the function as it is at construction: replacing evaluateInTab later does not change
   * this one.
   */
  evaluateInPage = this.evaluateInTab
  getTabPageState = (_: string, id: string) => ({ success: true, ...this.#state(id) })
  waitForTabLoad = async (_: string, id: string, { timeoutMs }: { timeoutMs: number }) => {
    // Noted before the wait for `loads`, so the timeout is on record even while the load hangs.
    this.waits.push(timeoutMs)
    await this.loads
    return { success: true, ...this.#state(id), timedOut: false }
  }
  #state(id: string): TabPageState {
    const { url, title, isLoading } = this.find(id)!
    return { url, title, isLoading }
  }
}

let browser: FakeBrowser
let service: BrowserAgentService
beforeEach(() => {
  browser = new FakeBrowser()
  // The same object in all three roles keeps their state in step. It has no `account`, so calls
  // that name none share the session kept under undefined.
  const parts = { profiles: browser, tabs: browser, agent: browser, openProfile: browser.openProfile }
  service = new BrowserAgentService(parts as unknown as BrowserManager)
})

/**
 * An error comes back as its plain text and a success as the parsed JSON, so a test can compare
 * either directly.
 */
async function use(name: string, args: unknown = {}) {
  const { content, isError } = await service.callTool(name, args)
  const text = content[0]?.type === 'text' ? content[0].text : ''
  return isError ? text : JSON.parse(text)
}

describe('tabs', () => {
  test('are listed with the active one first', async () => {
    const rows = (await use('list_tabs')).tabs.map(({ tabId }: { tabId: string }) => tabId)
    expect(rows).toEqual(['b', 'a', 'c'])
    // The limit 1.9 is rounded down to 1, which leaves the active tab and brings in the note.
    expect(await use('list_tabs', { limit: 1.9 })).toEqual({
      tabCount: 3,
      tabs: [{ tabId: 'b', url: 'https://b.example/', title: 'B', active: true, isLoading: false }],
      activeTabId: 'b',
      truncated: true,
      returned: 1,
      note: 'Showing 1 of 3 tabs (active first). Raise `limit` if you need more.',
    })
    // 0 is raised to 1; '1' is a string and not a number, so the default applies; 1000 cannot show
    // more than the three tabs there are.
    for (const [limit, count] of [
      [0, 1],
      ['1', 3],
      [1000, 3],
    ] as const)
      expect((await use('list_tabs', { limit })).tabs).toHaveLength(count)
  })

  test('are steered, and the last one used is meant when a call names none', async () => {
    const done = { title: 'C', isLoading: false, timedOut: false }
    // The spaces around the id are dropped, and 'c' is remembered for the calls that follow.
    expect(await use('navigate', { tabId: ' c ', url: 'https://x.example' })).toEqual({
      success: true,
      tabId: 'c',
      action: 'navigate',
      waitUntil: 'load',
      url: 'https://x.example',
      ...done,
    })
    // Names no tab, so 'c' is meant. 'NONE' counts in any case of letters, and without a wait the
    // answer has no `timedOut`.
    expect(await use('navigate', { refresh: true, waitUntil: 'NONE' })).toEqual({
      success: true,
      tabId: 'c',
      action: 'refresh',
      waitUntil: 'none',
      url: 'https://x.example',
      title: 'C',
      isLoading: false,
    })
    expect(await use('navigate', { url: 'https://y.example', newTab: true })).toMatchObject({
      tabId: 't3',
      action: 'newTab',
    })
    expect(await use('go_back_or_forward', { direction: 'back' })).toMatchObject({ tabId: 't3' })
    // No tab is called 'none': the fake leads to the active 'b', and the answer and the context
    // tell the tab reached, not the one asked for.
    expect(await use('switch_tab', { tabId: 'none' })).toEqual({ success: true, tabId: 'b' })
    expect(service.getContext()).toEqual({ defaultProfileId: 'p', defaultTabId: 'b' })
    // The number 1 is dropped as no string. The first 'a' closes and the second is no longer
    // found, which makes the whole a failure though one tab was closed.
    expect(await use('close_tabs', { tabIds: ['a', 'a', 1] })).toEqual({
      success: false,
      closed: ['a'],
      errors: ['a: Tab not found'],
    })
  })

  test('are waited for within bounds', async () => {
    for (const timeoutMs of [100, 120_000, '5', undefined])
      await use('navigate', { refresh: true, timeoutMs })
    // 100 is raised to the lower bound and 120,000 cut to the upper one; a string and a missing
    // value both get the default of 30,000.
    expect(browser.waits).toEqual([500, 60_000, 30_000, 30_000])
  })

  test.each([
    ['navigate', {}, 'url is required unless refresh=true'],
    ['navigate', { url: 'localhost:3000' }, 'Invalid URL'],
    ['switch_tab', { tabId: 7 }, 'tabId is required'],
    ['close_tabs', { tabIds: 'a' }, 'tabIds is required'],
    ['go_back_or_forward', { direction: 'Back' }, 'direction must be "back" or "forward"'],
    ['click_element', { coordinates: { x: 1 } }, 'Provide ref, selector, or coordinates'],
    ['fill_or_select', { ref: 'ref_1' }, 'value is required'],
    ['fill_or_select', { value: '' }, 'Provide ref or selector'],
    ['keyboard', { keys: ' \n ' }, 'keys (or key) is required'],
    ['file_upload', { paths: [' '] }, 'file_upload requires paths: string[] (absolute local file paths)'],
    ['evaluate', { code: 'x'.repeat(12_001) }, 'evaluate: expression too long (max 12000 chars)'],
    ['network_requests', { filter: '(' }, expect.stringMatching(/^Invalid filter regex: /)],
    ['Navigate', {}, 'Unknown browser tool: Navigate'],
  ])('%s with %j is told what it lacks', async (name, args, message) => {
    // A refused call must not change which tab later calls mean.
    const before = service.getContext()
    expect(await use(name, args)).toEqual(message)
    expect(service.getContext()).toEqual(before)
  })
})

test('calls run one after the other, and one that fails holds up none', async () => {
  let finish = () => {}
  // The executor runs at once, so `finish` is the real resolver before any call starts.
  browser.loads = new Promise((resolve) => (finish = resolve))
  const ended: string[] = []
  // The first call hangs on `loads`, the second fails for want of a tabId, and the third must
  // still run. Its array of arguments is treated as no arguments.
  const calls = [
    use('chrome_wait').then(() => ended.push('wait')),
    use('switch_tab').then(() => ended.push('switch')),
    use('list_tabs', ['ignored']).then(() => ended.push('list')),
  ]
  // An unknown name is answered without queueing, so this returns while the wait still holds up
  // the others.
  expect(await use('no_such_tool')).toBe('Unknown browser tool: no_such_tool')
  expect(ended).toEqual([])
  finish()
  await Promise.all(calls)
  expect(ended).toEqual(['wait', 'switch', 'list'])
})

test('an expression is evaluated also where a site forbids its scripts to compile text', async () => {
  // With `strings: false` both eval and Function throw in this context, as under a content
  // security policy that forbids them.
  const page = createContext({ shop: { open: true } }, { codeGeneration: { strings: false, wasm: false } })
  // The script is the last argument. What it throws rejects the call, and the service turns that
  // into the error text.
  browser.evaluateInTab = async (...given) => ({ success: true, result: runInContext(given.at(-1)!, page) })
  const evaluate = (expression: string) => use('evaluate', { expression })
  // The trailing comment must not swallow what is put around the expression.
  expect(await evaluate('shop // as it is')).toMatchObject({ result: { open: true }, truncated: false })
  expect(await evaluate('() => shop')).toMatchObject({ result: '[Function]' })
  expect(await evaluate('shop.door.open')).toMatch(/^Cannot read properties of undefined/)
  expect(await evaluate('shop;')).toBe("Unexpected token ';'")
  // Closes brackets that it did not open. It has to fail as a syntax error, which means that none
  // of it runs and `shop.open` stays true.
  expect(await evaluate('1\n) } , shop.open = false, function () { (2')).toBe("Unexpected token '}'")
})

test('a filter on what a page has loaded ends, whatever addresses the page makes for it', async () => {
  // The '!' after forty letters keeps `(a+)+$` from matching, so a backtracking engine would try a
  // number of splits that doubles with each letter.
  const rows = [{ url: `https://x.example/${'a'.repeat(40)}!` }, { url: 'https://x.example/API' }]
  browser.answer = { rows }
  // The filter ignores case, so 'api' finds '/API'. The slashes in '/api/' below are taken
  // literally, and no address has the second one.
  expect(await use('network_requests', { filter: 'api' })).toMatchObject({ performance: [rows[1]] })
  expect(await use('network_requests', { filter: '/api/' })).toMatchObject({ performance: [] })
  expect(await use('network_requests', { filter: '(a+)+$' })).toBe('Invalid filter regex: it takes too long')
})

test('a wait for a text shows the browser once, and leaves it closed when the user closes it', async () => {
  browser.answer = false
  // The first looks at the page find nothing, so the tool has to ask again, yet without resolving
  // the tab a second time.
  setTimeout(() => (browser.answer = true), 250)
  expect(await use('wait', { text: 'Done' })).toMatchObject({ success: true, matched: 'text' })
  expect(browser.shown).toBe(1)
})

test('the pages say which tab the user means', async () => {
  // The profile is unknown to the fake, but the tab still counts. A blank tabId is the same as
  // none, hence 'c'.
  service.setContext({ defaultTabId: 'c', defaultProfileId: 'gone' })
  expect(await use('wait', { load: false, tabId: '  ' })).toMatchObject({ tabId: 'c', matched: null })
  // Takes away 'c', the remembered tab, so the next call lands on the active 'b'. The context
  // stays as it was set.
  browser.tabs.pop()
  expect(await use('wait', { load: false })).toMatchObject({ tabId: 'b' })
  expect(service.getContext()).toEqual({ defaultTabId: 'c', defaultProfileId: 'gone' })
})

// An unknown modifier is kept as written, the key keeps its case, and a lone '+' is a key and not
// a separator.
test.each([
  ['Meta+A', 'A', ['meta']],
  ['Cmd+Shift+Z', 'Z', ['meta', 'shift']],
  ['Ctrl + c', 'c', ['control']],
  ['Hyper+K', 'K', ['Hyper']],
  ['+', '+', []],
])('the chord %s presses %s with %j', (text, key, modifiers) => {
  expect(parseChord(text)).toEqual({ key, modifiers })
})

test('long text is cut with a note of how much is missing', () => {
  // Text of exactly the limit stays whole. The note comes on top of the limit and counts only what
  // was cut: 5 - 4 = 1.
  expect([truncate('1234', 4), truncate('12345', 4)]).toEqual(['1234', '1234\n\n…[truncated 1 chars]'])
})
