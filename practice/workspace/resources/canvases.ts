/*
 * Answers the calls with which people list, inspect, change and use canvases. Handlers fetch the
 * stored canvas, with a stricter lookup where its settings change, and work on that object
 * directly, so what one call sets the next one sees. A person first grants the manifest hash that
 * the detail call hands out; running actions and touching storage both require that grant. Someone
 * with several connections of a service must also bind one before an action of it runs. Each
 * action that runs is entered in the canvas's call list, which the activity call reads back.
 */
import type {
  CanvasActivityCall,
  CanvasBundle,
  CanvasDetail,
  CanvasProvider,
  CanvasStorageRecord,
} from '@/core/endpoints/canvases'
import type { Canvas } from '@/core/records'

import { del, get, patch, post, put, Refusal, text } from '../http/call'
import type { CallContext } from '../http/call'
import {
  boundConnection,
  bundleOf,
  canvasesOf,
  connectionsFor,
  manifestHash,
  requireCanvas,
  requireGrant,
  requireManagedCanvas,
  rightsOn,
} from '../canvases/canvases'
import type { StoredCanvas } from '../canvases/canvases'
import { runAction } from '../canvases/canvas-services'
import { omit, pick } from '../fields'
import { connectionsOf, relationshipOf, serviceOf } from '../integrations/integrations'
import { accountOf } from '../people/people'
import { isoNow, newId } from '../world'

/**
 * The rights depend on who asks, so this record has to be built for each caller and must not be
 * reused for another.
 */
const recordOf = (context: CallContext, canvas: StoredCanvas): Canvas => ({
  ...pick(canvas, 'id', 'name', 'description', 'project_id', 'owner_user_id', 'visibility', 'metadata'),
  ...pick(canvas, 'archived_at', 'current_version', 'updated_at'),
  ...rightsOn(context, canvas),
})

/**
 * Tells the viewer which connection an action would use. `resolved_id` is the bound one, or else
 * the only one there is: with one connection and no binding it is that one, with two and no
 * binding it is null, the case in which `invoke` answers 'binding_required'. `requestable` holds
 * connections of the same provider that are not among the viewer's own, each with the status of
 * the viewer's last request.
 */
function providerOf(context: CallContext, canvas: StoredCanvas, provider: string): CanvasProvider {
  const own = connectionsFor(context, provider)
  const bound = boundConnection(context, canvas, provider)
  // A connection without a label takes the name of its service, and the bare provider key if the
  // service is unknown.
  const labelOf = (label: string | null | undefined) => label ?? serviceOf(provider)?.display_name ?? provider
  return {
    provider,
    label: serviceOf(provider)?.display_name ?? null,
    has_any_connection: own.length > 0,
    connections: own.map(({ id, label }) => ({ id, label: labelOf(label) })),
    bound_id: bound?.id ?? null,
    resolved_id: (bound ?? (own.length === 1 ? own[0] : undefined))?.id ?? null,
    requestable: connectionsOf(context)
      .filter((one) => one.provider === provider && !own.includes(one))
      .map(({ id, label, owner_id, requests }) => ({
        id,
        label: labelOf(label),
        owner_name: accountOf(context.world, owner_id).name,
        access_request_status:
          requests.findLast((one) => one.requester_id === context.userId)?.status ?? null,
      })),
  }
}

/**
 * Needs at least one version, since the last one is read without a check; its files are left out.
 * A grant for an older manifest is still returned, with `current` false, so the page can ask
 * again. The set of standing permissions is spread into an array because JSON cannot carry a Set.
 * Two capabilities of one provider yield a single provider entry.
 */
function detailOf(context: CallContext, canvas: StoredCanvas): CanvasDetail {
  const grant = canvas.grants.get(context.userId)
  return {
    artifact: recordOf(context, canvas),
    version: {
      ...omit(canvas.versions.at(-1)!, 'files'),
      manifest_hash: manifestHash(canvas),
      manifest: { storage: canvas.storage },
    },
    capabilities: canvas.capabilities.map((capability) => ({
      ...capability,
      available: connectionsFor(context, capability.provider).length > 0,
    })),
    viewer: {
      user_id: context.userId,
      grant: grant
        ? { current: grant.manifestHash === manifestHash(canvas), write_always: [...grant.writeAlways] }
        : null,
      providers: [...new Set(canvas.capabilities.map(({ provider }) => provider))].map((provider) =>
        providerOf(context, canvas, provider),
      ),
    },
  }
}

/** Runs an action as the person who looks at the canvas, and notes it. */
function invoke(context: CallContext): { data: unknown } {
  // The checks run from the canvas to the person: declared action, version, grant, connection,
  // confirmation. Nothing is changed until all have passed, so a refused call leaves no entry in
  // the activity list.
  const { userId, params, body, world } = context
  const canvas = requireCanvas(context)
  const capability = canvas.capabilities.find((one) => one.key === params.action)
  // Builds the refusal without throwing it. The `throw` at each use is what lets TypeScript know
  // that `capability` exists afterwards.
  const refuse = (status: number, code: string, message: string, fields = {}) =>
    new Refusal(status, message, { code, ...fields })
  if (!capability) throw refuse(404, 'unknown_action', 'The canvas declares no such action.')
  // A page still open on an earlier version is turned away here, before its action can run against
  // declarations that may have changed.
  if (body.version !== canvas.current_version)
    throw refuse(409, 'artifact_updated', 'The canvas has a new version.')
  const grant = requireGrant(context, canvas)
  const { provider, mode, key } = capability
  const own = connectionsFor(context, provider)
  if (own.length === 0)
    throw refuse(409, 'no_connection', `You have no connection of ${capability.provider_label}.`)
  // A single connection needs no choice. With two or more and no binding, the refusal carries the
  // options, so the page can offer them and then call the binding route.
  if (own.length > 1 && !boundConnection(context, canvas, provider)) {
    const options = own.map((one) => ({
      id: one.id,
      label: one.label,
      relationship: relationshipOf(context, one),
    }))
    throw refuse(409, 'binding_required', 'Choose a connection.', { options })
  }
  // A write passes if this request confirms it or if the person has earlier allowed this key for
  // good; reads skip the question.
  if (mode === 'write' && !body.confirmed && !grant.writeAlways.has(key))
    throw refuse(409, 'confirmation_required', 'Confirm this first.')
  // The permission lives on the grant and is reached only by a write that has passed the check
  // above. Granting the canvas anew starts with an empty set and so withdraws it.
  if (mode === 'write' && body.always) grant.writeAlways.add(key)
  // The newest call goes first. The duration is made up from the key's length: a key of 12
  // characters gives 180 + 120 = 300.
  canvas.calls.unshift({
    id: newId(),
    created_at: isoNow(world),
    status: 'completed',
    duration_ms: 180 + key.length * 10,
    action_key: key,
    action_name: capability.action,
    provider,
    user_id: userId,
  })
  return { data: runAction(world, key, mode, (body.args ?? {}) as Record<string, unknown>) }
}

/** The records of a scope: one's own, or those that everyone sees. */
function storageOf(context: CallContext) {
  const canvas = requireCanvas(context)
  const { scope } = context.params
  // The scope must be one of the two words before it is used as an index, and the canvas must have
  // declared it.
  if ((scope !== 'personal' && scope !== 'shared') || !canvas.storage[scope])
    throw new Refusal(400, 'The canvas has no such storage.', { code: 'invalid_request' })
  requireGrant(context, canvas)
  const owner = scope === 'shared' ? 'shared' : context.userId
  // A first use creates the map and stores it on the canvas. Without storing it, a later `set` by
  // the caller would land in a map that nobody keeps. Even a mere read therefore leaves an empty
  // map behind.
  const records = canvas.records.get(owner) ?? new Map()
  canvas.records.set(owner, records)
  return records
}

export const canvasCalls = [
  get<{ artifacts: Canvas[] }>('/canvases', (context) => {
    const { query } = context
    // Archived and live canvases are never mixed: without `archived=true` only the live ones are
    // listed.
    const wantsArchived = query.get('archived') === 'true'
    const projectId = query.get('project_id')
    return {
      artifacts: canvasesOf(context)
        .filter((one) => (one.archived_at !== null) === wantsArchived)
        .filter((one) => !projectId || one.project_id === projectId)
        .map((one) => recordOf(context, one)),
    }
  }),
  get<CanvasDetail>('/canvases/:id', (context) => detailOf(context, requireCanvas(context))),
  patch('/canvases/:id', (context) => {
    const { world, body } = context
    const canvas = requireManagedCanvas(context)
    // An unknown word and a missing field both come out undefined, so the next line checks the
    // body to tell them apart. It refuses before anything is assigned, leaving the canvas
    // untouched.
    const visibility = (['private', 'project', 'workspace'] as const).find((one) => one === body.visibility)
    if (body.visibility !== undefined && !visibility) throw new Refusal(400, 'There is no such visibility.')
    if (visibility) canvas.visibility = visibility
    // The merge is shallow: `{ a: 1 }` with `{ b: 2 }` keeps both keys, but a nested object is
    // replaced whole.
    if (body.metadata) canvas.metadata = { ...canvas.metadata, ...body.metadata }
    // A blank name is ignored and the old one stays.
    if (text(body.name).trim()) canvas.name = text(body.name).trim()
    // A missing field leaves the state alone, true stamps the present time and false brings the
    // canvas back.
    if (body.archived !== undefined) canvas.archived_at = body.archived ? isoNow(world) : null
    canvas.updated_at = isoNow(world)
    return recordOf(context, canvas)
  }),
  get<CanvasBundle>('/canvases/:id/versions/:version/bundle', (context) =>
    bundleOf(requireCanvas(context), Number(context.params.version)),
  ),

  post('/canvases/:id/grant', (context) => {
    const canvas = requireCanvas(context)
    // The hash must be the one the person was shown, so a manifest that changed in the meantime
    // cannot be granted unseen.
    if (context.body.manifest_hash !== manifestHash(canvas))
      throw new Refusal(409, 'The canvas has changed. Review it again.', { code: 'artifact_updated' })
    canvas.grants.set(context.userId, { manifestHash: manifestHash(canvas), writeAlways: new Set() })
  }),
  del('/canvases/:id/grant', (context) => void requireCanvas(context).grants.delete(context.userId)),
  put('/canvases/:id/bindings/:provider', (context) => {
    const canvas = requireCanvas(context)
    const { provider = '' } = context.params
    const id = text(context.body.integration_connection_id)
    // Only a connection that the person can use for this very provider may be bound.
    if (!connectionsFor(context, provider).some((one) => one.id === id))
      throw new Refusal(404, 'There is no such connection.')
    // The key joins person and provider, so each person's choice stands apart and a new choice
    // replaces the former one.
    canvas.bindings.set(`${context.userId}:${provider}`, id)
  }),
  post<{ data?: unknown }>('/canvases/:id/actions/:action', invoke),

  get<{ records: CanvasStorageRecord[] } | { record: CanvasStorageRecord | null }>(
    '/canvases/:id/storage/:scope',
    (context) => {
      const records = storageOf(context)
      const key = context.query.get('key')
      // Testing for null lets an empty key count as a key. A key without a record answers with
      // null and not with a 404.
      if (key !== null) return { record: records.get(key) ?? null }
      // An empty prefix fits every key, so leaving it out lists the whole scope.
      const prefix = context.query.get('prefix') ?? ''
      return { records: [...records.values()].filter((record) => record.key.startsWith(prefix)) }
    },
  ),
  put('/canvases/:id/storage/:scope', (context) => {
    const { world, userId, body } = context
    const key = text(body.key)
    // The record is replaced whole. In the shared scope `updated_by` tells who wrote last.
    storageOf(context).set(key, { key, value: body.value, updated_at: isoNow(world), updated_by: userId })
  }),
  del('/canvases/:id/storage/:scope', (context) => {
    // Deleting a key that has no record changes nothing and is no error.
    storageOf(context).delete(context.query.get('key') ?? '')
  }),

  get<{ calls: CanvasActivityCall[] }>('/canvases/:id/activity', (context) => {
    const canvas = requireCanvas(context)
    // Asking for all without the right to manage is not refused; the answer then holds only the
    // caller's own calls.
    const seesAll = context.query.get('all') === 'true' && rightsOn(context, canvas).can_manage
    return { calls: canvas.calls.filter((one) => seesAll || one.user_id === context.userId) }
  }),
]
