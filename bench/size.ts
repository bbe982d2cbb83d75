/** The scripts with which a page opens, without those that it fetches ahead once it is at rest. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'

import type { Page } from 'playwright-core'

import { startWebApp, type WebApp } from '../e2e/kit/web-app'

interface Scripts {
  files: number
  /** Compressed. */
  kilobytes: number
}

async function scriptsOf(page: Page, path: string, shown: string): Promise<Scripts> {
  const names = new Set<string>()
  await page.goto('about:blank')
  page.on('request', (request) => {
    const { pathname } = new URL(request.url())
    if (/^\/assets\/.*\.js$/.test(pathname)) names.add(pathname)
  })
  // It never comes to rest.
  await page.addInitScript(() => (window.requestIdleCallback = () => 0))
  await page.goto(path)
  await page.locator(shown).first().waitFor()
  const sizes = [...names].map((name) => gzipSync(readFileSync(join('dist', name))).length)
  return { files: names.size, kilobytes: sizes.reduce((sum, size) => sum + size, 0) / 1000 }
}

const conversationPath = ({ practice }: WebApp, kind: 'agent' | 'topic'): string => {
  const { id, project_id } = [...practice.world.conversations.values()].find((one) => one.kind === kind)!
  return kind === 'agent' ? `/p/${project_id}/${id}` : `/topics/${id}`
}

/** Where somebody who is signed in comes to, and what tells that it shows. */
const pages = {
  'the lists': ['/', '[title="Storefront"]'],
  integrations: ['/app/integrations', 'main h1'],
  skills: ['/skills', 'main h1'],
  flows: ['/flows', 'main h1'],
  schedules: ['/schedules', 'main h1'],
  canvases: ['/canvas', 'main h1'],
  notifications: ['/notifications', 'main h1'],
  settings: ['/settings/account', 'main h1'],
  'a thread': ['agent', '[data-message-id]'],
  'a channel': ['topic', '[data-message-id]'],
} as const

export type PageName = keyof typeof pages | 'the sign-in'

async function openPages(): Promise<Record<PageName, Scripts>> {
  const app = await startWebApp()
  try {
    const opened: Partial<Record<PageName, Scripts>> = {
      'the sign-in': await scriptsOf(await app.newPage(), '/', '[type=email]'),
    }
    for (const [name, [place, shown]] of Object.entries(pages)) {
      const path = place === 'agent' || place === 'topic' ? conversationPath(app, place) : place
      opened[name as PageName] = await scriptsOf(await app.enter(), path, shown)
      await app.closePages()
    }
    return opened as Record<PageName, Scripts>
  } finally {
    await app.stop()
  }
}

let opened: ReturnType<typeof openPages> | undefined

/** All are opened in one go, when the first is asked for. */
export const scriptsOfPages = () => (opened ??= openPages())
