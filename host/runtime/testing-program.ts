import { execFileSync } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { dirname } from 'node:path'

/**
 * Writes a program that a test runs at once. Another process does it: whatever this one starts meanwhile, for the tests
 * beside it too, would hold the file open for a moment, and no system runs a program that is being written.
 */
export function writeProgram(path: string, script: string): void {
  mkdirSync(dirname(path), { recursive: true })
  execFileSync('/bin/sh', ['-c', 'cat >"$0" && chmod 755 "$0"', path], { input: `#!/bin/sh\n${script}\n` })
}
