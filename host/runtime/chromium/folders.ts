/*
 * Works out an application's folders from the platform, the environment and a name, without
 * creating them.
 */
import { homedir } from 'node:os'
import { join } from 'node:path'

import type { Platform } from '../runtime'

export interface Folders {
  home: string
  userData: string
  logs: string
}

/** Where each system keeps the data and the logs of an application. */
export function applicationFolders(platform: Platform, env: NodeJS.ProcessEnv, name: string): Folders {
  // With `||` an empty variable counts as unset, here and below.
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
  // The logs lie inside the data folder here, unlike on macOS: `/home/a/.config/x` and
  // `/home/a/.config/x/logs`.
  return { home, userData: join(settings, name), logs: join(settings, name, 'logs') }
}
