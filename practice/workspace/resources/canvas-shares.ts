/** Snapshots of canvases that anyone with the link can open. */
import type {
  CanvasBundle,
  CanvasShare,
  CanvasShareCreated,
  SharedCanvasSnapshot,
  SnapshotCaptureEntry,
} from '@/core/endpoints/canvases'

import { del, get, post, publicGet, Refusal, text, withId } from '../http/call'
import type { CallContext } from '../http/call'
import { bundleOf, canvases, connectionsFor, requireGrant, requireManagedCanvas } from '../canvases/canvases'
import type { StoredCanvas, StoredShare } from '../canvases/canvases'
import { runAction } from '../canvases/canvas-services'
import { omit } from '../fields'
import { isoNow, newId } from '../world'
import type { World } from '../world'

const MINUTE = 60_000
const SHORTEST_LIFE = 5 * MINUTE
/**
 * 90 days come to 7,776,000,000 milliseconds, the same unit as the difference of two `getTime`
 * values it is compared with.
 */
const LONGEST_LIFE = 90 * 24 * 60 * MINUTE

/** Runs what the canvas reads, with the connections of the one who shares it. */
function capture(context: CallContext, canvas: StoredCanvas): SnapshotCaptureEntry[] {
  // Only the status of each action is settled here; `snapshotOf` fetches the data later, for the
  // entries marked 'ok'. Writes are skipped before connections are looked at, so a shared page
  // never triggers one. A missing connection marks its own entry and does not stop the share from
  // being made.
  return canvas.capabilities.map(({ key, provider, action, mode }) => {
    if (mode === 'write') return { key, provider, action, status: 'skipped' }
    const isConnected = connectionsFor(context, provider).length > 0
    return isConnected
      ? { key, provider, action, status: 'ok' }
      : { key, provider, action, status: 'error', error: 'You have no connection of this service.' }
  })
}

function snapshotOf(
  context: CallContext,
  canvas: StoredCanvas,
  entries: SnapshotCaptureEntry[],
  expires_at: string,
) {
  // Arguments are grouped by action key. An action without an entry is run with an empty object,
  // and the same arguments are stored beside the data.
  const readArgs = (context.body.read_args ?? {}) as Record<string, Record<string, unknown>>
  // Records are kept under a user id or under the word 'shared'. An owner who has stored nothing
  // yet yields an empty list.
  const valuesOf = (owner: string) => [...(canvas.records.get(owner)?.values() ?? [])]
  const snapshot: SharedCanvasSnapshot = {
    artifact: { id: canvas.id, name: canvas.name },
    version: { version: canvas.current_version ?? 1 },
    share: { expires_at },
    snapshot: {
      captured_at: isoNow(context.world),
      actions: Object.fromEntries(
        entries.map(({ key, status, error }) => [
          key,
          status === 'ok'
            ? {
                status,
                data: runAction(context.world, key, 'read', readArgs[key] ?? {}),
                args: readArgs[key] ?? {},
              }
            : { status, ...(error ? { code: 'no_connection', error } : {}) },
        ]),
      ),
      storage: { personal: valuesOf(context.userId), shared: valuesOf('shared') },
    },
    capabilities: canvas.capabilities.map((capability) => ({ ...capability })),
    storage: canvas.storage,
  }
  // Records and the storage settings are still references to the live canvas at this point. The
  // deep copy cuts them loose; without it, later edits would show through a link that promises the
  // state at `captured_at`.
  return structuredClone(snapshot)
}

/**
 * Expiry is worked out at each reading and is not written back: the stored status stays 'active'.
 * A share whose end is exactly now has already expired, and a revoked one stays 'revoked' after
 * its end has passed.
 */
const statusOf = ({ status, expires_at }: StoredShare, world: World): string =>
  status === 'active' && Date.parse(expires_at) <= world.now().getTime() ? 'expired' : status

/**
 * The token, the snapshot and the capture stay out of the listed record. The computed status
 * follows the spread so that it wins over the stored one.
 */
const recordOf = ({ world }: CallContext, share: StoredShare) => ({
  ...omit(share, 'token', 'snapshot', 'capture'),
  status: statusOf(share, world),
})

/**
 * The token alone finds the share, whichever canvas holds it, and no user is asked for. A known
 * link that no longer works gets 410 with a code for the reason, an unknown one gets 404. The
 * order decides which reason is given: an expired link to an archived canvas is reported as
 * expired.
 */
function requireSnapshot({ world, params }: CallContext): { canvas: StoredCanvas; share: StoredShare } {
  for (const canvas of canvases(world).values()) {
    const share = canvas.shares.find((one) => one.token === params.token)
    if (!share) continue
    const status = statusOf(share, world)
    if (status === 'expired') throw new Refusal(410, 'This link has expired.', { code: 'share_expired' })
    if (status !== 'active') throw new Refusal(410, 'This link was turned off.', { code: 'share_revoked' })
    if (canvas.archived_at) throw new Refusal(410, 'This canvas was archived.', { code: 'share_unavailable' })
    return { canvas, share }
  }
  throw new Refusal(404, 'There is no such link.')
}

export const canvasShares = [
  get<{ shares: CanvasShare[] }>('/canvases/:id/shares', (context) => ({
    shares: requireManagedCanvas(context).shares.map((share) => recordOf(context, share)),
  })),

  post<CanvasShareCreated>('/canvases/:id/shares', (context) => {
    const { world, body } = context
    const canvas = requireManagedCanvas(context)
    requireGrant(context, canvas)
    // A date that cannot be read gives NaN, which fails both comparisons, so the negated range
    // check below refuses it too. With the grace, lives from 240,000 to 7,776,060,000 milliseconds
    // pass.
    const life = Date.parse(text(body.expires_at)) - world.now().getTime()
    // A minute of grace: the page has counted from its own clock.
    if (!(life >= SHORTEST_LIFE - MINUTE && life <= LONGEST_LIFE + MINUTE))
      throw new Refusal(400, 'A link lasts between 5 minutes and 90 days.')
    const expires_at = text(body.expires_at)
    // The same entries go into the stored capture, the snapshot and the answer, so the sharer is
    // told exactly what the link will show.
    const entries = capture(context, canvas)
    const share: StoredShare = {
      id: newId(),
      token: newId(),
      status: 'active',
      expires_at,
      created_at: isoNow(world),
      view_count: 0,
      version: canvas.current_version ?? 1,
      capture: entries,
      snapshot: snapshotOf(context, canvas, entries, expires_at),
    }
    // New shares go to the front, so the list runs from newest to oldest.
    canvas.shares.unshift(share)
    return {
      url: `${world.pagesUrl}/shared/apps/${share.token}`,
      share: recordOf(context, share),
      capture: entries,
    }
  }),

  del('/canvases/:id/shares/:shareId', (context) => {
    // The share stays in the list with its snapshot; the changed status is what makes
    // `requireSnapshot` turn the link away.
    withId(requireManagedCanvas(context).shares, context.params.shareId, 'link').status = 'revoked'
  }),

  publicGet<SharedCanvasSnapshot>('/canvas-shares/:token', (context) => {
    const { share } = requireSnapshot(context)
    // Counted only after the link has proved valid. The bundle call does not count, so a page that
    // fetches both adds one view.
    share.view_count += 1
    return share.snapshot
  }),
  publicGet<CanvasBundle>('/canvas-shares/:token/bundle', (context) => {
    const { canvas, share } = requireSnapshot(context)
    // The bundle is that of the version shared, not the current one, so the page's code keeps
    // matching the frozen data.
    return bundleOf(canvas, share.version)
  }),
]
