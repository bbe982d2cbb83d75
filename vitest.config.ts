import { defineConfig } from 'vitest/config'

const shared = { resolve: { tsconfigPaths: true } }

/** Tests wait for what they want to see. These limits only end a wait for what never comes, on a busy machine too. */
const patience = {
  setupFiles: ['./vitest.setup.ts'],
  testTimeout: 120_000,
  hookTimeout: 120_000,
  expect: { poll: { timeout: 30_000 } },
  // What a process says as it ends may come after its test: written straight out, it can't fail the run.
  disableConsoleIntercept: true,
}

export default defineConfig({
  test: {
    projects: [
      {
        ...shared,
        test: {
          ...patience,
          name: 'unit',
          include: ['{host,pages,practice,scripts}/**/*.test.{ts,tsx}'],
          pool: 'threads',
        },
      },
      {
        ...shared,
        test: { ...patience, name: 'scenarios', include: ['e2e/**/*.test.ts'] },
      },
    ],
  },
})
