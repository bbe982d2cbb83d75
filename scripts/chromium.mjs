import { accessSync, constants, existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

import { installFromDebian } from './debian.mjs'
import { Stop } from './stop.mjs'

const NAMES = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome', 'microsoft-edge']

const PLACES = {
  darwin: [
    '/Applications/Chromium.app/Contents/MacOS/Chromium',
    '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
    '/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
  ],
  win32: ['ProgramFiles', 'ProgramFiles(x86)', 'LOCALAPPDATA'].flatMap((folder) => [
    join(process.env[folder] ?? '', 'Google/Chrome/Application/chrome.exe'),
    join(process.env[folder] ?? '', 'Microsoft/Edge/Application/msedge.exe'),
  ]),
}

/** A Chromium on this machine, the one that ORVEL_CHROMIUM names first; none when there is none. */
export function findChromium() {
  if (process.env.ORVEL_CHROMIUM) return process.env.ORVEL_CHROMIUM
  const onPath = (process.env.PATH ?? '')
    .split(delimiter)
    .flatMap((folder) => NAMES.map((name) => join(folder, name)))
  return [...onPath, ...(PLACES[process.platform] ?? [])].find(isProgram) ?? null
}

function isProgram(path) {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false // not there, or not for this user
  }
}

/** Finds a Chromium, or installs Debian's where this user may. */
export function ensureChromium() {
  const found = findChromium()
  if (found) {
    if (!existsSync(found)) throw new Stop(`ORVEL_CHROMIUM names ${found}, but there is no such program.`)
    return found
  }
  installFromDebian('chromium', 'Chromium')
  const installed = findChromium()
  if (!installed)
    throw new Stop(
      'Orvel shows its windows with Chromium, and there is none on this machine. ' +
        'Install Chromium or Chrome (on Debian: sudo apt install chromium), or name one in ORVEL_CHROMIUM.',
    )
  return installed
}
