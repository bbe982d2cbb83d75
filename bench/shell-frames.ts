import { Window } from 'happy-dom'
import { createServer } from 'vite'
import { medianRatio } from './ratio'
import type * as ShellPage from './shell-page'

const EVENTS = 200

/** All modules of a page share one state, so each page loads modules of its own. */
async function openPage(projects: number, channels: number) {
  const modules = await createServer({
    configFile: false,
    logLevel: 'error',
    resolve: { tsconfigPaths: true },
    optimizeDeps: { noDiscovery: true },
    server: { middlewareMode: true, ws: false, watch: null },
    appType: 'custom',
  })
  const { openPage: open } = (await modules.ssrLoadModule('/bench/shell-page.ts')) as typeof ShellPage
  const { write, close } = open(projects, channels)
  return {
    receive: (kind: ShellPage.Kind) => () => {
      const redrawn = write(kind, EVENTS)
      if (redrawn > EVENTS) throw new Error(`${EVENTS} events have redrawn ${redrawn} rows.`)
    },
    close: () => {
      close()
      return modules.close()
    },
  }
}

/** What a message somewhere costs a page that lists a large workspace, measured by one with a tenth of the lists. */
export async function shellFrameRatio(): Promise<number> {
  process.env.NODE_ENV = 'production'
  const window = new Window({ url: 'http://localhost' })
  Object.assign(globalThis, { window, document: window.document, navigator: window.navigator })

  const [large, small] = [await openPage(200, 500), await openPage(20, 50)]
  const inThreads = await medianRatio(large.receive('thread'), small.receive('thread'))
  const inChannels = await medianRatio(large.receive('channel'), small.receive('channel'))
  await Promise.all([large.close(), small.close()])
  return Math.max(inThreads, inChannels)
}
