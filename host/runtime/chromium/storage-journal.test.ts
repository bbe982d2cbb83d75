/*
 * Writes a journal, reopens the same path with new instances as later runs would, and compares
 * what each one reads back.
 */
import { appendFileSync, mkdtempSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { expect, onTestFinished, test } from 'vitest'

import { StorageJournal } from './storage-journal'

test('the journal gives back the latest value of each key, whatever the end of the last run', () => {
  const folder = mkdtempSync(join(tmpdir(), 'orvel-journal-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'journal')
  const first = new StorageJournal(file)
  expect(first.open()).toEqual([])
  first.add(['o', 'draft', 'hel'])
  first.add(['o', 'draft', 'hello\n'])
  first.add(['o', 'old', null])
  // Half an entry without its line end, as a run leaves it when it stops in the middle of writing.
  appendFileSync(file, '["o","dra')
  // The mask covers the group and all others, who must have no rights to the file.
  expect(statSync(file).mode & 0o77).toBe(0)

  const second = new StorageJournal(file)
  const kept = [
    ['o', 'draft', 'hello\n'],
    ['o', 'old', null],
  ]
  expect(second.open()).toEqual(kept)
  const long = 'x'.repeat(3 * 1024 * 1024)
  for (const end of ['a', 'b', 'c']) second.add(['o', 'long', long + end])
  // Three such values would take over 9 MiB, so staying below 7.5 MiB means that outdated ones
  // were dropped along the way.
  expect(statSync(file).size).toBeLessThan(2.5 * long.length)
  expect(new StorageJournal(file).open()).toEqual([...kept, ['o', 'long', `${long}c`]])
  second.clear()
  expect(new StorageJournal(file).open()).toEqual([])
})
