import type { BrowserAgentContext } from '../../bridge'
import type { BrowserManager } from '../browser-manager'
import {
  BROWSER_AGENT_TOOLS,
  normalizeBrowserToolName,
  type BrowserAgentTool,
  type BrowserToolName,
} from './catalog'
import { consoleMessages, networkRequests } from './diagnostic-tools'
import { keyboard, scroll } from './keyboard-tools'
import { evaluate, findOnPage, getWebContent, readPage, screenshot, wait } from './page-tools'
import { clickElement, dragAndDrop, fileUpload, fillOrSelect, handleDialog, hover } from './pointer-tools'
import { closeTabs, goBackOrForward, listTabs, navigate, switchTab } from './tab-tools'
import { ToolSession } from './tool-session'
import { errText, type McpToolResult, type ToolArguments } from './answers'

type Tool = (session: ToolSession, args: ToolArguments) => McpToolResult | Promise<McpToolResult>

const tools: ReadonlyMap<string, Tool> = new Map<string, Tool>(
  Object.entries<Tool>({
    list_tabs: listTabs,
    navigate,
    switch_tab: switchTab,
    close_tabs: closeTabs,
    go_back_or_forward: goBackOrForward,
    screenshot,
    get_web_content: getWebContent,
    read_page: readPage,
    click_element: clickElement,
    hover,
    wait,
    fill_or_select: fillOrSelect,
    keyboard,
    scroll,
    find_on_page: findOnPage,
    handle_dialog: handleDialog,
    drag_and_drop: dragAndDrop,
    file_upload: fileUpload,
    evaluate,
    network_requests: networkRequests,
    console_messages: consoleMessages,
  } satisfies Record<BrowserToolName, Tool>),
)

/** Runs the calls of all agents one after the other: two hands on one page would only disturb each other. */
export class BrowserAgentService {
  /** By account. */
  readonly #sessions = new Map<string | undefined, ToolSession>()
  #last: Promise<unknown> = Promise.resolve()

  constructor(private readonly browser: BrowserManager) {}

  /** Of the account that the application shows, unless one is named. */
  #sessionOf(account = this.browser.profiles.account): ToolSession {
    const session = this.#sessions.get(account) ?? new ToolSession(this.browser, account)
    this.#sessions.set(account, session)
    return session
  }

  /** The account is signed out: what its agents still do finds nothing. */
  forget(account: string): void {
    const session = this.#sessions.get(account)
    if (session) session.isOver = true
    this.#sessions.delete(account)
  }

  listTools(): readonly BrowserAgentTool[] {
    return BROWSER_AGENT_TOOLS
  }

  /** The tab and the profile that calls mean when they name none. */
  getContext(): BrowserAgentContext {
    return { ...this.#sessionOf().context }
  }

  setContext(context: BrowserAgentContext): void {
    this.#sessionOf().context = { ...context }
  }

  /** Never fails: what goes wrong is told in the result, for the agent to read. */
  async callTool(name: string, rawArgs: unknown, account?: string): Promise<McpToolResult> {
    const tool = tools.get(normalizeBrowserToolName(name))
    if (!tool) return errText(`Unknown browser tool: ${name}`)
    const args = typeof rawArgs === 'object' && rawArgs !== null && !Array.isArray(rawArgs) ? rawArgs : {}
    const session = this.#sessionOf(account)
    const result = this.#last
      // By now its account may have signed out, and another one be shown.
      .then(() =>
        session.isOver ? errText('This account is signed out.') : tool(session, args as ToolArguments),
      )
      .catch((error) => errText((error instanceof Error && error.message) || String(error)))
    this.#last = result
    return result
  }
}
