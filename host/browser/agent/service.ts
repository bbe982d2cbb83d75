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
  readonly #session: ToolSession
  #last: Promise<unknown> = Promise.resolve()

  constructor(browser: BrowserManager) {
    this.#session = new ToolSession(browser)
  }

  listTools(): readonly BrowserAgentTool[] {
    return BROWSER_AGENT_TOOLS
  }

  /** The tab and the profile that calls mean when they name none. */
  getContext(): BrowserAgentContext {
    return { ...this.#session.context }
  }

  setContext(context: BrowserAgentContext): void {
    this.#session.context = { ...context }
  }

  /** Never fails: what goes wrong is told in the result, for the agent to read. */
  async callTool(name: string, rawArgs: unknown): Promise<McpToolResult> {
    const tool = tools.get(normalizeBrowserToolName(name))
    if (!tool) return errText(`Unknown browser tool: ${name}`)
    const args = typeof rawArgs === 'object' && rawArgs !== null && !Array.isArray(rawArgs) ? rawArgs : {}
    const result = this.#last
      .then(() => tool(this.#session, args as ToolArguments))
      .catch((error) => errText((error instanceof Error && error.message) || String(error)))
    this.#last = result
    return result
  }
}
