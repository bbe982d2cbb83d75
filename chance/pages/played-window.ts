/** A window whose time and whose line to the service are played. */
import type { Page, Request } from 'playwright-core'
import { vi } from 'vitest'
import { PATIENCE_MS } from '../../e2e/kit/patience'
import type { WebApp } from '../../e2e/kit/web-app'

/** Ahead of the machine's, in milliseconds. */
const clock = { ahead: 0 }
export const playedNow = () => new Date(Date.now() + clock.ahead)

/** What differs rightly: how long ago something was, where a window has been, and what it found as news. */
const OWN = [
  /^ *- (time|\/url): .*\n/gm,
  /^ *- separator "New messages": New\n/gm,
  / Last activity \S+ ago/g,
  /\b\d+[smhd] ago\b/g,
  / \[(active|disabled)\]/g,
]

export const LINES = ['good', 'slow', 'silent', 'gone'] as const
type Line = (typeof LINES)[number]
const isHeard = (line: Line) => line === 'good' || line === 'slow'

export class PlayedWindow {
  private line: Line = 'good'
  private lost: RegExp | null = null
  private readonly unanswered = new Set<Request>()

  private constructor(
    readonly page: Page,
    private readonly app: WebApp,
  ) {}

  static async open(page: Page, app: WebApp, path: string): Promise<PlayedWindow> {
    const window = new PlayedWindow(page, app)
    await window.follow()
    await page.goto(path)
    return window
  }

  private async follow(): Promise<void> {
    const { page, unanswered } = this
    page.on('request', (request) => unanswered.add(request))
    page.on('requestfinished', (request) => unanswered.delete(request))
    page.on('requestfailed', (request) => unanswered.delete(request))
    await page.clock.install({ time: playedNow() })
    await page.route('**/*', async (route) => {
      const isLost = this.lost?.test(route.request().url()) ?? false
      if (isLost) this.lost = null
      if (isLost || this.line === 'gone') return route.abort()
      if (this.line === 'slow') await new Promise((resolve) => setTimeout(resolve, 300))
      return route.continue()
    })
  }

  async setLine(line: Line): Promise<void> {
    const before = this.line
    this.line = line
    if (isHeard(line) !== isHeard(before)) await this.app.pull('drop-sockets', { silent: !isHeard(line) })
  }

  /** The next request for something like this fails, and no other. */
  loseNext(what: RegExp | null): void {
    this.lost = what
  }

  /** As a link does, which loads nothing anew. */
  goTo(path: string): Promise<void> {
    return this.page.evaluate((to) => {
      history.pushState({}, '', to)
      dispatchEvent(new PopStateEvent('popstate'))
    }, path)
  }

  /** The user has looked at something else for that long. */
  async comeBackAfter(seconds: number): Promise<void> {
    await letTimePass([this], seconds)
    await this.page.evaluate(() => dispatchEvent(new Event('focus')))
  }

  async answered(): Promise<void> {
    await vi.waitUntil(() => this.unanswered.size === 0, PATIENCE_MS)
  }

  path = (): string => new URL(this.page.url()).pathname

  async content(): Promise<string> {
    const outline = await this.page.locator('#root').ariaSnapshot()
    return OWN.reduce((text, own) => text.replaceAll(own, ''), outline)
  }
}

/** Time stands still for whoever waits for an answer: none comes late because a machine is slow. */
export async function letTimePass(windows: PlayedWindow[], seconds: number): Promise<void> {
  for (const window of windows) await window.answered()
  clock.ahead += seconds * 1000
  await Promise.all(windows.map(({ page }) => page.clock.fastForward(seconds * 1000)))
}
