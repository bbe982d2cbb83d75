/** A project's choices about tools. */
import type { ProjectMode } from '@/core/endpoints/project-tools'

import { worldPart } from '../world'
import type { World } from '../world'

export interface ToolSettings {
  mode: ProjectMode
  /** Actions that run without asking. */
  allowed: Set<string>
  /** By connection, MCP server or built-in ability; what is missing is as it is by default. */
  enabled: Map<string, boolean>
  /** Desktop applications that agents may always use: bundle id and name. */
  computerApps: Map<string, string>
}

const settings = worldPart(() => new Map<string, ToolSettings>())

export function toolSettings(world: World, projectId: string): ToolSettings {
  const known = settings(world).get(projectId)
  if (known) return known
  const fresh: ToolSettings = {
    mode: 'auto',
    allowed: new Set(),
    enabled: new Map(),
    computerApps: new Map([['com.example.notes', 'Notes']]),
  }
  settings(world).set(projectId, fresh)
  return fresh
}
