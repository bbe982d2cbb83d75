/*
 * Checks references to browser tabs on their way through mention tokens, labels, the agent's
 * context and drag data. The desktop bridge is a stubbed global that is removed after each test,
 * and a small object backed by a map plays the part of the drag's data transfer.
 */
import { afterEach, expect, it, vi } from 'vitest'

import {
  browserTabLabel,
  browserTabMentionToken,
  collectBrowserTabRefs,
  parseBrowserTabRef,
  parseChromeTabRef,
  readBrowserTabDrag,
  syncBrowserAgentContext,
  writeBrowserTabDrag,
} from './browser-tabs'

/**
 * The ">" in the title and the ":" in the address would break a token or its split at colons if
 * they were not encoded.
 */
const page = { url: 'https://x.example/a?b=1', title: 'A > B' }
const encoded = encodeURIComponent(JSON.stringify(page))
const nothing = { url: '', title: '' }

afterEach(() => vi.unstubAllGlobals())

// A payload that can't be read leaves the ids standing with an empty page. An empty id before or
// after the only colon makes the whole value no reference.
it.each([
  [`t1:${encoded}`, { tabId: 't1', ...page }],
  [`p1:t1:${encoded}`, { profileId: 'p1', tabId: 't1', ...page }],
  ['p1:t1:%7Bbroken', { profileId: 'p1', tabId: 't1', ...nothing }],
  ['p1:t1', { profileId: 'p1', tabId: 't1', ...nothing }],
  ['t1', { tabId: 't1', ...nothing }],
  [
    encodeURIComponent(JSON.stringify({ ...page, tabId: 't1', profileId: 'p1' })),
    { profileId: 'p1', tabId: 't1', ...page },
  ],
  ['', null],
  [':t1', null],
  ['t1:', null],
])('reads the tab reference %s', (value, tab) => {
  expect(parseBrowserTabRef(value)).toEqual(tab)
})

it('writes a reference that reads back, whatever the title holds', () => {
  const tab = { tabId: 't1', ...page, favicon: null }
  // A null favicon survives the round trip, since only an undefined one is left out. The token
  // with empty ids yields no tab.
  expect(collectBrowserTabRefs(`See ${browserTabMentionToken(tab)} and <<browser_tab::>>`)).toEqual([tab])
  expect(parseChromeTabRef(`7:${encoded}`)).toEqual({ tabId: '7', ...page })
  // A Chrome reference has no profile, so what follows the colon is never taken for a tab id, even
  // when it is broken.
  expect(parseChromeTabRef('7:{')).toEqual({ tabId: '7', ...nothing })
})

// 40 characters stay whole; 41 are cut to 37 and an ellipsis. "about:blank" has no host name, so
// its address is shown.
it.each([
  [{ url: '', title: 'a'.repeat(40) }, 'a'.repeat(40)],
  [{ url: '', title: 'a'.repeat(41) }, `${'a'.repeat(37)}…`],
  [{ url: page.url, title: ' ' }, 'x.example'],
  [{ url: 'about:blank', title: '' }, 'about:blank'],
  [{ url: 'not an address', title: '' }, 'not an address'],
])('labels a tab %#', (tab, label) => {
  expect(browserTabLabel(tab)).toBe(label)
})

it('points the agent at the tab that was mentioned last', () => {
  const setAgentContext = vi.fn(() => Promise.resolve())
  // Without a bridge this must do nothing, and not throw.
  syncBrowserAgentContext('<<browser_tab:t1>>')
  vi.stubGlobal('desktopBridge', { browser: { setAgentContext } })
  syncBrowserAgentContext('no tab')
  syncBrowserAgentContext('<<browser_tab:t1>> <<browser_tab:p1:t2>>')
  expect(setAgentContext.mock.calls).toEqual([[{ defaultTabId: 't2', defaultProfileId: 'p1' }]])
})

it('carries a dragged tab, and reads nothing else as one', () => {
  const data = new Map<string, string>()
  const transfer = {
    effectAllowed: 'none' as DataTransfer['effectAllowed'],
    setData: (type: string, text: string) => void data.set(type, text),
    getData: (type: string) => data.get(type) ?? '',
  }
  expect(readBrowserTabDrag(transfer)).toBeNull()
  writeBrowserTabDrag(transfer, { tabId: 't1', ...page })
  expect(readBrowserTabDrag(transfer)).toEqual({ tabId: 't1', ...page, favicon: null })
  expect([transfer.effectAllowed, data.get('text/plain')]).toEqual(['copy', `${page.title}\n${page.url}`])
  // A record without an address is refused, even though it names a tab.
  data.set('application/x-orvel-browser-tab', '{"tabId":"t1"}')
  expect(readBrowserTabDrag(transfer)).toBeNull()
})
