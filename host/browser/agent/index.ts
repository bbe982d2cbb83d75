/** The tools by which agents use the in-app browser. This version knows their context, and serves no tools yet. */
import type { BrowserAgentContext, BrowserMcpInfo } from '../../bridge'
import type { BrowserManager } from '../browser-manager'

export interface BrowserAgentHost {
  readonly service: BrowserAgentService
  /** None while no tool server listens. */
  getInfo(): BrowserMcpInfo | null
  stop(): void
}

export class BrowserAgentService {
  #context: BrowserAgentContext = { defaultTabId: null, defaultProfileId: null }

  constructor(readonly browser: BrowserManager) {}

  getContext(): BrowserAgentContext {
    return { ...this.#context }
  }

  setContext(context: BrowserAgentContext): void {
    this.#context = { ...context }
  }
}

export const startBrowserAgentHost = (browser: BrowserManager): BrowserAgentHost => ({
  service: new BrowserAgentService(browser),
  getInfo: () => null,
  stop() {},
})
