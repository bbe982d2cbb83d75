/** What the agents' tools need of the in-app browser. */
import type { BrowserProfileSummary, BrowserTabState, OperationResult } from '../../bridge'

/** Input that reaches the page as if the user had given it, in pixels of its viewport. */
export type PageInput =
  | { type: 'keyDown' | 'keyUp'; keyCode: string; modifiers?: string[] }
  | { type: 'char'; keyCode: string }
  | { type: 'mouseWheel'; x: number; y: number; deltaX: number; deltaY: number }

export interface AgentPage {
  /**
   * Nothing comes back from the call, so a sender can't tell from it whether the page acted on the
   * event.
   */
  sendInputEvent(event: PageInput): void
}

/**
 * What a tool works on once the optional ids of a call are settled: both ids are plain strings
 * here, so they can go to the methods that take no null.
 */
export interface AgentTarget {
  profileId: string
  tabId: string
  /**
   * keyboard and scroll send their input events straight to this page, and use the two ids for the
   * calls that run scripts.
   */
  page: AgentPage
  url: string
  title: string
}

export interface TabPageState {
  url: string
  title: string
  isLoading: boolean
}

/**
 * level rises with severity, which lets consoleMessages filter with a plain level >= leastLevel.
 */
export interface ConsoleMessageEntry {
  /** -1 for debug, 0 for info, 1 for a warning, 2 for an error. */
  level: number
  message: string
  line: number
  sourceId: string
}

export interface LiveNetworkRequest {
  url: string
  method: string
  type: string
  requestId: string
  source: 'cdp'
}

type TabList = OperationResult<{ tabs: BrowserTabState[] }>

/**
 * Where a method returns an OperationResult, read its success flag before the other fields, since
 * a failure carries an error in their place. cdpSend rejects instead.
 */
export interface AgentBrowser {
  resolveProfileId(profileId?: string | null): string | null
  ensureDefaultProfile(): OperationResult<{ profileId: string; profile: BrowserProfileSummary }>
  openProfile(profileId: string): OperationResult<{ tabs: BrowserTabState[] }>
  listTabs(profileId: string): BrowserTabState[]
  createTab(profileId: string, url?: string): OperationResult<{ tab: BrowserTabState }>
  navigate(profileId: string, tabId: string, url: string): OperationResult
  reload(profileId: string, tabId: string): OperationResult
  activateTab(profileId: string, tabId: string): TabList
  closeTab(profileId: string, tabId: string): TabList
  goBack(profileId: string, tabId: string): OperationResult
  goForward(profileId: string, tabId: string): OperationResult
  getTabPageState(profileId: string, tabId: string): OperationResult<TabPageState>

  resolveAgentTarget(profileId?: string | null, tabId?: string | null): OperationResult<AgentTarget>
  /**
   * Running out of time is not typed as a failure: timedOut comes with the fields of a successful
   * result, so a caller that reads success alone could take a page that is still loading for a
   * loaded one.
   */
  waitForTabLoad(
    profileId: string,
    tabId: string,
    options?: { timeoutMs?: number },
  ): Promise<OperationResult<TabPageState & { timedOut: boolean }>>
  /**
   * result is whatever the script gave, so callers have to check its type, as defaultAmount does
   * by passing it through num.
   */
  evaluateInTab(
    profileId: string | null,
    tabId: string | null,
    script: string,
  ): Promise<OperationResult<{ result: unknown }>>
  captureTabScreenshot(
    profileId: string | null,
    tabId: string | null,
    options: { fullPage: boolean; selector?: string },
  ): Promise<OperationResult<{ base64: string; mimeType: string; tabId: string }>>
  sendTrustedClick(
    profileId: string,
    tabId: string,
    x: number,
    y: number,
    options?: { clickCount?: number },
  ): OperationResult
  sendTrustedHover(profileId: string, tabId: string, x: number, y: number): OperationResult
  sendTrustedDrag(
    profileId: string,
    tabId: string,
    startX: number,
    startY: number,
    endX: number,
    endY: number,
    steps?: number,
  ): OperationResult
  setFileInputFiles(
    profileId: string,
    tabId: string,
    selector: string,
    paths: string[],
  ): Promise<OperationResult>
  collectConsoleMessages(
    profileId: string,
    tabId: string,
    collectMs: number,
  ): Promise<OperationResult<{ messages: ConsoleMessageEntry[] }>>
  /**
   * networkRequests calls this for a window above 0 ms alone.
   */
  collectNetworkLive(
    profileId: string,
    tabId: string,
    collectMs: number,
  ): Promise<OperationResult<{ requests: LiveNetworkRequest[] }>>
  /** Rejects with the protocol's own message. */
  cdpSend(page: AgentPage, method: string, params?: object): Promise<unknown>
}
