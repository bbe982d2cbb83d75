/** Decides what the sites of each profile may use. A changed decision holds from the next request on. */
import type {
  BrowserPermissionDecision,
  BrowserPermissionDecisions,
  BrowserPermissionKey,
  OperationResult,
} from '../bridge'
import type { PermissionRequest } from '../runtime/guests'
import type { BrowserManager } from './browser-manager'
import {
  autoAllowOnAsk,
  CLIPBOARD_WRITE,
  ensureOsMediaAccess,
  mapBrowserPermission,
  mediaKindsFromDetails,
  permissionCheckAllows,
  promptMediaAccess,
} from './permission-rules'
import { profileNotFound } from './profiles'
import { defaultPermissions } from './types'

/**
 * Answers the permission questions of a profile's sites from the decisions kept in the profile's
 * record. The partition gets two handlers: a synchronous check that reads the stored decision, and
 * an asynchronous request that may also ask the user and the operating system. Both look the
 * decision up by profile id at the moment of the question, so changing the record is enough and
 * nothing is wired again.
 */
export class SitePermissions {
  constructor(private readonly browser: BrowserManager) {}

  wirePermissions(profileId: string, name: string): void {
    const partition = this.browser.host.runtime.guests.partition(name)
    const decisionFor = (key: BrowserPermissionKey) => this.getPermissions(profileId)[key]
    partition.setPermissionCheckHandler((permission) => {
      if (permission === CLIPBOARD_WRITE) return true
      const key = mapBrowserPermission(permission)
      return key !== null && permissionCheckAllows(decisionFor(key), key)
    })
    partition.setPermissionRequestHandler(async (request) => {
      if (request.permission === CLIPBOARD_WRITE) return true
      const key = mapBrowserPermission(request.permission)
      return key !== null && this.#mayUse(key, profileId, request)
    })
  }

  async #mayUse(key: BrowserPermissionKey, profileId: string, request: PermissionRequest): Promise<boolean> {
    const decision = this.getPermissions(profileId)[key]
    // Nobody decides for the sites of another account, nor goes on deciding once it is no more shown.
    const isShown = () => this.browser.isShown(profileId)
    if (!decision || decision === 'deny') return false
    if (decision !== 'allow') {
      if (autoAllowOnAsk(key)) return true
      // Only media can lead to a question; another undecided key that is not auto-allowed is
      // refused. The profile is looked at again after the dialog, since it may have gone out of
      // view while the user was thinking.
      if (key !== 'media' || !isShown() || !(await this.#askUser(request)) || !isShown()) return false
    }
    if (key !== 'media') return true
    const { facts, system } = this.browser.host.runtime
    const kinds = mediaKindsFromDetails(request.mediaTypes)
    // A failed system check counts as a refusal, so the request still gets its answer.
    return ensureOsMediaAccess({ platform: facts.platform, system }, kinds).catch((error) => {
      console.error('[browser] ensureOsMediaAccess failed', error)
      return false
    })
  }

  /** The view would cover the question. */
  async #askUser({ requestingOrigin, mediaTypes }: PermissionRequest): Promise<boolean> {
    const { host, viewport } = this.browser
    // This stands before the try, so that a suppression that failed is not released.
    await viewport.setOverlaySuppressed(true)
    try {
      return await promptMediaAccess(host.runtime.system, {
        parent: this.browser.getMainWindow(),
        securityOrigin: requestingOrigin,
        mediaTypes,
      })
    } finally {
      // Suppressions are counted: without this release after a failed prompt, the count would stay
      // above zero and keep the view hidden.
      await viewport.setOverlaySuppressed(false)
    }
  }

  getPermissions(profileId: string): BrowserPermissionDecisions {
    // Stored keys win over defaults: with only media stored as 'allow', geolocation stays 'deny'.
    // An unknown profile gets the plain defaults.
    return { ...defaultPermissions(), ...this.browser.profiles.get(profileId)?.record.permissions }
  }

  setPermission(
    profileId: string,
    key: BrowserPermissionKey,
    decision: BrowserPermissionDecision,
  ): OperationResult<{ permissions: BrowserPermissionDecisions }> {
    const record = this.browser.profiles.get(profileId)?.record
    if (!record) return profileNotFound
    record.permissions[key] = decision
    record.updatedAt = Date.now()
    this.browser.profiles.schedulePersist(true)
    return { success: true, permissions: this.getPermissions(profileId) }
  }
}
