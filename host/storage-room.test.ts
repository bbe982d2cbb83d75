/*
 * Tries the storage check on a real temporary folder, with the free space and the disk's errors
 * supplied by the test.
 */
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { expect, onTestFinished, test } from 'vitest'

import { storageProblem } from './storage-room'

test('the application starts only where its storage can be opened', () => {
  const home = mkdtempSync(join(tmpdir(), 'orvel-room-'))
  onTestFinished(() => rmSync(home, { recursive: true }))
  const folder = join(home, 'data')
  const room = () => 1e9
  expect(storageProblem(folder, room)).toBeNull()
  // 1e6 bytes lie below the 32 MB needed, 1e9 well above.
  expect(storageProblem(folder, () => 1e6)).toContain('The disk is full')
  const failing = (code: string) => () => {
    throw Object.assign(new Error(code), { code })
  }
  expect(storageProblem(folder, failing('EDQUOT'))).toContain('The disk is full')
  expect(storageProblem(folder, failing('EROFS'))).toContain("can't write to its own folder")
  // The successful check wrote a trial file, which has to be gone again.
  expect(readdirSync(folder)).toEqual([])
  writeFileSync(join(home, 'file'), '')
  // A folder can't be made beneath a plain file, whatever the user's rights.
  expect(storageProblem(join(home, 'file', 'data'), room)).toContain("can't write to its own folder")
})
