/** How a mention reads, from the lists of the workspace that the caller has at hand. */
import { shownFileName } from './shown-file-name'
import { capitalizeWords } from '../capitalize'
import { lookUp } from '../look-up'
import { ROUTES } from '../paths'
import { browserTabLabel, chromeTabLabel, parseBrowserTabRef } from './browser-tabs'
import type { MentionToken } from './mentions'

type Text = string | null | undefined

interface MentionConnection {
  connection_id: string
  provider: string
  label?: Text
}

/**
 * A list that is left out counts as empty, and the labels then fall back to a shortened id or a
 * general word.
 */
export interface MentionLookups {
  users?: readonly { id: string; zitadel_user_id?: Text; email?: Text; name?: Text }[] | undefined
  groups?: readonly { id: string; name?: Text }[] | undefined
  schedules?: readonly { id: string; name?: Text }[] | undefined
  connections?: readonly MentionConnection[] | undefined
  channels?: readonly { id: string; title?: Text }[] | undefined
}

/** The pages that a message may mention. */
const PAGE_MENTIONS: Readonly<Record<string, { label: string; path: string }>> = {
  settings: { label: 'Settings', path: ROUTES.SETTINGS },
  members: { label: 'Members', path: ROUTES.USERS },
  integrations: { label: 'Integrations', path: ROUTES.INTEGRATIONS },
  skills: { label: 'Skills', path: ROUTES.SKILLS },
  flows: { label: 'Flows', path: ROUTES.FLOWS },
  schedules: { label: 'Schedules', path: ROUTES.SCHEDULES },
  notifications: { label: 'Notifications', path: ROUTES.NOTIFICATIONS },
}

const SHORT_ID_LENGTH = 8

/**
 * The ellipsis comes on top of the eight characters, so an id of nine is as long after the cut as
 * before.
 */
export const shortId = (id: string): string =>
  id.length > SHORT_ID_LENGTH ? `${id.slice(0, SHORT_ID_LENGTH)}…` : id

/** The same where there is room for one that is a little longer. */
export const shortLongId = (id: string): string => (id.length > 12 ? shortId(id) : id)

export const findConnection = <Connection extends MentionConnection>(
  connections: readonly Connection[],
  id: string,
  provider?: string,
): Connection | undefined => {
  // Several connections may share an id. The provider picks among them, and if none matches or
  // none is given, the first one is taken.
  const withId = connections.filter((connection) => connection.connection_id === id)
  return withId.find((connection) => connection.provider === provider) ?? withId[0]
}

export const titleCaseProvider = (slug: string): string => capitalizeWords(slug.toLowerCase())

/**
 * The connection's own label comes first, then its provider, then the provider that the caller
 * passed. The steps use `||` so that a blank label or provider is passed over as well.
 */
export const connectionLabel = (
  connections: readonly MentionConnection[],
  id: string,
  provider?: string,
): string => {
  const connection = findConnection(connections, id, provider)
  return (
    connection?.label?.trim() ||
    titleCaseProvider((connection?.provider ?? provider ?? '').trim()) ||
    'Integration'
  )
}

const userLabel = (id: string, users: NonNullable<MentionLookups['users']>): string => {
  // A mention may carry any of three identifiers: the id, the Zitadel id or the email address.
  const user = users.find((user) => [user.id, user.zitadel_user_id, user.email].includes(id))
  return `@${user?.name?.trim() || user?.email || shortId(id)}`
}

const fileLabel = (path: string): string => {
  // The path of a folder ends in a slash, which leaves an empty last segment. For "docs/reports/"
  // the search from the end finds "reports", and the slash is put back after it.
  const name = path.split('/').findLast((segment) => segment !== '') ?? ''
  return `@${shownFileName(name)}${path.endsWith('/') ? '/' : ''}`
}

/**
 * A blank name becomes undefined, because the callers choose their fallback with `??`, which would
 * keep an empty string.
 */
const nameOf = (records: readonly { id: string; name?: Text }[], id: string): string | undefined =>
  records.find((record) => record.id === id)?.name?.trim() || undefined

export const mentionLabel = (
  token: MentionToken,
  { users = [], groups = [], schedules = [], connections = [], channels = [] }: MentionLookups = {},
): string => {
  // The sign in front is part of the label: @ for people, groups and files, / for skills, # for
  // channels. Schedules, flows, connections, tabs and pages go without one.
  switch (token.type) {
    case 'orvel':
    case 'chrome':
      return `@${token.type}`
    case 'build_canvas':
      return '@canvas'
    case 'broadcast':
      return `@${token.id}`
    case 'user':
      return userLabel(token.id, users)
    case 'group':
      return `@${nameOf(groups, token.id) ?? 'group'}`
    case 'file':
      return fileLabel(token.path)
    case 'skill':
      // Only the part after the last slash is shown, so "team/review" reads "/review".
      return `/${token.slug.slice(token.slug.lastIndexOf('/') + 1)}`
    case 'schedule':
      return nameOf(schedules, token.id) ?? shortId(token.id)
    case 'flow':
      return `flow:${shortId(token.id)}`
    case 'connection':
      return connectionLabel(connections, token.id, token.provider)
    case 'browser_tab': {
      const tab = parseBrowserTabRef(token.encoded)
      // Covers both a reference that can't be parsed and a tab whose label is empty.
      return (tab && browserTabLabel(tab)) || 'Browser tab'
    }
    case 'chrome_tab':
      return chromeTabLabel(token.id)
    case 'channel':
      return `#${channels.find((channel) => channel.id === token.id)?.title?.trim() || 'channel'}`
    case 'page':
      return pageMention(token.id)?.label ?? token.id
    case 'canvas':
    case 'thread':
      return token.type // Their names aren't known here.
    default:
      // A new token type without a case of its own fails the type check here.
      return token satisfies never
  }
}

/**
 * Gives undefined for a key that isn't in the table; `mentionLabel` then shows the key itself.
 */
export const pageMention = (key: string): { label: string; path: string } | undefined =>
  lookUp(PAGE_MENTIONS, key)
