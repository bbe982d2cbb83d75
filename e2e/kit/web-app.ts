/** The web application in a Chromium. Several run side by side, each with a practice workspace unless given one. */
import type { AddressInfo } from 'node:net'
import { chromium, type Page } from 'playwright-core'
import { preview } from 'vite'
import { type PracticeWorkspace, startPracticeWorkspace } from '@practice/workspace/server'

/** Where the built pages look for their service; the browser is told where that really is. */
const PAGES_URL = 'http://localhost:3001'

export const startWebApp = async (given?: PracticeWorkspace) => {
  const practice = given ?? (await startPracticeWorkspace({ agentPace: 0 }))
  const server = await preview({
    logLevel: 'silent',
    preview: { port: 0, strictPort: true, proxy: { '/api': { target: practice.url, ws: true } } },
  })
  const { port } = server.httpServer.address() as AddressInfo
  const browser = await chromium.launch({
    executablePath: process.env.ORVEL_CHROMIUM ?? '/usr/bin/chromium',
    args: [`--host-resolver-rules=MAP localhost:3001 localhost:${port}`],
  })
  return {
    practice,
    /** A window of its own, without any memory of the others. */
    newPage: (): Promise<Page> => browser.newPage({ baseURL: PAGES_URL }),
    stop: async () => {
      await browser.close()
      await server.close()
      if (!given) await practice.close()
    },
  }
}

export type WebApp = Awaited<ReturnType<typeof startWebApp>>
