/**
 * What a running canvas and the page around it say to each other: JSON-RPC 2.0 over window messages. Both ends take
 * their types from the tables here. The canvas asks and the page answers; news go both ways.
 */
import type { CanvasStorageScope } from '@/core/endpoints/canvases'

export const CANVAS_PROTOCOL = 'orvel-artifact/1'

/** Method to what it takes and what it answers. */
export interface CanvasRequests {
  'ui/initialize': { params: undefined; result: null }
  'orvel/action': { params: { key: string; args?: Record<string, unknown> }; result: unknown }
  'orvel/storage': { params: CanvasStorageParams; result: unknown }
  'ui/open-link': { params: { url: string }; result: null }
  'orvel/notify': { params: { kind?: string; message: string }; result: null }
}

interface CanvasStorageParams {
  scope: CanvasStorageScope
  op: 'get' | 'set' | 'delete' | 'list'
  key?: string
  value?: unknown
  prefix?: string
}

/** What the canvas tells, by method. */
export interface CanvasReports {
  'ui/notifications/initialized': undefined
  'orvel/notifications/error': { message: string }
  /** An element that somebody has picked in edit mode. */
  'orvel/notifications/selection': { enabled: boolean; selection?: unknown }
  'orvel/notifications/selection-ask': undefined
  'orvel/notifications/selection-image': { path: string; image: string }
  'orvel/notifications/navigation-stopped': undefined
}

/** What the page tells, by method. */
export interface HostNews {
  'orvel/notifications/edit-mode': {
    enabled: boolean
    command?: string | undefined
    canAsk: boolean
    askTitle?: string | undefined
  }
  'ui/notifications/theme-changed': CanvasTheme
}

export const CanvasNotification = {
  Edit: 'orvel/notifications/edit-mode',
  Selection: 'orvel/notifications/selection',
  Ask: 'orvel/notifications/selection-ask',
  SelectionImage: 'orvel/notifications/selection-image',
  Ready: 'ui/notifications/initialized',
  Error: 'orvel/notifications/error',
  Theme: 'ui/notifications/theme-changed',
} as const satisfies Record<string, keyof CanvasReports | keyof HostNews>

/** The canvas has stopped an attempt of its own code to go elsewhere. */
export const CANVAS_NAVIGATION_NOTIFICATION =
  'orvel/notifications/navigation-stopped' satisfies keyof CanvasReports

export interface CanvasTheme {
  theme: 'dark' | 'light'
  tokens: Record<string, string>
}

export interface BootCapability {
  key: string
  provider: string
  action: string
  description?: string | null | undefined
  mode: 'read' | 'write'
  destructive: boolean
  available: boolean
  fixedArgKeys: string[]
  inputSchema?: unknown
}

/** What a canvas knows when it starts. */
export interface CanvasBootRecord extends CanvasTheme {
  protocol: typeof CANVAS_PROTOCOL
  user: { id: string; name: string }
  artifact: { id: string; name: string; version: number }
  capabilities: BootCapability[]
  storage: Record<CanvasStorageScope, boolean>
  /** Elements remember where in the source they come from: for whoever may have them changed. */
  stamp: boolean
}

/** Answered to the canvas as it is; any other failure of a handler becomes a "host_error". */
export class CanvasRpcError extends Error {
  constructor(
    readonly code: string,
    message: string,
    readonly data?: unknown,
  ) {
    super(message)
  }
}
