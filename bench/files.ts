/** Projects with many files, and files with many lines. */
import { computeChangeMarkers } from '@/projects/editor/line-diff'
import { diffLines } from 'diff'
import { withBenchPage } from './bench-page'
import { longestTask, mainThreadMeter } from './main-thread'
import { medianRatio, medianRatioOf } from './ratio'

const ROUNDS = 9

export function lineDiffRatio(): Promise<number> {
  const line = (place: number) => `const value${place} = ${place % 97}`
  const before = Array.from({ length: 10_000 }, (_, place) => line(place)).join('\n')
  const after = Array.from({ length: 10_000 }, (_, place) =>
    place % 50 === 0 ? `${line(place)} // changed` : line(place),
  ).join('\n')
  return medianRatio(
    () => computeChangeMarkers(before, after),
    () => diffLines(before, after),
  )
}

/** What the page works until a file of so many lines is on the screen, by what it works for the bare editor. */
const fileOpeningRatio = (lines: number): Promise<number> =>
  withBenchPage('files', async (page) => {
    const timeOf = await mainThreadMeter(page)
    const open = (isBare: boolean) => () =>
      timeOf(() =>
        page.evaluate(([isBare, lines]) => window.filesBench.open(isBare, lines), [isBare, lines] as const),
      )
    for (const isBare of [true, false, true, false]) await open(isBare)()
    return medianRatioOf(open(false), open(true), ROUNDS)
  })

export const largeFileRatio = (): Promise<number> => fileOpeningRatio(80_000)
export const longFileRatio = (): Promise<number> => fileOpeningRatio(10_000)

/** In milliseconds, while the tree opens, unfolds and scrolls. */
export const longestTreeTask = (): Promise<number> =>
  withBenchPage('files', async (page) => {
    // The first time compiles the code.
    const tree = () => page.evaluate(() => window.filesBench.tree())
    await tree()
    return longestTask(page, tree)
  })

/** In milliseconds, while a diff of 10,000 lines opens and one key leads to its last line. */
export const longestDiffTask = (): Promise<number> =>
  withBenchPage('files', async (page) => {
    const readToEnd = async () => {
      await page.evaluate(() => window.filesBench.diff())
      await page.keyboard.press('End')
      await page.waitForFunction(() => {
        const last = [...document.querySelectorAll('tr')].at(-1)!
        return last.cells.length === 3 && last.getBoundingClientRect().bottom <= innerHeight
      })
    }
    await readToEnd()
    const longest: number[] = []
    for (let round = 0; round < ROUNDS; round++) longest.push(await longestTask(page, readToEnd))
    return Math.min(...longest)
  })
