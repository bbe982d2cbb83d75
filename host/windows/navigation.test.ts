/*
 * Checks where pages may go and what may open as a window, with a packaged host made anew for each
 * case. Navigation is played on a test page and judged by the address it ends on and the addresses
 * handed to the system browser.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'

import { attachWindowOpenHandler, guardRendererNavigation, isJamPopupUrl } from './navigation'
import { type TestHost, testHost, testWindow } from '../testing'

vi.spyOn(console, 'warn').mockReturnValue()
const home = 'orvel://localhost/index.html'
let host: TestHost
beforeEach(async () => {
  host = await testHost({ facts: { isPackaged: true } })
})

describe('navigation', () => {
  // A blocked link opens outside only when it is HTTP or HTTPS, and a blocked redirect never does.
  // The last row starts on a foreign page, which the guard leaves alone.
  test.each([
    // from, to, how, where the page ends, what the system browser opens
    [home, `${home}#/flows`, 'will-navigate', `${home}#/flows`, []],
    [home, 'https://outside.example/a', 'will-navigate', home, ['https://outside.example/a']],
    [home, 'https://outside.example/a', 'will-redirect', home, []],
    [home, 'file:///etc/passwd', 'will-navigate', home, []],
    ['https://a.example/', 'https://b.example/', 'will-navigate', 'https://b.example/', []],
  ] as const)('from %s to %s by %s', (from, to, how, end, opened) => {
    const { page } = testWindow(host)
    page.mainFrame.url = from
    guardRendererNavigation(host, page)
    page.navigate(to, how)
    expect(page.getURL()).toBe(end)
    expect(host.runtime.system.openedUrls).toEqual(opened)
  })
})

describe('new windows', () => {
  // The route is looked for in the hash and then in the path. A query after the token still
  // matches, as that segment takes anything but a slash, while an empty id does not. Scheme and
  // host must both equal the opener's.
  test.each([
    [`${home}#/jam/topics/t1/call`, true],
    ['orvel://localhost/jam/dms/d1/', true],
    [`${home}#/j/token?company=c1`, true],
    [`${home}#/jam/topics/t1/call/more`, false],
    [`${home}#/jam/topics//call`, false],
    ['orvel://elsewhere/jam/dms/d1', false],
    ['https://localhost/jam/dms/d1', false],
    ['nonsense', false],
  ])('%s is a call: %s', (url, isCall) => {
    expect(isJamPopupUrl(url, home)).toBe(isCall)
  })

  test('a call opens as a window with the same rule, everything else leaves or is refused', () => {
    const { page } = testWindow(host)
    attachWindowOpenHandler(host, page)

    const call = page.open(`${home}#/jam/topics/t1/call`)
    expect(call?.visible).toBe(false)
    call?.emit('ready-to-show')
    expect(call?.visible).toBe(true)

    // The child window got the same handler when it was created, so its links leave for the system
    // browser too.
    expect(call?.page.open('https://outside.example/')).toBeNull()
    expect(page.open(`${home}#/flows`)).toBeNull()
    expect(page.open('mailto:a@outside.example')).toBeNull()
    // The two refused addresses are missing here, since neither has an HTTP or HTTPS scheme.
    expect(host.runtime.system.openedUrls).toEqual(['https://outside.example/'])
  })
})
