/**
 * What agents may do with the apps of the user's computer. They never control this application, some apps
 * are off limits, and input whose target is unknown is refused. No prompt can talk its way past these rules.
 */
import { BLOCKED_APPS } from './blocked-apps'

/** They change nothing, so they may be sent again when an answer was lost. */
export const READ_ONLY_TOOLS: ReadonlySet<string> = new Set([
  'list_apps',
  'list_windows',
  'get_window_state',
  'get_accessibility_tree',
  'get_screen_size',
  'get_desktop_state',
  'zoom',
  'verify_state',
  'check_permissions',
  'health_report',
  'get_browser_state',
  'get_session',
  'get_session_state',
  'list_sessions',
])

/** They look at the window of one app, or work in a page that they name themselves. */
const APP_OBSERVE_TOOLS: ReadonlySet<string> = new Set([
  'get_window_state',
  'zoom',
  'verify_state',
  'get_browser_state',
  'browser_click',
  'browser_type',
  'browser_navigate',
  'browser_pointer',
  'browser_dialog',
])

/** They reach no app, beside those that only read. */
const APPLESS_TOOLS: ReadonlySet<string> = new Set([
  'wait',
  'screenshot',
  'move_cursor',
  'get_cursor_position',
  'get_agent_cursor_state',
  'set_agent_cursor_enabled',
  'set_agent_cursor_motion',
  'set_agent_cursor_theme',
  'clipboard_read',
  'clipboard_write',
  'start_session',
  'end_session',
  'escalate_session',
  'get_recording_state',
  'set_recording',
  'get_config',
  'set_config',
])

/**
 * The first two would write files anywhere with this application's rights; consent is the user's to give;
 * the last two would start apps with any flags.
 */
const STRIPPED_ARGUMENTS: Record<'every tool' | 'launch_app', readonly string[]> = {
  'every tool': ['screenshot_out_file', 'debug_image_out', 'user_has_confirmed_enabling'],
  launch_app: ['additional_arguments', 'creates_new_application_instance'],
}

export type ToolArguments = Record<string, unknown>

export type CallTarget =
  | { kind: 'none' }
  | { kind: 'screen' }
  | { kind: 'frontmost' }
  /** By its process, or as a launch names it. */
  | { kind: 'app'; pid?: number; bundleId?: string; name?: string }

export interface RunningApp {
  pid: number
  bundle_id: string | null
  name: string | null
  /** The app is in front. */
  active: boolean
}

/** What tells this application from others. */
export interface SelfIdentity {
  readonly pids: ReadonlySet<number>
  readonly bundleIds: ReadonlySet<string>
}

interface PolicyContext {
  self: SelfIdentity
  lookupApp: (pid: number) => RunningApp | undefined
  frontmost?: RunningApp
}

export type PolicyDecision =
  | { allowed: true }
  | {
      allowed: false
      code: 'orvel_blocked_self' | 'orvel_blocked_app' | 'orvel_target_unknown'
      /** A sentence for the agent. */
      message: string
    }

export function sanitizeArguments(
  tool: string,
  given: ToolArguments,
): { args: ToolArguments; stripped: string[] } {
  const hostOnly = [
    ...STRIPPED_ARGUMENTS['every tool'],
    ...(tool === 'launch_app' ? STRIPPED_ARGUMENTS.launch_app : []),
  ]
  const isHostOnly = ([key]: [string, unknown]) => hostOnly.includes(key)
  const entries = Object.entries(given)
  return {
    args: Object.fromEntries(entries.filter((entry) => !isHostOnly(entry))),
    stripped: entries.filter(isHostOnly).map(([key]) => key),
  }
}

export function resolveCallTarget(tool: string, args: ToolArguments): CallTarget {
  if (tool === 'launch_app')
    return { kind: 'app', bundleId: readText(args.bundle_id), name: readText(args.name) }
  if (tool === 'get_desktop_state') return { kind: 'screen' }
  const pid = readPid(args.pid)
  if (APP_OBSERVE_TOOLS.has(tool)) return pid === undefined ? { kind: 'none' } : { kind: 'app', pid }
  if (READ_ONLY_TOOLS.has(tool) || APPLESS_TOOLS.has(tool)) return { kind: 'none' }
  // All else counts as input, also what a newer driver may bring. Without a process it goes to the app in front.
  return pid === undefined ? { kind: 'frontmost' } : { kind: 'app', pid }
}

function readPid(value: unknown): number | undefined {
  const pid = typeof value === 'string' && value.trim() ? Number(value) : value
  return typeof pid === 'number' && Number.isFinite(pid) ? pid : undefined
}

const readText = (value: unknown): string | undefined =>
  (typeof value === 'string' && value.trim()) || undefined

interface AppIdentity {
  pid?: number
  bundleId?: string | null
  name?: string | null
}

/** Why agents have no business with the app; none for an ordinary one. */
function blockedReason({ bundleId, name }: AppIdentity): string | undefined {
  const [id, title] = [bundleId?.toLowerCase() ?? '', name?.toLowerCase() ?? '']
  return BLOCKED_APPS.find(
    ({ bundleIds, names }) => bundleIds.some((one) => one.toLowerCase() === id) || names.includes(title),
  )?.reason
}

export function evaluateCall(tool: string, target: CallTarget, context: PolicyContext): PolicyDecision {
  const { self, lookupApp, frontmost } = context
  if (target.kind === 'none' || target.kind === 'screen') return { allowed: true }
  if (target.kind === 'frontmost') {
    if (frontmost) return checkApp(identityOf(frontmost), self)
    return unknownTarget(
      `Orvel blocked ${tool}: the frontmost app could not be identified. ` +
        'Pass pid and window_id from list_windows to target an exact window.',
    )
  }
  if (target.pid === undefined) return checkApp(target, self)
  const app = lookupApp(target.pid)
  if (!app && !APP_OBSERVE_TOOLS.has(tool))
    return unknownTarget(
      `Orvel blocked ${tool}: pid ${target.pid} is not a known app. ` +
        'Call list_windows and use a pid from its rows.',
    )
  return checkApp(app ? identityOf(app) : target, self)
}

const identityOf = ({ pid, bundle_id, name }: RunningApp): AppIdentity => ({ pid, bundleId: bundle_id, name })

const unknownTarget = (message: string): PolicyDecision => ({
  allowed: false,
  code: 'orvel_target_unknown',
  message,
})

function checkApp(app: AppIdentity, self: SelfIdentity): PolicyDecision {
  const { pid, bundleId, name } = app
  if ((pid !== undefined && self.pids.has(pid)) || (bundleId && self.bundleIds.has(bundleId)))
    return {
      allowed: false,
      code: 'orvel_blocked_self',
      message: 'Orvel cannot control its own window. Use the in-app tools instead.',
    }
  const reason = blockedReason(app)
  if (!reason) return { allowed: true }
  const title = name || bundleId || (pid === undefined ? 'this app' : `pid ${pid}`)
  return {
    allowed: false,
    code: 'orvel_blocked_app',
    message:
      `Orvel blocked this action: ${title} cannot be controlled (${reason}). ` +
      'Do not retry through another route; tell the user if this app is required.',
  }
}
