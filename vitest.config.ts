import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'

import { defineConfig } from 'vitest/config'
import { BaseSequencer, type TestSpecification } from 'vitest/node'

import { canvasScripts } from './scripts/canvas-scripts.ts'

const shared = { resolve: { tsconfigPaths: true }, plugins: [canvasScripts()] }

/** Tests wait for what they want to see. These limits only end a wait for what never comes, on a busy machine too. */
const patience = {
  setupFiles: ['./vitest.setup.ts'],
  testTimeout: 240_000,
  hookTimeout: 120_000,
  expect: { poll: { timeout: 60_000 } },
  // What a process says as it ends may come after its test: written straight out, it can't fail the run.
  disableConsoleIntercept: true,
}

const hasPage = ({ moduleId }: TestSpecification) =>
  readFileSync(moduleId, 'utf8').startsWith('// @vitest-environment')

/**
 * Files of one environment come in a row: only they can share a worker, and with it the packages that it has loaded.
 * `--sequence.seed=N` gives them another order.
 */
class ByEnvironment extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const { seed } = this.ctx.config.sequence
    const place = ({ moduleId }: TestSpecification) =>
      createHash('md5').update(`${seed} ${moduleId}`).digest('hex')
    const sorted = seed ? files.toSorted((a, b) => place(a).localeCompare(place(b))) : await super.sort(files)
    return [...sorted.filter(hasPage), ...sorted.filter((file) => !hasPage(file))]
  }
}

/** Random days of the built application, which run with the scenarios. */
const IN_A_BROWSER = 'chance/{accounts,pages}.test.ts'

export default defineConfig({
  test: {
    sequence: { sequencer: ByEnvironment },
    projects: [
      {
        ...shared,
        test: {
          ...patience,
          name: 'unit',
          expect: { poll: { timeout: 10_000 } },
          include: ['{host,pages,practice,scripts,chance}/**/*.test.{ts,tsx}'],
          exclude: [IN_A_BROWSER],
          pool: 'threads',
          isolate: false,
        },
      },
      {
        ...shared,
        test: {
          ...patience,
          name: 'scenarios',
          include: ['e2e/**/*.test.ts', IN_A_BROWSER],
          // Each has browsers of its own.
          maxWorkers: '50%',
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
})
