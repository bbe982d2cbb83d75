/** Call windows and their mini window, with the pages' bridge in a real Chromium. */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'

import { sharedDesktop } from './kit/shared-desktop'

/**
 * Each page has its own `told`: the main window collects closed calls in it, the call window what
 * the mini window causes.
 */
declare global {
  interface Window {
    told: unknown[]
  }
}

const desktop = await sharedDesktop()

/** The page of the next window that opens, once it runs. */
async function nextPage(): Promise<Page> {
  const page = await desktop.context.waitForEvent('page')
  await page.waitForLoadState()
  return page
}

it('mirrors a call in the mini window while its own window is out of focus', async () => {
  // The call has to start from a focused application, since focus decides whether the mini window
  // shows.
  const isStarted = async () => (await desktop.look()).windows[0]?.isFocused
  await expect.poll(isStarted).toBe(true)

  // The wait begins before the call is opened, because an event that has already passed is not
  // seen. The promise is awaited afterwards.
  const callOpens = nextPage()
  await desktop.page.evaluate(() => {
    window.told = []
    desktopBridge?.onJamCallWindowClosed((...anchor) => window.told.push(anchor))
    return desktopBridge?.openJamCallWindow('topic', 't1')
  })
  const call = await callOpens
  const miniOpens = nextPage()
  // Listeners come before `jamMiniRegister`, so no early message is missed. The frame is pushed
  // before the mini window asks, which makes its snapshot prove that frames are kept for it.
  await call.evaluate(async () => {
    window.told = []
    desktopBridge?.onJamMiniVisibilityChanged((visible) => window.told.push(visible))
    desktopBridge?.onJamMiniSendReactionRequested((emoji) => window.told.push(emoji))
    await desktopBridge?.jamMiniRegister()
    desktopBridge?.jamMiniPushFrame('u1', Uint8Array.of(255, 216, 0))
  })
  const mini = await miniOpens
  const windows = async () => {
    // Relies on the order main window, call window, mini window.
    const [, callWindow, miniWindow] = (await desktop.look()).windows
    return { isCallFocused: callWindow?.isFocused, isMiniVisible: miniWindow?.isVisible }
  }
  await expect.poll(windows).toEqual({ isCallFocused: true, isMiniVisible: false })

  await desktop.act({ do: 'look away' })
  await expect.poll(windows).toEqual({ isCallFocused: false, isMiniVisible: true })
  const frame = await mini.evaluate(async () => {
    const snapshot = await desktopBridge?.jamMiniReady()
    desktopBridge?.jamMiniSendReaction('🎉')
    await desktopBridge?.jamMiniRestore()
    return [...(snapshot?.frames.u1 ?? [])]
  })
  expect(frame).toEqual([255, 216, 0])
  await expect.poll(windows).toEqual({ isCallFocused: true, isMiniVisible: false })
  // In order: shown on looking away, the reaction, hidden again on restoring.
  await expect.poll(() => call.evaluate(() => window.told)).toEqual([true, '🎉', false])

  await desktop.page.evaluate(() => desktopBridge?.closeJamCallWindow('topic', 't1'))
  // Just the main window remains, so closing the call also closes its mini window.
  await expect.poll(async () => (await desktop.look()).windows).toHaveLength(1)
  await expect.poll(() => desktop.page.evaluate(() => window.told)).toEqual([['topic', 't1']])
})
