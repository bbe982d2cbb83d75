import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** Gives the profile the wishes that Chromium reads from no switch, before the browser starts. */
export function prepareProfile(profile: string, wishes: object = {}): void {
  const folder = join(profile, 'Default')
  const path = join(folder, 'Preferences')
  mkdirSync(folder, { recursive: true })
  const preferences = {
    ...readPreferences(path),
    // An application's sign-in form is no offer to keep a password in a browser.
    credentials_enable_service: false,
    ...wishes,
  }
  writeFileSync(path, JSON.stringify(preferences))
}

function readPreferences(path: string): object {
  try {
    return JSON.parse(readFileSync(path, 'utf8')) as object
  } catch {
    return {} // a new profile, or a broken file, from which the browser would take nothing either
  }
}
