/**
 * What the engine would ask its user about the documents that a page loads. Nobody sees its questions, and the page
 * would wait for their answers for ever, so they are asked elsewhere.
 */
import type { Emitter } from '../../emitter'
import type { Session } from '../connection'
import type { GuestEvents } from './guest-events'

export const SHOWN_SCHEMES =
  'http https data blob about javascript file filesystem chrome chrome-error view-source devtools'.split(' ')

/** Whether the engine's address is for another application of the system. */
export const isExternal = (url: string): boolean =>
  url !== '' && !SHOWN_SCHEMES.includes(url.slice(0, url.indexOf(':')))

/** With these preferences the engine refuses such addresses without a question. */
export const GUEST_PREFERENCES = {
  policy: { url_blocklist: ['*'], url_allowlist: SHOWN_SCHEMES.map((scheme) => `${scheme}:*`) },
}

export interface LoginRequest {
  /** Who asks. */
  origin: string
  /** None when the user turns away. */
  answer: (login: { username: string; password: string } | null) => void
}

/** Documents come through here before the page takes them, as their servers may lead elsewhere or ask who is there. */
export function watchRequests(session: Session, page: Emitter<GuestEvents>): Promise<unknown> {
  session.on(
    'Fetch.requestPaused',
    ({ requestId, request, responseStatusCode = 0, responseHeaders = [] }) => {
      const isRedirect = responseStatusCode >= 300 && responseStatusCode < 400
      const location = responseHeaders.find(({ name }) => name.toLowerCase() === 'location')?.value ?? ''
      const isKnown = isRedirect && URL.canParse(location, request.url)
      const target = isKnown ? new URL(location, request.url).href : ''
      if (isExternal(target)) {
        // The page stays as it is.
        session.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
        page.emit('external-link', target)
      } else session.tell('Fetch.continueRequest', { requestId })
    },
  )
  session.on('Fetch.authRequired', ({ requestId, authChallenge: { origin } }) =>
    page.emit('login', {
      origin,
      answer: (login) =>
        session.tell('Fetch.continueWithAuth', {
          requestId,
          authChallengeResponse: login
            ? { response: 'ProvideCredentials', ...login }
            : { response: 'CancelAuth' },
        }),
    }),
  )
  return session.send('Fetch.enable', {
    // A server can only ask back for what was seen on its way out.
    patterns: [
      { resourceType: 'Document', requestStage: 'Request' },
      { resourceType: 'Document', requestStage: 'Response' },
      { resourceType: 'XHR', requestStage: 'Request' },
      { resourceType: 'Fetch', requestStage: 'Request' },
    ],
    handleAuthRequests: true,
  })
}
