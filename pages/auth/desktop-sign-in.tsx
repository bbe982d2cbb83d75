/*
 * Starts a sign-in in the system browser from within the desktop app and tells the user to finish
 * it there. `DesktopSignIn` picks the view from the account state; `BrowserSignIn` starts the
 * attempt, opens it and then changes its texts. The outcome doesn't come back through this
 * component: it only knows that the browser was opened.
 */
import { ExternalLink } from 'lucide-react'
import { useState } from 'react'
import { useSearchParams } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { startDesktopSignIn } from '@/core/accounts/desktop-sign-in'
import { openInSystemBrowser } from '@/core/desktop/system-browser'
import { Button } from '@/ui/button'
import { AuthCard, AuthForm, AuthPage, BackToWorkspace, FormError } from './auth-layout'
import { ServiceAwaited } from './service-awaited'
import { SignedInAccounts } from './signed-in-accounts'
import { SignedInAlready } from './signed-in-already'
import { reasonToSignIn } from './sign-in-links'
import { useSubmission } from './use-submission'

/** The desktop asks for no password: the system browser signs the user in and brings them back. */
export function DesktopSignIn() {
  const { isAuthenticated, isAwaitingAccount } = useAuth()
  // Keeps the value of the first render. An account that finishes loading here gives
  // `SignedInAlready`, while somebody already signed in on arrival gets the form, for instance to
  // add another account.
  const [wasAwaiting] = useState(isAwaitingAccount)
  if (isAwaitingAccount) return <ServiceAwaited />
  return wasAwaiting && isAuthenticated ? <SignedInAlready /> : <BrowserSignIn />
}

function BrowserSignIn() {
  const { isAuthenticated } = useAuth()
  const [query] = useSearchParams()
  const [isOpened, setOpened] = useState(false)
  const { isBusy, failure, submit } = useSubmission()

  // Each press starts a new attempt, also the one on "Open the browser again". Email and next page
  // are null when the query lacks them.
  const openBrowser = async () => {
    await openInSystemBrowser(await startDesktopSignIn(query.get('email'), query.get('next')))
    // Reached only if both calls above succeeded. After a first failure the button keeps its
    // wording and `useSubmission` supplies the message.
    setOpened(true)
  }

  return (
    <AuthPage title="Log in" end={isAuthenticated && <BackToWorkspace />}>
      <AuthCard
        heading="Sign in to Orvel"
        intro={
          <span aria-live="polite">
            {isOpened
              ? 'Finish signing in in your browser. It will bring you back here.'
              : (reasonToSignIn(query) ??
                "You'll sign in or create your account in your browser, then come back to the app.")}
          </span>
        }
      >
        <FormError>{failure?.message}</FormError>
        <AuthForm onSubmit={(form) => submit(form, openBrowser, 'Could not open your browser.')}>
          <Button type="submit" variant="primary" size="lg" icon={<ExternalLink />} busy={isBusy}>
            {isOpened ? 'Open the browser again' : 'Continue in browser'}
          </Button>
        </AuthForm>
        <SignedInAccounts />
      </AuthCard>
    </AuthPage>
  )
}
