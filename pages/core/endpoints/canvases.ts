import { isRecord, numericValue } from '../json-record'
import type { Canvas } from '../records'
import { soundCanvas } from '../sound-records'
import { at, del, form, free, get, listBelow, patch, post, publicGet, put, query } from './operation'

export interface CanvasCapability {
  key: string
  provider: string
  provider_label?: string | null
  action: string
  description?: string | null
  mode: 'read' | 'write'
  destructive: boolean
  available: boolean
  /** Names of the arguments that the canvas sets itself. */
  fixed_arg_keys?: string[] | null
  input_schema?: unknown
}

/** A service that the canvas uses, as far as the viewer has connections of it. */
export interface CanvasProvider {
  provider: string
  label?: string | null
  has_any_connection: boolean
  connections: { id: string; label: string }[]
  bound_id?: string | null
  resolved_id?: string | null
  /** Connections of colleagues that the viewer may ask for. */
  requestable: {
    id: string
    label: string
    owner_name?: string | null
    access_request_status?: string | null
  }[]
}

export interface CanvasVersion {
  /** 0 as long as nothing has been built. */
  version: number
  manifest_hash: string
  manifest: { storage?: { personal?: boolean; shared?: boolean } }
  change_summary?: string | null
  created_at?: string
}

export interface CanvasDetail {
  artifact: Canvas
  version: CanvasVersion
  capabilities: CanvasCapability[]
  viewer: {
    user_id: string
    /** Absent until the viewer consented; `current` when that covers the present manifest. */
    grant?: { current: boolean; write_always: string[] } | null
    providers: CanvasProvider[]
  }
}

/** Read by the canvas runtime alone. */
export interface CanvasBundle {
  runtime_modules?: unknown
  bundle: unknown
}

export type CanvasStorageScope = 'personal' | 'shared'

export interface CanvasStorageRecord {
  key: string
  value: unknown
  updated_at: string
  updated_by?: string | null
}

export interface CanvasActivityCall {
  id: string
  created_at: string
  status: string
  duration_ms: number
  action_key: string
  action_name: string
  provider: string
  error_message?: string | null
  decision_code?: string | null
}

export interface CanvasShare {
  id: string
  status: string
  expires_at: string
  created_at: string
  view_count: number
  version: number
}

export interface SnapshotCaptureEntry {
  key: string
  provider: string
  action: string
  status: 'ok' | 'skipped' | 'error'
  error?: string | null
}

export interface CanvasShareCreated {
  /** Holds the link's secret; the service gives it this once. */
  url: string
  share: CanvasShare
  capture: SnapshotCaptureEntry[]
}

export interface SharedCanvasSnapshot {
  artifact: { id: string; name: string }
  version: { version: number }
  share?: { expires_at?: string | null } | null
  snapshot: {
    captured_at?: string | null
    actions: Record<
      string,
      {
        status: SnapshotCaptureEntry['status']
        data?: unknown
        args?: unknown
        code?: string
        error?: string
      }
    >
    storage: Record<CanvasStorageScope, CanvasStorageRecord[]>
  }
  capabilities: (Record<string, unknown> & { key: string; mode: 'read' | 'write' })[]
  storage: Record<CanvasStorageScope, boolean>
}

interface CanvasActionCall {
  version: number
  args: Record<string, unknown>
  confirmed: boolean
  always: boolean
}

export interface NewCanvasShare {
  expires_at: string
  /** What the canvas last asked for, by action. */
  read_args: Record<string, unknown>
}

/** A service may leave out lists that are empty. */
const withLists = (detail: CanvasDetail): CanvasDetail => ({
  ...detail,
  artifact: soundCanvas.answered(detail.artifact),
  version: { ...detail.version, version: numericValue(detail.version?.version) ?? 0 },
  capabilities: detail.capabilities ?? [],
  viewer: {
    ...detail.viewer,
    providers: (detail.viewer?.providers ?? []).map((provider) => ({
      ...provider,
      connections: provider.connections ?? [],
      requestable: provider.requestable ?? [],
    })),
  },
})

/** Nothing counts as 0: nobody has opened a new link, and a call that was refused took no time. */
const withNumber =
  <Member extends string>(member: Member) =>
  <Row extends Record<Member, number>>(row: Row): Row => ({
    ...row,
    [member]: numericValue(row[member]) ?? 0,
  })

export const canvasesApi = {
  list: ({ projectId, archived }: { projectId?: string; archived?: boolean } = {}) =>
    get<Canvas[]>(at`/canvases`, form({ project_id: projectId, archived: archived ? 'true' : undefined }))
      .then(listBelow('artifacts'))
      .then(({ artifacts }) => ({ artifacts: soundCanvas.list(artifacts) })),
  get: (canvasId: string) => get<CanvasDetail>(at`/canvases/${canvasId}`).then(withLists),
  update: (canvasId: string, changes: Partial<Canvas> & { archived?: boolean }) =>
    patch(at`/canvases/${canvasId}`, changes),
  versions: (canvasId: string) => get<{ versions: CanvasVersion[] }>(at`/canvases/${canvasId}/versions`),
  bundle: (canvasId: string, version: number) =>
    get<CanvasBundle | null>(at`/canvases/${canvasId}/versions/${version}/bundle`),

  grant: (canvasId: string, manifestHash: string) =>
    post(at`/canvases/${canvasId}/grant`, { manifest_hash: manifestHash }),
  revoke: (canvasId: string) => del(at`/canvases/${canvasId}/grant`),
  setBinding: (canvasId: string, provider: string, connectionId: string) =>
    put(at`/canvases/${canvasId}/bindings/${free(provider)}`, { integration_connection_id: connectionId }),
  invoke: (canvasId: string, action: string, call: CanvasActionCall) =>
    post<{ data?: unknown }>(at`/canvases/${canvasId}/actions/${free(action)}`, call),

  storageList: (canvasId: string, scope: CanvasStorageScope, prefix?: string) =>
    get<{ records: CanvasStorageRecord[] }>(
      at`/canvases/${canvasId}/storage/${scope}`,
      query({ prefix: prefix || undefined }),
    ),
  storageGet: (canvasId: string, scope: CanvasStorageScope, key: string) =>
    get<{ record?: CanvasStorageRecord | null }>(at`/canvases/${canvasId}/storage/${scope}`, query({ key })),
  storagePut: (canvasId: string, scope: CanvasStorageScope, key: string, value: unknown) =>
    put(at`/canvases/${canvasId}/storage/${scope}`, { key, value }),
  storageDelete: (canvasId: string, scope: CanvasStorageScope, key: string) =>
    del(at`/canvases/${canvasId}/storage/${scope}`, undefined, { query: query({ key }) }),

  activity: (canvasId: string, all = false) =>
    get<CanvasActivityCall[]>(at`/canvases/${canvasId}/activity`, query({ all: all ? 'true' : undefined }))
      .then(listBelow('calls'))
      .then(({ calls }) => ({ calls: calls.map(withNumber('duration_ms')) })),
  listShares: (canvasId: string) =>
    get<CanvasShare[]>(at`/canvases/${canvasId}/shares`)
      .then(listBelow('shares'))
      .then(({ shares }) => ({ shares: shares.map(withNumber('view_count')) })),
  createShare: (canvasId: string, share: NewCanvasShare) =>
    post<CanvasShareCreated>(at`/canvases/${canvasId}/shares`, share),
  revokeShare: (canvasId: string, shareId: string) => del(at`/canvases/${canvasId}/shares/${shareId}`),
}

/** What anyone with a share link may read, without an account. */
export const canvasSharesApi = {
  get: async (token: string) => {
    const shared = await publicGet<SharedCanvasSnapshot>(at`/canvas-shares/${free(token)}`)
    if (!isRecord(shared.snapshot)) throw new TypeError('The answer holds no snapshot.')
    return {
      ...shared,
      artifact: soundCanvas.answered(shared.artifact),
      version: { version: numericValue(shared.version?.version) ?? 0 },
      storage: shared.storage ?? { personal: false, shared: false },
    }
  },
  bundle: (token: string) => publicGet<CanvasBundle | null>(at`/canvas-shares/${free(token)}/bundle`),
}
