/**
 * Where the active tab shows in the main window. A guest view always paints above the pages, so they keep a
 * slot free for it, and have it taken away while something of theirs must be seen there.
 */
import { setTimeout as wait } from 'node:timers/promises'

import type { OperationResult } from '../bridge'
import { failure } from '../failure'
import type { Rectangle } from '../runtime/runtime'
import type { BrowserManager } from './browser-manager'
import type { BrowserLiveTab } from './types'

const FREEZE_MAX_SIDE = 1920
const FREEZE_QUALITY = 72
/** A page that hangs gives no picture, and must not cover what the user has opened. */
const FREEZE_LIMIT_MS = 1_500
const NOWHERE: Rectangle = { x: 0, y: 0, width: 0, height: 0 }

export class Viewport {
  /** In the layout pixels of the main window's page. */
  bounds = NOWHERE
  /** How many overlays of the pages keep the view away. */
  overlaySuppressCount = 0
  #suppressions: Promise<unknown> = Promise.resolve()

  constructor(private readonly browser: BrowserManager) {}

  get hasRoom(): boolean {
    return this.bounds.width >= 2 && this.bounds.height >= 2
  }

  setViewportBounds({ x, y, width, height }: Rectangle): { success: true } {
    this.bounds = {
      x: whole(x),
      y: whole(y),
      width: Math.max(0, whole(width)),
      height: Math.max(0, whole(height)),
    }
    this.applyVisibility()
    return { success: true }
  }

  /** Without bounds nothing shows the view again before the panel has said where it is. */
  hideViewport(profileId?: string): { success: true } {
    const { profiles } = this.browser
    const wanted = profileId?.trim()
    const target = wanted || profiles.activeProfileId
    const profile = profiles.get(target)
    if (profile) profile.viewportVisible = false
    if (target) this.detachAllViews(target)
    if (!wanted || wanted === profiles.activeProfileId) this.bounds = NOWHERE
    return { success: true }
  }

  showViewport(): { success: true } {
    const { active } = this.browser.profiles
    if (this.overlaySuppressCount === 0 && active) {
      active.viewportVisible = true
      this.applyVisibility()
    }
    return { success: true }
  }

  /** Brings every view of the active profile to where it belongs now. */
  applyVisibility(): void {
    const { active } = this.browser.profiles
    if (!this.browser.getMainWindow() || !active) return
    const isShown = active.viewportVisible && this.hasRoom && this.overlaySuppressCount === 0
    for (const tab of active.tabs.values()) {
      if (isShown && tab.state.isActive) this.#place(tab)
      else this.detachView(tab)
    }
  }

  #place({ view }: BrowserLiveTab) {
    const contentView = this.browser.getMainWindow()?.contentView
    if (!contentView) return
    try {
      if (!contentView.children.includes(view)) contentView.addChildView(view)
    } catch (error) {
      console.error('[browser] attachView failed', error)
    }
    view.setBounds({ ...this.bounds })
    view.setVisible(true)
  }

  detachView({ view }: BrowserLiveTab): void {
    try {
      view.setVisible(false)
      const contentView = this.browser.getMainWindow()?.contentView
      if (contentView?.children.includes(view)) contentView.removeChildView(view)
    } catch {
      // The view has gone already.
    }
  }

  detachAllViews(profileId: string): void {
    for (const tab of this.browser.profiles.get(profileId)?.tabs.values() ?? []) this.detachView(tab)
  }

  destroyTabView(tab: BrowserLiveTab): void {
    this.detachView(tab)
    try {
      if (!tab.view.page.isDestroyed()) tab.view.page.close()
    } catch {
      // The page has gone already.
    }
  }

  /** A page that is loaded anew has no panel yet, and none of the overlays for which the last one held the view. */
  onPageReplaced(): void {
    this.onMainWindowGone()
    this.bounds = NOWHERE
    this.overlaySuppressCount = 0
  }

  onMainWindowGone(): void {
    for (const [id, profile] of this.browser.profiles.byId) {
      this.detachAllViews(id)
      profile.viewportVisible = false
    }
  }

  /** A still picture of the view, for the pages to show in its place. */
  async captureViewportFreeze(profileId?: string): Promise<OperationResult<{ dataUrl: string }>> {
    const { profiles } = this.browser
    const target = profileId?.trim() || profiles.activeProfileId
    if (!target) return failure('No active browser profile')
    const profile = profiles.get(target)
    if (!profile) return failure('Browser profile is not open')
    if (!profile.viewportVisible) return failure('Viewport not visible (already suppressed or hidden)')
    if (!this.hasRoom) return failure('Viewport has no size')
    const tabs = [...profile.tabs.values()]
    const tab = tabs.find(({ state }) => state.isActive) ?? tabs[0]
    if (!tab) return failure('No active tab')
    const { page } = tab.view
    if (page.isDestroyed()) return failure('The page of the tab is gone')
    try {
      this.#place(tab) // only what is shown has a picture
      const picture = await page.capturePage({ maxSide: FREEZE_MAX_SIDE, quality: FREEZE_QUALITY })
      const data = picture ? Buffer.from(picture).toString('base64') : await this.#captureSurface(tab)
      if (data === null) return failure('The page gave no picture')
      return data
        ? { success: true, dataUrl: `data:image/jpeg;base64,${data}` }
        : failure('JPEG encode failed')
    } catch (error) {
      console.error('[browser] captureViewportFreeze failed', error)
      return failure((error as Error).message || 'Freeze capture failed')
    }
  }

  async #captureSurface({ view }: BrowserLiveTab): Promise<string | null> {
    const options = { format: 'jpeg', quality: FREEZE_QUALITY, fromSurface: true }
    try {
      const answer = await this.browser.agent.cdpSend(view.page, 'Page.captureScreenshot', options)
      return (answer as { data?: string }).data || null
    } catch (error) {
      console.error('[browser] captureViewportFreeze CDP fallback failed', error)
      return null
    }
  }

  /**
   * One after the other, in the order of arrival: nothing can take the view away while the first suppression
   * still takes its picture.
   */
  setOverlaySuppressed(
    suppressed: boolean,
  ): Promise<{ success: true; count: number; freezeDataUrl?: string }> {
    const step = this.#suppressions.then(() => (suppressed ? this.#suppress() : this.#release()))
    this.#suppressions = step.catch(() => {}) // a step that fails holds up no other
    return step
  }

  async #suppress() {
    if (this.overlaySuppressCount > 0) return { success: true, count: ++this.overlaySuppressCount } as const
    const freeze = await Promise.race([
      this.captureViewportFreeze(),
      wait(FREEZE_LIMIT_MS, failure('The page gave no picture in time'), { ref: false }),
    ])
    this.overlaySuppressCount = 1
    const { activeProfileId } = this.browser.profiles
    if (activeProfileId) this.detachAllViews(activeProfileId)
    return { success: true, count: 1, ...(freeze.success && { freezeDataUrl: freeze.dataUrl }) } as const
  }

  #release() {
    this.overlaySuppressCount = Math.max(0, this.overlaySuppressCount - 1)
    if (this.overlaySuppressCount === 0) this.applyVisibility()
    return { success: true, count: this.overlaySuppressCount } as const
  }
}

const whole = (length: number) => Math.round(length) || 0
