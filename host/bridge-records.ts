/** The plain records that cross the desktop bridge, by the family that carries them. */

export type Platform = 'darwin' | 'win32' | 'linux'

/** The answer of an operation that acts: `error` is a sentence fit to show the user. */
export type OperationResult<Fields = object> =
  | ({ success: true } & Fields)
  | { success: false; error: string }

/**
 * Travels with the page transport and is read as `versions`, without a request to the host.
 */
export interface RuntimeVersions {
  runtime: string
  engine: string
  script: string
}

// Calls

export type JamAnchorType = 'dm' | 'topic'

interface JamMiniParticipant {
  userId: string
  name: string
  profileImageUrl?: string | null
  audioEnabled: boolean
  hasVideo: boolean
  isScreenShare: boolean
  isOverflow: boolean
  overflowCount: number
}

/**
 * `kind` decides which other field exists, so a reader must check it before using `intensity`,
 * `presetId` or `imageId`.
 */
export type BackgroundSelection =
  | { kind: 'none' }
  | { kind: 'blur'; intensity: 'slight' | 'strong' }
  | { kind: 'preset'; presetId: string }
  | { kind: 'custom'; imageId: string }

export interface JamMiniState {
  participants: JamMiniParticipant[]
  selfName: string
  selfMicEnabled: boolean
  selfCameraEnabled: boolean
  selfScreenShareEnabled: boolean
  /** The connection of the call is lost: others may neither hear nor see the user. */
  isReconnecting: boolean
  captionsEnabled: boolean
  captionLines: { key: string; speaker: string; text: string }[]
  reactionBursts: { id: string; emoji: string; name?: string }[]
  bgSupported: boolean
  bgSelection: BackgroundSelection
}

/**
 * An upload carries only a name and a data URL; the id appears in the list that is pushed with
 * `onJamMiniBgImages`.
 */
export interface JamMiniBackgroundImage {
  id: string
  name: string
  dataUrl: string
}

/**
 * The answer to `jamMiniReady`. It holds together what is otherwise pushed piece by piece, with
 * frames under their participant's id. The state can be null although images or frames are there.
 */
export interface JamMiniSnapshot {
  state: JamMiniState | null
  images: JamMiniBackgroundImage[]
  frames: Record<string, Uint8Array>
}

// Notifications, tray and inbox

/** What the workspace tells people of. */
export type NotificationKind =
  | 'thread_message'
  | 'topic_mention'
  | 'jam_started'
  | 'integration_access_requested'
  | 'integration_access_approved'
  | 'approval'
  | 'run_completed'
  | 'run_failed'

/**
 * Carries no id, and the one that `onNotificationClick` passes is optional too.
 */
export interface NotificationRequest {
  title: string
  subtitle?: string
  body: string
}

/**
 * The totals are fields of their own and may be missing; a reader must not expect them to equal
 * the lengths of the lists.
 */
export interface TrayMenuData {
  agents: { id: string; projectId: string; title: string }[]
  projects: { id: string; name: string }[]
  agentTotal?: number
  projectTotal?: number
  workspaceName?: string
}

/**
 * Having no session is told by passing null to `setTrayNovuSession`, not by a record with gaps.
 */
export interface BackgroundInboxSession {
  applicationIdentifier: string
  subscriberId: string
  subscriberHash: string
  apiUrl?: string
  socketUrl?: string
  workspaceName?: string
  pageOrigin?: string
}

export type AppCommand = 'search' | 'toggle-sidebar' | 'toggle-browser' | 'go-back' | 'go-forward'

// Updater

export type AppUpdaterStatus =
  | 'idle'
  | 'unsupported'
  | 'checking'
  | 'downloading'
  | 'ready'
  | 'manual'
  | 'not-available'
  | 'error'

/**
 * The type does not tie the optional fields to a status, so a reader must allow for a missing
 * `percent` even while downloading.
 */
export interface AppUpdaterState {
  status: AppUpdaterStatus
  currentVersion: string
  version?: string
  percent?: number
  downloadUrl?: string
  message?: string
  lastCheckedAt?: number
}

// Local agent

export interface HostAgentStatus {
  running: boolean
  error?: string
}

/**
 * The status is spread beside the id, not nested. For "*" a page has to apply it to all
 * workspaces, as no single one is named.
 */
export interface AgentStatusChange extends HostAgentStatus {
  /** "*" when every agent stopped at once. */
  workspaceId: string
}

// Project files and git sessions

export interface ProjectRef {
  workspaceId: string
  projectId: string
}

/**
 * A session is found only by all three ids together.
 */
export interface GitSessionRef extends ProjectRef {
  sessionId: string
}

/**
 * Unlike an `OperationResult`, the counts are present on a failure too, and `error` may be missing
 * then.
 */
export interface ProjectFilesSyncResult {
  success: boolean
  downloaded: number
  skipped: number
  deleted: number
  error?: string
}

/**
 * `children` is optional for folders as well, so a missing list has to be read like an empty one.
 * Statuses come beside the tree in `projectFilesList`, not on the nodes.
 */
export interface LocalFileTreeNode {
  name: string
  type: 'folder' | 'file'
  children?: LocalFileTreeNode[]
}

/**
 * There is no word for an unchanged file, so a map of statuses cannot list one.
 */
export type LocalFileStatus = 'added' | 'modified' | 'deleted' | 'renamed'

/**
 * The names are those of the agent's protocol: its `git_status_result` is passed on as this type
 * without conversion, so a field renamed here would no longer be found. A missing count means not
 * told, which differs from 0.
 */
export interface GitSessionStatus {
  success: boolean
  dirty_count?: number
  ahead_count?: number
  ahead_state?: 'known' | 'unknown'
  head_branch?: string
  head_commit_sha?: string
  error?: string
}

/**
 * Sent as the fields of an `OperationResult`, so they exist only once `success` has been checked.
 */
export interface GitPullRequestDraft {
  title: string
  body: string
  base_branch: string
  head_branch: string
  changed_files_count: number
  commits_ahead: number
  head_commit_sha: string
  commits_log: string
  name_status: string
  diff_stat: string
}

export interface GitDirtyDiff {
  name_status: string
  diff_stat: string
  diff_patch: string
  head_branch: string
  changed_files_count: number
}

// Screen sharing

export interface ScreenShareSource {
  /**
   * The id is what the page returns through `selectSource`, which also takes null.
   */
  id: string
  name: string
  thumbnailDataUrl: string | null
}

// In-app browser

export interface BrowserProfileSummary {
  id: string
  name: string
  color: string
  partition: string
  homeUrl: string
  createdAt: number
  updatedAt: number
  lastActiveAt: number
  bookmarkCount: number
  isDefault: boolean
}

/**
 * `profileId` and `id` together form the reference that tab requests take, where the id is called
 * `tabId`.
 */
export interface BrowserTabState {
  id: string
  profileId: string
  url: string
  title: string
  favicon: string | null
  isActive: boolean
  isLoading: boolean
  isAudible: boolean
  canGoBack: boolean
  canGoForward: boolean
  zoomFactor: number
}

/**
 * Removing one takes the profile's id too, so this id need only be unique within its profile.
 */
export interface BrowserBookmark {
  id: string
  url: string
  title: string
  createdAt: number
}

/**
 * Requests name a download by this id alone, without the profile, so it must be unique across
 * profiles.
 */
export interface BrowserDownloadState {
  id: string
  profileId: string
  fileName: string
  url: string
  savePath: string
  receivedBytes: number
  totalBytes: number
  state: 'progressing' | 'interrupted' | 'completed' | 'cancelled'
  startedAt: number
}

export type BrowserPermissionKey =
  | 'media'
  | 'notifications'
  | 'geolocation'
  | 'midiSysex'
  | 'pointerLock'
  | 'fullscreen'
  | 'openExternal'

export type BrowserPermissionDecision = 'allow' | 'deny' | 'ask'

/**
 * Requires a decision for each key, so a key added above must be filled in wherever such a record
 * is built.
 */
export type BrowserPermissionDecisions = Record<BrowserPermissionKey, BrowserPermissionDecision>

export interface BrowserMcpInfo {
  url: string
  token: string
  port: number
  catalogVersion: string
}

/**
 * Both fields may be absent or null, so a reader must handle the two.
 */
export interface BrowserAgentContext {
  defaultTabId?: string | null
  defaultProfileId?: string | null
}

/**
 * Everything is optional because a separator needs no id, label or state.
 */
export interface BrowserMenuItem {
  id?: string
  label?: string
  type?: 'normal' | 'separator' | 'checkbox' | 'radio'
  enabled?: boolean
  checked?: boolean
}

// Computer use and the Chrome native host

export interface ComputerUsePermissions {
  required: boolean
  accessibility: boolean
  screenRecording: boolean
}

/**
 * Install, start and the other actions return this whole record, so a page can replace its copy
 * without asking again. `permissions` being null is not the same as permissions refused.
 */
export interface ComputerUseStatus {
  platformSupported: boolean
  installed: boolean
  updateRequired: boolean
  version: string
  binarySource: 'bundled' | 'downloaded' | null
  running: boolean
  state: 'ready' | 'starting' | 'failed' | 'stopped'
  bundleIdentity: 'pass' | 'fail' | 'unknown'
  permissions: ComputerUsePermissions | null
  notReadyReason: string | null
  backend: 'cua'
  error?: string
}

/**
 * One manifest can serve several extensions, hence the list of ids.
 */
export interface ChromeNativeStatus {
  hostName: string
  installedAt: string
  hostPath: string
  manifestPath: string
  extensionIds: string[]
  chromeFlavor: string
  platform: Platform
}
