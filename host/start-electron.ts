/*
 * Starts the host on the Electron runtime, with this process's environment and arguments and a
 * preload script of its own.
 */
import { dirname, join } from 'node:path'

import { outliveFaults } from './faults'
import { startHost } from './main'
import { createElectronRuntime } from './runtime/electron'

startHost(createElectronRuntime(dirname(import.meta.dirname)), {
  env: process.env,
  commandLine: process.argv,
  preload: join(import.meta.dirname, 'preload-electron.cjs'),
})
outliveFaults()
