/**
 * The contract between the pages and the desktop host: every member of `desktopBridge`, its kind, its
 * arguments and its answer. Both halves derive their types from this one table, so a member that is renamed
 * or answered wrongly breaks the build. Names below a group are joined with a dot ("updater.getState").
 */
import type * as R from './bridge-records'

export type * from './bridge-records'

/** Asked by the page, answered by the host. */
interface RequestMember<Args extends unknown[], Answer> {
  kind: 'request'
  types?: { args: Args; answer: Answer }
}
/** Told by the page; the host never answers. */
interface NoticeMember<Args extends unknown[]> {
  kind: 'notice'
  types?: { args: Args }
}
/** Pushed by the host to the callbacks that the page registered. */
interface PushMember<Values extends unknown[]> {
  kind: 'push'
  types?: { values: Values }
}

const request = <Args extends unknown[], Answer = void>(): RequestMember<Args, Answer> => ({
  kind: 'request',
})
const notice = <Args extends unknown[]>(): NoticeMember<Args> => ({ kind: 'notice' })
const push = <Values extends unknown[]>(): PushMember<Values> => ({ kind: 'push' })

type TabRef = { profileId: string; tabId: string }
type Ran<Fields = object> = R.OperationResult<Fields>
type WithStatus = { status: R.ComputerUseStatus }

export const bridgeMembers = {
  // Window and sound
  openExternal: request<[url: string]>(),
  playSystemSound: request<[]>(),
  stopSystemSound: request<[]>(),
  focusWindow: request<[]>(),
  setTitleBarOverlay: request<[colors: { color?: string; symbolColor?: string }]>(),

  // Call windows and the call mini window
  /** `place` is the page's, for its window; its own words, which the host only passes on. */
  openJamCallWindow: request<[anchorType: R.JamAnchorType, anchorId: string, place?: string]>(),
  closeJamCallWindow: request<[anchorType: R.JamAnchorType, anchorId: string, place?: string]>(),
  onJamCallWindowClosed: push<[anchorType: R.JamAnchorType, anchorId: string]>(),
  jamMiniRegister: request<[]>(),
  jamMiniUnregister: request<[]>(),
  jamMiniReady: request<[], R.JamMiniSnapshot | null>(),
  jamMiniPushState: notice<[state: R.JamMiniState]>(),
  onJamMiniState: push<[state: R.JamMiniState]>(),
  jamMiniPushBgImages: notice<[images: R.JamMiniBackgroundImage[]]>(),
  onJamMiniBgImages: push<[images: R.JamMiniBackgroundImage[]]>(),
  jamMiniPushFrame: notice<[participantId: string, frame: Uint8Array]>(),
  onJamMiniFrame: push<[participantId: string, frame: Uint8Array]>(),
  onJamMiniVisibilityChanged: push<[visible: boolean]>(),
  jamMiniRestore: request<[]>(),
  jamMiniDismiss: request<[]>(),
  jamMiniLeave: notice<[]>(),
  onJamMiniLeaveRequested: push<[]>(),
  jamMiniToggleMic: notice<[]>(),
  onJamMiniToggleMicRequested: push<[]>(),
  jamMiniToggleCamera: notice<[]>(),
  onJamMiniToggleCameraRequested: push<[]>(),
  jamMiniToggleShare: notice<[]>(),
  onJamMiniToggleShareRequested: push<[]>(),
  jamMiniToggleCaptions: notice<[]>(),
  onJamMiniToggleCaptionsRequested: push<[]>(),
  jamMiniSendReaction: notice<[emoji: string]>(),
  onJamMiniSendReactionRequested: push<[emoji: string]>(),
  jamMiniSetBgSelection: notice<[selection: R.BackgroundSelection]>(),
  onJamMiniSetBgSelectionRequested: push<[selection: R.BackgroundSelection]>(),
  jamMiniUploadBgImage: notice<[image: { name: string; dataUrl: string }]>(),
  onJamMiniUploadBgImageRequested: push<[image: { name: string; dataUrl: string }]>(),

  // Notifications, tray and background inbox
  showNotification: request<[notification: R.NotificationRequest]>(),
  ensureNotificationPermission: request<[], { supported: boolean }>(),
  onNotificationClick: push<[notificationId?: string]>(),
  setTrayMenuData: request<[data: R.TrayMenuData]>(),
  setTrayUnreadCount: request<[count: number]>(),
  setTrayNovuSession: request<[session: R.BackgroundInboxSession | null]>(),
  setDesktopNotificationsEnabled: request<[enabled: boolean]>(),
  setRendererVisible: request<[visible: boolean]>(),

  // Navigation, menu commands and deep links
  onAppNavigate: push<[path: string]>(),
  onAppCommand: push<[command: R.AppCommand]>(),
  onDeepLink: push<[]>(),
  takeDeepLink: request<[], string | null>(),

  updater: {
    getState: request<[], R.AppUpdaterState | null>(),
    check: request<[], R.AppUpdaterState | null>(),
    install: request<[]>(),
    openDownload: request<[]>(),
    onState: push<[state: R.AppUpdaterState]>(),
  },

  // Local agent
  agentStart: request<
    [options: { workspaceId: string; authToken: string; account?: string; workspaceRpcAddr?: string }],
    Ran
  >(),
  agentSetAuthToken: request<[authToken: string], Ran>(),
  agentStop: request<[workspaceId?: string], Ran>(),
  agentStatus: request<[workspaceId?: string], R.HostAgentStatus & { count?: number }>(),
  agentPing: notice<[workspaceId: string, sessionId: string]>(),
  agentStopSession: notice<[workspaceId: string, sessionId: string]>(),
  onAgentStatus: push<[change: R.AgentStatusChange]>(),

  // Project files and git sessions
  projectFilesSync: request<
    [options: R.ProjectRef & { authToken: string; fileSystemType?: string }],
    R.ProjectFilesSyncResult
  >(),
  projectFilesRead: request<
    [options: R.ProjectRef & { path: string; sessionId?: string }],
    Ran<{ contentBase64: string }>
  >(),
  projectFilesWrite: request<
    [options: R.ProjectRef & { path: string; content: string; sessionId?: string }],
    Ran<{ bytesWritten: number }>
  >(),
  projectFilesList: request<
    [options: R.ProjectRef & { sessionId?: string; defaultBranch?: string }],
    Ran<{ tree: R.LocalFileTreeNode[]; statuses?: Record<string, R.LocalFileStatus> }>
  >(),
  gitSessionDraftPR: request<
    [options: R.GitSessionRef & { baseBranch?: string }],
    Ran<R.GitPullRequestDraft>
  >(),
  gitSessionPushBranch: request<
    [options: R.GitSessionRef & { branchName: string; authToken: string; remoteName?: string }],
    Ran
  >(),
  gitSessionStatus: request<
    [
      options: R.GitSessionRef & {
        authToken?: string
        /** To which the session is pushed. */
        branchName?: string
        /** Brings the remote's state up to date first. */
        authenticatedCloneUrl?: string
        /** A branch or a commit. */
        defaultBranch?: string
        /** Whether a branch that was never published is counted against its base. */
        allowBaseAheadFallback?: boolean
      },
    ],
    R.GitSessionStatus
  >(),
  gitSessionDirtyDiff: request<[options: R.GitSessionRef], Ran<R.GitDirtyDiff>>(),
  gitSessionReadFileAtHead: request<
    [options: R.GitSessionRef & { path: string }],
    Ran<{ content: string; missing: boolean }>
  >(),
  gitSessionRestorePath: request<[options: R.GitSessionRef & { path: string }], Ran>(),
  gitSessionCommit: request<
    [options: R.GitSessionRef & { commitMessage: string; authorName: string; authorEmail: string }],
    Ran<{ dirty_committed: number }>
  >(),
  gitSessionCommitAndPush: request<
    [
      options: R.GitSessionRef & {
        branchName: string
        authToken: string
        commitMessage: string
        authorName: string
        authorEmail: string
        remoteName?: string
      },
    ],
    Ran<{ dirty_committed: number }>
  >(),
  gitSessionRenameBranch: request<
    [options: R.GitSessionRef & { oldBranchName: string; newBranchName: string }],
    Ran
  >(),
  gitSessionCheckoutRef: request<
    [options: R.GitSessionRef & { branchName: string; authToken: string; baseBranch?: string }],
    Ran<{ worktree_path: string; branch_name: string; base_commit_sha: string; head_commit_sha: string }>
  >(),

  screenShare: {
    onShowPicker: push<[sources: R.ScreenShareSource[]]>(),
    selectSource: notice<[sourceId: string | null]>(),
  },

  browser: {
    /** Whom the main window shows. Each account has sites of its own. */
    showAccount: request<[options: { account?: string }]>(),
    /** It is signed out, and leaves no site signed in. */
    forgetAccount: request<[options: { account: string }]>(),
    listProfiles: request<[], R.BrowserProfileSummary[]>(),
    ensureDefaultProfile: request<[], Ran<{ profileId: string; profile: R.BrowserProfileSummary }>>(),
    openProfile: request<
      [options: { profileId?: string }],
      Ran<{ profile: R.BrowserProfileSummary; tabs: R.BrowserTabState[] }>
    >(),
    closeProfile: request<[options: { profileId: string }], Ran>(),
    listTabs: request<[options: { profileId: string }], R.BrowserTabState[]>(),
    createTab: request<
      [options: { profileId: string; url?: string }],
      Ran<{ tab: R.BrowserTabState; tabs: R.BrowserTabState[] }>
    >(),
    closeTab: request<[tab: TabRef], Ran<{ tabs: R.BrowserTabState[] }>>(),
    activateTab: request<[tab: TabRef], Ran<{ tabs: R.BrowserTabState[] }>>(),
    navigate: request<[options: TabRef & { url: string }], Ran>(),
    goBack: request<[tab: TabRef], Ran>(),
    goForward: request<[tab: TabRef], Ran>(),
    reload: request<[tab: TabRef], Ran>(),
    setViewportBounds: request<[bounds: { x: number; y: number; width: number; height: number }], Ran>(),
    hideViewport: request<[options: { profileId?: string }], Ran>(),
    showViewport: request<[], Ran>(),
    captureViewportFreeze: request<[options: { profileId?: string }], Ran<{ dataUrl: string }>>(),
    setOverlaySuppressed: request<
      [options: { suppressed: boolean }],
      Ran<{ count: number; freezeDataUrl?: string }>
    >(),
    popupMenu: request<
      [options: { x: number; y: number; items: R.BrowserMenuItem[] }],
      { action: string | null }
    >(),
    findInPage: request<
      [options: TabRef & { text: string; forward?: boolean; findNext?: boolean; matchCase?: boolean }],
      Ran<{ requestId: number }>
    >(),
    stopFindInPage: request<[tab: TabRef], Ran>(),
    setZoom: request<[options: TabRef & { factor: number }], Ran<{ zoomFactor: number }>>(),
    adjustZoom: request<[options: TabRef & { delta: number }], Ran<{ zoomFactor: number }>>(),
    openDevTools: request<[tab: TabRef], Ran>(),
    listBookmarks: request<[options: { profileId: string }], R.BrowserBookmark[]>(),
    addBookmark: request<
      [options: { profileId: string; url?: string; title?: string }],
      Ran<{ bookmark: R.BrowserBookmark; bookmarks: R.BrowserBookmark[] }>
    >(),
    removeBookmark: request<
      [options: { profileId: string; bookmarkId: string }],
      Ran<{ bookmarks: R.BrowserBookmark[] }>
    >(),
    getPermissions: request<[options: { profileId: string }], R.BrowserPermissionDecisions>(),
    setPermission: request<
      [options: { profileId: string; key: R.BrowserPermissionKey; decision: R.BrowserPermissionDecision }],
      Ran<{ permissions: R.BrowserPermissionDecisions }>
    >(),
    listDownloads: request<[options: { profileId?: string }], R.BrowserDownloadState[]>(),
    cancelDownload: request<[options: { downloadId: string }], Ran>(),
    showDownloadInFolder: request<[options: { downloadId: string }], Ran>(),
    openDownload: request<[options: { downloadId: string }], Ran>(),
    clearCompletedDownloads: request<[options: { profileId?: string }], Ran>(),
    openTabInWindow: request<[tab: TabRef], Ran>(),
    openExternalUrl: request<[options: { url: string }], Ran>(),
    openUrlInProfile: request<[options: { url: string }], Ran<{ profileId: string; tabId: string }>>(),
    getMcpInfo: request<[], R.BrowserMcpInfo | null>(),
    setAgentContext: request<[context: R.BrowserAgentContext], Ran<{ context: R.BrowserAgentContext }>>(),
    setNewTabTheme: request<[options: { theme?: 'light' | 'dark' | 'system' }], Ran>(),
    onTabUpdated: push<[event: { profileId: string; tab: R.BrowserTabState }]>(),
    onTabCreated: push<[event: { profileId: string; tab: R.BrowserTabState }]>(),
    onTabClosed: push<[event: TabRef]>(),
    onDownloadUpdated: push<[event: { download: R.BrowserDownloadState }]>(),
    onBookmarksUpdated: push<[event: { profileId: string; bookmarks: R.BrowserBookmark[] }]>(),
    onFindResult: push<
      [
        event: TabRef & {
          requestId: number
          activeMatchOrdinal: number
          matches: number
          finalUpdate: boolean
        },
      ]
    >(),
    onFindRequested: push<[event: TabRef]>(),
    onOpenPanel: push<[event: { profileId: string }]>(),
  },

  computerUse: {
    getStatus: request<[], R.ComputerUseStatus>(),
    install: request<[], Ran<WithStatus>>(),
    uninstall: request<[], Ran<WithStatus>>(),
    start: request<[], { success: boolean; error?: string } & WithStatus>(),
    stop: request<[], { success: boolean } & WithStatus>(),
    requestPermissions: request<
      [],
      {
        permissions: R.ComputerUsePermissions | null
        openedSettings: 'accessibility' | 'screenRecording' | null
      } & WithStatus
    >(),
    relaunch: request<[]>(),
  },

  chromeNative: {
    install: request<
      [extensionId?: string],
      Ran<{ extensionId: string; extensionIds: string[]; statusPath: string }>
    >(),
    status: request<[], { status: R.ChromeNativeStatus | null; extensionId: string | null }>(),
    setExtensionId: request<[extensionId: string], { ok: boolean; error?: string }>(),
    ensureChrome: request<[url?: string], { ok: boolean; via?: string; error?: string }>(),
  },
}

type Members = typeof bridgeMembers

type MemberFunction<Member> =
  Member extends RequestMember<infer Args, infer Answer>
    ? (...args: Args) => Promise<Answer>
    : Member extends NoticeMember<infer Args>
      ? (...args: Args) => void
      : Member extends PushMember<infer Values>
        ? (callback: (...values: Values) => void) => () => void
        : { [Name in keyof Member]: MemberFunction<Member[Name]> }

/** The global that the host gives to its own pages, and to no other page. */
export type DesktopBridge = { [Name in keyof Members]: MemberFunction<Members[Name]> } & {
  platform: R.Platform
  versions: R.RuntimeVersions
}

/** Every member by its full name: `openExternal`, `updater.getState`. */
type FlatMembers = {
  [Name in keyof Members as Members[Name] extends { kind: string } ? Name : never]: Members[Name]
} & UnionToIntersection<
  {
    [Group in keyof Members]: Members[Group] extends { kind: string }
      ? never
      : { [Name in keyof Members[Group] as `${Group & string}.${Name & string}`]: Members[Group][Name] }
  }[keyof Members]
>
type UnionToIntersection<Union> = (Union extends unknown ? (value: Union) => void : never) extends (
  value: infer Intersection,
) => void
  ? Intersection
  : never

type NamesOf<Kind extends string> = {
  [Name in keyof FlatMembers]: FlatMembers[Name] extends { kind: Kind } ? Name : never
}[keyof FlatMembers]

export type RequestName = NamesOf<'request'>
export type NoticeName = NamesOf<'notice'>
export type PushName = NamesOf<'push'>

export type RequestArgs<Name extends RequestName> =
  FlatMembers[Name] extends RequestMember<infer Args, infer _> ? Args : never
export type RequestAnswer<Name extends RequestName> =
  FlatMembers[Name] extends RequestMember<infer _, infer Answer> ? Answer : never
export type NoticeArgs<Name extends NoticeName> =
  FlatMembers[Name] extends NoticeMember<infer Args> ? Args : never
export type PushValues<Name extends PushName> =
  FlatMembers[Name] extends PushMember<infer Values> ? Values : never
