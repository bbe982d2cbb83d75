import { findChromium } from '../host/runtime/chromium/find-chromium.js'
import { installFromDebian } from './debian.mjs'
import { Stop } from './stop.mjs'

/** Finds a Chromium, or installs Debian's where this user may. */
export function ensureChromium() {
  const { path, failure } = lookForChromium()
  if (path) return path
  if (process.env.ORVEL_CHROMIUM) throw failure
  // A bare Debian has no font with emoji, and draws boxes in their place.
  installFromDebian('Chromium', 'chromium', 'fonts-noto-color-emoji')
  const installed = lookForChromium()
  if (installed.path) return installed.path
  throw installed.failure
}

function lookForChromium() {
  try {
    return { path: findChromium(process.env) }
  } catch ({ message }) {
    return { failure: new Stop(message) }
  }
}
