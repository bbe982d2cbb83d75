/** What a canvas may do for the member who looks at it, against the service. */
import { capitalize } from '@/core/capitalize'
import {
  type CanvasCapability,
  type CanvasDetail,
  canvasesApi,
  type CanvasProvider,
} from '@/core/endpoints/canvases'
import { isRecord } from '@/core/json-record'
import { messageOf } from '@/core/message-of'
import { type BootCapability, CanvasRpcError } from '../protocol/canvas-protocol'
import { jsonWithin, textOf } from '../protocol/foreign-values'
import type { CanvasHandlerSet } from '../runner/canvas-runner'
import { recordReadActionArgs } from './read-action-args'

/**
 * Measured on the JSON text of the arguments: 262,144 characters pass, one more doesn't.
 */
export const MAX_ACTION_ARGS_CHARS = 256 * 1024
/** Far above what a service takes. */
const MAX_STORED_CHARS = 10_000_000

/**
 * Only the fields named here reach the canvas; others, such as the provider's label, stay behind.
 * Without fixed arguments the canvas gets an empty list.
 */
export const toBootCapabilities = (capabilities: readonly CanvasCapability[]): BootCapability[] =>
  capabilities.map(({ key, provider, action, description, mode, destructive, available, ...rest }) => ({
    key,
    provider,
    action,
    description,
    mode,
    destructive,
    available,
    fixedArgKeys: rest.fixed_arg_keys ?? [],
    inputSchema: rest.input_schema,
  }))

export const providersWithoutConnection = ({ viewer }: CanvasDetail): CanvasProvider[] =>
  viewer.providers.filter((provider) => !provider.has_any_connection)

/**
 * An empty label counts as none, so "shop" is then shown as "Shop".
 */
export const providerLabel = ({ label, provider }: Pick<CanvasProvider, 'label' | 'provider'>): string =>
  label || capitalize(provider)

/**
 * Anything can be thrown. Without a record as its body the result is empty, so callers can take
 * fields from it unchecked.
 */
const bodyOf = (thrown: unknown): Record<string, unknown> =>
  isRecord(thrown) && isRecord(thrown.body) ? thrown.body : {}

/** What the service calls its refusal. */
export const errorCodeOf = (thrown: unknown): string | undefined => {
  const { code } = bodyOf(thrown)
  return typeof code === 'string' ? code : undefined
}

/**
 * What the member gets to see before consenting: the same arguments that are then sent.
 */
export interface ConfirmationRequest {
  capability: CanvasCapability
  args: Record<string, unknown>
  connectionLabel: string | undefined
}

/**
 * The fields are always text, but may be empty when the service left them out.
 */
interface ConnectionOption {
  id: string
  label: string
  relationship: string
}

export interface ConnectionRequest {
  provider: string
  options: ConnectionOption[]
}

/** What the handlers need of the screen around them. */
interface CanvasActionsHost {
  /** The newest one, as it may change while a request is under way. */
  getDetail: () => CanvasDetail
  /** None when the user cancels. */
  confirm: (request: ConfirmationRequest) => Promise<{ always: boolean } | null>
  /**
   * None when the user cancels, which ends the action with "binding_required".
   */
  chooseConnection: (request: ConnectionRequest) => Promise<string | null>
  refreshDetail: () => void
}

/** What the canvas asks for, when it has declared that. */
export function declaredAction<Declared extends { key: string }>(
  capabilities: readonly Declared[],
  asked: unknown,
): Declared {
  // Compared strictly and by the declared keys alone: a number never matches its text, nor does a
  // name that objects merely inherit.
  const capability = capabilities.find(({ key }) => key === asked)
  if (capability) return capability
  throw new CanvasRpcError(
    'unknown_action',
    `Action "${textOf(asked)}" is not declared in this canvas's manifest`,
  )
}

const SCOPES = ['personal', 'shared'] as const
const STORAGE_OPS = ['get', 'set', 'delete', 'list'] as const

/**
 * Checks what the canvas sent, the scope before the operation, and throws "invalid_request" for
 * either. Key and prefix become text. The value stays as it came, so it can still be undefined.
 */
export function readStorageRequest(params: unknown) {
  const asked = isRecord(params) ? params : {}
  const scope = SCOPES.find((one) => one === asked.scope)
  if (!scope) throw new CanvasRpcError('invalid_request', 'scope must be personal or shared')
  const op = STORAGE_OPS.find((one) => one === asked.op)
  if (!op) throw new CanvasRpcError('invalid_request', `Unknown storage op ${textOf(asked.op)}`)
  return { scope, op, key: textOf(asked.key), prefix: textOf(asked.prefix), value: asked.value }
}

/**
 * Undefined means too long. What can't be written as JSON at all, such as a bigint, throws
 * instead, so the canvas can tell the two apart.
 */
function argsTextOf(args: object): string | undefined {
  try {
    return jsonWithin(args, MAX_ACTION_ARGS_CHARS)
  } catch {
    throw new CanvasRpcError('invalid_request', 'Action arguments must be plain JSON')
  }
}

/**
 * The connection bound to this canvas goes before the one that the service resolved. A bound one
 * that isn't in the list falls back to the resolved one, and with neither there is no label.
 */
function connectionLabelOf({ viewer }: CanvasDetail, provider: string): string | undefined {
  const {
    connections = [],
    bound_id,
    resolved_id,
  } = viewer.providers.find((one) => one.provider === provider) ?? {}
  const labelOf = (id?: string | null) => connections.find((one) => one.id === id)?.label
  return labelOf(bound_id) ?? labelOf(resolved_id)
}

/**
 * Comes from the body of a refusal, so its shape is checked: entries that aren't records are
 * dropped, and no list at all gives no options.
 */
const optionsOf = (thrown: unknown): ConnectionOption[] => {
  const { options } = bodyOf(thrown)
  return Array.isArray(options)
    ? options.filter(isRecord).map((option) => ({
        id: textOf(option.id),
        label: textOf(option.label),
        relationship: textOf(option.relationship),
      }))
    : []
}

/**
 * These refusals mean that the details held here are out of date. The action still fails, but the
 * details are read anew.
 */
const OUTDATED_CODES: readonly (string | undefined)[] = ['consent_required', 'artifact_updated']
/**
 * Counts the first call too. That leaves room for one confirmation and one choice of connection:
 * refused, refused, done.
 */
const MOST_CALLS = 3

/**
 * The newest write for each place, for as long as it is under way. All handlers share it, so the
 * order also holds when a canvas is started anew.
 */
const latestWrites = new Map<string, Promise<unknown>>()

/** A canvas may write on each keystroke without waiting for the one before: what it wrote last has to stay. */
function writeInOrder(place: string, write: () => Promise<unknown>): Promise<unknown> {
  // Goes on after a failure as well as a success. With nothing under way the write starts at once,
  // before this function returns.
  const written = latestWrites.get(place)?.then(write, write) ?? write()
  latestWrites.set(place, written)
  const forget = () => {
    // A later write may have taken the place by now. Removing that one would let a third write
    // start beside it.
    if (latestWrites.get(place) === written) latestWrites.delete(place)
  }
  // Handles the failure for this branch only, so the tidying leaves no unhandled rejection. The
  // caller still gets it from the promise returned.
  written.then(forget, forget)
  return written
}

/**
 * Made once for a running canvas, so both handlers ask the host for the details when they need
 * them and keep none from the start.
 */
export const createActionHandlers = (host: CanvasActionsHost): CanvasHandlerSet => ({
  action: async (params, { ask }) => {
    const asked = isRecord(params) ? params : {}
    const capability = declaredAction(host.getDetail().capabilities, asked.key)
    const args = isRecord(asked.args) ? asked.args : {}
    if (argsTextOf(args) === undefined)
      throw new CanvasRpcError('invalid_request', 'Action arguments are too large')
    const { key, mode, provider } = capability
    // Kept across the calls below, so a confirmed action isn't asked about again after a
    // connection has been chosen.
    let answer: { confirmed: boolean; always: boolean } = { confirmed: false, always: false }
    const confirm = async () => {
      const connectionLabel = connectionLabelOf(host.getDetail(), provider)
      const given = await ask(() => host.confirm({ capability, args, connectionLabel }))
      if (!given) throw new CanvasRpcError('confirmation_denied', 'You cancelled this action')
      answer = { confirmed: true, always: given.always }
    }

    // A mode that isn't known here counts as a change. Consent comes before the first call, so a
    // cancelled action never reaches the service.
    if (mode !== 'read' && !host.getDetail().viewer.grant?.write_always?.includes(key)) await confirm()
    for (let call = 0; call < MOST_CALLS; call++) {
      // Read for each call, as the version may have changed while a dialog was open.
      const { artifact, version } = host.getDetail()
      try {
        const result = await canvasesApi.invoke(artifact.id, key, {
          version: version.version,
          args,
          ...answer,
        })
        // The waiver is part of the grant in the details, which don't show it until they are read
        // anew.
        if (answer.always) host.refreshDetail()
        if (mode === 'read') recordReadActionArgs(artifact.id, version.version, key, args)
        return result?.data
      } catch (thrown) {
        const code = errorCodeOf(thrown)
        // A service that asks again although the answer was yes ends in the last branch, with its
        // own code, and the member isn't asked twice.
        if (code === 'confirmation_required' && !answer.confirmed) await confirm()
        else if (code === 'binding_required') {
          const request = { provider, options: optionsOf(thrown) }
          const connection = await ask(() => host.chooseConnection(request))
          if (connection === null)
            throw new CanvasRpcError('binding_required', 'Choose a connection to continue')
          // Has to be done before the loop goes round, since the next call relies on the stored
          // choice.
          await canvasesApi.setBinding(artifact.id, provider, connection)
          host.refreshDetail()
        } else {
          if (OUTDATED_CODES.includes(code)) host.refreshDetail()
          throw new CanvasRpcError(code ?? 'action_failed', messageOf(thrown, 'The action failed'))
        }
      }
    }
    // Reached when the third call too ended in a question that the member answered.
    throw new CanvasRpcError('action_failed', 'The action could not be completed')
  },

  storage: async (params) => {
    const { scope, op, key, prefix, value } = readStorageRequest(params)
    const { id } = host.getDetail().artifact
    // As JSON, the parts can't run into each other, whatever characters a key holds.
    const place = JSON.stringify([id, scope, key])
    try {
      switch (op) {
        case 'get':
          // Undefined when nothing is stored under the key.
          return (await canvasesApi.storageGet(id, scope, key))?.record?.value
        case 'set':
          // Undefined has no JSON text to measure, and is stored as null below. A value that can't
          // be written as JSON throws here and becomes "host_error".
          if (value !== undefined && jsonWithin(value, MAX_STORED_CHARS) === undefined)
            throw new CanvasRpcError('invalid_request', 'The value is too large')
          // Sets and deletes of a key share one queue, so a delete can't overtake the set before
          // it. Reading doesn't wait for them.
          await writeInOrder(place, () => canvasesApi.storagePut(id, scope, key, value ?? null))
          return null
        case 'delete':
          await writeInOrder(place, () => canvasesApi.storageDelete(id, scope, key))
          return null
        default: {
          const answer = await canvasesApi.storageList(id, scope, prefix)
          return (answer?.records ?? []).map(({ key, value, updated_at, updated_by }) => ({
            key,
            value,
            updatedAt: updated_at,
            updatedBy: updated_by,
          }))
        }
      }
    } catch (thrown) {
      // The refusal of a large value is thrown within this same block and has to keep its code.
      if (thrown instanceof CanvasRpcError) throw thrown
      const code = errorCodeOf(thrown)
      if (code === 'consent_required') host.refreshDetail()
      throw new CanvasRpcError(code ?? 'host_error', messageOf(thrown, 'The storage did not answer'))
    }
  },
})
