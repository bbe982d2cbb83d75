/** The requests that pass through the host: the documents of all pages, and whatever its own pages load. */
import type { Protocol } from 'devtools-protocol/types/protocol'

import type { Addresses } from './addresses'
import type { Session } from './connection'
import type { ChromiumDefaultSession } from './default-session'
import type { ChromiumScheme } from './page-scheme'
import type { Windows } from './windows'

interface RequestContext {
  addresses: Addresses
  scheme: ChromiumScheme
  session: ChromiumDefaultSession
  windows: Windows
}

export function interceptRequests(engine: Session, context: RequestContext): void {
  const { addresses, scheme, session, windows } = context
  // The engine holds a paused request until it is failed, fulfilled or continued. An error in
  // decide therefore still has to end in an answer, or the request would hang.
  engine.on('Fetch.requestPaused', (paused) => {
    const { requestId } = paused
    decide(paused).catch((error) => {
      console.error(`[chromium] no answer for ${addresses.toPublic(paused.request.url)}`, error)
      engine.tell('Fetch.failRequest', { requestId, errorReason: 'Failed' })
    })
  })
  // The host's own schemes are paused for every kind of resource, since the host may have to
  // answer them itself; elsewhere only documents are.
  const ownPages = [...addresses.schemes].map((name) => ({ urlPattern: `http://${name}.localhost/*` }))
  engine.tell('Fetch.enable', {
    patterns: [...ownPages, { urlPattern: '*', resourceType: 'Document' }],
  })

  async function decide(paused: Protocol.Fetch.RequestPausedEvent) {
    const { requestId, request, frameId, resourceType, redirectedRequestId } = paused
    const page = resourceType === 'Document' ? windows.withTarget(frameId)?.page : null
    if (page) {
      const address = request.url + (request.urlFragment ?? '')
      // Asking uses up the address that the host itself requested, so this may run only once per
      // request: a second call would treat the host's own load as a navigation by the page.
      if (!page.mayNavigate(address, redirectedRequestId !== undefined)) {
        engine.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
        return
      }
      // The document stays paused until the page's bridge is registered and its permissions are
      // settled, because its first script may need both.
      await Promise.all([page.prepared, session.grantPermissions(request.url)])
    }
    const answer = await scheme.answer(request)
    if (answer) engine.tell('Fetch.fulfillRequest', { requestId, ...answer })
    else engine.tell('Fetch.continueRequest', { requestId })
  }
}
