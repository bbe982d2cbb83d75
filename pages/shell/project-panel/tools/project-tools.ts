/** A project's tools as its tools tab lists them. */
import type { ComputerUseStatus } from '@host/bridge'
import {
  BROWSER_USE_TOOL_ID,
  COMPUTER_USE_TOOL_ID,
  type ProjectTool,
  type ProjectToolsProfile,
} from '@/core/endpoints/project-tools'

type Connection = ProjectToolsProfile['integrations'][number]

export interface ToolGroup {
  /** Absent for tools whose service nobody has connected. */
  connection?: Connection
  id: string
  label: string
  provider: string
  tools: ProjectTool[]
}

const BUILT_IN = new Set([BROWSER_USE_TOOL_ID, COMPUTER_USE_TOOL_ID])

/** The tools of a service that is connected more than once are dealt out to its connections in turn. */
export function groupToolsByConnection(
  connections: readonly Connection[],
  pool: readonly ProjectTool[],
): ToolGroup[] {
  const connected = connections
    .filter(({ id }) => !BUILT_IN.has(id))
    .map((connection): ToolGroup => {
      const { id, provider, label } = connection
      return { connection, id, label: label?.trim() || provider, provider, tools: [] }
    })
  const unmatched = new Map<string, ToolGroup>()
  const dealt = new Map<string, number>()
  for (const tool of pool) {
    const key = tool.provider.toLowerCase()
    const groups = connected.filter(({ provider }) => provider.toLowerCase() === key)
    if (groups.length > 0) {
      const turn = dealt.get(key) ?? 0
      groups[turn % groups.length]!.tools.push(tool)
      dealt.set(key, turn + 1)
      continue
    }
    const { provider } = tool
    const group = unmatched.get(provider) ?? {
      id: `__unmatched-${provider}`,
      label: provider,
      provider,
      tools: [],
    }
    group.tools.push(tool)
    unmatched.set(provider, group)
  }
  return [...connected, ...unmatched.values()].sort((a, b) => a.label.localeCompare(b.label))
}

type ComputerStatus = Partial<ComputerUseStatus> | null | undefined

export function missingComputerUsePermissions(status: ComputerStatus): string[] {
  const { required, accessibility, screenRecording } = status?.permissions ?? {}
  if (required !== true) return []
  return [
    ...(accessibility === true ? [] : ['Accessibility']),
    ...(screenRecording === true ? [] : ['Screen Recording']),
  ]
}

export function computerUseStatusText(status: ComputerStatus, isEnabled: boolean): string {
  if (status?.platformSupported === false) return 'macOS and Linux only'
  if (!status?.installed) return 'Install to let the agent control desktop apps'
  if (status.updateRequired) return 'Update required'
  const missing = missingComputerUsePermissions(status)
  if (missing.length > 0) return `Needs ${missing.join(' and ')} permission`
  return isEnabled
    ? 'Local agent can control desktop apps (mouse, keyboard, screen)'
    : 'Installed — disabled for this project'
}

type ProjectToolAccess = 'no_access' | 'disabled' | 'allow_always' | 'available'

export function toolAccessStatus(
  tool: Pick<ProjectTool, 'user_accessible' | 'disabled' | 'pre_approved'>,
): ProjectToolAccess {
  if (!tool.user_accessible) return 'no_access'
  if (tool.disabled) return 'disabled'
  return tool.pre_approved ? 'allow_always' : 'available'
}

export const isEnabledByDefault = (flag: unknown): boolean => flag !== false
export const isExplicitlyEnabled = (flag: unknown): boolean => flag === true
