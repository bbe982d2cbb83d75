/*
 * Runs the profile store against real files, in a new temporary folder for each test. The store
 * lies in a subfolder that does not exist at first, so a save has to create it, and a test that
 * writes a damaged file by hand must do so itself.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'

import { afterEach, beforeEach, expect, it, vi } from 'vitest'

import { loadProfileStore, normalizeIsDefaultFlags, repairRecord, saveProfileStore } from './profile-store'
import type { BrowserProfileRecord } from './types'

let folder = ''
let path = ''
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orvel-profiles-'))
  path = join(folder, 'data', 'browser-profiles.json')
  // Keeps expected failures out of the output and lets tests count them.
  vi.spyOn(console, 'error').mockReturnValue()
})
afterEach(() => rmSync(folder, { recursive: true }))

/**
 * Only the fields that loading and choosing a default look at; the cast hides that the rest are
 * absent.
 */
const record = (id: string, lastActiveAt = 0, isDefault = false) =>
  ({ id, partition: `persist:${id}`, lastActiveAt, isDefault }) as BrowserProfileRecord

it('reads back what it wrote, unknown fields included', () => {
  const profile = { ...record('a'), unknown: { kept: true } }
  saveProfileStore(path, [profile])
  expect(readFileSync(path, 'utf8')).toMatch(/^\{\n {2}"version": 1,\n {2}"profiles": \[/)
  expect(loadProfileStore(path)).toEqual([profile])
})

it('reads nothing from a store that is missing or damaged, and drops what is no profile', () => {
  // A missing file is the normal first start and is not reported.
  expect(loadProfileStore(path)).toEqual([])
  expect(console.error).not.toHaveBeenCalled()
  mkdirSync(dirname(path))
  writeFileSync(path, '{"profiles": [{"id": "a"')
  expect(loadProfileStore(path)).toEqual([])
  // Once and not twice: the damaged store is reported, while its copy is merely missing.
  expect(console.error).toHaveBeenCalledOnce()
  writeFileSync(path, '{"profiles": {}}')
  expect(loadProfileStore(path)).toEqual([])
  // Null and the numeric id are dropped. An empty partition is still a string, so that record
  // stays, for repairRecord to complete.
  writeFileSync(path, '{"profiles": [null, {"id": 1, "partition": ""}, {"id": "a", "partition": ""}]}')
  expect(loadProfileStore(path)).toEqual([{ id: 'a', partition: '' }])
})

it('reads the copy of a store that is damaged or gone', () => {
  saveProfileStore(path, [record('a')])
  // The first two fail to parse; the third is valid JSON without a list of profiles. All three
  // must lead to the copy.
  for (const damage of ['', '\0\0\0', '{"profiles": null}']) {
    writeFileSync(path, damage)
    expect(loadProfileStore(path)).toEqual([record('a')])
  }
  rmSync(path)
  expect(loadProfileStore(path)).toEqual([record('a')])
})

it('completes a record of an earlier version', () => {
  // The home address lacks its final slash and is still recognized as the old default.
  const old = { id: 'a', partition: '', homeUrl: 'https://www.google.com', bookmarks: {}, other: 1 }
  expect(repairRecord(old as unknown as BrowserProfileRecord)).toMatchObject({
    partition: 'persist:orvel-browser-a',
    homeUrl: 'about:blank',
    savedTabs: [],
    bookmarks: [],
    permissions: { media: 'ask' },
    isDefault: false,
    other: 1,
  })
})

// The last column tells whether flags had to change. In the second row "c" is the newest of all,
// yet "b" wins because only marked records compete.
it.each([
  ['the one that is marked', [record('a'), record('b', 0, true)], 'b', false],
  ['the newest of several marked', [record('a', 1, true), record('b', 2, true), record('c', 3)], 'b', true],
  ['the first among equals', [record('a', 1, true), record('b', 1, true)], 'a', true],
  ['the newest where none is marked', [record('a', 1), record('b', 2)], 'b', true],
])('has as its only default %s', (_, records, chosen, isChanged) => {
  expect(normalizeIsDefaultFlags(records)).toBe(isChanged)
  expect(records.filter(({ isDefault }) => isDefault).map(({ id }) => id)).toEqual([chosen])
})
