// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import {
  ArtifactPanelStore,
  openFileArtifact,
  openProjectInstructionsArtifact,
  openScheduleArtifact,
  selectScheduleRun,
} from '@/chat/place/artifact-panel'
import { type Artifact, ARTIFACT_TYPES } from '@/core/artifacts'
import { projectsApi } from '@/core/endpoints/projects'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useLayoutStore } from '@/workspace/layout-store'
import { showPage } from '@/workspace/testing'
import { projectTextFileCache } from '@/files/file-contents'
import type { CodeDiffViewerProps } from '../editor/code-diff-viewer'
import { ARTIFACT_PANEL_WIDTH_KEY } from './artifacts-panel'
import { ArtifactsPanel } from './artifacts-panel'

// A plain textarea takes the editor's place, so that tests can find text by its displayed value
// and type with a change event.
vi.mock('../editor/code-diff-viewer', () => ({
  CodeDiffViewer: ({ content, readOnly, onChange }: CodeDiffViewerProps) => (
    <textarea value={content} readOnly={readOnly} onChange={({ target }) => onChange?.(target.value)} />
  ),
}))
vi.mock('@/ui/editor/conflict-diff-editor', () => ({ ConflictDiffEditor: () => null }))

/**
 * One spy serves the whole file. It is reset before each test, as the check for exactly one call
 * would otherwise count earlier reads.
 */
const readFile = vi.spyOn(projectsApi, 'getFileContent')
/**
 * The actions are taken once, while the state is read again through getState() wherever a test
 * looks at it.
 */
const { setArtifact, openArtifact, clearArtifacts } = ArtifactPanelStore.getState()

beforeEach(() => {
  // A fixed window width keeps the panel's width from depending on the default of the test
  // environment.
  window.innerWidth = 1440
  readFile.mockReset()
  projectTextFileCache.clear()
  const host = document.body.appendChild(document.createElement('header'))
  useLayoutStore.getState().setPanelHost(host)
})
afterEach(() => {
  // Unmounts first, so that clearing the store does not redraw a panel that is still on the page.
  cleanup()
  clearArtifacts()
  localStorage.clear()
})

/**
 * Given fields, it stores and selects an artifact before rendering. Without them it renders what
 * the store already holds, for tests that fill it through the open functions.
 */
function open(artifact?: Partial<Artifact>) {
  if (artifact) {
    setArtifact({
      id: 'a',
      identifier: 'a',
      type: '',
      title: 'A',
      content: '',
      lastUpdateTime: 1,
      ...artifact,
    })
    openArtifact(artifact.id ?? 'a')
  }
  showPage(() => null, { screen: <ArtifactsPanel projectId="P" /> })
}

it('shows the text of a project file, and waits for one that is still being written', async () => {
  // The first read fails and later ones succeed, so the text can appear only after the retry. The
  // leading slash of the path is gone by the time the file is requested.
  readFile.mockRejectedValueOnce(new Error('File not found')).mockResolvedValue('The plan')
  open({ filePath: '/docs/plan.txt' })
  fireEvent.click(await screen.findByRole('button', { name: 'Retry' }))
  await screen.findByDisplayValue('The plan')
  expect(readFile).toHaveBeenCalledWith('P', 'docs/plan.txt')
})

it('reads a file where its conversation has it, whichever project is selected', async () => {
  readFile.mockResolvedValue('The plan')
  // The artifact carries project Q, which wins over the P that the panel is given.
  openFileArtifact('/docs/plan.txt', 'Q')
  open()
  await screen.findByDisplayValue('The plan')
  expect(readFile).toHaveBeenCalledExactlyOnceWith('Q', 'docs/plan.txt')
})

// In the second row the name promises a text, but the null character in the content makes it count
// as bytes.
it.each<[string, Partial<Artifact>, string]>([
  ['a program', { filePath: 'setup.exe' }, "Preview isn't available for this file type."],
  ['bytes', { filePath: 'notes.txt', content: 'a\0b' }, "Preview isn't available for this file type."],
  ['nothing', {}, 'No content.'],
  ['an image of nothing', { type: 'image/png' }, 'No image content.'],
  [
    'two versions of an image',
    {
      type: ARTIFACT_TYPES.CONFLICT,
      conflictProjectId: 'P',
      conflicts: [{ path: 'a.png', conflictPath: 'b.png', reason: 'binary' }],
    },
    'Binary file — text diff unavailable. Keep the project file, accept the agent version, or rename the incoming copy.',
  ],
])('says so of %s', async (_name, artifact, message) => {
  open(artifact)
  expect(await screen.findByText(message)).toBeTruthy()
})

it('closes tab after tab', () => {
  open({ id: 'a', title: 'One', content: '1' })
  // Stored but not opened, so the second tab appears while the first stays selected.
  act(() =>
    setArtifact({ id: 'b', identifier: 'b', type: '', title: 'Two', content: '2', lastUpdateTime: 1 }),
  )
  // Reads the attribute where the DOM does not offer the ariaSelected property.
  expect(
    screen.getAllByRole('tab').map((tab) => tab.ariaSelected ?? tab.getAttribute('aria-selected')),
  ).toEqual(['true', 'false'])
  fireEvent.click(screen.getByRole('button', { name: 'Close One' }))
  fireEvent.click(screen.getByRole('button', { name: 'Close Two' }))
  screen.getByText('No artifact selected.')
})

// The maximum itself is accepted. A width of 1200 is not cut down to 960 but dropped for the usual
// 560, as is a value that is no number.
it.each([
  ['960', 960],
  ['1200', 560],
  ['wide', 560],
])('a stored width of %s gives %i', (stored, width) => {
  // Has to be stored before the panel renders and reads it.
  localStorage.setItem(ARTIFACT_PANEL_WIDTH_KEY, stored)
  open()
  expect(screen.getByRole('complementary', { name: 'Artifacts' }).style.width).toBe(`${width}px`)
})

it('keeps one tab for a schedule, with the run that was picked', () => {
  // Both spellings lead to the id 'schedule:abc_1', and opening the schedule again must not lose
  // the run picked in between.
  openScheduleArtifact('ABC 1')
  selectScheduleRun('abc 1', 'run')
  openScheduleArtifact('abc 1')
  const { artifacts } = ArtifactPanelStore.getState()
  expect([...artifacts.values()]).toMatchObject([{ id: 'schedule:abc_1', scheduleSelectedRunId: 'run' }])
})

it('keeps what is typed into the instructions while they are being saved', async () => {
  // Filling the cache first gives the panel its stored text at once.
  queryClient.setQueryData(queryKeys.projects.instructions('W', 'P'), 'Old')
  // Holds the resolve function of the pending save, so the test decides when the server answers.
  let answer = (_stored: { instructions: string }) => {}
  const save = vi
    .spyOn(projectsApi, 'setInstructions')
    .mockReturnValue(new Promise((resolve) => (answer = resolve)))
  const read = vi.spyOn(projectsApi, 'getInstructions').mockResolvedValue({ instructions: 'Old' })
  openProjectInstructionsArtifact('P')
  open()
  const field = await screen.findByDisplayValue('Old')
  const type = (text: string) => fireEvent.change(field, { target: { value: text } })
  // The spaces around the text are there to show that it is trimmed before it is sent.
  type('  New ')
  fireEvent.click(screen.getByRole('button', { name: 'Save' }))
  await vi.waitFor(() => expect(save).toHaveBeenCalledWith('P', 'New'))
  type('Newer')
  // From here a read gives the user's own saved text. It must not be taken for a colleague's
  // change, although the draft 'Newer' differs from it and stays unsaved.
  read.mockResolvedValue({ instructions: 'New' })
  await act(async () => answer({ instructions: 'New' }))
  expect(screen.getByRole('textbox')).toHaveProperty('value', 'Newer')
  screen.getByText(/Unsaved/)
  expect(screen.queryByText(/Somebody else/)).toBeNull()
})

it('keeps what is typed into the instructions until it is saved or their tab is closed', async () => {
  // A project of its own, because the test above ends with a draft still unsaved for P.
  const key = queryKeys.projects.instructions('W', 'Q')
  queryClient.setQueryData(key, 'Old')
  const openInstructions = () => act(() => openProjectInstructionsArtifact('Q'))
  open({ content: 'Notes' })
  openInstructions()
  fireEvent.change(await screen.findByDisplayValue('Old'), { target: { value: 'Long words' } })

  // Stands for a colleague's text arriving while a draft is open: the draft stays and only a
  // notice appears.
  act(() => void queryClient.setQueryData(key, 'Of a colleague'))
  expect(screen.getByRole('textbox')).toHaveProperty('value', 'Long words')
  screen.getByText('Somebody else has changed these too.')

  // Switching tabs unmounts the instructions panel. On return the draft comes back from outside
  // the component, and the user now has to choose between the two texts.
  act(() => openArtifact('a'))
  await screen.findByDisplayValue('Notes')
  openInstructions()
  await screen.findByDisplayValue('Long words')
  fireEvent.click(screen.getByRole('button', { name: 'Take theirs' }))
  const field = await screen.findByDisplayValue('Of a colleague')

  fireEvent.change(field, { target: { value: 'Long words' } })
  // The server's text moves on while the panel still knows 'Of a colleague', so the save has to
  // stop and ask instead of overwriting 'Newer ones'.
  let instructions = 'Newer ones'
  vi.spyOn(projectsApi, 'getInstructions').mockImplementation(async () => ({ instructions }))
  vi.spyOn(projectsApi, 'setInstructions').mockImplementation(async (_project, text) => ({
    instructions: (instructions = text),
  }))
  fireEvent.click(screen.getByRole('button', { name: 'Save' }))
  const keepMine = await screen.findByRole('button', { name: 'Keep mine' })
  expect(instructions).toBe('Newer ones')
  fireEvent.click(keepMine)
  await vi.waitFor(() => expect(screen.queryByText(/Unsaved/)).toBeNull())
  expect(instructions).toBe('Long words')

  // Closing the tab discards the draft, unlike switching away from it, so the saved text shows on
  // return.
  fireEvent.change(field, { target: { value: 'More words' } })
  fireEvent.click(screen.getByRole('button', { name: 'Close Instructions' }))
  openInstructions()
  await screen.findByDisplayValue('Long words')
})
