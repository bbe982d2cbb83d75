// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { useFileConflictStore } from '@/chat/place/conflict-panel'
import { AtomRegistryProvider } from '@/core/atom-registry'
import { errorFromStatus } from '@/core/api/errors'
import { projectsApi } from '@/core/endpoints/projects'
import { ConflictResolver } from './conflict-resolver'
import { MergeConflictList } from './merge-conflict-list'

// Stands in for the editor with plain elements: the output puts both texts in quotes, so that an
// empty one can be matched too, and the textarea hands each change to `onChange` as the editor
// would.
vi.mock('@/ui/editor/conflict-diff-editor', () => ({
  ConflictDiffEditor: ({
    projectText,
    merged,
    onChange,
  }: Record<'projectText' | 'merged', string> & { onChange: (text: string) => void }) => (
    <>
      <output>{`"${projectText}" and "${merged}"`}</output>
      <textarea value={merged} onChange={({ target }) => onChange(target.value)} />
    </>
  ),
}))

afterEach(cleanup)

/** What the store holds, by path. */
const serve = (read: (path: string) => string) => {
  // The project's file is read as a blob and the agent's copy as text, so both calls answer from
  // the same `read`. As the mocks are async, a throw in it becomes a rejected promise.
  vi.spyOn(projectsApi, 'getFileContent').mockImplementation(async (_project, path) => read(path))
  vi.spyOn(projectsApi, 'getFileBlob').mockImplementation(async (_project, path) => new Blob([read(path)]))
}

it('merges into a file that the project has deleted, whatever the service says of that', async () => {
  serve((path) => {
    if (path === 'plan.md') throw errorFromStatus(404, '', path, null)
    return 'Of the agent'
  })
  const conflict = { path: 'plan.md', conflictPath: 'plan.conflict.md' }
  render(<ConflictResolver projectId="P" conflict={conflict} onResolved={() => {}} />, {
    wrapper: MemoryRouter,
  })
  // The missing project file counts as an empty text, and the merge starts from the agent's
  // version.
  expect(await screen.findByText('"" and "Of the agent"')).toBeTruthy()
})

it('keeps what was begun of a result, for the conflict that it was made from', async () => {
  let incoming = 'Of the agent'
  serve((path) => (path === 'plan.md' ? 'Of a colleague' : incoming))
  // Begun results outlive a test, since their store belongs to the module. A conflict path of its
  // own keeps this one away from the other tests.
  const conflict = { path: 'plan.md', conflictPath: 'plan.begun.md' }
  const open = () => {
    // Takes the earlier resolver away first, so that its state is gone and only the store of begun
    // results can bring the text back.
    cleanup()
    render(<ConflictResolver projectId="P" conflict={conflict} onResolved={() => {}} />, {
      wrapper: MemoryRouter,
    })
    return screen.findByRole<HTMLTextAreaElement>('textbox')
  }
  fireEvent.change(await open(), { target: { value: 'Of both' } })
  expect((await open()).value).toBe('Of both')
  // 'Of both' was made from 'Of the agent'. Loading now finds another incoming text under the same
  // path, so the begun result is dropped and the new text shown.
  incoming = 'Of the next conflict'
  expect((await open()).value).toBe(incoming)
})

it.each([
  ['Save result', undefined],
  ['Accept incoming', undefined],
  ['Accept incoming', 'binary'],
])('puts nothing in the place of a project file that it hasn’t shown: %s, %s', async (name, reason) => {
  // The project's file as stored: reads answer it and an upload replaces it.
  let text = 'Of a colleague'
  serve((path) => (path === 'plan.md' ? text : 'Of the agent'))
  vi.spyOn(projectsApi, 'uploadFiles').mockImplementation(async (_project, [file]) => {
    text = await file!.text()
  })
  vi.spyOn(projectsApi, 'deleteEntry').mockResolvedValue(undefined)
  vi.spyOn(projectsApi, 'recordFileConflictResolution').mockResolvedValue(undefined)
  const conflict = { path: 'plan.md', conflictPath: 'plan.conflict.md', ...(reason && { reason }) }
  const onResolved = vi.fn<() => void>()
  const message = { messageId: 'm', sessionId: 's' }
  render(<ConflictResolver projectId="P" conflict={conflict} onResolved={onResolved} {...message} />, {
    wrapper: MemoryRouter,
  })
  const save = async () => {
    const button = await screen.findByRole<HTMLButtonElement>('button', { name })
    // Accepting stays disabled until the texts are loaded, and a click before that would do
    // nothing.
    await vi.waitFor(() => expect(button.disabled).toBe(false))
    fireEvent.click(button)
  }
  // Nobody has changed the file since it was shown, so one click is enough.
  await save()
  await vi.waitFor(() => expect(onResolved).toHaveBeenCalledOnce())
  expect(text).toBe('Of the agent')
  cleanup()

  text = 'Of a colleague'
  render(<ConflictResolver projectId="P" conflict={conflict} onResolved={onResolved} {...message} />, {
    wrapper: MemoryRouter,
  })
  // The resolver must have read the old text before it changes. Otherwise 'Newer' would be what it
  // has shown, and the next click would rightly write. A binary file draws no text to wait for.
  if (!reason) await screen.findByText('"Of a colleague" and "Of the agent"')
  await vi.waitFor(() => expect(projectsApi.getFileBlob).toHaveResolved())
  text = 'Newer'
  await save()
  await screen.findByText(/^Somebody else has changed the project file/)
  if (!reason) await screen.findByText('"Newer" and "Of the agent"')
  // The refused click has written nothing, and the one call of `onResolved` is still that of the
  // first round.
  expect([text, onResolved.mock.calls.length]).toEqual(['Newer', 1])
  // The refusal also made the resolver load the file again. 'Newer' is now what was shown, so the
  // same click goes through.
  await save()
  await vi.waitFor(() => expect(text).toBe('Of the agent'))
})

it('asks about no conflict again that was settled while another conversation showed', () => {
  const conflict = { path: 'settled.png', conflictPath: 'settled.conflict.png', reason: 'binary' }
  // The list below still gets the conflict as reported, and has to leave it out because of the
  // store alone.
  useFileConflictStore.getState().markResolved(conflict, 'P')
  render(<MergeConflictList projectId="P" conflicts={[conflict]} onResolved={() => {}} />, {
    wrapper: AtomRegistryProvider,
  })
  expect(screen.getByText('All conflicts resolved.')).toBeTruthy()
})
