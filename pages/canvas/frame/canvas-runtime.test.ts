// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { CANVAS_PROTOCOL, type CanvasBootRecord } from '../protocol/canvas-protocol'
import { start } from './canvas-runtime'

// A canvas has these for itself.
beforeEach(() => {
  vi.stubGlobal('Date', class extends Date {})
  vi.stubGlobal('Intl', { DateTimeFormat: Intl.DateTimeFormat })
})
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
  timeZone: 'Asia/Tokyo',
}

it('tells of what went wrong, and not of what only looks so', () => {
  const told: string[] = []
  const postMessage = ({ method, params }: { method: string; params?: { message: string } }) =>
    told.push(params?.message ?? method)
  vi.stubGlobal('parent', { postMessage })
  start({ boot, libraries: {}, script: '', styles: '' })
  const fail = (message: string) => dispatchEvent(new ErrorEvent('error', { message }))
  const submit = (form: string) => {
    document.body.innerHTML = form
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

it.each([
  ["new Date('2027-01-01T20:30Z').toLocaleTimeString('en-GB')", '05:30:00'],
  ["new Date('2027-01-01T20:30Z').toLocaleDateString('en-GB')", '02/01/2027'],
  ["new Date('2027-01-01T20:30Z').toLocaleString('en-GB', { timeZone: 'UTC' })", '01/01/2027, 20:30:00'],
  ["new Intl.DateTimeFormat('en-GB', { timeStyle: 'short' }).format(new Date('2027-01-01T20:30Z'))", '05:30'],
  ['Intl.DateTimeFormat().resolvedOptions().timeZone', 'Asia/Tokyo'],
])("reads times in the zone of the user's account: %s", (code, text) => {
  vi.stubGlobal('parent', { postMessage() {} })
  start({ boot, libraries: {}, script: `document.title = ${code}`, styles: '' })
  expect(document.title).toBe(text)
})
