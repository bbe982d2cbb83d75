import { ExternalLink } from 'lucide-react'
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { startDesktopSignIn } from '@/core/accounts/desktop-sign-in'
import { openInSystemBrowser } from '@/core/desktop/system-browser'
import { messageOf } from '@/core/message-of'
import { ROUTES } from '@/core/paths'
import { Button } from '@/ui/button'
import { AuthCard, AuthPage, BackToWorkspace, FormError } from './auth-layout'

/** The desktop asks for no password: the system browser signs the user in and brings them back. */
export function DesktopSignIn() {
  const { isAuthenticated } = useAuth()
  const navigate = useNavigate()
  const [isOpened, setOpened] = useState(false)
  const [failure, setFailure] = useState<string | null>(null)

  const openBrowser = async () => {
    setFailure(null)
    try {
      await openInSystemBrowser(await startDesktopSignIn())
      setOpened(true)
    } catch (error) {
      setFailure(messageOf(error, 'Could not open your browser.'))
    }
  }

  return (
    <AuthPage
      title="Log in"
      end={
        isAuthenticated && (
          <BackToWorkspace onClick={() => void navigate(ROUTES.DASHBOARD, { replace: true })} />
        )
      }
    >
      <AuthCard
        heading="Sign in to Orvel"
        intro={
          <span aria-live="polite">
            {isOpened
              ? 'Finish signing in in your browser. It will bring you back here.'
              : "You'll sign in or create your account in your browser, then come back to the app."}
          </span>
        }
      >
        <FormError>{failure}</FormError>
        <Button variant="primary" size="lg" icon={<ExternalLink />} onClick={() => void openBrowser()}>
          {isOpened ? 'Open the browser again' : 'Continue in browser'}
        </Button>
      </AuthCard>
    </AuthPage>
  )
}
