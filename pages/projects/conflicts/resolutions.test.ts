/*
 * Checks the ways to settle a conflict by the calls they make to the projects API. Mocks write
 * each call that changes, reads or records something into one shared log, and the tests compare
 * that log, so the order of the steps counts as much as their arguments. Further tests cover
 * refusals, which must leave the log empty, a second try after a failure, and how names for the
 * copy are read and proposed.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { NotFound } from '@/core/api/errors'
import { projectsApi } from '@/core/endpoints/projects'
import {
  acceptIncomingFile,
  defaultIncomingRenamePath,
  keepProjectFile,
  renameIncomingCopy,
  resolveRenameTarget,
  writeMergedResult,
} from './resolutions'

const source = { projectId: 'P', messageId: 'M', sessionId: 'S' }
let conflict = { path: 'docs/plan.md', conflictPath: 'docs/plan.conflict.md' }

const calls: unknown[][] = []
/**
 * Makes a mock that logs its name and the two arguments behind the project. A call with only one
 * of them logs `undefined` as the last entry, which is why the expected calls contain it.
 */
const told = (name: string, answer?: unknown) => (_project: string, first: unknown, second?: unknown) => {
  calls.push([name, first, second])
  return Promise.resolve(answer as never)
}
const remove = vi.spyOn(projectsApi, 'deleteEntry')
const readBytes = vi.spyOn(projectsApi, 'getFileBlob')
const move = vi.spyOn(projectsApi, 'moveEntry')
const record = vi.spyOn(projectsApi, 'recordFileConflictResolution')

beforeEach(() => {
  // Emptied in place, because the mocks hold on to this very array.
  calls.length = 0
  // A new object for each test, so that nothing tied to its identity carries over.
  conflict = { ...conflict }
  // Set anew each time, which also undoes the lasting rejections that the test of a second try
  // leaves behind.
  remove.mockImplementation(told('delete'))
  // The byte 255 occurs in no UTF-8 text, so a detour through a string would change it and show up
  // in the upload.
  readBytes.mockImplementation(told('read', new Blob([new Uint8Array([0, 255])])))
  move.mockImplementation(told('move'))
  vi.spyOn(projectsApi, 'getFiles').mockResolvedValue([
    { name: 'docs', type: 'folder', children: [{ name: 'plan.md', type: 'file' }] },
  ])
  record.mockImplementation(told('record'))
  // Logs the bytes as numbers, since comparing the `File` objects themselves would say little
  // about their content.
  vi.spyOn(projectsApi, 'uploadFiles').mockImplementation(async (_project, [file], folder) => {
    calls.push(['upload', folder, file!.name, file!.type, [...new Uint8Array(await file!.arrayBuffer())]])
  })
})

const copy = conflict.conflictPath
const decision = (action: string, more = {}) => [
  'record',
  'M',
  { session_id: 'S', conflict_path: copy, action, ...more },
]

// The copy is deleted only after the upload, and the decision is recorded last. A failed upload
// thus leaves the agent's version where it was. Where the new name resolves to the present one,
// nothing is moved and only the decision is recorded.
it.each<[string, () => Promise<void>, unknown[][]]>([
  [
    'keeps the project file',
    () => keepProjectFile(source, conflict),
    [['delete', copy, undefined], decision('keep')],
  ],
  [
    'takes the incoming bytes as they are',
    () => acceptIncomingFile(source, conflict, async () => {}),
    [
      ['read', copy, undefined],
      ['upload', 'docs', 'plan.md', 'text/markdown', [0, 255]],
      ['delete', copy, undefined],
      decision('replace'),
    ],
  ],
  [
    'writes what was merged',
    () => writeMergedResult(source, { ...conflict, path: 'Makefile' }, 'A'),
    [['upload', '', 'Makefile', 'text/plain', [65]], ['delete', copy, undefined], decision('write')],
  ],
  [
    'keeps both under their names',
    () => renameIncomingCopy(source, conflict, 'old.md'),
    [['move', copy, 'docs/old.md'], decision('rename', { new_path: 'docs/old.md' })],
  ],
  [
    'records a copy that keeps its name',
    () => renameIncomingCopy(source, conflict, `/${copy}`),
    [decision('rename', { new_path: copy })],
  ],
])('%s', async (_name, resolve, expected) => {
  await resolve()
  expect(calls).toEqual(expected)
})

it('changes nothing when the decision could not be recorded', async () => {
  // The source has no `messageId`, and the refusal has to come before the copy is deleted.
  await expect(keepProjectFile({ projectId: 'P', sessionId: 'S' }, conflict)).rejects.toThrow(
    'Re-open the conflict from the chat notice.',
  )
  expect(calls).toEqual([])
})

it('moves no copy into the place of another file', async () => {
  // The bare name lands in the folder of the copy, as docs/plan.md, which the listed files already
  // contain.
  await expect(renameIncomingCopy(source, conflict, 'plan.md')).rejects.toThrow('already exists')
  expect(calls).toEqual([])
})

it.each<[string, () => Promise<void>, unknown[]]>([
  ['keep', () => keepProjectFile(source, conflict), decision('keep')],
  ['replace', () => acceptIncomingFile(source, conflict, async () => {}), decision('replace')],
  [
    'rename',
    () => renameIncomingCopy(source, conflict, 'b.md'),
    decision('rename', { new_path: 'docs/b.md' }),
  ],
])('can be finished when the copy has gone in an earlier try (%s)', async (_action, resolve, recorded) => {
  // Only the record fails, and only once, so the first try has already removed or moved the copy.
  record.mockRejectedValueOnce(new Error('offline'))
  await expect(resolve()).rejects.toThrow('offline')
  const gone = new NotFound({ message: 'Not found', status: 404, body: null, path: '' })
  // From here on the copy is missing for every call that needs it, and the second try must still
  // get as far as the record.
  for (const call of [remove, readBytes, move]) call.mockRejectedValue(gone)
  await resolve()
  // Only the last call counts, as the log still holds those of the first try.
  expect(calls.at(-1)).toEqual(recorded)
})

// Spaces around the name and a leading slash are dropped first. If a slash remains, the name is a
// path from the top of the project; if not, it stays in the folder of the copy.
it.each([
  ['notes.md', 'docs/notes.md'],
  [' /archive/plan.md', 'archive/plan.md'],
  ['/notes.md', 'docs/notes.md'],
])('reads the new name %j', (typed, target) => {
  expect(resolveRenameTarget(copy, typed)).toBe(target)
})

// The addition goes before the last extension only, and the dot that begins a name starts no
// extension.
it.each([
  ['docs/plan.md', 'docs/plan-incoming.md'],
  ['.env', '.env-incoming'],
  ['a/b.tar.gz', 'a/b.tar-incoming.gz'],
])('proposes a name for the copy of %s', (path, proposal) => {
  expect(defaultIncomingRenamePath({ path, conflictPath: copy })).toBe(proposal)
})
