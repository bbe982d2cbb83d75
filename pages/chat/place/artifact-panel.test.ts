// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { useProfilePopover } from './profile-popover'
import {
  ArtifactPanelStore,
  openCanvasArtifact,
  openPullRequestArtifact,
  openScheduleArtifact,
  setCanvasArtifactTitle,
  updatePrArtifactTitle,
} from './artifact-panel'
import { useDiscussionPanelStore } from './discussion-panel'

/**
 * Reads the state afresh on each call, since a snapshot taken before an action would still hold
 * the old tabs.
 */
const panel = () => ArtifactPanelStore.getState()
/**
 * With the default time and title, adding the same id again is no news to the store and changes
 * nothing.
 */
const add = (id: string, { time = 1, title = id, fromUser = false } = {}) =>
  panel().setArtifact(
    { id, identifier: id, type: 'text/markdown', title, content: '', lastUpdateTime: time },
    { fromUser },
  )
/**
 * Titles come in the insertion order of the Map, so an updated tab keeps its place and one that
 * was closed returns at the end.
 */
const tabs = () => [...panel().artifacts.values()].map(({ title }) => title).join(' ')

// This also lifts the suppression of opening by itself and drops the conversations that were put
// away, but leaves scopeId as it is.
beforeEach(() => panel().clearArtifacts())

it('takes newer versions of an artifact, and those of the same time that differ', () => {
  add('a', { time: 5 })
  add('a', { time: 4, title: 'older' })
  expect(tabs()).toBe('a')
  // The time is equal here, so the different title alone makes this news.
  add('a', { time: 5, title: 'changed' })
  expect(tabs()).toBe('changed')
})

it('shows what the user opens, not what lay over it', () => {
  add('a')
  useDiscussionPanelStore.getState().open('t', 'm')
  // Neither this call nor the next counts as asked, so clearPlaceBeside doesn't run and the
  // discussion stays.
  panel().autoRevealArtifact('a')
  panel().openArtifact('a', { isAsked: false })
  expect(useDiscussionPanelStore.getState().messageId).toBe('m')
  useProfilePopover.getState().openProfile('ann')
  panel().openArtifact('a')
  expect(useDiscussionPanelStore.getState().messageId).toBeNull()
  expect(useProfilePopover.getState().open).toBe(false)
})

// Each row gives the page, the window's width and whether the panel may open by itself.
it.each([
  ['in a panel', '<aside><textarea></textarea></aside>', 1440, false],
  ['beside the place of a panel', '<main><textarea>Words</textarea></main>', 1440, true],
  ['where a panel would cover the page', '<main><textarea>Words</textarea></main>', 500, false],
  ['nothing, where a panel would cover the page', '<main><textarea></textarea></main>', 500, true],
])('leaves an editor that is in use in its place: somebody writes %s', (_case, page, width, opens) => {
  vi.stubGlobal('innerWidth', width)
  document.body.innerHTML = page
  document.querySelector('textarea')!.focus()
  add('a')
  panel().autoRevealArtifact('a')
  // A reveal that was held back leaves its id among the waiting ones. The asked opening below
  // clears that set, though the editor still has the focus.
  expect(panel()).toMatchObject({ panelOpen: opens, waitingArtifactIds: new Set(opens ? [] : ['a']) })
  panel().openArtifact('a')
  expect(panel()).toMatchObject({ panelOpen: true, waitingArtifactIds: new Set() })
  document.body.innerHTML = ''
  vi.unstubAllGlobals()
})

it('brings back what the user closed only when the user asks', () => {
  add('a')
  add('b')
  panel().closeTab('a')
  // Dismissal is checked before the time, so even a newer version stays out.
  add('a', { time: 9 })
  expect(tabs()).toBe('b')
  // Asking lifts the dismissal, which is why `a` can be closed and added again below.
  add('a', { fromUser: true })
  expect(tabs()).toBe('b a')
  panel().closeTab('a', { dismiss: false })
  add('a')
  expect(tabs()).toBe('b a')
})

it('closes with its last tab, and then opens only when asked', () => {
  for (const id of ['a', 'b', 'c']) add(id)
  panel().openArtifact('b')
  // Closing the current tab moves on to its right neighbour, or to the left one if there is none:
  // `b` gives way to `c`, and `c` to `a`.
  panel().closeTab('b')
  expect(panel().currentArtifactId).toBe('c')
  panel().closeTab('c')
  expect(panel()).toMatchObject({ currentArtifactId: 'a', panelOpen: true })
  panel().closeTab('a')
  expect(panel()).toMatchObject({ currentArtifactId: null, panelOpen: false })
  add('d')
  // Closing the last tab has set suppressAutoOpen, so this reveal is used up without opening
  // anything.
  panel().autoRevealArtifact('d')
  expect(panel().panelOpen).toBe(false)
  panel().openArtifact('d')
  expect(panel().panelOpen).toBe(true)
})

it('keeps the tabs of each conversation, and hands them to one made of it', () => {
  panel().switchThread('p:1')
  add('a')
  panel().openArtifact('a')
  panel().switchThread('p:2')
  expect([tabs(), panel().panelOpen]).toEqual(['', false])
  add('b')
  // Nothing is stored under `p:2`: its tabs go on as those of `p:3`, while `p:1` stays put away.
  panel().switchThread('p:3', { carry: true })
  expect(tabs()).toBe('b')
  panel().switchThread('p:1')
  expect([tabs(), panel().panelOpen]).toEqual(['a', true])
  panel().resetForScope('another workspace')
  expect([tabs(), panel().threadKey]).toEqual(['', null])
})

it('opens a schedule once, however its id is written', () => {
  // The id is trimmed, its inner space becomes `_` and its letters small, so ` S 1 ` and `s_1`
  // both lead to `schedule:s_1`. The blank id below ends before a tab is made.
  openScheduleArtifact(' S 1 ')
  panel().closePanel()
  openScheduleArtifact('s_1')
  openScheduleArtifact('  ')
  expect([...panel().artifacts.keys()]).toEqual(['schedule:s_1'])
  expect(panel().panelOpen).toBe(true)
})

it('shows a canvas that an agent made once, and never again when the user has closed it', () => {
  openCanvasArtifact(' C1 ', { title: 'Board', fromUser: false })
  expect(panel()).toMatchObject({ currentArtifactId: 'canvas:c1', panelOpen: true })
  panel().closeTab('canvas:c1')
  openCanvasArtifact('c1', { fromUser: false })
  expect(tabs()).toBe('')
  // The title `Board` went with the closed tab, so the default name is used.
  openCanvasArtifact('c1')
  expect([tabs(), panel().panelOpen]).toEqual(['Canvas', true])
})

it('names what is open by the latest title that is known', () => {
  openCanvasArtifact('c1')
  // Passes no time, so the tab keeps its own and counts as news by its title alone.
  setCanvasArtifactTitle('c1', ' Board ')
  openCanvasArtifact('c1')
  openPullRequestArtifact('p', 's')
  updatePrArtifactTitle('p', 's', 'Fix the build')
  updatePrArtifactTitle('p', 'other', 'Nothing')
  // An open pull request tab only comes to the front; the title given here is used just for a new
  // one.
  openPullRequestArtifact('p', 's', { title: 'Pull request' })
  expect(tabs()).toBe('Board Fix the build')
})
