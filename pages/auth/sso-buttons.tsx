import { type ReactNode, useEffect, useRef, useState } from 'react'
import { GOOGLE_LOGIN_ENABLED, MICROSOFT_LOGIN_ENABLED, signInWithProvider } from '@/core/accounts/oidc'
import { messageOf } from '@/core/message-of'
import { useWindowEvent } from '@/core/use-window-event'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { OrDivider } from './auth-layout'
import { GoogleLogo, MicrosoftLogo } from './brand-marks'
import { SquareLogo } from './logo'

type Provider = 'google' | 'microsoft'

const PROVIDERS: { id: Provider; name: string; logo: ReactNode; isEnabled: boolean }[] = [
  { id: 'google', name: 'Google', logo: <GoogleLogo />, isEnabled: GOOGLE_LOGIN_ENABLED },
  { id: 'microsoft', name: 'Microsoft', logo: <MicrosoftLogo />, isEnabled: MICROSOFT_LOGIN_ENABLED },
]

/** How long the user sees where the way leads before the page gives way to the provider's. */
const NOTICE = 800

interface SsoButtonsProps {
  /** Comes back with the user, as does `next`. */
  inviteToken?: string | null
  next?: string | null
  /** Hears why a provider could not be reached, and nothing when the next attempt begins. */
  onError: (message: string | null) => void
  disabled?: boolean
}

/** Signing in through an identity provider; draws nothing when the deployment knows none. */
export function SsoButtons({ inviteToken, next, onError, disabled = false }: SsoButtonsProps) {
  const [starting, setStarting] = useState<Provider | null>(null)

  const departure = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(departure.current), [])

  // Back from the provider the browser may show this very page again, as it was left.
  useWindowEvent('pageshow', ({ persisted }) => persisted && setStarting(null))

  const start = (provider: Provider) => {
    onError(null)
    setStarting(provider)
    departure.current = setTimeout(() => void leave(provider), NOTICE)
  }

  const leave = async (provider: Provider) => {
    const state = { ...(inviteToken && { invite: inviteToken }), ...(next && { next }) }
    try {
      await signInWithProvider(provider, inviteToken || next ? state : undefined)
    } catch (error) {
      setStarting(null)
      onError(messageOf(error, 'Could not start sign-in. Please try again.'))
    }
  }

  const providers = PROVIDERS.filter(({ isEnabled }) => isEnabled)
  if (providers.length === 0) return null
  return (
    <div className="flex flex-col gap-2">
      <div className="mb-2">
        <OrDivider />
      </div>
      {providers.map(({ id, name, logo }) => (
        <Button
          key={id}
          size="lg"
          aria-label={`Continue with ${name}`}
          aria-busy={starting === id || undefined}
          disabled={disabled || starting !== null}
          className={cn(starting === id && 'disabled:opacity-100')}
          onClick={() => start(id)}
        >
          {starting === id ? (
            <SsoConnectingMark logo={logo} />
          ) : (
            <>
              {logo}
              Continue with {name}
            </>
          )}
        </Button>
      ))}
    </div>
  )
}

/** From here to the provider. */
const SsoConnectingMark = ({ logo }: { logo: ReactNode }) => (
  <span className="flex items-center gap-2">
    <SquareLogo className="size-4" />
    <span className="flex gap-1">
      {[0, 200, 400].map((delay) => (
        <span
          key={delay}
          className="size-1 animate-pulse rounded-full bg-muted-foreground [animation-duration:1s]"
          style={{ animationDelay: `${delay}ms` }}
        />
      ))}
    </span>
    {logo}
  </span>
)
