import { readFileSync } from 'node:fs'
import { homedir, release } from 'node:os'
import { join, resolve } from 'node:path'

import type { ApplicationFacts, Platform } from '../runtime'

export interface Installation {
  /** The folder of `package.json`, the built pages and `public`. */
  appRoot: string
  isPackaged: boolean
  env: NodeJS.ProcessEnv
  commandLine: string[]
}

/** The engine tells its versions once it runs. */
export function readFacts({ appRoot, isPackaged, env, commandLine }: Installation): ApplicationFacts {
  const { name, version } = JSON.parse(readFileSync(join(appRoot, 'package.json'), 'utf8'))
  const platform = process.platform as Platform
  // A development run has data of its own, so it can run beside the installed application.
  const folders = applicationFolders(platform, env, isPackaged ? name : `${name}-dev`)
  const [executable = process.execPath, script] = commandLine
  return {
    platform,
    arch: process.arch,
    systemVersion: release(),
    isPackaged,
    version,
    appRoot,
    resourcesPath: join(appRoot, 'build', 'resources'),
    logsPath: folders.logs,
    userDataPath: folders.userData,
    homePath: folders.home,
    versions: { runtime: process.versions.node, engine: '', script: '' },
    launcher: script && !isPackaged ? { executable, script: resolve(script) } : null,
  }
}

/** Where each system keeps the data and the logs of an application. */
function applicationFolders(platform: Platform, env: NodeJS.ProcessEnv, name: string) {
  const home = env.HOME || homedir()
  if (platform === 'darwin')
    return {
      home,
      userData: join(home, 'Library', 'Application Support', name),
      logs: join(home, 'Library', 'Logs', name),
    }
  const settings =
    platform === 'win32'
      ? env.APPDATA || join(home, 'AppData', 'Roaming')
      : env.XDG_CONFIG_HOME || join(home, '.config')
  return { home, userData: join(settings, name), logs: join(settings, name, 'logs') }
}
