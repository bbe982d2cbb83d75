/** Canvases: who sees them, what they may use, and what their snapshots hold. */
import type {
  CanvasActivityCall,
  CanvasBundle,
  CanvasCapability,
  CanvasShare,
  CanvasStorageRecord,
  SharedCanvasSnapshot,
  SnapshotCaptureEntry,
} from '@/core/endpoints/canvases'
import type { Canvas } from '@/core/records'

import { found, Refusal, withId } from '../http/call'
import type { CallContext } from '../http/call'
import { compileCanvas } from './canvas-compiler'
import type { CanvasFiles } from './canvas-compiler'
import { actionsOf, serviceOf, usableConnections } from '../integrations/integrations'
import type { Connection } from '../integrations/integrations'
import { isAdmin, ownRecords, projectUserIds } from '../people/people'
import { canvasSources } from '../seed/canvas-sources'
import { canvases as samples } from '../seed/canvases'
import { DAY, isoAgo, stableId, worldPart } from '../world'
import type { World } from '../world'

export interface StoredShare extends CanvasShare {
  token: string
  snapshot: SharedCanvasSnapshot
  capture: SnapshotCaptureEntry[]
}

interface StoredVersion {
  version: number
  change_summary: string
  created_at: string
  files: CanvasFiles
}

/**
 * Leaves out `can_manage` and `can_edit`, since they depend on who is looking: `rightsOn` works
 * them out for each person from the owner, the visibility and the project.
 */
export interface StoredCanvas extends Omit<Canvas, 'can_manage' | 'can_edit'> {
  company_id: string
  versions: StoredVersion[]
  capabilities: Omit<CanvasCapability, 'available'>[]
  storage: { personal: boolean; shared: boolean }
  /** Which manifest each person has consented to, and what they no longer want to confirm. */
  grants: Map<string, { manifestHash: string; writeAlways: Set<string> }>
  /** The chosen connection by person and service: "user:service". */
  bindings: Map<string, string>
  /** By scope: a person's id, or "shared". */
  records: Map<string, Map<string, CanvasStorageRecord>>
  calls: (CanvasActivityCall & { user_id: string })[]
  shares: StoredShare[]
}

export const canvases = worldPart((world) => new Map(samples.map((sample) => seedCanvas(world, sample))))

/**
 * Ids are derived from names, so two samples with the same name would share an id, and the later
 * one would replace the earlier in the map.
 */
function seedCanvas(world: World, sample: (typeof samples)[number]): [string, StoredCanvas] {
  const { workspace, project, owner, name, description, icon, visibility, daysOld, versions } = sample
  const daysAgo = (days: number) => isoAgo(world, days * DAY)
  // With `daysOld` 10 and three versions, these were made 13, 12 and 11 days ago, the last update
  // was 10 days ago and an archived canvas was put away 9 days ago. The sample's storage has to
  // follow `unused()`, whose false values would otherwise overwrite it.
  const canvas: StoredCanvas = {
    id: stableId(`canvas ${name}`),
    company_id: stableId(`workspace ${workspace}`),
    project_id: project ? stableId(`project ${project}`) : null,
    owner_user_id: stableId(`user ${owner}`),
    name,
    description,
    visibility,
    metadata: { icon },
    archived_at: sample.isArchived ? daysAgo(daysOld - 1) : null,
    current_version: versions.length,
    updated_at: daysAgo(daysOld),
    versions: versions.map((change_summary, place) => ({
      version: place + 1,
      change_summary,
      created_at: daysAgo(daysOld + versions.length - place),
      files: canvasSources[sample.source],
    })),
    capabilities: sample.actions.flatMap(capabilityOf),
    ...unused(),
    storage: { personal: false, shared: false, ...sample.storage },
  }
  return [canvas.id, canvas]
}

/** What a canvas has before anybody opens it. */
export const unused = () => ({
  storage: { personal: false, shared: false },
  grants: new Map(),
  bindings: new Map(),
  records: new Map(),
  calls: [],
  shares: [],
})

/**
 * Gives a list of one or none, so that `flatMap` drops unknown actions without a word. The service
 * is what stands before the first dot, but the action is looked up by its whole id.
 */
export function capabilityOf(actionId: string): StoredCanvas['capabilities'] {
  const provider = actionId.slice(0, actionId.indexOf('.'))
  const action = actionsOf(provider)?.find(({ id }) => id === actionId)
  if (!action) return []
  return [
    {
      key: action.name,
      provider,
      provider_label: serviceOf(provider)?.display_name ?? provider,
      action: action.name,
      description: action.description,
      mode: action.permission,
      destructive: false,
      fixed_arg_keys: [],
      input_schema: { type: 'object' },
    },
  ]
}

/** Names what the canvas may do: a new one needs a new consent. */
export const manifestHash = ({ capabilities, storage }: StoredCanvas): string =>
  stableId(JSON.stringify([capabilities.map(({ key }) => key), storage]))

// Who may what

const isProjectMember = ({ world, userId }: CallContext, { project_id }: StoredCanvas): boolean => {
  // A canvas whose project can't be found has no members, which leaves editing to those who manage
  // it.
  const project = world.projects.get(project_id ?? '')
  return project !== undefined && projectUserIds(world, project).includes(userId)
}

export function rightsOn(context: CallContext, canvas: StoredCanvas) {
  const isOwner = canvas.owner_user_id === context.userId
  // Admins manage shared canvases but not private ones, which stay with their owner.
  const can_manage = isOwner || (canvas.visibility !== 'private' && isAdmin(context))
  // Project members may edit whatever the visibility is, so this doesn't tell whether a person may
  // see the canvas at all. That is up to `canvasesOf`: get the canvas through `requireCanvas`
  // first.
  return { can_manage, can_edit: can_manage || isProjectMember(context, canvas) }
}

/**
 * A private canvas passes only the owner's test; one for a project also passes for the project's
 * members.
 */
export const canvasesOf = (context: CallContext): StoredCanvas[] =>
  ownRecords(context, canvases(context.world)).filter(
    (canvas) =>
      canvas.visibility === 'workspace' ||
      canvas.owner_user_id === context.userId ||
      (canvas.visibility === 'project' && isProjectMember(context, canvas)),
  )

/**
 * Searches only what the person can see, so a hidden canvas is treated like one that doesn't
 * exist.
 */
export const requireCanvas = (context: CallContext): StoredCanvas =>
  withId(canvasesOf(context), context.params.id, 'canvas')

export function requireManagedCanvas(context: CallContext): StoredCanvas {
  // Visibility is settled first: the 403 below reaches only people who can see the canvas.
  const canvas = requireCanvas(context)
  if (!rightsOn(context, canvas).can_manage) throw new Refusal(403, 'Only its owner and admins can do this.')
  return canvas
}

/** The person's consent, as long as it covers what the canvas may do today. */
export function requireGrant({ userId }: CallContext, canvas: StoredCanvas) {
  const grant = canvas.grants.get(userId)
  // Covers both a person who never consented and one whose consent is out of date. The hash is
  // taken anew from the capability keys and the storage, so another action asks everyone again,
  // while a new description doesn't.
  if (grant?.manifestHash !== manifestHash(canvas))
    throw new Refusal(403, 'Allow this canvas first.', { code: 'consent_required' })
  return grant
}

// Which connection it uses

export const connectionsFor = (context: CallContext, provider: string): Connection[] =>
  usableConnections(context).filter((one) => one.provider === provider && one.is_active)

/**
 * Searches the connections that are usable now, so a choice that has since become inactive gives
 * undefined; no other connection steps in for it.
 */
export const boundConnection = (context: CallContext, canvas: StoredCanvas, provider: string) =>
  connectionsFor(context, provider).find(
    (one) => one.id === canvas.bindings.get(`${context.userId}:${provider}`),
  )

/**
 * Keyed by the files object itself, not by its content. Versions that share one object, as those
 * of a seeded canvas do, share a bundle, and an entry can go once its files are gone.
 */
const bundles = new WeakMap<CanvasFiles, Promise<CanvasBundle>>()

/** Compiled once: the files of a version never change. */
export function bundleOf({ versions }: StoredCanvas, version: number): Promise<CanvasBundle> {
  const { files } = found(
    versions.find((one) => one.version === version),
    'There is no such version.',
  )
  // The promise is kept rather than its result, so requests that arrive during a compilation wait
  // for the same one. Files changed in place would still get the old bundle.
  const bundle = bundles.get(files) ?? compileCanvas(files)
  bundles.set(files, bundle)
  return bundle
}
