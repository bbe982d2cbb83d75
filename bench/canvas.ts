import { withBenchPage } from './bench-page'
import { medianRatioOf } from './ratio'

const ROUNDS = 15

/** How long a canvas takes to its first picture, measured by a bare frame with the same content. */
export const canvasOpeningRatio = (): Promise<number> =>
  withBenchPage('canvas', async (page) => {
    const canvas = () => page.evaluate(() => window.canvasBench.openCanvas())
    const bareFrame = () => page.evaluate(() => window.canvasBench.openBareFrame())
    // The first of each loads what the others find.
    await canvas()
    await bareFrame()
    return medianRatioOf(canvas, bareFrame, ROUNDS)
  })
