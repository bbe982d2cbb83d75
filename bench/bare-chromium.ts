/** Chromium with one page and nothing around it, driven as the desktop runtime drives its own. */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { startBrowser } from '@host/runtime/chromium/browser-process'
import type { Session } from '@host/runtime/chromium/connection'
import { findChromium } from '@host/runtime/chromium/find-chromium'

/**
 * Resolves once the first page is attached, which may be before its document has loaded. The
 * caller has to call `close`, or the process and its profile directory stay behind.
 */
export async function openBarePage(url: string) {
  const profile = mkdtempSync(join(tmpdir(), 'orvel-bench-'))
  // Chromium refuses to start as root with its sandbox on. `getuid` doesn't exist on Windows,
  // hence the optional call.
  const { connection, ended } = startBrowser(findChromium(process.env), [
    '--remote-debugging-pipe',
    '--headless',
    '--no-first-run',
    `--user-data-dir=${profile}`,
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    url,
  ])
  const { page, target } = await new Promise<{ page: Session; target: string }>((resolve) => {
    // Listening comes before the command, whose answer includes pages that are open already. Later
    // attachments change nothing, as a promise resolves once.
    connection.root.on('Target.attachedToTarget', ({ sessionId, targetInfo }) =>
      resolve({ page: connection.session(sessionId), target: targetInfo.targetId }),
    )
    connection.root.tell('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: false,
      flatten: true,
      filter: [{ type: 'page' }],
    })
  })
  return {
    page,
    ended,
    /** As the desktop runtime takes over a page. */
    attachment: { connection, session: page, target },
    async close() {
      connection.end()
      // The profile can be removed only after the process has ended, since it writes there until
      // then.
      await ended
      rmSync(profile, { recursive: true, force: true })
    },
  }
}
