import type { Page } from 'playwright-core'
import { startWebApp } from '../e2e/kit/web-app'
import { medianRatioOf } from './ratio'

const ROUNDS = 7

/** One column that follows its edge, and nothing else. */
const BARE_PAGE = `
  <div style="display: flex; height: 100vh">
    <aside style="width: 300px; background: #eee"></aside>
    <div role="separator" style="width: 12px"></div>
    <main style="flex: 1"></main>
  </div>
  <script>
    const [column] = document.getElementsByTagName('aside')
    addEventListener('pointermove', ({ clientX }) => { column.style.width = clientX + 'px' })
  </script>`

/** To and fro, a step for each frame. */
const STEPS: [event: string, x: number][] = [
  ['pointerdown', 300],
  ...Array.from({ length: 120 }, (_, n): [string, number] => ['pointermove', 300 + 50 * Math.sin(n / 10)]),
  ['pointerup', 300],
]

/** Drags the page's edge, and answers how long the frames took. */
const drag = (page: Page): Promise<number> =>
  page.evaluate(async (steps) => {
    const edge = document.querySelector('[role=separator]')!
    await new Promise(requestAnimationFrame)
    const begun = performance.now()
    for (const [event, clientX] of steps) {
      edge.dispatchEvent(new PointerEvent(event, { clientX, pointerType: 'mouse', bubbles: true }))
      await new Promise(requestAnimationFrame)
    }
    return performance.now() - begun
  }, STEPS)

/** The frames of a drag of the sidebar, by those of a bare page that does the same. */
export async function sidebarDragRatio(): Promise<number> {
  const app = await startWebApp()
  try {
    const bare = await app.newPage()
    await bare.setContent(BARE_PAGE)
    const page = await app.enter()
    await page.getByTitle('Storefront').click()
    await page.getByRole('tab', { name: 'Threads' }).waitFor()
    return await medianRatioOf(
      () => drag(page),
      () => drag(bare),
      ROUNDS,
    )
  } finally {
    await app.stop()
  }
}
