import { Lock } from 'lucide-react'
import { type MouseEvent, type ReactNode, useContext } from 'react'
import { Link, useInRouterContext } from 'react-router'
import {
  type MessageLink,
  messageLinkLabel,
  parseMessageLink,
  useConversationAccess,
} from '../place/message-links'
import { desktopBridge } from '@/core/desktop/bridge'
import { openInSystemBrowser } from '@/core/desktop/system-browser'
import { linkChipClass } from '@/ui/text-styles'
import { MarkdownContext } from './markdown-context'

const isPlainClick = ({ button, metaKey, ctrlKey, shiftKey, altKey }: MouseEvent): boolean =>
  button === 0 && !metaKey && !ctrlKey && !shiftKey && !altKey

function MessageLinkChip({ link }: { link: MessageLink }) {
  const conversation = useConversationAccess(link)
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

export function OutsideLink({ href, children }: { href: string; children: ReactNode }) {
  const follow = (event: MouseEvent) => {
    if (!isPlainClick(event)) return
    event.preventDefault()
    void openLink(href)
  }
  return (
    <a href={href} target="_blank" rel="noopener noreferrer" onClick={follow}>
      {children}
    </a>
  )
}

export function MarkdownLink({ href = '', children }: { href?: string; children?: ReactNode }) {
  const { linkRenderer } = useContext(MarkdownContext)
  const isInApp = useInRouterContext()
  const drawn = linkRenderer?.(href, children)
  if (drawn !== null && drawn !== undefined) return drawn
  // An address that leads nowhere safe, or one that is still being written.
  if (href === '') return <span className="markdown-link">{children}</span>
  const link = isInApp ? parseMessageLink(href) : null
  return link ? <MessageLinkChip link={link} /> : <OutsideLink href={href}>{children}</OutsideLink>
}
