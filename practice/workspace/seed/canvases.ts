/** Small apps that agents have built for their colleagues. */
import type { canvasSources } from './canvas-sources'
import type { PersonKey, WorkspaceKey } from './people'
import type { ProjectKey } from './projects'

/**
 * Workspace, project and owner are keys of other seeds, so a key that does not exist there fails
 * the type check.
 */
interface CanvasSeed {
  workspace: WorkspaceKey
  /**
   * Left out for a canvas that hangs on no project, as the packing list does. The type does not
   * tie this to visibility, so a seed with 'project' as its visibility has to name one itself.
   */
  project?: ProjectKey
  owner: PersonKey
  name: string
  description: string
  /**
   * Either the name of an icon, such as 'kanban', or an emoji, such as the one of the packing
   * list.
   */
  icon: string
  visibility: 'private' | 'project' | 'workspace'
  daysOld: number
  /**
   * The import is type-only: a misspelt key fails to compile, yet nothing of the sources is loaded
   * here.
   */
  source: keyof typeof canvasSources
  /** What changed in each version, the first one first. */
  versions: string[]
  /** Actions of connected services, as "service.action". */
  actions: string[]
  storage?: { personal?: boolean; shared?: boolean }
  isArchived?: boolean
}

export const canvases: readonly CanvasSeed[] = [
  {
    workspace: 'northwind',
    project: 'storefront',
    owner: 'yara',
    name: 'Returns board',
    source: 'returnsBoard',
    description: 'Every return of the week with its reason, and a button for the label.',
    icon: 'package',
    visibility: 'workspace',
    daysOld: 3,
    versions: ['First version', 'Group by reason', 'Print labels'],
    actions: ['google-mail.search_messages', 'google-mail.send_message'],
    storage: { shared: true },
  },
  {
    workspace: 'northwind',
    project: 'numbers',
    owner: 'mina',
    name: 'Deals by stage',
    source: 'dealsByStage',
    description: 'Open deals of the wholesale team.',
    icon: 'kanban',
    visibility: 'project',
    daysOld: 12,
    versions: ['First version'],
    actions: ['hubspot.list_deals'],
  },
  {
    workspace: 'northwind',
    owner: 'yara',
    name: 'Packing list',
    source: 'packingList',
    description: 'A checklist for the photo studio.',
    icon: '📦',
    visibility: 'private',
    daysOld: 1,
    versions: ['First version'],
    actions: [],
    storage: { personal: true },
  },
  {
    workspace: 'northwind',
    owner: 'jonas',
    name: 'Winter sale countdown',
    source: 'saleCountdown',
    description: 'Hours until the sale begins.',
    icon: 'hourglass',
    visibility: 'workspace',
    daysOld: 90,
    versions: ['First version'],
    actions: [],
    isArchived: true,
  },
]
