/*
 * Runs the agent automation against the browser that openBrowser sets up, and checks its answers,
 * its waiting times and what reaches the page. The pointer and protocol tests read back what the
 * page has recorded in inputs and debugger.commands, while page.run and page.debugger.answer
 * decide what scripts and commands return. The waiting tests steer time with fake timers, and
 * drive the loading by setting the page's flag and then emitting the matching event.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'

import { openBrowser } from './testing'

async function withPage() {
  const { browser, open, pushes } = await openBrowser()
  const { profileId, tabId, view } = await open()
  return { browser, agent: browser.agent, profileId, tabId, view, page: view.page, pushes }
}

describe('choosing where to work', () => {
  it('goes to the active tab of the default profile, and shows the panel', async () => {
    const { agent, browser, profileId, tabId, pushes } = await withPage()
    for (const [profile, tab] of [
      ['', 'closed'],
      ['DEFAULT', tabId],
      [profileId, null],
    ]) {
      expect(agent.resolveAgentTarget(profile, tab)).toMatchObject({ success: true, profileId, tabId })
      // One request for the panel per call, whether resolveAgentTarget opens the profile or finds
      // it open: the two branches exclude each other.
      expect(pushes()).toEqual([['onOpenPanel', { profileId }]])
    }
    expect(agent.resolveAgentTarget('nobody')).toEqual({ success: false, error: 'Profile not found' })
    // A closed profile is opened again by the next call, and the same tab comes back with it; once
    // the profile is deleted, nothing is left to fall back on.
    browser.closeProfile(profileId)
    expect(agent.resolveAgentTarget()).toMatchObject({ success: true, tabId })
    await browser.deleteProfile(profileId)
    expect(agent.resolveAgentTarget()).toMatchObject({ error: expect.stringContaining('No browser profile') })
  })
})

describe('a page that an agent works on', () => {
  it('is listened to before it can ask something, and once for all', async () => {
    const { agent, browser, profileId, tabId, page } = await withPage()
    agent.resolveAgentTarget(profileId, tabId)
    agent.resolveAgentTarget(profileId, tabId)
    const opened = browser.tabs.createTabInternal(profileId, { activate: true })!
    await agent.waitForTabLoad(profileId, opened.state.id)
    // Two calls for one tab attach once, because ensureDebuggerAttached looks at isAttached first.
    // The second tab never was a target, yet it is attached by the end of waitForTabLoad.
    expect([page.debugger.attachments, opened.view.page.debugger.isAttached()]).toEqual([1, true])
  })
})

describe('waiting for a page', () => {
  // Date is faked along with the timers because waitForTabLoad works out its deadline from
  // Date.now(); with a real clock the measured times would not be exact.
  beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] }))
  afterEach(() => void vi.useRealTimers())

  async function waiting(options?: { timeoutMs?: number; settleMs?: number }, isLoading = true) {
    const { agent, profileId, tabId, page } = await withPage()
    // Set before the call: waitForTabLoad reads the flag in its first synchronous stretch and
    // chooses its way by it.
    page.loading = isLoading
    const began = Date.now()
    const ended = agent
      .waitForTabLoad(profileId, tabId, options)
      .then((answer) => ({ ...answer, after: Date.now() - began }))
    const load = (loading: boolean) => {
      page.loading = loading
      page.emit(loading ? 'did-start-loading' : 'did-stop-loading')
    }
    return { ended, load, page }
  }

  it('answers soon for an idle one', async () => {
    const { ended } = await waiting({}, false)
    await vi.runAllTimersAsync()
    // 50 ms of grace for a navigation to show, then the default 120 ms to settle: 170.
    expect(await ended).toMatchObject({ success: true, timedOut: false, after: 170 })
  })

  it('ends at its deadline, which is never below half a second', async () => {
    const { ended } = await waiting({ timeoutMs: 100 })
    await vi.runAllTimersAsync()
    expect(await ended).toMatchObject({ success: true, timedOut: true, isLoading: true, after: 500 })
  })

  it('ends when the page asks something, which holds up its load', async () => {
    const { ended, page } = await waiting()
    page.debugger.emit('message', 'Page.javascriptDialogOpening', {})
    // The clock does not move here: the dialog event ends the wait by itself, and no settling
    // follows a wait that ended without a stop.
    expect(await ended).toMatchObject({ success: true, timedOut: true, isLoading: true, after: 0 })
  })

  it('waits once more for a page that starts again at once', async () => {
    const { ended, load } = await waiting()
    await vi.advanceTimersByTimeAsync(100)
    load(false)
    await vi.advanceTimersByTimeAsync(100)
    load(true)
    await vi.advanceTimersByTimeAsync(1000)
    load(false)
    // Stopped at 100 and settling until 220, but loading again since 200: the second wait ends
    // with the stop at 1200, and no further settling is added.
    expect(await ended).toMatchObject({ timedOut: false, isLoading: false, after: 1200 })
  })
})

describe('the pointer', () => {
  it('clicks and drags on whole pixels', async () => {
    const { agent, profileId, tabId, page } = await withPage()
    agent.sendTrustedClick(profileId, tabId, 10.5, 20.4, { clickCount: 2 })
    expect(page.inputs.splice(0)).toEqual([
      { type: 'mouseMove', x: 11, y: 20 },
      { type: 'mouseDown', x: 11, y: 20, button: 'left', clickCount: 2 },
      { type: 'mouseUp', x: 11, y: 20, button: 'left', clickCount: 2 },
    ])
    // Thirds of the way from 0 to 10 are 3.33, 6.67 and 10, rounded to 3, 7 and 10.
    agent.sendTrustedDrag(profileId, tabId, 0, 0, 10, 10, 3)
    expect(page.inputs.splice(0).map((input) => `${input.type} ${'x' in input ? input.x : ''}`)).toEqual([
      'mouseMove 0',
      'mouseDown 0',
      'mouseMove 3',
      'mouseMove 7',
      'mouseMove 10',
      'mouseUp 10',
    ])
  })

  // Nothing and 0 get the default, -5 is raised to the least, a fraction is cut and 100 is brought
  // down to the most.
  it.each([
    [undefined, 12],
    [0, 12],
    [-5, 2],
    [12.9, 12],
    [100, 40],
  ])('takes %s steps as %i', async (steps, taken) => {
    const { agent, profileId, tabId, page } = await withPage()
    agent.sendTrustedDrag(profileId, tabId, 0, 0, 10, 10, steps)
    expect(page.inputs).toHaveLength(taken + 3)
  })

  it('needs the exact tab', async () => {
    const { agent, profileId, tabId, page } = await withPage()
    // The name default is no id here: pointer calls look the tab up as given, without the search
    // that resolveAgentTarget makes.
    expect(agent.sendTrustedHover('default', tabId, 1, 1)).toEqual({ success: false, error: 'Tab not found' })
    page.close()
    expect(agent.sendTrustedHover(profileId, tabId, 1, 1)).toEqual({ success: false, error: 'Tab destroyed' })
  })
})

describe('the debugging protocol', () => {
  it('fills the first file input where the selector finds none', async () => {
    const { agent, page } = await withPage()
    page.debugger.answer = (method, params) => {
      if (method === 'DOM.getDocument') return { root: { nodeId: 1 } }
      const { selector } = params as { selector?: string }
      if (selector === '!') throw new Error('invalid selector')
      return { nodeId: selector === 'input[type="file"]' ? 7 : 0 }
    }
    expect(await agent.setFileInputFiles('', '', '!', ['/a'])).toEqual({ success: true })
    expect(page.debugger.commands.at(-1)).toEqual({
      method: 'DOM.setFileInputFiles',
      params: { nodeId: 7, files: ['/a'] },
    })
    expect(page.debugger.attachments).toBe(1)
    // The lookups now get a reply without a nodeId of its own, which counts as no match for both
    // selectors.
    page.debugger.answer = () => ({ root: { nodeId: 1 } })
    expect(await agent.setFileInputFiles('', '', 'a', [])).toMatchObject({
      error: 'file input not found (ref/selector or input[type=file])',
    })
  })

  it('photographs an element, or says that there is none', async () => {
    const { agent, page } = await withPage()
    page.debugger.answer = () => ({ data: 'png' })
    page.run = () => ({ x: 1, y: 2, width: 3, height: 4, inView: true })
    const options = { selector: ' b', fullPage: true }
    expect(await agent.captureTabScreenshot('', '', options)).toMatchObject({ base64: 'png' })
    expect(page.debugger.commands.at(-1)?.params).toMatchObject({
      captureBeyondViewport: false,
      clip: { x: 1, scale: 1 },
    })
    // An element without width has nothing to photograph, and is answered like a missing one, with
    // the selector untrimmed in the message.
    page.run = () => ({ x: 1, y: 2, width: 0, height: 4 })
    expect(await agent.captureTabScreenshot('', '', options)).toEqual({
      success: false,
      error: 'Element not found:  b',
    })
  })
})

it('gives up a page that answers nothing any more', async () => {
  const { agent, page } = await withPage()
  page.run = page.debugger.answer = () => new Promise(() => {})
  // Faked after the page is open, so that opening does not depend on a clock that stands still.
  // Both calls start before the time moves, so one advance reaches both limits.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const answers = Promise.all([agent.evaluateInTab('', '', 'wait()'), agent.captureTabScreenshot('', '')])
  await vi.advanceTimersByTimeAsync(30_000)
  vi.useRealTimers()
  const failure = { success: false, error: expect.stringContaining('30 seconds') }
  expect(await answers).toMatchObject([failure, failure])
})
