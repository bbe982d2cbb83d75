import { Lock } from 'lucide-react'
import { type MouseEvent, type ReactNode, useContext } from 'react'
import { Link, useInRouterContext, useNavigate } from 'react-router'
import {
  type MessageLink,
  messageLinkLabel,
  parseMessageLink,
  parsePageLink,
  useConversationAccess,
} from '../place/message-links'
import { useAuth } from '@/core/accounts/auth-provider'
import { desktopBridge } from '@/core/desktop/bridge'
import { openInSystemBrowser } from '@/core/desktop/system-browser'
import { linkChipClass } from '@/ui/text-styles'
import { MarkdownContext } from './markdown-context'

const isPlainClick = ({ button, metaKey, ctrlKey, shiftKey, altKey }: MouseEvent): boolean =>
  button === 0 && !metaKey && !ctrlKey && !shiftKey && !altKey

/** Of another workspace the link tells no more than its name, and only to its members. */
function ForeignLinkChip({ link: { companyId, isMessageLink, path } }: { link: MessageLink }) {
  const name = useAuth().workspaces.find(({ company_id }) => company_id === companyId)?.company.name
  return (
    <Link to={path} className={linkChipClass}>
      <span className="truncate">
        {isMessageLink ? 'Message' : 'Conversation'} in {name || 'another workspace'}
      </span>
    </Link>
  )
}

function MessageLinkChip({ link }: { link: MessageLink }) {
  const { activeWorkspaceId } = useAuth()
  const isForeign = Boolean(link.companyId) && link.companyId !== activeWorkspaceId
  const conversation = useConversationAccess(isForeign ? null : link)
  if (isForeign) return <ForeignLinkChip link={link} />
  if (conversation?.access === 'denied') {
    return (
      <span className="text-muted-foreground" title="You don't have access to this conversation">
        <Lock className="mr-1 inline size-3.5 align-[-0.125em]" />
        Private conversation
      </span>
    )
  }
  return (
    <Link to={link.path} className={linkChipClass}>
      <span className="truncate">
        {messageLinkLabel(link, conversation?.access === 'ok' ? conversation.name : null)}
      </span>
    </Link>
  )
}

/** Opens a link of a message in the in-app browser where there is one, else outside of the window. */
async function openLink(url: string): Promise<void> {
  const inApp = /^https?:/i.test(url) ? desktopBridge()?.browser?.openUrlInProfile : undefined
  try {
    if ((await inApp?.({ url }))?.success) return
  } catch {
    // A host without a browser of its own: the system's opens the link.
  }
  await openInSystemBrowser(url)
}

interface OutsideLinkProps {
  href: string
  /** In place of what opens any other link. */
  onFollow?: (() => void) | undefined
  children: ReactNode
}

export function OutsideLink({ href, onFollow = () => void openLink(href), children }: OutsideLinkProps) {
  const follow = (event: MouseEvent) => {
    if (!isPlainClick(event)) return
    event.preventDefault()
    onFollow()
  }
  return (
    <a href={href} target="_blank" rel="noopener noreferrer" onClick={follow}>
      {children}
    </a>
  )
}

/** A link within a page of the application. */
function InnerLink({ href, children }: { href: string; children: ReactNode }) {
  const navigate = useNavigate()
  const link = parseMessageLink(href)
  if (link) return <MessageLinkChip link={link} />
  // In the in-app browser nobody is signed in.
  const path = desktopBridge() ? parsePageLink(href) : null
  // A call has a window of its own.
  const open = () => void (path!.startsWith('/j/') ? window.open(`#${path}`) : navigate(path!))
  return (
    <OutsideLink href={href} onFollow={path ? open : undefined}>
      {children}
    </OutsideLink>
  )
}

export function MarkdownLink({ href = '', children }: { href?: string; children?: ReactNode }) {
  const { linkRenderer } = useContext(MarkdownContext)
  const isInApp = useInRouterContext()
  const drawn = linkRenderer?.(href, children)
  if (drawn !== null && drawn !== undefined) return drawn
  // An address that leads nowhere safe, or one that is still being written.
  if (href === '') return <span className="markdown-link">{children}</span>
  return isInApp ? (
    <InnerLink href={href}>{children}</InnerLink>
  ) : (
    <OutsideLink href={href}>{children}</OutsideLink>
  )
}
