import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** A new profile starts with the wishes that Chromium reads from no switch. */
export function prepareProfile(profile: string): void {
  const folder = join(profile, 'Default')
  const preferences = join(folder, 'Preferences')
  if (existsSync(preferences)) return
  mkdirSync(folder, { recursive: true })
  // An application's sign-in form is no offer to keep a password in a browser.
  writeFileSync(preferences, JSON.stringify({ credentials_enable_service: false }))
}
