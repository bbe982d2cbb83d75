/** The web application in a Chromium. Several run side by side, each with a practice workspace unless given one. */
import type { AddressInfo } from 'node:net'
import { findChromium } from '@host/runtime/chromium/find-chromium'
import { type BrowserContext, chromium, type Page } from 'playwright-core'
import { preview } from 'vite'
import { type PracticeWorkspace, startPracticeWorkspace } from '@practice/workspace/server'
import { talkTo } from '@practice/workspace/testing'
import { callSwitches } from './call-switches'
import { PATIENCE_MS } from './patience'
import { signIn } from './sign-in'

/** Where the built pages look for their service; the browser is told where that really is. */
export const PAGES_URL = 'http://localhost:3001'

/** Serves the built pages, with the service behind them. `rule` leads a browser there. */
export const servePages = async ({ url }: PracticeWorkspace) => {
  const service = { target: url, ws: true }
  const server = await preview({
    logLevel: 'silent',
    preview: { port: 0, strictPort: true, proxy: { '/api': service, '/socket.io': service } },
  })
  const { port } = server.httpServer.address() as AddressInfo
  return {
    rule: `--host-resolver-rules=MAP localhost:3001 localhost:${port}`,
    close: () => server.close(),
  }
}

export const startWebApp = async (given?: PracticeWorkspace) => {
  const practice = given ?? (await startPracticeWorkspace({ agentPace: 0 }))
  const server = await servePages(practice)
  const browser = await chromium.launch({
    executablePath: findChromium(process.env),
    args: [server.rule, ...callSwitches],
  })
  type Memory = Awaited<ReturnType<BrowserContext['storageState']>>
  const newPage = async (storageState?: Memory): Promise<Page> => {
    // A context of its own, so that a scenario may open a second window beside it.
    const context = await browser.newContext({ baseURL: PAGES_URL, storageState })
    context.setDefaultTimeout(PATIENCE_MS)
    return context.newPage()
  }
  /** A lever of the practice workspace. */
  const pull = (lever: string, order: object = {}) => talkTo(practice).call(`/practice/${lever}`, {}, order)
  /** What a browser remembers of everybody who has signed in, by their address. */
  const signedIn = new Map<string, Memory>()

  return {
    practice,
    /** A window of its own, without any memory of the others unless it is given one. */
    newPage,
    /** The same for somebody who is at work in Northwind; for Yara unless told otherwise. */
    enter: async (email = practice.sampleAccounts[0]!.email): Promise<Page> => {
      const memory = signedIn.get(email)
      const page = await newPage(memory)
      await page.goto(memory ? '/' : '/login')
      if (!memory) {
        await signIn(page, { ...practice.sampleAccounts[0]!, email })
        await page.getByRole('button', { name: 'Northwind' }).first().click()
      }
      await page.getByTitle('Storefront').waitFor()
      if (!memory) signedIn.set(email, await page.context().storageState())
      return page
    },
    /** The practice workspace as it was at first; whoever has signed in has to do so again. */
    reset: async () => {
      signedIn.clear()
      await pull('reset')
    },
    pull,
    closePages: async () => {
      await Promise.all(browser.contexts().map((context) => context.close()))
    },
    stop: async () => {
      await browser.close()
      await server.close()
      if (!given) await practice.close()
    },
  }
}

export type WebApp = Awaited<ReturnType<typeof startWebApp>>
