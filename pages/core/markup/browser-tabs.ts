/** References to open browser tabs: inside mention tokens, and as the data of a tab that is dragged. */
import { cutText } from '../cut-text'
import { desktopBridge } from '../desktop/bridge'
import { type JsonRecord, parseJsonRecord } from '../json-record'
import { encodeMarkupId } from './links'
import { tokenizeMentions } from './mentions'

export interface TabPage {
  url: string
  title: string
  favicon?: string | null
}

/**
 * Without `profileId` the reference names no profile, which the agent is told as null.
 */
export interface BrowserTabRef extends TabPage {
  tabId: string
  profileId?: string
}

type Tab = { tabId: string; url: string; title?: string; favicon?: string | null }

const text = (value: unknown): string => (typeof value === 'string' ? value : '')

/**
 * Null for a broken escape, broken JSON and any JSON value but an object, so callers have one case
 * to handle.
 */
const decodePayload = (encoded: string): JsonRecord | null => {
  try {
    return parseJsonRecord(decodeURIComponent(encoded))
  } catch {
    // A broken percent escape is no payload either.
    return null
  }
}

/**
 * Fills in empty texts for what is missing or of another kind. A null favicon is kept apart from
 * an absent one, so that a reference reads back as it was written.
 */
const pageOf = (payload: JsonRecord | null): TabPage => ({
  url: text(payload?.url),
  title: text(payload?.title),
  ...(typeof payload?.favicon === 'string' || payload?.favicon === null ? { favicon: payload.favicon } : {}),
})

export const browserTabMentionToken = ({ tabId, url, title = '', favicon }: Tab): string => {
  const page = { url, title, ...(favicon === undefined ? {} : { favicon }) }
  // The page is encoded because its JSON holds colons, and may hold ">", which would otherwise be
  // read as part of the token's own form.
  return `<<browser_tab:${tabId}:${encodeMarkupId(JSON.stringify(page))}>>`
}

/** An older form: the whole value is one encoded record. */
const parseWholeValue = (value: string): BrowserTabRef | null => {
  const payload = decodePayload(value)
  // The address decides whether this is a record at all. The tab id may still come out empty,
  // which `collectBrowserTabRefs` filters out.
  if (!payload || text(payload.url) === '') return null
  return {
    ...(typeof payload.profileId === 'string' ? { profileId: payload.profileId } : {}),
    tabId: text(payload.tabId),
    url: text(payload.url),
    title: text(payload.title),
  }
}

/** Reads "tab:payload", "profile:tab:payload", "profile:tab" and a bare tab id. */
export const parseBrowserTabRef = (value: string): BrowserTabRef | null => {
  const [first = '', ...others] = value.split(':')
  const rest = others.join(':')
  // An encoded record has its colons escaped and so arrives here in one piece, as does a bare id.
  // "t1:" also has an empty rest, but its colon makes two parts, so it is null and not the tab
  // "t1".
  if (first === '' || rest === '') {
    const whole = parseWholeValue(value)
    return whole ?? (first && others.length === 0 ? { tabId: first, ...pageOf(null) } : null)
  }
  // A second colon means that a profile comes first: "p1:t1:x" gives the rest "t1:x", with the
  // colon at 2. The ids then hold even if the payload can't be read.
  const colon = rest.indexOf(':')
  if (colon > 0) {
    return {
      profileId: first,
      tabId: rest.slice(0, colon),
      ...pageOf(decodePayload(rest.slice(colon + 1))),
    }
  }
  // With one colon the form is ambiguous, and only the payload tells: if the second part decodes
  // to a record, the first is the tab, otherwise the two are profile and tab.
  const payload = decodePayload(rest)
  return payload ? { tabId: first, ...pageOf(payload) } : { profileId: first, tabId: rest, ...pageOf(null) }
}

/**
 * Never null: a value without a colon is the tab id itself, with an empty page. A favicon that is
 * null or empty is left out.
 */
export const parseChromeTabRef = (value: string): BrowserTabRef => {
  const colon = value.indexOf(':')
  if (colon < 0) return { tabId: value, url: '', title: '' }
  const { favicon, ...page } = pageOf(decodePayload(value.slice(colon + 1)))
  return { tabId: value.slice(0, colon), ...page, ...(favicon ? { favicon } : {}) }
}

const LONGEST_LABEL = 40

/**
 * Three characters below the limit are kept to leave room for the ellipsis, so 41 characters
 * become 37 and "…".
 */
const shorten = (label: string): string =>
  label.length > LONGEST_LABEL ? cutText(label, LONGEST_LABEL - 3) : label

export const browserTabLabel = ({ title, url }: TabPage): string => {
  if (title.trim()) return shorten(title.trim())
  // An address such as "about:blank" can be parsed but has no host name, hence the fallback to the
  // address itself.
  return URL.canParse(url) ? new URL(url).hostname || url : shorten(url)
}

export const chromeTabLabel = (value: string): string => {
  const tab = parseChromeTabRef(value)
  return tab.title || tab.url ? browserTabLabel(tab) : 'Chrome tab'
}

/**
 * Keeps the order of the message, on which `syncBrowserAgentContext` relies to find the last
 * mention. References that can't be read or have no tab id are dropped.
 */
export const collectBrowserTabRefs = (message: string): BrowserTabRef[] =>
  tokenizeMentions(message).flatMap((segment) => {
    if (segment.kind === 'text' || segment.token.type !== 'browser_tab') return []
    const tab = parseBrowserTabRef(segment.token.encoded)
    return tab?.tabId ? [tab] : []
  })

/** Makes the tab that a message mentions last the one that the agent's browser tools work in. */
export const syncBrowserAgentContext = (message: string): void => {
  const tab = collectBrowserTabRefs(message).at(-1)
  // Undefined where there is no desktop bridge or it lacks this function; the call is then
  // skipped.
  const setAgentContext = desktopBridge()?.browser?.setAgentContext
  if (!tab || !setAgentContext) return
  // The agent can still be told which tab to use, so a host that refuses must not hold the message back.
  setAgentContext({ defaultTabId: tab.tabId, defaultProfileId: tab.profileId ?? null }).catch(
    (error: unknown) => console.warn('[browser] The agent was not told which tab to use:', error),
  )
}

// Dragging

const BROWSER_TAB_DRAG_TYPE = 'application/x-orvel-browser-tab'

/**
 * Looks at the types alone, because browsers withhold the data itself until the drop. While a tab
 * is still being dragged over a target, `readBrowserTabDrag` can't answer this.
 */
export const hasBrowserTabDrag = (transfer: Pick<DataTransfer, 'types'>): boolean =>
  transfer.types.includes(BROWSER_TAB_DRAG_TYPE)

export const writeBrowserTabDrag = (
  transfer: Pick<DataTransfer, 'setData' | 'effectAllowed'>,
  { tabId, url, title = '', favicon = null }: Tab,
): void => {
  transfer.setData(BROWSER_TAB_DRAG_TYPE, JSON.stringify({ tabId, url, title, favicon }))
  // For targets that know nothing of tabs, such as a text field: the title and the address on two
  // lines, or the address alone.
  transfer.setData('text/plain', title ? `${title}\n${url}` : url)
  transfer.effectAllowed = 'copy'
}

export const readBrowserTabDrag = (transfer: Pick<DataTransfer, 'getData'>): BrowserTabRef | null => {
  const data = parseJsonRecord(transfer.getData(BROWSER_TAB_DRAG_TYPE))
  // Data of another drag gives an empty text here, which parses to null and ends as no tab. The
  // tab id and the address must be texts; a missing title or favicon is filled in below.
  if (typeof data?.tabId !== 'string' || typeof data.url !== 'string') return null
  return {
    tabId: data.tabId,
    url: data.url,
    title: text(data.title),
    favicon: typeof data.favicon === 'string' ? data.favicon : null,
    ...(typeof data.profileId === 'string' ? { profileId: data.profileId } : {}),
  }
}
