/** The browser tools at work: one service for all agents, and the server through which they reach it. */
import type { BrowserMcpInfo } from '../../bridge'
import { toolServerPort } from '../../settings'
import type { BrowserManager } from '../browser-manager'
import { BrowserMcpServer } from './mcp-server'
import { BrowserAgentService } from './service'

export interface BrowserAgentHost {
  /** Stands also where no port was free: the pages still tell it which tab the user means. */
  readonly service: BrowserAgentService
  /** None while no tool server listens. */
  getInfo(): BrowserMcpInfo | null
  stop(): void
}

export function startBrowserAgentHost(browser: BrowserManager): BrowserAgentHost {
  const { env, runtime } = browser.host
  const service = new BrowserAgentService(browser)
  const server = new BrowserMcpServer(service, runtime.facts.homePath)
  let isStopped = false
  server.start(toolServerPort(env)).catch((error) => {
    if (!isStopped) console.error('[browser] failed to start browser MCP host', error)
  })
  return {
    service,
    getInfo: () => server.getInfo(),
    stop() {
      isStopped = true
      server.stop()
    },
  }
}
