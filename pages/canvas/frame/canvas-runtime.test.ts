// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest'
import { CANVAS_PROTOCOL, type CanvasBootRecord } from '../protocol/canvas-protocol'
import { start } from './canvas-runtime'

afterEach(() => vi.unstubAllGlobals())

const boot: CanvasBootRecord = {
  protocol: CANVAS_PROTOCOL,
  user: { id: '', name: '' },
  artifact: { id: 'c', name: 'Sales', version: 1 },
  theme: 'light',
  tokens: {},
  capabilities: [],
  storage: { personal: false, shared: false },
  stamp: false,
}

it('tells of what went wrong, and not of what only looks so', () => {
  const told: string[] = []
  // An error is noted by its message, any other report by its method, so one list shows both in
  // order.
  const postMessage = ({ method, params }: { method: string; params?: { message: string } }) =>
    told.push(params?.message ?? method)
  // This has to come before start, which takes hold of the parent once, when it connects.
  vi.stubGlobal('parent', { postMessage })
  // An empty script exports no component, so nothing is drawn and React isn't needed: the
  // libraries can stay empty.
  start({ boot, libraries: {}, script: '', styles: '' })
  const fail = (message: string) => dispatchEvent(new ErrorEvent('error', { message }))
  const submit = (form: string) => {
    document.body.innerHTML = form
    // dispatchEvent returns false when a listener has prevented the default. True therefore means
    // that the form may go on, as one that only closes its dialog does.
    return document.forms[0]!.dispatchEvent(new SubmitEvent('submit', { bubbles: true, cancelable: true }))
  }

  fail('ResizeObserver loop completed with undelivered notifications.')
  fail('Out of data')
  expect(submit('<dialog open><form method="dialog"><button>Close</button></form></dialog>')).toBe(true)
  expect(submit('<form action="https://elsewhere.example"></form>')).toBe(false)
  expect(told).toEqual([
    'ui/notifications/initialized',
    'Out of data',
    'orvel/notifications/navigation-stopped',
  ])
})
