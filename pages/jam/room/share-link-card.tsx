/*
 * Shows a floating card with the call's link in a read-only field, which selects itself on focus,
 * and a button that copies it. Dismissing the card sets a stored switch, and while that is set the
 * component renders nothing. Who started the call isn't checked here, so the parent has to decide
 * for whom it renders the card.
 */
import { X } from 'lucide-react'
import { useStoredSwitch } from '@/core/use-stored-switch'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'
import { CopyButton } from '@/ui/copy-snippet'

/** Offers the call's link to whoever has started it, until they put it away. */
export function JamShareLinkCard({ jamId, shareUrl }: { jamId: string; shareUrl: string }) {
  // The key holds the call's id, so putting the card away in one call doesn't hide it in another.
  const [isDismissed, setDismissed] = useStoredSwitch(`orvel_jam_invite_dismissed:${jamId}`)
  if (isDismissed) return null
  return (
    <section
      aria-label="Share this jam"
      className="absolute right-4 bottom-20 z-30 w-80 group-has-[[data-captions]]/call:bottom-54 max-w-[calc(100%-2rem)] rounded-xl bg-surface-raised p-4 shadow-overlay"
    >
      <h2 className="font-semibold">Share this jam</h2>
      <p className="mt-0.5 text-sm text-muted-foreground">Anyone with the link can ask to join.</p>
      <IconButton
        label="Dismiss"
        size="sm"
        className="absolute top-3 right-3"
        onClick={() => setDismissed(true)}
      >
        <X />
      </IconButton>
      <div className="mt-3 flex items-center gap-2 [&>div]:min-w-0 [&>div]:flex-1">
        <Input
          readOnly
          aria-label="Link to this jam"
          value={shareUrl}
          onFocus={(event) => event.currentTarget.select()}
        />
        <CopyButton size="lg" className="h-8" label="link" value={shareUrl} />
      </div>
    </section>
  )
}
