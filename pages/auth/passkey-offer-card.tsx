import { KeyRound, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { isWebAuthnSupported } from '@/core/accounts/web-authn'
import { trackEvent } from '@/core/analytics'
import { useTimeout } from '@/core/clock'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { FormError } from './auth-layout'
import {
  clearPasskeyOffer,
  clearPendingPasskeyOffer,
  optOutOfPasskeyOffer,
  readPendingPasskeyOffer,
  recordPasskeyOfferSkip,
} from './passkey-offer'
import { registerPasskey } from './passkeys'
import { useSubmission } from './use-submission'

const SHOWN_FOR = 5000

/** Offers a passkey to the account that has just signed in with a password, over whichever page comes next. */
export function PasskeyOfferCard({ isInShell = true, hasLists = true }) {
  const { isAuthenticated, dbUser } = useAuth()
  const accountId = isAuthenticated ? dbUser?.id || dbUser?.zitadel_user_id : undefined
  return accountId ? <Offer key={accountId} {...{ accountId, isInShell, hasLists }} /> : null
}

interface OfferProps {
  accountId: string
  /** The page is one of the workspace. */
  isInShell: boolean
  /** Whether the page has the workspace's lists at its left. */
  hasLists: boolean
}

function Offer({ accountId, isInShell, hasLists }: OfferProps) {
  // An offer to another account waits until that one is shown: the passkey would land on this one.
  const [isOpen, setOpen] = useState(() => isWebAuthnSupported() && readPendingPasskeyOffer() === accountId)
  const { isBusy, failure, run } = useSubmission()
  /** The pointer or the focus is on the card. */
  const [isHeld, setHeld] = useState(false)

  const close = () => {
    clearPendingPasskeyOffer()
    setOpen(false)
  }

  useEffect(() => {
    if (isOpen) trackEvent('passkey_offer', { action: 'shown' })
    else if (!isWebAuthnSupported()) clearPendingPasskeyOffer()
  }, [isOpen])

  useTimeout(close, SHOWN_FOR, isOpen && !isBusy && !isHeld)

  const end = (action: 'accepted' | 'skipped' | 'opted_out') => {
    trackEvent('passkey_offer', { action })
    close()
  }
  const accept = async () => {
    await registerPasskey('Passkey')
    clearPasskeyOffer(accountId)
    end('accepted')
  }
  const skip = () => {
    recordPasskeyOfferSkip(accountId)
    end('skipped')
  }
  const optOut = () => {
    optOutOfPasskeyOffer(accountId)
    end('opted_out')
  }

  if (!isOpen) return null
  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- it only stays while someone is at it
    <aside
      aria-label="Add a passkey"
      className={cn(
        'floating fixed bottom-4 flex w-[15rem] max-w-[calc(100vw-2rem)] flex-col gap-3 rounded-xl bg-popover p-4 text-popover-foreground shadow-overlay',
        // In the workspace over the end of the lists, which is mostly empty: people have come to read or to write.
        // Without lists it stands at the other side, and without room for them above, where nobody writes.
        isInShell && hasLists ? 'sm:left-21' : 'right-4',
        isInShell && 'max-sm:top-14 max-sm:right-4 max-sm:bottom-auto',
      )}
      onPointerEnter={() => setHeld(true)}
      onPointerLeave={() => setHeld(false)}
      onFocus={() => setHeld(true)}
    >
      <IconButton
        label="Dismiss"
        size="sm"
        disabled={isBusy}
        className="absolute top-2 right-2"
        onClick={skip}
      >
        <X />
      </IconButton>
      <div>
        <p className="flex items-center gap-2 pr-6 font-semibold">
          <KeyRound className="text-primary" />
          Sign in faster next time
        </p>
        <p className="mt-1 text-sm text-muted-foreground">
          Add a passkey and use Touch ID or your screen lock instead of a password.
        </p>
      </div>
      <FormError>{failure?.message}</FormError>
      <div className="flex gap-2">
        <Button
          variant="primary"
          busy={isBusy}
          onClick={() => void run(accept, 'Could not add a passkey. Please try again.')}
        >
          {isBusy ? 'Waiting...' : 'Add a passkey'}
        </Button>
        <Button variant="ghost" disabled={isBusy} onClick={skip}>
          Not now
        </Button>
      </div>
      <button
        type="button"
        disabled={isBusy}
        onClick={optOut}
        className="self-start rounded-sm text-xs text-faint-foreground underline underline-offset-2 hover:text-foreground disabled:opacity-50"
      >
        Don't ask again
      </button>
    </aside>
  )
}
