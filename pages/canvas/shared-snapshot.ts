/** Answers the requests of a shared canvas from what was captured when its link was made. Nothing can be changed. */
import type { SharedCanvasSnapshot } from '@/core/endpoints/canvases'
import { isRecord, textValue } from '@/core/json-record'
import { lookUp } from '@/core/look-up'
import { errorStatus } from '@/core/api/errors'
import { declaredAction, errorCodeOf, MAX_ACTION_ARGS_CHARS, readStorageRequest } from './host/canvas-actions'
import { type BootCapability, CanvasRpcError } from './protocol/canvas-protocol'
import { jsonWithin } from './protocol/foreign-values'
import type { CanvasHandlerSet } from './runner/canvas-runner'
import { formatShareTime } from './sharing/share-expiry'

/**
 * The keys are error codes that sharedLinkErrorText looks for before it turns to the HTTP status.
 */
const LINK_ERRORS: Readonly<Record<string, string>> = {
  share_expired: 'This link has expired. Ask the owner for a new one.',
  share_revoked: 'The owner turned this link off.',
  share_unavailable: 'This app is no longer available.',
}

/**
 * A code listed above wins over the status, so an expired link that is answered with 404 is still
 * told as expired. An error without a listed code is told by its status: 404 means a link that
 * isn't valid, and the rest get the general text.
 */
export function sharedLinkErrorText(error: unknown): string {
  const known = lookUp(LINK_ERRORS, errorCodeOf(error) ?? '')
  if (known) return known
  return errorStatus(error) === 404 ? "This link isn't valid." : "Couldn't load this shared app."
}

const READ_ONLY_SNAPSHOT_MESSAGE = "This is a read-only snapshot. Changes can't be made here."

/** Why a capture failed, as a canvas may know it. */
const SNAPSHOT_ERROR_CODES: readonly (string | undefined)[] = [
  'no_connection',
  'binding_required',
  'action_disabled',
  'action_failed',
  'action_output_changed',
  'rate_limited',
  'unknown_action',
]

/** The same text for the same value, in whatever order its members stand. */
export const snapshotArgsKey = (value: unknown): string =>
  textInOrder(JSON.parse(JSON.stringify(value) ?? 'null') as unknown)

/**
 * Sorts the members of each record by name on the way down, so {b: 1, a: [2, null]} gives
 * {"a":[2,null],"b":1}. Arrays keep their order, so [1,2] and [2,1] stay different. It counts on
 * the JSON round trip in snapshotArgsKey, which has already dropped undefined members.
 */
function textInOrder(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(textInOrder).join(',')}]`
  if (!isRecord(value)) return JSON.stringify(value)
  const members = Object.entries(value).toSorted(([a], [b]) => (a < b ? -1 : 1))
  return `{${members.map(([name, member]) => `${JSON.stringify(name)}:${textInOrder(member)}`).join(',')}}`
}

/** One that can't be compared was not captured either. */
function isCapturedWith(captured: unknown, args: unknown): boolean {
  try {
    // Arguments that are no record count as none, and so does a capture without arguments, so a
    // plain call matches a plain capture. The size is checked before the keys are built and
    // compared.
    const given = isRecord(args) ? args : {}
    return (
      jsonWithin(given, MAX_ACTION_ARGS_CHARS) !== undefined &&
      snapshotArgsKey(given) === snapshotArgsKey(captured ?? {})
    )
  } catch {
    return false // not plain JSON
  }
}

/**
 * Without a time the word "earlier" goes through formatShareTime, which hands its input back when
 * it can't be formatted.
 */
export const captureTime = ({ captured_at: time }: SharedCanvasSnapshot['snapshot']): string =>
  formatShareTime(textValue(time) ?? 'earlier')

/**
 * The handlers share one snapshot and one set of told actions, so a new set of handlers can show
 * the filter banner again.
 */
export function createSnapshotHandlers({ snapshot, capabilities }: SharedCanvasSnapshot): CanvasHandlerSet {
  const { actions, storage } = snapshot
  /** A changed filter is told once for each action. */
  const told = new Set<string>()
  const readOnly = () => new CanvasRpcError('action_failed', READ_ONLY_SNAPSHOT_MESSAGE)

  return {
    action: async (params, { pushBanner }) => {
      const { key: asked, args } = isRecord(params) ? params : {}
      const { key, mode } = declaredAction(capabilities ?? [], asked)
      // This stands before the lookup so that a write gets the read-only message, not the one
      // about data that wasn't included.
      if (mode === 'write') throw readOnly()
      const captured = lookUp(actions ?? {}, key)
      if (!captured || captured.status === 'skipped')
        throw new CanvasRpcError('action_failed', "This data wasn't included in the snapshot.")
      if (captured.status === 'error') {
        // A code outside the list reaches the canvas as action_failed, while the captured message
        // is still passed on. The list holds no undefined, so a code that passed the check is
        // there.
        const code = SNAPSHOT_ERROR_CODES.includes(captured.code) ? captured.code! : 'action_failed'
        throw new CanvasRpcError(code, captured.error || "This data couldn't be captured in the snapshot.")
      }
      // Other arguments don't stop the answer: the captured data is returned all the same, and the
      // banner says that it may not fit the filter.
      if (!told.has(key) && !isCapturedWith(captured.args, args)) {
        told.add(key)
        const time = captureTime(snapshot)
        pushBanner('info', `Filters aren't live in a shared snapshot. Showing the data captured ${time}.`)
      }
      return captured.data
    },

    storage: async (params) => {
      const { scope, op, key, prefix } = readStorageRequest(params)
      const records = storage?.[scope] ?? []
      // A key that wasn't captured gives undefined, not an error.
      if (op === 'get') return records.find((record) => record.key === key)?.value
      // Whatever is neither get nor list counts as a change and is refused.
      if (op !== 'list') throw readOnly()
      return records
        .filter((record) => record.key.startsWith(prefix))
        .map(({ key, value, updated_at: updatedAt }) => ({ key, value, updatedAt, updatedBy: '' }))
    },
  }
}

/** What the canvas is told that it can do: read what was captured. */
export const snapshotCapabilities = ({ capabilities, snapshot }: SharedCanvasSnapshot): BootCapability[] =>
  (capabilities ?? []).map((capability) => ({
    ...(capability as unknown as BootCapability),
    available: capability.mode === 'read' && lookUp(snapshot.actions ?? {}, capability.key)?.status === 'ok',
  }))
