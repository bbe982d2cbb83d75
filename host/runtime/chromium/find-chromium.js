// Plain JavaScript without packages: `scripts/` looks for the browser with it before anything is installed.
import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'

const NAMES = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome', 'microsoft-edge']

/** Where installers put browsers that are not on the PATH. */
const PLACES = {
  darwin: () => [
    '/Applications/Chromium.app/Contents/MacOS/Chromium',
    '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
    '/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
  ],
  win32: (env) =>
    [env.ProgramFiles, env['ProgramFiles(x86)'], env.LOCALAPPDATA]
      .filter(Boolean)
      .flatMap((folder) => [
        join(folder, 'Google/Chrome/Application/chrome.exe'),
        join(folder, 'Microsoft/Edge/Application/msedge.exe'),
      ]),
}

export class ChromiumMissing extends Error {
  name = 'ChromiumMissing'
}

/**
 * The browser that ORVEL_CHROMIUM names, or the first on this machine.
 * @param {NodeJS.ProcessEnv} env
 * @returns {string}
 */
export function findChromium(env) {
  const named = env.ORVEL_CHROMIUM
  if (named) {
    if (isProgram(named)) return named
    throw new ChromiumMissing(`ORVEL_CHROMIUM names ${named}, but there is no such program.`)
  }
  const folders = (env.PATH ?? '').split(delimiter).filter(Boolean)
  const onPath = NAMES.flatMap((name) => folders.map((folder) => join(folder, name)))
  const found = [...onPath, ...(PLACES[process.platform]?.(env) ?? [])].find(isProgram)
  if (found) return found
  throw new ChromiumMissing(
    'Orvel shows its windows with Chromium, and there is none on this machine. ' +
      'Install Chromium or Chrome (on Debian: sudo apt install chromium), or name one in ORVEL_CHROMIUM.',
  )
}

function isProgram(path) {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false // not there, or not for this user
  }
}
