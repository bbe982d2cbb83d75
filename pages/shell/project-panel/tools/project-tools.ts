/** A project's tools as its tools tab lists them. */
import type { ComputerUseStatus } from '@host/bridge'
import type { ProjectTool, ProjectToolsProfile } from '@/core/endpoints/project-tools'
import { groupBy } from '@/core/group-by'

type Connection = ProjectToolsProfile['integrations'][number]

export interface ToolGroup {
  id: string
  provider: string
  /** Absent for tools whose service nobody has connected. */
  connection?: Connection
  tools: readonly ProjectTool[]
}

/**
 * Case is ignored, so 'Slack' and 'slack' are one service. Tools and connections must both be
 * keyed through here, or the lookups between the two maps would miss.
 */
const serviceOf = ({ provider }: { provider: string }): string => provider.toLowerCase()

/** The tools of a service that is connected more than once are dealt out to its connections in turn. */
export function groupToolsByConnection(
  connections: readonly Connection[],
  pool: readonly ProjectTool[],
): ToolGroup[] {
  const toolsOf = groupBy(pool, serviceOf)
  const connectionsOf = groupBy(connections, serviceOf)
  const connected = connections.map((connection): ToolGroup => {
    const { id, provider } = connection
    const service = serviceOf(connection)
    const sharing = connectionsOf.get(service)!
    // Found by object identity, which works because `connectionsOf` is grouped from this same
    // array.
    const turn = sharing.indexOf(connection)
    // With two connections, places 0 and 2 go to turn 0 and place 1 to turn 1, so no tool appears
    // twice. A connection without tools still gets a group, with an empty list.
    const tools = toolsOf.get(service)?.filter((_, place) => place % sharing.length === turn) ?? []
    return { id, provider, connection, tools }
  })
  const others = pool.filter((tool) => !connectionsOf.has(serviceOf(tool)))
  const unmatched = [...groupBy(others, ({ provider }) => provider)]
  return [
    ...connected,
    ...unmatched.map(([provider, tools]) => ({ id: `__unmatched-${provider}`, provider, tools })),
  ]
}

type ComputerStatus = Partial<ComputerUseStatus> | null | undefined

/**
 * Nothing is missing unless `required` is exactly true, so a null status gives an empty list. Once
 * required, a permission that isn't reported counts as missing.
 */
export function missingComputerUsePermissions(status: ComputerStatus): string[] {
  const { required, accessibility, screenRecording } = status?.permissions ?? {}
  if (required !== true) return []
  return [
    ...(accessibility === true ? [] : ['Accessibility']),
    ...(screenRecording === true ? [] : ['Screen Recording']),
  ]
}

/**
 * The first obstacle found wins, so the order of the checks matters. An unreported
 * `platformSupported` doesn't count as unsupported, and a null status reads as not installed.
 */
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

/**
 * Lack of access outranks being disabled, and both outrank approval: a disabled tool that is
 * pre-approved reports 'disabled'.
 */
export function toolAccessStatus(
  tool: Pick<ProjectTool, 'user_accessible' | 'disabled' | 'pre_approved'>,
): ProjectToolAccess {
  if (!tool.user_accessible) return 'no_access'
  if (tool.disabled) return 'disabled'
  return tool.pre_approved ? 'allow_always' : 'available'
}

/**
 * The two differ for a flag that isn't set: undefined is true here and false in
 * `isExplicitlyEnabled`.
 */
export const isEnabledByDefault = (flag: unknown): boolean => flag !== false
export const isExplicitlyEnabled = (flag: unknown): boolean => flag === true
