import { spawnSync } from 'node:child_process'

import { findChromium } from '../host/runtime/chromium/find-chromium.js'
import { installFromDebian } from './debian.mjs'
import { Stop } from './stop.mjs'

/** Finds a Chromium, or installs Debian's where this user may, also in place of one that is older than that. */
export function ensureChromium(oldest = 0) {
  const { path, failure } = lookForChromium()
  if (path && (process.env.ORVEL_CHROMIUM || !oldest || versionOf(path) >= oldest)) return path
  if (process.env.ORVEL_CHROMIUM) throw failure
  // A bare Debian has no font with emoji, and draws boxes in their place.
  installFromDebian('Chromium', 'chromium', 'fonts-noto-color-emoji')
  const installed = lookForChromium()
  if (installed.path) return installed.path
  throw installed.failure
}

/** Windows' browsers don't tell, and count as new. */
function versionOf(path) {
  const { stdout } = spawnSync(path, ['--version'], { encoding: 'utf8', timeout: 10_000 })
  return Number(/\d+/.exec(stdout)?.[0] ?? Infinity)
}

function lookForChromium() {
  try {
    return { path: findChromium(process.env) }
  } catch ({ message }) {
    return { failure: new Stop(message) }
  }
}
