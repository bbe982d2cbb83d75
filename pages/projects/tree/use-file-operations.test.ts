// @vitest-environment happy-dom
import { act, fireEvent, render, renderHook, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { toast } from 'sonner'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { projectsApi } from '@/core/endpoints/projects'
import { forgetFileContent, projectBlobCache, projectFileCacheKey } from '@/files/file-contents'
import { projectView } from '@/workspace/project-view'
import type { FilesInView } from './list-files'
import { downloadProjectFile, useFileOperations } from './use-file-operations'

// The check for taken names reads this listing, so each test starts with an empty project unless
// it mocks another answer.
beforeEach(() => void vi.spyOn(projectsApi, 'getFiles').mockResolvedValue([]))
afterEach(() => void vi.restoreAllMocks())

/**
 * Without a sessionId the hook takes its projectsApi branches, which are mocked here, and without
 * isGitProject an upload gets past its first guard.
 */
const view = { projectId: 'P' } as FilesInView

// The last column is the tab that shows if the user stays on a.txt: the new path after a move, and
// none after a deletion, though other.txt is still open.
test.each([
  ['renamed', (files: ReturnType<typeof useFileOperations>) => files.move('a.txt', 'b.txt'), 'b.txt'],
  ['deleted', (files: ReturnType<typeof useFileOperations>) => files.remove('a.txt'), null],
])('whoever opens another file while theirs is being %s stays there', async (_what, change, next) => {
  // Filled in by wait when the mocked request is made, so answer() does something only once the
  // change has got that far.
  let answer = () => {}
  const wait = () => new Promise((resolve) => (answer = () => resolve(null)))
  vi.spyOn(projectsApi, 'moveEntry').mockImplementation(wait)
  vi.spyOn(projectsApi, 'deleteEntry').mockImplementation(wait)
  const { result } = renderHook(() => useFileOperations(view, vi.fn()), { wrapper: MemoryRouter })
  /** Answers which file shows after the change. */
  const run = async (meanwhile: Parameters<typeof projectView.setState>[0] = {}) => {
    const tabs = [{ filePath: 'a.txt' }, { filePath: 'other.txt' }]
    projectView.setState({ selectedProjectId: 'P', tabs, activeTab: 'a.txt' })
    // The array keeps act from waiting for the change. An async function that returned the bare
    // promise would wait for it, and it can't settle before answer() is called.
    const running = await act(async () => [change(result.current)])
    projectView.setState(meanwhile)
    answer()
    await act(() => Promise.all(running))
    return projectView.getState().activeTab
  }
  expect(await run()).toBe(next)
  expect(await run({ activeTab: 'other.txt' })).toBe('other.txt')
  // That is a file of another project.
  expect(await run({ selectedProjectId: 'Q' })).toBe('a.txt')
})

test('whoever has gone elsewhere learns that their files were not taken', async () => {
  // A promise runs its executor at once, so the next line puts the real reject here before the
  // hook renders.
  let refuse = (_failure: Error) => {}
  vi.spyOn(projectsApi, 'uploadFiles').mockReturnValue(new Promise((_resolve, reject) => (refuse = reject)))
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const tell = vi.spyOn(toast, 'error')
  const { result, unmount } = renderHook(() => useFileOperations(view, vi.fn()), { wrapper: MemoryRouter })
  const running = await act(async () => [result.current.upload([new File(['1'], 'notes.txt')], '')])
  unmount()
  refuse(new Error('No room left'))
  // This resolves although the upload failed: the hook handles the failure and passes no rejection
  // on to its caller.
  await Promise.all(running)
  // The unmounted hook can't show its error state, so a toast tells it: general words as the
  // title, the error's own message below.
  expect(tell.mock.lastCall).toMatchObject(['Failed to upload files', { description: 'No room left' }])
})

test('what was read of a file counts no more when another one takes its place', async () => {
  const key = (path: string) => projectFileCacheKey('P', path)
  // The cache belongs to its module and outlives the test, so the entry is taken out at the end.
  onTestFinished(() => forgetFileContent(key('docs/logo.png')))
  vi.spyOn(projectsApi, 'uploadFiles').mockResolvedValue(null)
  vi.spyOn(projectsApi, 'uploadFromChat').mockResolvedValue(null)
  vi.spyOn(projectsApi, 'moveEntry').mockResolvedValue(null)
  const { result } = renderHook(() => useFileOperations(view, vi.fn()), { wrapper: MemoryRouter })
  const isKnownAfter = async (change: () => Promise<void>) => {
    // Put back before each change, since the one before has removed it. Otherwise the later checks
    // would pass without proving anything.
    projectBlobCache.set(key('docs/logo.png'), new Blob(['old']))
    await act(change)
    return projectBlobCache.has(key('docs/logo.png'))
  }
  const { upload, promote, move } = result.current
  expect(await isKnownAfter(() => upload([new File(['new'], 'logo.png')], 'docs'))).toBe(false)
  expect(await isKnownAfter(() => promote({ s3Key: 'k', filename: 'logo.png' }, 'docs'))).toBe(false)
  // The cached path is the destination of this move, not its source.
  expect(await isKnownAfter(() => move('logo.png', 'docs/logo.png'))).toBe(false)
})

test('takes no place of another file unasked', async () => {
  vi.mocked(projectsApi.getFiles).mockResolvedValue([
    { name: 'docs', type: 'folder', children: [{ name: 'plan.md', type: 'file' }] },
  ])
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const upload = vi.spyOn(projectsApi, 'uploadFiles').mockResolvedValue(null)
  const move = vi.spyOn(projectsApi, 'moveEntry').mockResolvedValue(null)
  const { result } = renderHook(() => useFileOperations(view, vi.fn()), { wrapper: MemoryRouter })
  // In docs the first name is free and the second is taken.
  const files = ['new.md', 'plan.md'].map((name) => new File(['mine'], name))
  const answer = async (name: string) => {
    const uploading = await act(async () => [result.current.upload(files, 'docs')])
    // The hook hands its dialog out as an element, so the test has to draw it, and takes it down
    // before the next round looks for a single alertdialog.
    const { unmount } = render(result.current.question)
    expect(screen.getByRole('alertdialog').textContent).toContain('docs has "plan.md" already.')
    fireEvent.click(screen.getByRole('button', { name }))
    await act(() => Promise.all(uploading))
    unmount()
    return upload.mock.calls.length
  }
  // The count adds up over the rounds: nothing is sent after Cancel, and one call with both files
  // after Replace.
  expect([await answer('Cancel'), await answer('Replace')]).toEqual([0, 1])

  // The root holds only the folder docs, so neither name is taken there and no question comes up.
  await act(() => result.current.upload(files, ''))
  expect([upload.mock.calls.length, result.current.question]).toEqual([2, undefined])
  // A file can't replace a folder, so this ends in an error instead of a question.
  await act(() => result.current.upload([new File([], 'docs')], ''))
  expect(result.current.error).toBe('There is a folder called "docs" already.')
  // The path is checked before the request is made, so moveEntry is not called at all.
  await act(() => result.current.move('plan.md', 'docs/plan.md'))
  expect([result.current.error, move.mock.calls]).toEqual([
    'A file or folder with this name already exists',
    [],
  ])
})

test('a dialog shows no failure of what was done before it', async () => {
  vi.spyOn(projectsApi, 'uploadFiles').mockRejectedValue(new Error('No room left'))
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { result } = renderHook(() => useFileOperations(view, vi.fn()), { wrapper: MemoryRouter })
  await act(() => result.current.upload([new File(['1'], 'notes.txt')], ''))
  expect(result.current.error).toBe('No room left')
  act(() => result.current.openDialog({ type: 'rename', path: 'a.txt', isFolder: false }))
  expect(result.current.error).toBeUndefined()
})

test('whoever waits for a download learns that none comes', async () => {
  vi.spyOn(projectsApi, 'getFileBlob').mockRejectedValue(new Error('Offline'))
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const tell = vi.spyOn(toast, 'error')
  // Awaited without a catch: a failed download is told to the user, and the promise still
  // resolves.
  await downloadProjectFile({ projectId: 'P', filePath: 'a.txt' })
  expect(tell.mock.lastCall).toMatchObject(["Couldn't download the file", { description: 'Offline' }])
})
