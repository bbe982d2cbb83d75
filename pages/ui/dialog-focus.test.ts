// @vitest-environment happy-dom
import { renderHook } from '@testing-library/react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { noteChooser, useDialogFocus, usePageFocus } from './dialog-focus'

test.each([
  ['in a browser', undefined, '/dms/d?messageId=m'],
  ['on the desktop, where the fragment holds the route', {}, '#/dms/d?messageId=m'],
])('a page that was chosen in a menu has the focus then, %s', (_place, bridge, page) => {
  vi.stubGlobal('desktopBridge', bridge)
  onTestFinished(() => void vi.unstubAllGlobals())
  const { result } = renderHook(usePageFocus)
  // A cancelled event means that the hook has taken the focus over from Radix; an untouched one
  // lets Radix give it back to the trigger.
  const isLeftToPage = () => {
    const event = new Event('close', { cancelable: true })
    result.current.onCloseAutoFocus(event)
    return event.defaultPrevented
  }
  // Attaching the content notes the page that is shown now, so this has to come before the route
  // changes.
  result.current.ref(document.createElement('div'))
  expect(isLeftToPage()).toBe(false)
  history.pushState(null, '', page)
  expect(isLeftToPage()).toBe(true)
})

test('what was chosen for a dialog gives the focus back to its list’s button, however late the list goes', () => {
  document.body.innerHTML = '<button>Secret</button><div role="listbox"><div tabindex="-1">New…</div></div>'
  const [button, list] = document.body.children as Iterable<Element> as [HTMLElement, HTMLElement]
  const { content } = renderHook(() => useDialogFocus()).result.current
  // Has to be noted before the dialog opens: the focus is in a listbox then, and the opener is
  // taken from this note.
  noteChooser(button)
  ;(list.firstElementChild as HTMLElement).focus()
  content.onOpenAutoFocus(new Event('open'))
  // Drops the focus to the body, the only state in which closing gives it back to the opener.
  list.remove()
  content.onCloseAutoFocus(new Event('close'))
  expect(document.activeElement).toBe(button)
})
