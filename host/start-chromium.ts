import { dirname, join } from 'node:path'

import { startHost } from './main'
import { outliveConsole } from './main-log'
import { createChromiumRuntime } from './runtime/chromium'
import { ChromiumMissing } from './runtime/chromium/find-chromium'

outliveConsole()
// Electron warns of a rejection that nobody handled, and goes on. Node alone would end the application.
process.on('unhandledRejection', (reason) => console.error('[host] unhandled rejection', reason))

const launch = { env: process.env, commandLine: process.argv }

try {
  const runtime = createChromiumRuntime({
    ...launch,
    appRoot: dirname(import.meta.dirname),
    isPackaged: process.env.ORVEL_DEV !== '1',
  })
  startHost(runtime, { ...launch, preload: join(import.meta.dirname, 'preload.js') })
} catch (error) {
  if (!(error instanceof ChromiumMissing)) throw error
  console.error(error.message)
  process.exit(1)
}
