/**
 * What the operator learns of the product's use. All of it passes through here, nothing leaves the page unless
 * the deployment names a collector, and no failure of it reaches the caller.
 */
import { deployment } from './config'
import type { ProductEvents } from './product-events'

type Properties = Readonly<Record<string, string | number | boolean | undefined>>

const BATCH_DELAY = 5000

let identity: { userId?: string; workspaceId?: string } = {}
let waiting: object[] = []
let timer: ReturnType<typeof setTimeout> | undefined

function record(type: 'track' | 'identify' | 'group' | 'page', name: string, properties: Properties): void {
  if (!deployment.analyticsUrl) return
  waiting.push({ type, name, properties, ...identity, at: new Date().toISOString() })
  timer ??= setTimeout(send, BATCH_DELAY)
}

function send(): void {
  clearTimeout(timer)
  timer = undefined
  if (waiting.length === 0) return
  const body = JSON.stringify({ key: deployment.analyticsKey, events: waiting })
  waiting = []
  // `keepalive` lets the last events out while the page closes. Lost ones are not worth a retry.
  fetch(deployment.analyticsUrl, { method: 'POST', body, keepalive: true }).catch(() => {})
}

if (deployment.analyticsUrl && typeof window !== 'undefined') window.addEventListener('pagehide', send)

/** Callers never wait for it. An event that tells nothing more is named alone. */
export function trackEvent<Name extends keyof ProductEvents>(
  event: Name,
  ...[properties]: ProductEvents[Name] extends undefined ? [] : [ProductEvents[Name]]
): void {
  record('track', event, { ...properties })
}

export const trackAnalyticsPage = (path: string): void => record('page', path, {})

/** `userId` is the identity provider's id of the signed-in account. */
export function identifyAnalyticsUser(
  userId: string,
  { email, name }: { email: string; name: string },
): void {
  identity = { ...identity, userId }
  record('identify', userId, { email, name })
}

/** Makes the workspace the user's group; without an id there is none. */
export function setAnalyticsWorkspace(
  workspaceId?: string | null,
  { name, created_at, suspended }: { name?: string; created_at?: string; suspended?: boolean } = {},
): void {
  const { workspaceId: _, ...user } = identity
  identity = workspaceId ? { ...user, workspaceId } : user
  if (workspaceId) record('group', workspaceId, { name, created_at, suspended })
}

export function resetAnalyticsIdentity(): void {
  identity = {}
}
