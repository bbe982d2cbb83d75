/** Connects an outside service for the signed-in user, through the connect service that keeps its keys. */
import { type ReactNode, useState } from 'react'
import { pagePlace } from '@/core/accounts/auth-state'
import { trackEvent } from '@/core/analytics'
import { type RequestPlace, sendFrom } from '@/core/api/request-place'
import { desktopBridge, isDesktopApp } from '@/core/desktop/bridge'
import { integrationConnectionsApi } from '@/core/endpoints/integrations'
import { API_KEY_CONNECTION_SCHEMAS, isApiKeyProvider, nangoApi } from '@/core/endpoints/nango'
import { messageOf } from '@/core/message-of'
import type { NangoCatalogEntry } from '@/core/records'
import { authPopupFeatures, desktopAuthWindow, handOverWindow } from './auth-window'
import { connectService } from './connect-service'
import {
  chooseConnectMode,
  connectPopupOptions,
  isConnectCancelled,
  uniqueConnectionName,
} from './connection-helpers'
import { CredentialFormDialog } from './credential-form-dialog'
import { clampConnectionLabel, needsCredentialForm } from './credential-fields'
import { invalidateIntegrationConnections } from './use-integration-connections'

type Values = Readonly<Record<string, string>>

/**
 * No values must become `undefined`, not an empty object: runIntegrationConnect opens a sign-in
 * window only where the credentials are missing altogether.
 */
const filled = (values: Values): Values | undefined => (Object.keys(values).length > 0 ? values : undefined)

/**
 * Fields that the form didn't ask for are sent as '', whereas an empty label is left out. A
 * failure goes on to the caller, and the lists are then not read again.
 */
async function importConnection(key: string, credentials: Values, label: string): Promise<void> {
  const { client_id = '', client_secret = '', access_token = '', refresh_token = '' } = credentials
  await nangoApi.importConnection({
    integration_key: key,
    client_id,
    client_secret,
    access_token,
    refresh_token,
    ...(label && { label }),
  })
  invalidateIntegrationConnections()
}

/** The connection stands already: without this record only its name is missing. */
async function recordConnection(
  place: RequestPlace,
  provider: string,
  connectionId: string,
  label: string,
): Promise<void> {
  const record = { provider, connection_id: connectionId, ...(label && { label }) }
  try {
    await sendFrom(place, () => integrationConnectionsApi.record(record))
  } catch {
    // The backend also learns of it from the connect service.
  }
  // Outside the `try`, since the connection exists even if recording it failed, and the lists
  // should show it.
  invalidateIntegrationConnections()
}

interface IntegrationConnectOptions {
  /** The names of the connections that there are. */
  takenNames: readonly string[]
  onConnected?: () => void
}

export function useIntegrationConnect({ takenNames, onConnected }: IntegrationConnectOptions) {
  // The key of the service at work. There is room for one: a later start takes the place of an
  // earlier one, whose end then leaves it alone.
  const [connecting, setConnecting] = useState<string | null>(null)
  const [error, setError] = useState<string | null>(null)
  const [successKey, setSuccessKey] = useState<string | null>(null)
  // The service whose form is open, with the name proposed for the connection. The dialog is drawn
  // for as long as this is set.
  const [asked, setAsked] = useState<{ integration: NangoCatalogEntry; label: string }>()
  /** Goes on in a window, and ends with it. Keys that were sent can't be called back. */
  const [signIn, setSignIn] = useState<{ key: string; authWindow: Window }>()

  // A sign-in may end long after the user has turned to another service.
  const end = (key: string) => setConnecting((now) => (now === key ? null : now))
  // Closes the form only if it still belongs to this service, as the user may have opened another
  // in the meantime.
  const succeed = (key: string) => {
    setAsked((asked) => (asked?.integration.unique_key === key ? undefined : asked))
    setSuccessKey(key)
    onConnected?.()
  }

  // Takes one of two ways: keys are imported with a single request, while other services get a
  // session token and are authorized with it, in a window if no credentials were given. Failures
  // end in `error`, so callers needn't wait for the result.
  const runIntegrationConnect = async (key: string, label: string, credentials?: Values, params?: Values) => {
    setConnecting(key)
    setError(null)
    // Signing in to a service takes a while, in which the user may go to another workspace.
    const place = pagePlace()
    // Declared out here so that the failure and the clean-up below can reach them, however far the
    // sign-in came.
    let authWindow: Window | null = null
    let endHandOver = () => {}
    try {
      if (isApiKeyProvider(key)) {
        await importConnection(key, credentials ?? {}, label)
        succeed(key)
        return
      }
      if (!credentials) {
        // Within the click, before any request: browsers block it later.
        authWindow = isDesktopApp()
          ? desktopAuthWindow()
          : window.open('', '_blank', authPopupFeatures(500, 600))
        // Some blockers hand out a window that can tell nothing of itself.
        const isClosed: boolean | undefined = authWindow?.closed
        // Only a plain `false` will do: a window that is missing, already closed, or gives
        // `undefined` counts as blocked.
        if (!authWindow || isClosed !== false) {
          setError('Modal blocked by browser. Please allow pop-ups for this site and try again.')
          return
        }
        endHandOver = handOverWindow(authWindow)
        // Set only when there is a window, and this is what lets the form be cancelled during a
        // sign-in.
        setSignIn({ key, authWindow })
      }
      const { token } = await nangoApi.createConnectSession(key)
      // The user may have closed the window while the token was fetched. That ends the attempt
      // without a message. With credentials there is no window, and the check lets it go on.
      if (authWindow?.closed) return
      const { connectionId } = await connectService.authorize(
        key,
        token,
        connectPopupOptions(credentials, params),
      )
      void desktopBridge()?.focusWindow?.()
      // Recorded for the workspace noted at the start, not for the one open by now. Without an id
      // there is nothing to record, yet the sign-in still counts as a success.
      if (connectionId) await recordConnection(place, key, connectionId, label)
      succeed(key)
    } catch (failure) {
      authWindow?.close()
      // Turning back is the user's choice: it shows no message and isn't tracked as a failure.
      if (isConnectCancelled(failure)) return
      if (!isApiKeyProvider(key))
        trackEvent('integration_connect_failed', { provider: key, error: messageOf(failure, 'unknown') })
      setError(
        messageOf(failure, isApiKeyProvider(key) ? 'Failed to import connection' : 'Failed to connect'),
      )
    } finally {
      endHandOver()
      // Compares windows and not keys, so an older attempt that ends late can't clear a newer
      // sign-in to the same service.
      setSignIn((now) => (now?.authWindow === authWindow ? undefined : now))
      end(key)
    }
  }

  /** The list of services leaves out what their forms ask. */
  const askWithDetails = async (entry: NangoCatalogEntry, label: string) => {
    const key = entry.unique_key
    // What these services ask is kept in the app, so their form opens without a request.
    if (isApiKeyProvider(key)) {
      setAsked({ integration: { ...entry, credentials: API_KEY_CONNECTION_SCHEMAS[key] }, label })
      return
    }
    setConnecting(key)
    try {
      const { auth_mode, credentials, connection_config } = await nangoApi.getIntegration(key)
      // An empty or missing mode falls back to the one from the list, because it decides how the
      // form's values are sent.
      const details = { auth_mode: auth_mode || entry.auth_mode, credentials, connection_config }
      // If another form was opened while the details loaded, that one stays and this one is
      // dropped.
      setAsked((asked) => asked ?? { integration: { ...entry, ...details }, label })
    } catch {
      setError('Failed to load credential form for this integration.')
    }
    end(key)
  }

  const connect = (entry: NangoCatalogEntry) => {
    const { unique_key: key, display_name, auth_mode, connection_config } = entry
    setError(null)
    setSuccessKey(null)
    trackEvent('integration_connect_started', { provider: key })
    const name = clampConnectionLabel(display_name) || key
    // A label that differs from the name tells, a few lines below, that the name was taken.
    const label = clampConnectionLabel(uniqueConnectionName(name, takenNames))
    const mode = chooseConnectMode({
      requiresCredentialForm: needsCredentialForm(auth_mode, key),
      hasConnectionConfig: Object.keys(connection_config ?? {}).length > 0,
      nameTaken: label !== name,
    })
    // Called directly, with nothing awaited before it, so that the window still opens within the
    // click. A prompt makes do with what the list knows, and any other mode first loads the
    // details.
    if (mode === 'connect') void runIntegrationConnect(key, label)
    else if (mode === 'prompt') setAsked({ integration: entry, label })
    else void askWithDetails(entry, label)
  }

  // A sign-in to another service may still be going on. It doesn't belong to this form, and
  // closing the form must leave its window open.
  const askedSignIn = signIn?.key === asked?.integration.unique_key ? signIn : undefined
  const dialogs: ReactNode = asked && (
    <CredentialFormDialog
      key={asked.integration.unique_key}
      integration={asked.integration}
      initialLabel={asked.label}
      isBusy={connecting === asked.integration.unique_key}
      isCancellable={askedSignIn !== undefined}
      error={error ?? undefined}
      onClose={() => {
        askedSignIn?.authWindow.close()
        setAsked(undefined)
        setError(null)
      }}
      onSubmit={(credentials, params, label) => {
        const { unique_key, auth_mode } = asked.integration
        // The connect service tells these two steps from a plain sign-in by their type.
        const type = auth_mode?.toUpperCase() === 'TWO_STEP' && { type: 'TWO_STEP' }
        // For two steps the type is added even to an empty form, so the credentials are never
        // missing and no window opens. An empty form of any other kind becomes `undefined` and
        // leads to a sign-in window.
        void runIntegrationConnect(unique_key, label, filled({ ...credentials, ...type }), filled(params))
      }}
    />
  )
  return { connecting, error, setError, successKey, setSuccessKey, connect, dialogs }
}
