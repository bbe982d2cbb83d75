// @vitest-environment happy-dom
import { act, cleanup, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { errorFromStatus } from '@/core/api/errors'
import { workspaceSkillsApi } from '@/core/endpoints/skills'
import { queryClient } from '@/core/query/query-cache'
import { playBackend, showPage } from '@/workspace/testing'
import { useDraftedSkills } from './skill-drafts'
import { validateNewSkillFilePath } from './skill-files'
import { useSkillEditing } from './use-skill-editing'

/** What the service holds. */
let stored: Record<string, string>
/**
 * Keeps the order of the keys, which counts where a test compares whole lists of files.
 */
const filesOf = (contents: Record<string, string>) =>
  Object.entries(contents).map(([path, content]) => ({ path, content }))

// The mock reads `stored` at each call, so a test plays a colleague's save by assigning to it.
beforeEach(() => {
  stored = { 'SKILL.md': 'one', 'notes.md': 'notes' }
  vi.spyOn(workspaceSkillsApi, 'getFiles').mockImplementation(async () => ({
    files: filesOf(stored),
    editable: true,
  }))
})
// Unmounting comes first, because resetting a query that is still in use would fetch it again.
// Drafts are made to outlast a page, so the storage is emptied as well.
afterEach(() => {
  cleanup()
  void queryClient.resetQueries()
  localStorage.clear()
  vi.restoreAllMocks()
})

/**
 * Mounts the editing hook and waits until it has files. They may come from a draft alone, so this
 * works for a deleted skill too.
 */
async function open() {
  const { value, unmount } = showPage(() => useSkillEditing('custom/a'))
  await waitFor(() => expect(value().files).not.toEqual([]))
  // `skill` is a function that gives the hook's current result. Call it again after each change; a
  // result kept from before is out of date.
  return {
    skill: value,
    texts: () => Object.fromEntries(value().files.map(({ path, content }) => [path, content])),
    // Null deletes the file, which the hook expects as an undefined entry.
    change: (path: string, content: string | null) =>
      act(() => value().change({ [path]: content === null ? undefined : { path, content } })),
    // Returns when the save is over, refused or not. A refusal shows in `skill().error` and is not
    // thrown here.
    save: async () => {
      act(() => value().submit())
      await waitFor(() => expect(value().isBusy).toBe(false))
    },
    unmount,
  }
}

test('what is typed while a save runs stays, and is still to be saved', async () => {
  const { skill, texts, change, save } = await open()
  let arrive = () => {}
  // Holds the save open until `arrive` is called, so that the test can type in the middle of it.
  const arrived = new Promise<void>((resolve) => (arrive = resolve))
  vi.spyOn(workspaceSkillsApi, 'update').mockImplementation(async (_slug, changes) => {
    await arrived
    // What is sent replaces the whole set of files; a deleted file is simply not in it.
    if ('files' in changes)
      stored = Object.fromEntries(changes.files.map(({ path, content }) => [path, content]))
    return { slug: 'custom/a', name: 'a' }
  })
  change('SKILL.md', 'two')
  change('notes.md', null)
  // Does not wait for the end of the save, unlike `save`, which would hang here.
  await act(async () => skill().submit())
  // Back to what the service had: by the end of the save, that is a change.
  change('SKILL.md', 'one')
  arrive()
  await waitFor(() => expect(skill().isBusy).toBe(false))
  // The save carried what stood there at submit: 'two', and no notes. The 'one' typed later
  // differs from that, so it is still unsaved although the page began with it.
  expect(stored).toEqual({ 'SKILL.md': 'two' })
  expect(texts()).toEqual({ 'SKILL.md': 'one' })
  expect(skill().unsavedNames).toEqual(['SKILL.md'])
  await save()
  expect([stored, skill().hasChanges, skill().hasSaved]).toEqual([{ 'SKILL.md': 'one' }, false, true])
})

test('what was saved stays, whatever an older reading brings', async () => {
  const { skill, texts, change } = await open()
  const before = { files: filesOf(stored), editable: true }
  let answer!: (files: typeof before) => void
  // Queued answers: the first waits for `answer`, the second brings the old files at once, and
  // later ones never come. So no fresh reading can cover up a text that was lost.
  vi.mocked(workspaceSkillsApi.getFiles)
    .mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
    .mockResolvedValueOnce(before)
    .mockReturnValue(new Promise(() => {}))
  vi.spyOn(workspaceSkillsApi, 'update').mockResolvedValue({ slug: 'custom/a', name: 'a' })
  // Starts a new reading of the mounted query, which takes the waiting answer. It is released
  // after the save and still says 'one'.
  act(() => void queryClient.invalidateQueries())
  change('SKILL.md', 'two')
  await act(async () => skill().submit())
  await act(async () => answer(before))
  expect(texts()['SKILL.md']).toBe('two')
})

test('what others have saved meanwhile in another file stays', async () => {
  const { change, save } = await open()
  const update = vi.spyOn(workspaceSkillsApi, 'update').mockResolvedValue({ slug: 'custom/a', name: 'a' })
  // Changed after the page has read its files, so the page still knows the old notes. The save has
  // to send the new ones, or it would undo the colleague's work.
  stored = { 'SKILL.md': 'one', 'notes.md': 'their notes' }
  change('SKILL.md', 'mine')
  await save()
  const files = filesOf({ 'SKILL.md': 'mine', 'notes.md': 'their notes' })
  expect(update.mock.calls).toEqual([['custom/a', { files }]])
})

test('unsaved words outlast the page, a late answer and a refused save', async () => {
  const first = await open()
  first.change('SKILL.md', 'mine')
  first.unmount()
  // Empties the cache, so the second `open` has to ask the service again, as after a reload.
  void queryClient.resetQueries()
  stored = { 'SKILL.md': 'one', 'notes.md': 'their notes' }
  const { skill, texts, save } = await open()
  expect(texts()).toEqual({ 'SKILL.md': 'mine', 'notes.md': 'their notes' })
  vi.spyOn(workspaceSkillsApi, 'update').mockRejectedValue(new Error('The service is resting'))
  await save()
  expect([texts()['SKILL.md'], skill().error]).toEqual(['mine', 'The service is resting'])
  // A second refused save must leave the kept draft exactly as the first one left it.
  const kept = JSON.stringify(localStorage)
  await save()
  expect(JSON.stringify(localStorage)).toBe(kept)
  act(() => skill().discard())
  expect(texts()['SKILL.md']).toBe('one')
})

test('what a save has left there without an answer counts as nobody else’s, and a deleted file as theirs', async () => {
  const { skill, change, save } = await open()
  change('SKILL.md', 'mine')
  // The service takes the text, but the page sees a failure. It still believes that 'one' is
  // stored while 'mine' is.
  const update = vi.spyOn(workspaceSkillsApi, 'update').mockImplementationOnce(async () => {
    stored = { ...stored, 'SKILL.md': 'mine' }
    throw new Error('Network error')
  })
  await save()
  change('SKILL.md', 'mine, longer')
  update.mockResolvedValue({ slug: 'custom/a', name: 'a' })
  await save()
  // The 'mine' found there was sent from here, so it is no conflict, and the second call goes out.
  expect([skill().conflicts, update.mock.calls.length]).toEqual([[], 2])
  change('notes.md', 'my notes')
  // The mocked update stores nothing, so the saved text is put in by hand. The notes are left out,
  // which plays their deletion by somebody else.
  stored = { 'SKILL.md': 'mine, longer' }
  await save()
  expect(skill().conflicts).toMatchObject([{ name: 'notes.md', theirs: undefined }])
  act(() => skill().discard())
})

test('names only the files that somebody else has changed too, after a save without an answer', async () => {
  const { skill, change, save } = await open()
  vi.spyOn(workspaceSkillsApi, 'update').mockImplementationOnce(async () => {
    stored = { ...stored, 'SKILL.md': 'mine' }
    throw new Error('Network error')
  })
  change('SKILL.md', 'mine')
  await save()
  change('SKILL.md', 'mine, longer')
  change('notes.md', 'my notes')
  // Two files now differ from what the page first read: one through its own unanswered save, one
  // through a colleague. Just the second may be named.
  stored = { ...stored, 'notes.md': 'their notes' }
  await save()
  expect(skill().conflicts.map(({ name }) => name)).toEqual(['notes.md'])
  act(() => skill().discard())
})

test('an old draft replaces nothing that a colleague has written since, before the user has seen both', async () => {
  const update = vi.spyOn(workspaceSkillsApi, 'update').mockResolvedValue({ slug: 'custom/a', name: 'a' })
  const first = await open()
  first.change('SKILL.md', 'mine')
  first.change('notes.md', null)
  first.unmount()
  void queryClient.resetQueries()
  stored = { 'SKILL.md': 'theirs', 'notes.md': 'their notes' }
  const { skill, texts, save } = await open()
  await save()
  // Nothing is sent while a conflict is undecided, not even the files without one.
  expect(update).not.toHaveBeenCalled()
  expect(skill().conflicts).toMatchObject([
    { name: 'SKILL.md', mine: { content: 'mine' }, theirs: { content: 'theirs' } },
    { name: 'notes.md', mine: undefined, theirs: { content: 'their notes' } },
  ])
  // Both lines use index 0: a decided conflict leaves the list, so the second call meets
  // 'notes.md'. Taking theirs there gives up the deletion.
  act(() => skill().conflicts[0]!.onKeepMine())
  act(() => skill().conflicts[0]!.onTakeTheirs())
  const decided = { 'SKILL.md': 'mine', 'notes.md': 'their notes' }
  expect(texts()).toEqual(decided)
  await save()
  expect(update.mock.calls).toEqual([['custom/a', { files: filesOf(decided) }]])
})

test('the words of a skill that somebody has deleted outlast a reload, and become a new one', async () => {
  const first = await open()
  first.change('notes.md', 'mine')
  first.unmount()
  void queryClient.resetQueries()
  // With a 404 for the reading, the draft is the one source of texts left.
  const read = vi.mocked(workspaceSkillsApi.getFiles).mockRejectedValue(errorFromStatus(404, '', '', null))
  const { skill, texts } = await open()
  await waitFor(() => expect(skill().isGone).toBe(true))
  expect(texts()).toEqual({ 'notes.md': 'mine' })
  expect(showPage(() => useDraftedSkills('W')).value()).toEqual(['custom/a'])
  const added = { slug: 'custom/b', name: 'b' }
  const create = vi.spyOn(workspaceSkillsApi, 'create').mockResolvedValue(added)
  const update = vi.spyOn(workspaceSkillsApi, 'update').mockRejectedValueOnce(new Error('Offline'))
  update.mockResolvedValue(added)
  read.mockResolvedValue({ files: filesOf({ 'SKILL.md': 'new' }), editable: true })
  // The skill is created, but writing its files fails. The next attempt must go on with the skill
  // made before, so `create` is expected once for two calls.
  await expect(skill().addAsNew({ name: 'b' })).rejects.toThrow('Offline')
  await skill().addAsNew({ name: 'b' })
  // The new skill's own root file is kept, and the drafted file is added to it.
  const files = filesOf({ 'SKILL.md': 'new', 'notes.md': 'mine' })
  expect([create.mock.calls, update.mock.lastCall]).toEqual([[[{ name: 'b' }]], ['custom/b', { files }]])
  act(() => skill().discard())
})

test('a skill of which the service answers nothing is no empty one to write into', async () => {
  // Puts the real `getFiles` back, so that the request reaches the played backend. The answer is a
  // success with null as its body, which has to count as a failed load.
  vi.restoreAllMocks()
  playBackend({ 'GET /workspace-skills/custom%2Fa/files': () => Response.json(null) })
  const { value } = showPage(() => useSkillEditing('custom/a'))
  await waitFor(() => expect(value().loadError).not.toBeNull())
  expect(value().data).toBeUndefined()
  // The shared cleanup does not undo stubbed globals, so this test does.
  vi.unstubAllGlobals()
})

test('a new file that is deleted again, or a text typed back, is no change', async () => {
  const { skill, texts, change } = await open()
  // Plain objects inherit a property of this name, so looking up paths in one would find a file
  // that is not there.
  change('constructor', 'new')
  change('constructor', null)
  change('SKILL.md', 'one ')
  expect(skill().unsavedNames).toEqual(['SKILL.md'])
  change('SKILL.md', 'one')
  // An empty new file is a change too: empty text is not the same as no file.
  change('constructor', '')
  expect(skill().unsavedNames).toEqual(['constructor'])
  expect(Object.keys(texts())).toEqual(['SKILL.md', 'constructor', 'notes.md'])
  act(() => skill().discard())
})

// Two dots are refused anywhere, even inside a name. ' SKILL.md' is trimmed before it is compared,
// and 'skill.md' passes because case counts.
test.each([
  [' ', 'Enter a file path'],
  ['/abs.md', 'Invalid path'],
  ['notes..md', 'Invalid path'],
  ['a\\b.md', 'Invalid path'],
  ['a//b.md', 'Invalid path'],
  ['a/', 'Invalid path'],
  [' SKILL.md', 'A file with that path already exists'],
  ['skill.md', undefined],
])('the path %j is answered with %j', (path, fault) =>
  expect(validateNewSkillFilePath(path, [{ path: 'SKILL.md' }])).toBe(fault),
)
