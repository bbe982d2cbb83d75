/*
 * Runs the screen-share handler against a test host: a frame asks the session for a screen, the
 * page is offered the sources, and its answer decides what is shared. One helper builds a host
 * with two sources and a window whose main frame does the asking. The cases cover who may answer,
 * what ends in null, and on which systems the system's own picker is requested.
 */
import { expect, test, vi } from 'vitest'

import { TestFrame, TestImage } from '../runtime/testing'
import { installScreenShare } from './screen-share'
import { pageBridge, testHost, testWindow } from '../testing'

const screen = { id: 'screen:0', name: 'Screen 1', thumbnail: new TestImage('shot', false) }
/**
 * An empty image: the page must be offered null in place of a data URL.
 */
const editor = { id: 'window:7', name: 'Editor', thumbnail: new TestImage('', true) }

async function sharing() {
  const host = await testHost()
  installScreenShare(host)
  host.runtime.system.sources = [screen, editor]
  const window = testWindow(host)
  return { ...host, window, frame: window.page.mainFrame }
}

test.each([
  ['window:7', editor],
  ['window:8', null],
  [null, null],
])('the page that asked chooses %s', async (choice, shared) => {
  const { runtime, window, frame } = await sharing()
  const { screenShare } = pageBridge(window)
  const offered = vi.fn(() => screenShare.selectSource(choice))
  screenShare.onShowPicker(offered)

  // The shared source is the host's own object, found again by its id; "window:8" matches none, so
  // the answer is null.
  expect(await runtime.session.shareScreen(frame)).toBe(shared)
  expect(offered).toHaveBeenCalledExactlyOnceWith([
    { id: 'screen:0', name: 'Screen 1', thumbnailDataUrl: screen.thumbnail.toDataURL() },
    { id: 'window:7', name: 'Editor', thumbnailDataUrl: null },
  ])
})

test('no other frame may answer', async () => {
  const { runtime, window, frame } = await sharing()
  let answer: unknown = 'none yet'
  void runtime.session.shareScreen(frame).then((source) => (answer = source))
  // The host listens for the choice before it pushes the offer, so an answer sent from here on
  // can't be missed.
  await expect.poll(() => frame.received).toHaveLength(1)

  // Same page and same URL, but another frame object: the listener hangs on the frame that asked.
  new TestFrame(window.page, frame.url).notify('screenShare.selectSource', 'screen:0')
  await Promise.resolve()
  expect(answer).toBe('none yet')
  frame.notify('screenShare.selectSource', 'window:7')
  await expect.poll(() => answer).toBe(editor)
})

test('nothing is shared without a frame, without sources, or when the listing fails', async () => {
  const error = vi.spyOn(console, 'error').mockReturnValue()
  const { runtime, frame } = await sharing()
  expect(await runtime.session.shareScreen(null)).toBeNull()
  runtime.system.sources = []
  expect(await runtime.session.shareScreen(frame)).toBeNull()
  // No frame and no sources are ordinary outcomes and stay silent; a listing that throws is
  // logged.
  expect(error).not.toHaveBeenCalled()
  runtime.system.sources = new Error('no capture')
  expect(await runtime.session.shareScreen(frame)).toBeNull()
  expect(error).toHaveBeenCalledOnce()
})

// Only the major version counts: "15.1" is read as 15 and passes, "14.6.1" as 14 and doesn't.
test.each([
  ['darwin', '15.1', true],
  ['darwin', '14.6.1', false],
  ['darwin', '', false],
  ['win32', '15.0', false],
] as const)('the system picker on %s %s: %s', async (platform, systemVersion, used) => {
  const host = await testHost({ facts: { platform, systemVersion } })
  installScreenShare(host)
  expect(host.runtime.session.usesSystemPicker).toBe(used)
})
