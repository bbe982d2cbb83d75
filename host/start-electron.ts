import { dirname, join } from 'node:path'

import { startHost } from './main'
import { outliveConsole } from './main-log'
import { createElectronRuntime } from './runtime/electron'

outliveConsole()
startHost(createElectronRuntime(dirname(import.meta.dirname)), {
  env: process.env,
  commandLine: process.argv,
  preload: join(import.meta.dirname, 'preload-electron.cjs'),
})
