/** Chromium with one page and nothing around it, driven as the desktop runtime drives its own. */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { startBrowser } from '@host/runtime/chromium/browser-process'
import type { Session } from '@host/runtime/chromium/connection'
import { findChromium } from '@host/runtime/chromium/find-chromium'

export async function openBarePage(url: string) {
  const profile = mkdtempSync(join(tmpdir(), 'orvel-bench-'))
  const { connection, ended } = startBrowser(findChromium(process.env), [
    '--remote-debugging-pipe',
    '--headless',
    '--no-first-run',
    `--user-data-dir=${profile}`,
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    url,
  ])
  const page = await new Promise<Session>((resolve) => {
    connection.root.on('Target.attachedToTarget', ({ sessionId }) => resolve(connection.session(sessionId)))
    connection.root.tell('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: false,
      flatten: true,
      filter: [{ type: 'page' }],
    })
  })
  return {
    page,
    async close() {
      connection.end()
      await ended
      rmSync(profile, { recursive: true, force: true })
    },
  }
}
