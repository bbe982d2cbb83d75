import { defineConfig } from 'vitest/config'

const shared = { resolve: { tsconfigPaths: true } }

export default defineConfig({
  test: {
    projects: [
      {
        ...shared,
        test: {
          name: 'unit',
          include: ['{host,pages,practice,scripts}/**/*.test.{ts,tsx}'],
          environment: 'node',
          // A test that opens a module anew loads its sources, for which a busy machine takes its time.
          testTimeout: 20_000,
          hookTimeout: 20_000,
        },
      },
      {
        ...shared,
        test: {
          name: 'scenarios',
          include: ['e2e/**/*.test.ts'],
          testTimeout: 60_000,
          hookTimeout: 60_000,
          // Browsers of several scenarios share the machine.
          expect: { poll: { timeout: 15_000 } },
        },
      },
    ],
  },
})
