/*
 * Measures what the agent's click tool adds to a raw click, in units of one protocol round trip. A
 * real Chromium page sits behind a hand-made browser object, and both ways of clicking reach that
 * same page: the tool through the agent service, the raw input straight through the automation
 * object. One unmeasured click comes first to prove that the button is hit.
 */
import { setTimeout as wait } from 'node:timers/promises'

import { AgentAutomation } from '@host/browser/agent-automation'
import { BrowserAgentService } from '@host/browser/agent/service'
import type { BrowserManager } from '@host/browser/browser-manager'
import { ChromiumGuestPage } from '@host/runtime/chromium/guests/guest-page'
import { GuestPermissions } from '@host/runtime/chromium/guests/guest-permissions'

import { openBarePage } from './bare-chromium'
import { medianRatioOf } from './ratio'

/**
 * The button is fixed at 100, 100, so the raw click at 110, 110 lands on it however far the tall
 * page is scrolled.
 */
const site = `<script>clicks = 0</script>
<body style="margin: 0; height: 9000px">${'<p>Some words</p>'.repeat(500)}
<button onclick="document.title = ++clicks" style="position: fixed; left: 100px; top: 100px">Buy</button>`

/** Pauses that every click makes: for what moves before it, and for what it sets off. */
const PAUSES_MS = [30, 40] as const

/** What an agent's click takes longer than its bare input, by a bare round trip of the debugging protocol. */
export async function agentClickRatio(): Promise<number> {
  const bare = await openBarePage(`data:text/html,${encodeURIComponent(site)}`)
  const page = new ChromiumGuestPage(-1, {
    binding: 'bench',
    open: async () => bare.attachment,
    showTools: () => Promise.reject(new Error('There are none.')),
    permissions: new GuestPermissions(),
    isDark: () => false,
    closed: () => {},
  })
  await page.attach(bare.attachment)
  const { agent, service } = browserWith(page)
  const clicks = async () => Number(await page.executeJavaScript('clicks'))

  const call = async (tool: string, args: object) => {
    // The service reports failure in its result; unless it is thrown here, a failed click would be
    // timed as a quick one.
    const { isError, content } = await service.callTool(tool, args)
    if (isError) throw new Error(JSON.stringify(content))
  }
  const click = () => call('click_element', { selector: 'button' })
  const input = async () => {
    await wait(PAUSES_MS[0])
    agent.sendTrustedClick('profile', 'tab', 110, 110)
    await wait(PAUSES_MS[1])
  }
  const timeOf = async (work: () => Promise<unknown>) => {
    const begun = performance.now()
    await work()
    return performance.now() - begun
  }
  try {
    await call('wait', { text: 'Buy' })
    await click()
    if ((await clicks()) !== 1) throw new Error('The click has missed.')
    // Both times hold the same 70 ms of pauses, which the subtraction drops: 76 ms for the tool
    // and 72 ms for the input leave 4 ms, or 8 round trips of 0.5 ms.
    return await medianRatioOf(
      async () => (await timeOf(click)) - (await timeOf(input)),
      () => timeOf(() => bare.page.send('Runtime.evaluate', { expression: '0' })),
      45,
    )
  } finally {
    await bare.close()
  }
}

/** The browser as the tools find it, with the page in its only tab. */
function browserWith(page: ChromiumGuestPage) {
  const state = { id: 'tab', url: 'https://shop.example', title: 'Shop', isLoading: false, isActive: true }
  const tab = { view: { page }, state }
  // The cast hides what is absent: a tool that needs another member of the manager fails only at
  // run time.
  const browser = {
    profiles: {
      activeProfileId: 'profile',
      resolveProfileId: () => 'profile',
      ensureDefaultProfile: () => ({ success: true, profileId: 'profile' }),
      get: () => ({ record: { id: 'profile' }, tabs: new Map([['tab', tab]]) }),
    },
    tabs: { getTab: () => tab, getTabPageState: () => ({ success: true, ...state }) },
    requestOpenPanel: () => {},
  } as unknown as BrowserManager
  const agent = new AgentAutomation(browser)
  // The automation is built from the browser and the browser has to hold it, so it is added before
  // the service is made.
  Object.assign(browser, { agent })
  return { agent, service: new BrowserAgentService(browser) }
}
