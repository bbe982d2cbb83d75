// @vitest-environment happy-dom
import { beforeEach, expect, it } from 'vitest'
import { closeFileTab, followMovedFile, forgetDeletedPath, openFile } from './file-tabs'
import {
  changeProjectView,
  EMPTY_PROJECT_VIEW_STATE,
  normalizeProjectViewState,
  projectView,
  setSelectedProjectId,
} from './project-view'

const tab = (filePath: string, sessionId?: string) => ({ filePath, ...(sessionId ? { sessionId } : {}) })

// The store belongs to the module and outlives each test. If 'a' stayed selected, the next
// setSelectedProjectId('a') would do nothing, as it acts on a changed id only.
beforeEach(() => {
  localStorage.clear()
  projectView.setState(projectView.getInitialState(), true)
})

// In the second row the empty path and the 7 are dropped, 'gone' gives way to the first tab's key,
// and 'graph' to 'threads'. In the third, a null activeTab stays null although tabs are open, and
// preferCloud goes where there is no session.
it.each([
  ['nothing', undefined, EMPTY_PROJECT_VIEW_STATE],
  [
    'an active tab that isn’t open',
    { tabs: [tab('a.md'), tab(''), 7], activeTab: 'gone', viewMode: 'raw', panelMode: 'graph' },
    { tabs: [tab('a.md')], activeTab: 'a.md', viewMode: 'raw', panelMode: 'threads' },
  ],
  [
    'no active tab, and a worktree’s name with blanks',
    {
      tabs: [
        { filePath: 'a', sessionId: ' s ', preferCloud: true },
        { filePath: 'b', preferCloud: true },
      ],
      activeTab: null,
      panelMode: 'tools',
    },
    {
      tabs: [{ filePath: 'a', sessionId: 's', preferCloud: true }, tab('b')],
      activeTab: null,
      viewMode: 'rendered',
      panelMode: 'tools',
    },
  ],
])('repairs %s', (_case, stored, shown) => {
  expect(normalizeProjectViewState(stored)).toEqual(shown)
})

// Views are written by changeProjectView, not by switching. The change made under 'b' also shows
// that writing one project's view keeps the stored view of 'a'.
it('shows each project as it was left, whatever has been stored of it', () => {
  setSelectedProjectId('a')
  changeProjectView(openFile('src/app.ts'))
  changeProjectView({ panelMode: 'files' })
  setSelectedProjectId('b')
  expect(projectView.getState()).toMatchObject(EMPTY_PROJECT_VIEW_STATE)
  changeProjectView({ panelMode: 'tools' })
  setSelectedProjectId('a')
  expect(projectView.getState()).toMatchObject({
    activeTab: 'src/app.ts',
    viewMode: 'raw',
    panelMode: 'files',
  })
})

// The key of a tab includes its session, so one path can stand in two tabs. The third call finds
// the tab of session 's' and updates its preferCloud instead of adding another.
it('opens a file once, and a worktree’s file beside it', () => {
  setSelectedProjectId('a')
  changeProjectView(openFile('a.md'))
  changeProjectView(openFile('a.md', { sessionId: 's' }))
  changeProjectView(openFile('a.md', { sessionId: 's', preferCloud: true }))
  expect(projectView.getState()).toMatchObject({
    tabs: [tab('a.md'), { ...tab('a.md', 's'), preferCloud: true }],
    activeTab: 'wt:s::a.md',
    viewMode: 'rendered',
  })
})

/**
 * 'docs-old/c' begins with "docs" but doesn't lie in that folder, so it would expose a bare prefix
 * match. The last tab has the first one's path, in a session.
 */
const open = {
  tabs: [tab('docs/a'), tab('docs/b'), tab('docs-old/c'), tab('docs/a', 's')],
  viewMode: 'raw',
} as const

it.each([
  [
    'closing the active tab shows the next',
    'docs/b',
    closeFileTab('docs/b'),
    'docs/a docs-old/c docs/a',
    'docs-old/c',
  ],
  [
    'closing the last one shows the one before',
    'wt:s::docs/a',
    closeFileTab('wt:s::docs/a'),
    'docs/a docs/b docs-old/c',
    'docs-old/c',
  ],
  [
    'closing another keeps the active one',
    'docs/b',
    closeFileTab('docs/a'),
    'docs/b docs-old/c docs/a',
    'docs/b',
  ],
  [
    'a moved folder takes its tabs along',
    'docs/a',
    followMovedFile('docs', 'x'),
    'x/a x/b docs-old/c docs/a',
    'x/a',
  ],
  [
    'a worktree moves its own files alone',
    'wt:s::docs/a',
    followMovedFile('docs/a', 'x', 's'),
    'docs/a docs/b docs-old/c x',
    'wt:s::x',
  ],
  ['a deleted folder closes what lay in it', 'docs/b', forgetDeletedPath('docs'), 'docs-old/c docs/a', null],
  ['and nothing else', 'docs/b', forgetDeletedPath('docs', 's'), 'docs/a docs/b docs-old/c', 'docs/b'],
])('%s', (_case, activeTab, change, paths, nextActive) => {
  const next = change({ ...open, activeTab })
  expect(next.tabs?.map(({ filePath }) => filePath).join(' ')).toBe(paths)
  // A change that leaves activeTab out keeps the active one, whereas null means that no tab is
  // active. With ?? the null of the deleted folder would pass for 'docs/b'.
  expect(next.activeTab === undefined ? activeTab : next.activeTab).toBe(nextActive)
})
