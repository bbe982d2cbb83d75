// @vitest-environment happy-dom
import { act, cleanup, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { workspaceSkillsApi } from '@/core/endpoints/skills'
import { queryClient } from '@/core/query/query-cache'
import { showPage } from '@/workspace/testing'
import { changedSkillFiles, openSkillChanges, validateNewSkillFilePath } from './skill-changes'
import { useSkillEditing } from './use-skill-editing'

/** What the service holds. */
let stored: Record<string, string>
const filesOf = (contents: Record<string, string>) =>
  Object.entries(contents).map(([path, content]) => ({ path, content }))

beforeEach(() => {
  stored = { 'SKILL.md': 'one', 'notes.md': 'notes' }
  vi.spyOn(workspaceSkillsApi, 'getFiles').mockImplementation(async () => ({
    files: filesOf(stored),
    editable: true,
  }))
})
afterEach(() => {
  cleanup()
  void queryClient.resetQueries()
  localStorage.clear()
  vi.restoreAllMocks()
})

async function open() {
  const { value, unmount } = showPage(() => useSkillEditing('custom/a'))
  await waitFor(() => expect(value().files).not.toEqual([]))
  return {
    skill: value,
    texts: () => Object.fromEntries(value().files.map(({ path, content }) => [path, content])),
    change: (path: string, content: string | null) => act(() => value().change(path, content)),
    unmount,
  }
}

test('what is typed while a save runs stays, and is still to be saved', async () => {
  const { skill, texts, change } = await open()
  let arrive = () => {}
  const arrived = new Promise<void>((resolve) => (arrive = resolve))
  vi.spyOn(workspaceSkillsApi, 'update').mockImplementation(async (_slug, changes) => {
    await arrived
    if ('files' in changes)
      stored = Object.fromEntries(changes.files.map(({ path, content }) => [path, content]))
    return { slug: 'custom/a', name: 'a' }
  })
  change('SKILL.md', 'two')
  change('notes.md', null)
  let saving: Promise<void> | undefined
  act(() => void (saving = skill().saveAll()))
  // Back to what the service had: by the end of the save, that is a change.
  change('SKILL.md', 'one')
  arrive()
  await act(() => saving)
  expect(stored).toEqual({ 'SKILL.md': 'two' })
  expect(texts()).toEqual({ 'SKILL.md': 'one' })
  expect([...skill().changedPaths]).toEqual(['SKILL.md'])
  await act(() => skill().saveAll())
  expect([stored, skill().changedPaths.size, skill().save.hasSaved]).toEqual([{ 'SKILL.md': 'one' }, 0, true])
})

test('what was saved stays, whatever an older reading brings', async () => {
  const { skill, texts, change } = await open()
  const before = { files: filesOf(stored), editable: true }
  let answer!: (files: typeof before) => void
  vi.mocked(workspaceSkillsApi.getFiles)
    .mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
    .mockResolvedValueOnce(before)
    .mockReturnValue(new Promise(() => {}))
  vi.spyOn(workspaceSkillsApi, 'update').mockResolvedValue({ slug: 'custom/a', name: 'a' })
  act(() => void queryClient.invalidateQueries())
  change('SKILL.md', 'two')
  await act(async () => void skill().saveAll())
  await act(async () => answer(before))
  expect(texts()['SKILL.md']).toBe('two')
})

test('what others have saved meanwhile in another file stays', async () => {
  const { skill, change } = await open()
  const update = vi.spyOn(workspaceSkillsApi, 'update').mockResolvedValue({ slug: 'custom/a', name: 'a' })
  stored = { 'SKILL.md': 'one', 'notes.md': 'their notes' }
  change('SKILL.md', 'mine')
  await act(() => skill().saveAll())
  const files = filesOf({ 'SKILL.md': 'mine', 'notes.md': 'their notes' })
  expect(update.mock.calls).toEqual([['custom/a', { files }]])
})

test('unsaved words outlast the page, a late answer and a refused save', async () => {
  const first = await open()
  first.change('SKILL.md', 'mine')
  first.unmount()
  void queryClient.resetQueries()
  stored = { 'SKILL.md': 'one', 'notes.md': 'their notes' }
  const { skill, texts } = await open()
  expect(texts()).toEqual({ 'SKILL.md': 'mine', 'notes.md': 'their notes' })
  vi.spyOn(workspaceSkillsApi, 'update').mockRejectedValue(new Error('The service is resting'))
  await act(() => skill().saveAll())
  expect([texts()['SKILL.md'], skill().save.error]).toEqual(['mine', 'The service is resting'])
  act(() => skill().discard())
  expect(texts()['SKILL.md']).toBe('one')
})

test('what a save has left there without an answer counts as nobody else’s, and a deleted file as theirs', async () => {
  const { skill, change } = await open()
  change('SKILL.md', 'mine')
  const update = vi.spyOn(workspaceSkillsApi, 'update').mockImplementationOnce(async () => {
    stored = { ...stored, 'SKILL.md': 'mine' }
    throw new Error('Network error')
  })
  await act(() => skill().saveAll())
  change('SKILL.md', 'mine, longer')
  update.mockResolvedValue({ slug: 'custom/a', name: 'a' })
  await act(() => skill().saveAll())
  expect([skill().conflicts, update.mock.calls.length]).toEqual([[], 2])
  change('notes.md', 'my notes')
  stored = { 'SKILL.md': 'mine, longer' }
  await act(() => skill().saveAll())
  expect(skill().conflicts).toMatchObject([{ path: 'notes.md', theirs: null }])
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
  const { skill, texts } = await open()
  await act(() => skill().saveAll())
  expect(update).not.toHaveBeenCalled()
  expect(skill().conflicts).toMatchObject([
    { path: 'SKILL.md', mine: 'mine', theirs: 'theirs' },
    { path: 'notes.md', mine: null, theirs: 'their notes' },
  ])
  act(() => skill().conflicts[0]!.onKeepMine())
  act(() => skill().conflicts[0]!.onTakeTheirs())
  const decided = { 'SKILL.md': 'mine', 'notes.md': 'their notes' }
  expect(texts()).toEqual(decided)
  await act(() => skill().saveAll())
  expect(update.mock.calls).toEqual([['custom/a', { files: filesOf(decided) }]])
})

test('a skill of which the service answers nothing is no empty one to write into', async () => {
  vi.mocked(workspaceSkillsApi.getFiles).mockResolvedValue(null)
  const { value } = showPage(() => useSkillEditing('custom/a'))
  await waitFor(() => expect(value()).toMatchObject({ isLoading: false, isRead: false }))
})

test('a new file that is deleted again, or a text typed back, is no change', () => {
  const saved = filesOf({ 'SKILL.md': 'one' })
  const changes = new Map([
    ['new.md', { base: null, content: null }],
    ['SKILL.md', { base: 'one', content: 'one' }],
    ['constructor', { base: null, content: '' }],
  ])
  const left = openSkillChanges(changes, saved)
  expect([...left.keys()]).toEqual(['constructor'])
  expect(changedSkillFiles(saved, left).map(({ path }) => path)).toEqual(['SKILL.md', 'constructor'])
})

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
