/*
 * Plays a text file's life against a service that is a single string, `stored`, behind spies on
 * reading and uploading. The drafts, the cache and the refresh store are the real ones, shared by
 * all TextFiles of a key, so a second TextFile can act as another view or as the editor after a
 * reload. Most tests open the file, edit it, change `stored` behind its back and then look at the
 * state, the draft and what was stored.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { projectsApi } from '@/core/endpoints/projects'
import { projectTextFileCache } from '@/files/file-contents'
import { projectFileDrafts } from '@/files/file-drafts'
import { useProjectFileRefreshStore } from '@/files/file-refresh'
import { isEdited, TextFile } from './text-file'

/**
 * Has to be what fileKeyOf makes of `ref`: the check before a save fills the cache under that key,
 * and the TextFile reads it under this one.
 */
const key = 'P::a.txt'
const ref = { projectId: 'P', filePath: 'a.txt' }
const read = vi.spyOn(projectsApi, 'getFileContent')
const upload = vi.spyOn(projectsApi, 'uploadFiles')

/** What the service holds. */
let stored = 'saved'
const store = async (_project: string, [file]: readonly File[]) => {
  stored = await file!.text()
}

beforeEach(() => {
  stored = 'saved'
  // The reset also ends a mockRejectedValue that a test has set for good, and clears the calls
  // that toHaveBeenCalledOnce counts.
  read.mockReset().mockImplementation(async () => stored)
  upload.mockReset().mockImplementation(store)
})
afterEach(() => {
  // A draft left behind would be the `current` of the next test's TextFile.
  projectFileDrafts.delete(key)
  projectTextFileCache.clear()
})

async function opened(): Promise<TextFile> {
  const file = new TextFile(key)
  await file.load(ref)
  return file
}

/** A save that waits for the test to answer it. */
function heldSave() {
  let resolve = () => {}
  // A promise runs its executor at once, so `resolve` is the real one before this function
  // returns. Only the next upload waits; `stored` changes after the answer.
  const held = new Promise<void>((answer) => (resolve = answer))
  upload.mockImplementationOnce(async (project, files) => {
    await held
    await store(project, files)
  })
  return () => resolve()
}

it('keeps what is typed while a save is under way, and counts it as unsaved', async () => {
  const file = await opened()
  file.edit('sent')
  const answer = heldSave()
  const saving = file.save(ref)
  // save has already taken 'sent' as its content. Afterwards it drops the draft only if that
  // equals 'sent', so the longer one stays and counts as unsaved.
  file.edit('sent and more')
  answer()
  expect(await saving).toBe(true)
  expect(file.getState()).toMatchObject({ saved: 'sent', current: 'sent and more', isSaving: false })
  expect(projectFileDrafts.get(key)).toBe('sent and more')
  expect(projectTextFileCache.get(key)).toBe('sent')
})

it('keeps a text that is typed back to the old one while the new one is being saved', async () => {
  const file = await opened()
  file.edit('sent')
  const answer = heldSave()
  const saving = file.save(ref)
  // Equal to the cached text, which would normally delete the draft. While isSaving is set it is
  // kept, as the file is about to hold 'sent'.
  file.edit('saved')
  answer()
  await saving
  expect(new TextFile(key).getState()).toMatchObject({ saved: 'sent', current: 'saved' })
})

it('keeps all of it after a save that was refused, and saves the next time', async () => {
  const file = await opened()
  file.edit('typed')
  upload.mockRejectedValueOnce(new Error('No room left'))
  expect(await file.save(ref)).toBe(false)
  expect(file.getState()).toMatchObject({ saveError: 'No room left', current: 'typed', isSaving: false })
  expect(projectFileDrafts.get(key)).toBe('typed')
  expect(await file.save(ref)).toBe(true)
  expect([isEdited(file.getState()), projectFileDrafts.has(key)]).toEqual([false, false])
})

it('saves twice in the order in which it was asked, also from a view that was opened meanwhile', async () => {
  const first = await opened()
  first.edit('one')
  const answer = heldSave()
  const saves = [first.save(ref)]
  // isSaving belongs to one TextFile, so this one may save while the first still does. The saver
  // they share by key makes the second upload wait for the first.
  const second = new TextFile(key)
  await second.load(ref)
  second.edit('two')
  saves.push(second.save(ref))
  expect(upload).toHaveBeenCalledOnce()
  answer()
  await Promise.all(saves)
  expect(await upload.mock.lastCall![1][0]!.text()).toBe('two')
  expect(projectFileDrafts.has(key)).toBe(false)
})

it('takes in what others write, and says so where the user has written too', async () => {
  const file = await opened()
  const { invalidateFile } = useProjectFileRefreshStore.getState()
  stored = 'by an agent'
  invalidateFile('P', 'a.txt')
  await file.load(ref)
  expect(file.getState().current).toBe('by an agent')
  file.edit('mine')
  stored = 'by an agent again'
  invalidateFile('P', 'a.txt')
  // The draft was made from 'by an agent', so the new text counts as a change elsewhere. Only a
  // save that fails or a fresh load asks for a decision; looking again doesn't.
  await file.load(ref)
  // The editor stays as it is while somebody writes.
  expect(file.getState()).toMatchObject({ current: 'mine', isChangedElsewhere: true, isUndecided: false })
  expect([await file.save(ref), stored]).toEqual([false, 'by an agent again'])
})

it.each([
  ['keeps theirs', async (file: TextFile) => file.takeTheirs(), 'theirs'],
  ['saves the user’s own text', (file: TextFile) => file.keepMine(ref), 'mine'],
])('saves nothing over a text that it hasn’t shown, and %s as the user decides', async (_, decide, kept) => {
  const file = await opened()
  file.edit('mine')
  stored = 'theirs'
  expect([await file.save(ref), stored]).toEqual([false, 'theirs'])
  const { saveError, ...state } = file.getState()
  expect(state).toMatchObject({ saved: 'theirs', current: 'mine', isUndecided: true })
  expect(saveError).toBeUndefined()
  // A reload has forgotten everything but the draft and what it was made from.
  projectTextFileCache.clear()
  // With the cache empty, `saved` is unknown and load takes the path of a first opening. That asks
  // for a decision at once, because the draft was made from 'saved' and the file holds 'theirs'.
  const reopened = await opened()
  expect(reopened.getState()).toMatchObject({ current: 'mine', isUndecided: true })

  await decide(reopened)
  expect(stored).toBe(kept)
  expect(reopened.getState()).toMatchObject({ saved: kept, current: kept, isUndecided: false })
})

it('asks once more before it brings back a file that is gone', async () => {
  const file = await opened()
  file.edit('mine')
  read.mockRejectedValue(new Error('file not found'))
  expect(await file.save(ref)).toBe(false)
  expect(file.getState().saveError).toBe('This file is no longer there.')
  // The error of the first try is still in the state, so this save counts as repeated and the
  // check lets a missing file pass.
  expect([await file.save(ref), stored]).toEqual([true, 'mine'])
})

it('shows a file at once that was read before, and then as it is now', async () => {
  await opened()
  stored = 'by a colleague'
  const file = new TextFile(key)
  expect(file.getState()).toMatchObject({ current: 'saved', isLoading: false })
  await file.load(ref)
  expect(file.getState()).toMatchObject({ saved: 'by a colleague', current: 'by a colleague' })

  read.mockRejectedValue(new Error('offline'))
  // An unreadable file is passed over in silence here, as the cache still has its text. Only a
  // missing file or an outdated text is reported.
  await file.load(ref)
  expect(file.getState()).toMatchObject({ current: 'by a colleague', loadError: undefined })
})

it('says that a file has gone, for as long as it is', async () => {
  const file = await opened()
  read.mockRejectedValueOnce(new Error('file not found locally'))
  await file.load(ref)
  expect(file.getState()).toMatchObject({ current: 'saved', saveError: 'This file is no longer there.' })
  await file.load(ref)
  expect(file.getState()).toMatchObject({ current: 'saved', saveError: undefined })

  // It has changed, but nobody can tell how.
  useProjectFileRefreshStore.getState().invalidateFile('P', 'a.txt')
  // Invalidating has left no cached text, so what shows is known to be old and the failure is
  // told, unlike one with the cache intact.
  read.mockRejectedValueOnce(new Error('offline'))
  await file.load(ref)
  expect(file.getState()).toMatchObject({ current: 'saved', saveError: 'offline' })
})

it('shows a draft at once, and still has it when the file is gone', async () => {
  projectFileDrafts.set(key, 'mine')
  read.mockRejectedValue(new Error('file not found'))
  const file = new TextFile(key)
  const loading = file.load(ref)
  expect(file.getState()).toMatchObject({ current: 'mine', isLoading: false })
  // The failed load takes the draft as it is by then, not as it was at the start. It also sets
  // `saved` to '', without which the text wouldn't count as edited and save would refuse it.
  file.edit('mine, longer')
  await loading
  expect(file.getState()).toMatchObject({ current: 'mine, longer', saveError: 'file not found' })
  expect(await file.save(ref)).toBe(true)
})

it('gives up what another window has typed once that has saved or discarded it', async () => {
  projectFileDrafts.edit(key, 'typed there', 'saved')
  const file = await opened()
  expect(file.getState().current).toBe('typed there')
  projectFileDrafts.delete(key)
  stored = 'typed there, and more'
  // The text still differs from `saved`, but no draft backs it any more, so the look replaces it
  // with what the file holds.
  await file.load(ref)
  expect(file.getState()).toMatchObject({ current: stored, isChangedElsewhere: false })
})

it('goes on with what is typed in another view, so that neither loses the words of the other', async () => {
  const [file, other] = [await opened(), await opened()]
  // Subscribed by hand, as the editor's effect does for a file that is shown.
  const stop = projectFileDrafts.subscribe(other.follow)
  file.edit('one')
  expect(other.getState().current).toBe('one')
  stop()
  other.edit('one, two')
  expect([await other.save(ref), stored]).toEqual([true, 'one, two'])
})

it('forgets a draft that is typed back to the saved text', async () => {
  const file = await opened()
  file.edit('typed')
  file.edit('saved')
  expect([isEdited(file.getState()), projectFileDrafts.has(key)]).toEqual([false, false])
})
