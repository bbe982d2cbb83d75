/*
 * Lists the links made for a canvas, each with its state, a time and its views, and offers to turn
 * off those that are still active. It holds no state and sends no request: the parent passes the
 * links and the id of the one being turned off, and a click hands an id back to it.
 */
import { Unlink } from 'lucide-react'
import type { CanvasShare } from '@/core/endpoints/canvases'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { shareTimeNote } from './share-expiry'

interface CanvasShareLinksListProps {
  links: readonly CanvasShare[]
  isLoading: boolean
  /** The link that is being turned off. */
  revokingId: string | undefined
  onRevoke: (id: string) => void
}

export function CanvasShareLinksList({ links, isLoading, revokingId, onRevoke }: CanvasShareLinksListProps) {
  // Keeps the heading from standing above an empty list.
  if (isLoading || links.length === 0) return null
  return (
    <section className="border-t pt-4">
      <h3 className="mb-1 text-sm font-medium">Links you've created</h3>
      <ul className="flex flex-col divide-y">
        {links.map((link) => (
          <ShareLinkRow key={link.id} {...link} isRevoking={link.id === revokingId} onRevoke={onRevoke} />
        ))}
      </ul>
    </section>
  )
}

type ShareLinkRowProps = CanvasShare & Pick<CanvasShareLinksListProps, 'onRevoke'> & { isRevoking: boolean }

function ShareLinkRow({ isRevoking, onRevoke, ...link }: ShareLinkRowProps) {
  // A version that is missing or 0 is left out of the line below.
  const { id, status, expires_at: end, created_at: begin, view_count: views, version } = link
  // Decides three things: the badge, whether the end or the start is told, and whether there is a
  // button. A status other than active or expired reads as turned off.
  const isActive = status === 'active'
  return (
    <li className="flex min-h-11 items-center gap-3 py-1.5 text-sm">
      <Badge tone={isActive ? 'success' : 'neutral'}>
        {isActive ? 'Active' : status === 'expired' ? 'Expired' : 'Turned off'}
      </Badge>
      <div className="min-w-0 flex-1">
        <p className="truncate">
          {isActive ? shareTimeNote('Expires', end) : shareTimeNote('Created', begin)}
        </p>
        <p className="text-xs text-muted-foreground">
          {views} {views === 1 ? 'view' : 'views'}
          {version ? ` · v${version}` : ''}
        </p>
      </div>
      {isActive && (
        <Button
          size="sm"
          icon={<Unlink className="size-3.5" />}
          busy={isRevoking}
          onClick={() => onRevoke(id)}
        >
          Turn off
        </Button>
      )}
    </li>
  )
}
