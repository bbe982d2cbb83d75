import { toolServerPort } from '../../settings'
import type { BrowserManager } from '../browser-manager'
import { CATALOG_VERSION } from './answers'
import { BrowserMcpServer } from './mcp-server'
import { BrowserAgentService } from './service'

/** The browser tools at work: one service for all agents, and the server through which they reach it. */
export function startBrowserAgentHost(browser: BrowserManager): BrowserMcpServer {
  const { env, runtime } = browser.host
  const server = new BrowserMcpServer(new BrowserAgentService(browser), runtime.facts.homePath)
  server.start(toolServerPort(env)).then(
    ({ url }) => console.log(`[browser-mcp] listening on ${url} (catalog v${CATALOG_VERSION})`),
    (error) => {
      if (!server.isStopped) console.error('[browser] failed to start browser MCP host', error)
    },
  )
  return server
}
