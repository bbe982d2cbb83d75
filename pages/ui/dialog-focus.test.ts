// @vitest-environment happy-dom
import { renderHook } from '@testing-library/react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { usePageFocus } from './dialog-focus'

test.each([
  ['in a browser', undefined, '/dms/d?messageId=m'],
  ['on the desktop, where the fragment holds the route', {}, '#/dms/d?messageId=m'],
])('a page that was chosen in a menu has the focus then, %s', (_place, bridge, page) => {
  vi.stubGlobal('desktopBridge', bridge)
  onTestFinished(() => void vi.unstubAllGlobals())
  const { result } = renderHook(usePageFocus)
  const isLeftToPage = () => {
    const event = new Event('close', { cancelable: true })
    result.current.onCloseAutoFocus(event)
    return event.defaultPrevented
  }
  result.current.ref(document.createElement('div'))
  expect(isLeftToPage()).toBe(false)
  history.pushState(null, '', page)
  expect(isLeftToPage()).toBe(true)
})
