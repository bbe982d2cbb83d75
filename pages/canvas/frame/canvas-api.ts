import type { CanvasBootRecord } from '../protocol/canvas-protocol'
import type { CanvasStorageScope } from '@/core/endpoints/canvases'
import type { HostLink } from './host-link'

/** The module "orvel": what a canvas can do beyond drawing. Each call may fail with a `code` and a message. */
export function createCanvasApi({ request }: HostLink, boot: CanvasBootRecord) {
  const storageOf = (scope: CanvasStorageScope) => ({
    get: (key: string) => request('orvel/storage', { scope, op: 'get', key }),
    set: (key: string, value: unknown) => request('orvel/storage', { scope, op: 'set', key, value }),
    delete: (key: string) => request('orvel/storage', { scope, op: 'delete', key }),
    list: (prefix = '') => request('orvel/storage', { scope, op: 'list', prefix }),
  })
  return {
    user: boot.user,
    canvas: boot.artifact,
    capabilities: boot.capabilities,
    /** Runs an action that the canvas declares, as the one who looks at it. */
    callAction: (key: string, args: Record<string, unknown> = {}) => request('orvel/action', { key, args }),
    personal: storageOf('personal'),
    shared: storageOf('shared'),
    openLink: (url: string) => request('ui/open-link', { url }),
    notify: (message: string, kind = 'info') => request('orvel/notify', { kind, message }),
  }
}
