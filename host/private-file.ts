import { rmSync, writeFileSync } from 'node:fs'

/** Only the user can read the file, whatever stood there before: a mode applies to new files alone. */
export function writePrivateFile(path: string, text: string): void {
  rmSync(path, { force: true })
  writeFileSync(path, text, { mode: 0o600, flag: 'wx' })
}
