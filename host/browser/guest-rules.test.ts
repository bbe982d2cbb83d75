/** What guest pages may use, what they download, and the menus over them. */
import { describe, expect, it, vi } from 'vitest'

import type { BrowserPermissionDecision, BrowserPermissionKey } from '../bridge'
import type { MenuItem } from '../runtime/runtime'
import { findMenuItem } from '../runtime/testing'
import { TestDownload } from '../runtime/testing-guests'
import { buildMediaPromptCopy } from './permission-rules'
import { openBrowser } from './testing'

describe('a site that asks', () => {
  // Opens one profile with one view and works on that view's partition directly, as a page's
  // requests would. The partition is fixed here, so check and ask still go to it after the profile
  // has been deleted.
  async function site(options?: Parameters<typeof openBrowser>[0]) {
    const { host, browser, bridge, open } = await openBrowser(options)
    const { profileId, view } = await open()
    const partition = host.runtime.guests.partition(view.partition)
    return {
      system: host.runtime.system,
      browser,
      profileId,
      check: (permission: string) => partition.check(permission),
      ask: (permission: string, ...mediaTypes: string[]) =>
        partition.ask({ permission, requestingOrigin: 'https://a.example', mediaTypes }),
      decide: (key: BrowserPermissionKey, decision: BrowserPermissionDecision) =>
        bridge.setPermission({ profileId, key, decision }),
    }
  }

  // The columns are the permission, the user's decision, what the synchronous check answers and
  // what the request answers. The last two rows show permissions on which the decision has no
  // effect: the sanitized clipboard write is granted in spite of 'deny', and clipboard reading is
  // refused in spite of 'allow'.
  it.each([
    ['fullscreen', 'ask', true, true],
    ['pointerLock', 'ask', true, true],
    ['pointerLock', 'deny', false, false],
    ['notifications', 'ask', false, false],
    ['geolocation', 'ask', false, false],
    ['geolocation', 'allow', true, true],
    ['midiSysex', 'ask', false, false],
    ['openExternal', 'ask', false, false],
    ['clipboard-sanitized-write', 'deny', true, true],
    ['clipboard-read', 'allow', false, false],
  ] as const)('for %s, with the decision to %s', async (permission, decision, isOffered, isGranted) => {
    const { check, ask, decide, system } = await site()
    await decide(permission as BrowserPermissionKey, decision)
    expect([check(permission), await ask(permission)]).toEqual([isOffered, isGranted])
    // None of these permissions may bring up a question; under 'ask' they are settled without the
    // user.
    expect(system.messageBoxes).toEqual([])
  })

  it('gets little before the user has decided', async () => {
    const { check } = await site()
    const permissions = ['media', 'notifications', 'geolocation', 'midiSysex', 'pointerLock', 'fullscreen']
    // 'media' passes the check although nothing is granted yet: the request itself is what puts
    // the question to the user.
    expect(permissions.filter(check)).toEqual(['media', 'pointerLock', 'fullscreen'])
  })

  it('for a camera has the user asked each time, with the view out of the way', async () => {
    const { browser, ask, decide, system } = await site()
    // The answer is the number of boxes shown before this one: the first gets 0, which is Allow,
    // and the second gets 1, which is Deny. Hence true and then false below. The count of 1 proves
    // that the view is hidden while the box is up.
    system.showMessageBox = async (options) => {
      expect(browser.viewport.overlaySuppressCount).toBe(1)
      system.messageBoxes.push(options)
      return { response: system.messageBoxes.length - 1 }
    }
    expect([await ask('media', 'video'), await ask('media', 'video')]).toEqual([true, false])
    expect(system.messageBoxes[0]).toMatchObject({
      message: 'Allow camera?',
      detail: expect.stringMatching(/^a\.example wants to use your camera\./),
      buttons: ['Allow', 'Deny'],
      cancelId: 1,
    })
    // Back to zero after an Allow and a Deny alike; a count left over would keep the view hidden.
    expect(browser.viewport.overlaySuppressCount).toBe(0)
    await decide('media', 'deny')
    // The standing decision refuses without a box, so the number stays at the two from before.
    expect([await ask('media'), system.messageBoxes.length]).toEqual([false, 2])
  })

  it('gets nothing by an answer that comes when another account is shown', async () => {
    const { browser, ask, system, profileId } = await site()
    browser.showAccount('yara') // whose it becomes
    browser.openProfile(profileId)
    // The account changes while the box is still open, and only then does Allow come back. The
    // request must look at the account again after the answer, not just before the question.
    system.showMessageBox = async () => {
      browser.showAccount('mina')
      return { response: 0 }
    }
    expect(await ask('media', 'video')).toBe(false)
    // Deletes the profile that the partition belonged to, so the last request comes from a
    // partition without a profile. It must not fall back on the active profile, which is allowed
    // media just below.
    await browser.forgetAccount('yara')
    browser.openProfile((browser.profiles.ensureDefaultProfile() as { profileId: string }).profileId)
    // The id is set by now, because openProfile makes a profile of the shown account the active
    // one.
    browser.permissions.setPermission(browser.profiles.activeProfileId!, 'media', 'allow')
    expect(await ask('media', 'video'), 'by what the other one allows her own sites').toBe(false)
  })

  it('on macOS needs the system’s consent too', async () => {
    const { ask, decide, system } = await site({ platform: 'darwin' })
    await decide('media', 'allow')
    // The user's decision is 'allow' for both, so the system alone makes the difference: a
    // restricted camera is refused without asking, while an undetermined microphone leads to the
    // system's own question. That is why only the microphone stands in mediaAsked.
    system.mediaAccess = { camera: 'restricted', microphone: 'not-determined' }
    expect([await ask('media', 'video'), await ask('media', 'audio')]).toEqual([false, true])
    expect(system.mediaAsked).toEqual(['microphone'])
  })

  // The columns are the origin, the media types, the label and the name of the site. The port
  // stays in the name, an empty origin becomes "this site", and text that is no URL is shown as it
  // is. A media type that is neither audio nor video is named as both devices.
  it.each([
    ['https://a.example:8080', ['audio', 'video'], 'camera and microphone', 'a.example:8080'],
    ['', ['audio'], 'microphone', 'this site'],
    ['no origin', ['speaker'], 'camera and microphone', 'no origin'],
  ])('from "%s" is named in the question', (origin, mediaTypes, label, host) => {
    const { title, message } = buildMediaPromptCopy(origin, mediaTypes)
    // Both sides are cut at their first full stop, so the wording after it isn't held by this
    // test.
    expect([title, message.split('.')[0]]).toEqual([
      `Allow ${label}?`,
      `${host} wants to use your ${label}`.split('.')[0],
    ])
  })
})

it('downloads are followed to their end, and cleared after it', async () => {
  const { host, bridge, open, pushes } = await openBrowser()
  const { profileId, view } = await open()
  const partition = host.runtime.guests.partition(view.partition)
  // Gives the downloads the start times 1, 2 and 3. With the real clock they could share a
  // millisecond, and the order of the list would no longer be certain.
  const clock = vi.spyOn(Date, 'now')
  let now = 0
  const begin = (url: string) => {
    clock.mockReturnValue(++now)
    const item = new TestDownload(url)
    partition.emit('will-download', item)
    return item
  }
  // The empty path stays an empty URL, as the && stops there, which leads to the name 'download'.
  // The other two are named by the last non-empty piece of their URL, with the query still on it.
  const [first, second, third] = ['a/report.pdf?v=1', 'b/', ''].map((path) =>
    begin(path && `https://a.example/${path}`),
  )
  const listed = await bridge.listDownloads({})
  expect(listed.map(({ fileName }) => fileName)).toEqual(['download', 'b', 'report.pdf?v=1'])
  // The list has the newest first, so index 2 is the first download and index 0 the third.
  const downloadId = listed[2]!.id
  expect(await bridge.showDownloadInFolder({ downloadId })).toMatchObject({ error: 'File not available yet' })
  // Takes away what was pushed so far, since the array compared below must match in length too.
  pushes()
  // Changing the item alone tells nobody: the state takes over these values when the next event
  // fires.
  Object.assign(first!, { path: '/home/a.pdf', received: 5, total: 9 })
  first!.emit('updated', 'interrupted')
  first!.emit('done', 'completed')
  expect(pushes().map(([, event]) => event)).toMatchObject([
    { download: { state: 'interrupted', receivedBytes: 5, savePath: '/home/a.pdf' } },
    { download: { state: 'completed' } },
  ])
  await bridge.openDownload({ downloadId })
  expect(host.runtime.system.openedFiles).toEqual(['/home/a.pdf'])
  // Now there is one download of each ended kind: the first completed, the second interrupted and
  // the third cancelled. Clearing must remove all three and leave the running one.
  second!.emit('done', 'interrupted')
  await bridge.cancelDownload({ downloadId: listed[0]!.id })
  expect(third!.cancelled).toBe(true)
  begin('https://a.example/running')
  await bridge.clearCompletedDownloads({ profileId })
  expect(await bridge.listDownloads({ profileId })).toMatchObject([{ fileName: 'running' }])
  // A late event of a cleared download must not bring its entry back.
  third!.emit('done', 'cancelled')
  expect(await bridge.listDownloads({})).toHaveLength(1)
  // The spy is on the global Date, so the tests after this one would otherwise get a clock that
  // stands still.
  clock.mockRestore()
})

describe('the context menu', () => {
  // A click on the bare page. Each case lays only the fields that matter to it over this one.
  const nothing = {
    linkURL: '',
    srcURL: '',
    mediaType: 'none',
    selectionText: '',
    isEditable: false,
    x: 3,
    y: 4,
  }
  // Items with a role have no label and separators have only a type, so each is compared by the
  // first of the three that it has.
  const nameOf = ({ label, role, type }: MenuItem) => label ?? role ?? type
  const page = [
    'Back',
    'Forward',
    'Reload',
    'separator',
    'Save page as bookmark',
    'Pop out page',
    'Open in system browser',
    'separator',
    'Inspect element',
  ]
  // 39 characters, more than the 32 that a menu label shows, so the label is cut and gets an
  // ellipsis. The space put before it in the case below must be trimmed before the counting.
  const long = 'word '.repeat(8).trim()

  it.each([
    ['the page alone', {}, []],
    [
      'a long selection',
      { selectionText: ` ${long}` },
      ['copy', `Search Google for “${long.slice(0, 32)}…”`],
    ],
    [
      'a field with a selection',
      { selectionText: 'a', isEditable: true },
      ['undo', 'redo', 'separator', 'cut', 'copy', 'paste', 'selectAll'],
    ],
    [
      'an image',
      { srcURL: 'https://a.example/i.png', mediaType: 'image' },
      ['Open image in new tab', 'Copy image address'],
    ],
  ])('offers what suits %s', async (_, context, items) => {
    const { host, open } = await openBrowser()
    const { view } = await open()
    view.page.emit('context-menu', { ...nothing, ...context })
    const [menu] = host.runtime.system.popups
    // A group of items brings its own closing separator, so a click on the bare page must not
    // begin with one.
    expect(menu!.template.map(nameOf)).toEqual([
      ...items,
      ...(items.length > 0 ? ['separator'] : []),
      ...page,
    ])
    // The two items at the start of the page's group, Back and Forward: a page just opened has no
    // history in either direction.
    expect(menu!.template.slice(-page.length, -page.length + 2)).toMatchObject([
      { enabled: false },
      { enabled: false },
    ])
  })

  it('acts on links and on the page', async () => {
    const { host, browser, open } = await openBrowser()
    const { profileId, view } = await open()
    const { system, guests } = host.runtime
    view.page.emit('context-menu', { ...nothing, linkURL: 'mailto:ada@example.com' })
    // Looks up the newest popup at each call, so the same helper serves the second menu further
    // down.
    const choose = (label: string) => findMenuItem(system.popups.at(-1)!.template, label)!.click!()
    choose('Open link in system browser')
    choose('Open in system browser')
    // Both choices were made, yet neither the mailto link nor the page's own address was handed to
    // the system.
    expect(system.openedUrls).toEqual([])
    choose('Copy link address')
    expect(system.clipboard).toBe('mailto:ada@example.com')
    choose('Inspect element')
    expect([view.page.inspected, view.page.devToolsOpen]).toEqual([[{ x: 3, y: 4 }], true])
    view.page.emit('context-menu', { ...nothing, linkURL: 'https://a.example/' })
    choose('Open link in new window')
    // The link first becomes a tab beside the one already open, and the window is opened from that
    // tab: two tabs and one window.
    expect([browser.tabs.listTabs(profileId).length, guests.windows.length]).toEqual([2, 1])
  })
})

it('a menu of the pages answers the choice, also after its close', async () => {
  const { host, bridge } = await openBrowser()
  const items = [
    { id: 'a', label: 'A' },
    { type: 'separator' as const },
    { id: 'b', label: 'B', enabled: false },
  ]
  const chosen = bridge.popupMenu({ x: 1.5, y: 2, items })
  // The answer can't be awaited yet, as it comes only with a choice. This waits until the request
  // has crossed the bridge and the menu is up.
  await expect.poll(() => host.runtime.system.popups.length).toBe(1)
  const { template, options } = host.runtime.system.popups[0]!
  // The position 1.5 is rounded to 2. An item that doesn't say whether it is enabled counts as
  // enabled, and a separator carries no such field.
  expect([options.x, template.map(({ enabled }) => enabled)]).toEqual([2, [true, undefined, false]])
  // The close comes first and the click right after it, in the same turn. An answer of null given
  // at once on closing would win over the choice.
  options.onClosed?.()
  template[0]!.click!()
  expect(await chosen).toEqual({ action: 'a' })
})
