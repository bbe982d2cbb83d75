/*
 * Starts the host on the Chromium runtime, giving both the same environment and command line. A
 * missing browser ends the process with its message and code 1.
 */
import { dirname, join } from 'node:path'

import { outliveFaults } from './faults'
import { startHost } from './main'
import { createChromiumRuntime } from './runtime/chromium'
import { ChromiumMissing } from './runtime/chromium/find-chromium'

const launch = { env: process.env, commandLine: process.argv }

try {
  const runtime = createChromiumRuntime({
    ...launch,
    appRoot: dirname(import.meta.dirname),
    isPackaged: process.env.ORVEL_DEV !== '1',
  })
  startHost(runtime, { ...launch, preload: join(import.meta.dirname, 'preload.js') })
  outliveFaults()
} catch (error) {
  // Other errors are thrown again and keep their stack.
  if (!(error instanceof ChromiumMissing)) throw error
  console.error(error.message)
  process.exit(1)
}
