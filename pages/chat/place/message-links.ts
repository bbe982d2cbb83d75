/** Links to conversations and to single messages of them, as people paste them into what they write. */
import { errorStatus } from '@/core/api/errors'
import { deployment } from '@/core/config'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { desktopBridge } from '@/core/desktop/bridge'
import { dmsApi } from '@/core/endpoints/dms'
import { type MessagePreview, messagesApi } from '@/core/endpoints/messages'
import { projectsApi } from '@/core/endpoints/projects'
import { threadsApi } from '@/core/endpoints/threads'
import { topicsApi } from '@/core/endpoints/topics'
import { parseCompany, pathInCompany } from '@/core/paths'
import { queryKeys } from '@/core/query/query-keys'
import { isUuid } from '@/core/uuid'

type ConversationKind = 'topic' | 'thread' | 'dm' | 'project'

interface ConversationTarget {
  kind: ConversationKind
  id: string
}

export interface MessageLink extends ConversationTarget {
  /** Within the application, with its query. */
  path: string
  isMessageLink: boolean
  messageId?: string
  /** Where the link names its workspace. */
  companyId?: string
}

const FIVE_MINUTES = 5 * 60_000
const MOST_LINKS = 3

/** Where links that are given to others lead: the desktop's own pages open for nobody else. */
export const linkOrigin = (): string =>
  desktopBridge() || !/^https?:$/.test(location.protocol) ? deployment.webOrigin : location.origin

/** The web application's origin first: the pages of the desktop have one that addresses can't be based on. */
const acceptedOrigins = (): string[] => [linkOrigin(), deployment.webOrigin, location.origin]

const parseUrl = (url: string, base: string): URL | null =>
  URL.canParse(url, base) ? new URL(url, base) : null

const conversationOf = (path: string): ConversationTarget | null => {
  const [section, first = '', second = '', ...more] = path.split('/').filter((segment) => segment !== '')
  if (more.length > 0) return null
  if (second === '') {
    if (!isUuid(first)) return null
    if (section === 'topics') return { kind: 'topic', id: first }
    if (section === 'threads') return { kind: 'thread', id: first }
    return section === 'dms' ? { kind: 'dm', id: first } : null
  }
  if (section !== 'p') return null
  if (isUuid(second)) return { kind: 'thread', id: second }
  return second === 'main' && isUuid(first) ? { kind: 'project', id: first } : null
}

/** The path within the application, with its query; null for what leads elsewhere. */
function pathOfLink(url: string, origins: readonly string[]): string | null {
  const parsed = url && origins[0] ? parseUrl(url, origins[0]) : null
  // Addresses of other schemes share the origin "null".
  if (!parsed || parsed.origin === 'null' || !origins.includes(parsed.origin)) return null
  return parsed.hash.startsWith('#/') ? parsed.hash.slice(1) : parsed.pathname + parsed.search
}

export function parseMessageLink(
  url: string,
  origins: readonly string[] = acceptedOrigins(),
): MessageLink | null {
  const whole = pathOfLink(url, origins)
  if (whole === null) return null
  const [path = '', ...rest] = whole.split('?')
  const target = conversationOf(path)
  if (!target) return null

  const query = rest.join('?')
  const { companyId } = parseCompany(`?${query}`)
  const conversation = { ...target, ...(companyId && { companyId }) }
  const messageId = new URLSearchParams(query).get('messageId') ?? ''
  if (messageId === '')
    return { ...conversation, path: query ? `${path}?${query}` : path, isMessageLink: false }
  // A name that is no message's id is dropped: the link still leads to its conversation.
  return isUuid(messageId)
    ? { ...conversation, path: `${path}?${query}`, isMessageLink: true, messageId }
    : { ...conversation, path: pathInCompany(path, companyId), isMessageLink: false }
}

/** The path of a flow, a canvas or a call, which the desktop application opens itself. */
export function parsePageLink(url: string, origins: readonly string[] = acceptedOrigins()): string | null {
  const path = pathOfLink(url, origins)
  return path && /^\/(flows|canvas|j)\/[^/?]+(\?|$)/.test(path) ? path : null
}

/** The messages that a text links to, each once. */
export function findMessageLinks(
  text: string,
  limit = MOST_LINKS,
  origins: readonly string[] = acceptedOrigins(),
): MessageLink[] {
  const found = new Map<string, MessageLink>()
  for (const [address] of text.matchAll(/https?:\/\/[^\s<>()"'`\]]+/g)) {
    if (found.size >= limit) break
    const link = parseMessageLink(address.replace(/[.,;:!?]+$/, ''), origins)
    if (link?.messageId && !found.has(link.messageId)) found.set(link.messageId, link)
  }
  return [...found.values()]
}

const conversationLabel = (kind: ConversationKind, name: string): string => {
  if (kind === 'topic') return `#${name.replace(/^[#\s]+/, '') || 'channel'}`
  if (kind === 'dm') return name ? `DM with ${name}` : 'Direct message'
  return name || (kind === 'thread' ? 'Thread' : 'Project')
}

export const messageLinkLabel = (
  link: Pick<MessageLink, 'kind' | 'isMessageLink'>,
  name?: string | null,
): string => {
  const label = conversationLabel(link.kind, (name ?? '').replaceAll(/\s+/g, ' ').trim())
  return link.isMessageLink ? `Message in ${label}` : label
}

type ConversationErrorReason = 'denied' | 'missing'

/** Why the viewer can't open a conversation; null for failures that say nothing about it. */
export const conversationErrorReason = (error: unknown): ConversationErrorReason | null => {
  const status = errorStatus(error)
  if (status === 403) return 'denied'
  return status === 404 ? 'missing' : null
}

const visible = async <Data, Refused>(
  read: () => Promise<Data>,
  refused: (reason: ConversationErrorReason) => Refused,
): Promise<Data | Refused> => {
  try {
    return await read()
  } catch (error) {
    const reason = conversationErrorReason(error)
    if (reason) return refused(reason)
    throw error
  }
}

/** The message as a link shows it; null when the viewer may not see it. */
export const useMessagePreview = (messageId: string) =>
  useWorkspaceQuery<MessagePreview | null>({
    queryKey: (company) => queryKeys.messages.preview(company, messageId),
    queryFn: () =>
      visible(
        () => messagesApi.preview(messageId),
        () => null,
      ),
    enabled: isUuid(messageId),
    staleTime: FIVE_MINUTES,
  })

type ConversationAccess = { access: 'ok'; name: string } | { access: 'denied' | 'missing' }

const conversationName = async ({ kind, id }: ConversationTarget): Promise<string> => {
  if (kind === 'dm') return (await dmsApi.get(id)).display_name ?? ''
  if (kind === 'project') return (await projectsApi.get(id)).name
  return (kind === 'topic' ? await topicsApi.get(id) : await threadsApi.get(id)).title ?? ''
}

const NOWHERE: ConversationTarget = { kind: 'thread', id: '' }

/** Whether the viewer may open the conversation, and what it is called. */
export function useConversationAccess(target?: ConversationTarget | null): ConversationAccess | undefined {
  const { kind, id } = target ?? NOWHERE
  const { data } = useWorkspaceQuery<ConversationAccess>({
    queryKey: (company) => queryKeys.discuss.conversationAccess(company, kind, id),
    queryFn: () =>
      visible(
        async () => ({ access: 'ok', name: await conversationName({ kind, id }) }),
        (reason) => ({ access: reason }),
      ),
    enabled: Boolean(id),
    staleTime: FIVE_MINUTES,
  })
  return id ? data : { access: 'missing' }
}
