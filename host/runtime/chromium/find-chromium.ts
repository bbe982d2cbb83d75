/*
 * Turns an environment into the path of a browser that this user may execute, or throws
 * ChromiumMissing with a message that tells how to go on.
 */
import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'

const NAMES = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome', 'microsoft-edge']

export class ChromiumMissing extends Error {
  override name = 'ChromiumMissing'
}

/** The browser that ORVEL_CHROMIUM names, or the first on the PATH. */
export function findChromium(env: NodeJS.ProcessEnv): string {
  const named = env.ORVEL_CHROMIUM
  if (named) {
    if (isProgram(named)) return named
    throw new ChromiumMissing(`ORVEL_CHROMIUM names ${named}, but there is no such program.`)
  }
  // An empty entry would make `join` return the bare name, which would be looked up in the working
  // directory.
  const folders = (env.PATH ?? '').split(delimiter).filter(Boolean)
  // The name outranks the folder: with a PATH of `/a` and `/b`, `/b/chromium` is tried before
  // `/a/google-chrome`.
  const found = NAMES.flatMap((name) => folders.map((folder) => join(folder, name))).find(isProgram)
  if (found) return found
  throw new ChromiumMissing(
    'Orvel shows its windows with Chromium, and there is none on this machine. ' +
      'Install Chromium or Chrome, or name one in ORVEL_CHROMIUM.',
  )
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false // not there, or not for this user
  }
}
