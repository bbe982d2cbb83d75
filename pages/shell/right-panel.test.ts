/*
 * Checks the order in which choosePanel prefers the panels, and the paths on which some of them
 * can't appear.
 */
import { expect, it } from 'vitest'
import { choosePanel } from './right-panel'

/**
 * Every panel is wanted at once, and the path holds the discussed thread 't', so each test only
 * switches off what it doesn't need.
 */
const all = {
  path: '/p/a/t',
  isBrowserOpen: true,
  isProfileOpen: true,
  discussedThreadId: 't',
  areArtifactsOpen: true,
  hasProject: true,
  isFileOpen: true,
}

it('gives the one place to the first panel that applies', () => {
  const steps = [
    [{}, null],
    [{ isBrowserOpen: false }, 'profile'],
    [{ isProfileOpen: false }, 'discussion'],
    [{ discussedThreadId: 'another' }, 'artifacts'],
    [{ areArtifactsOpen: false }, 'file'],
    [{ isFileOpen: false }, 'project'],
    [{ hasProject: false }, null],
  ] as const
  // The changes add up: each step takes away the winner of the step before, which lets the next in
  // rank through.
  let wishes = all
  for (const [change, panel] of steps) {
    wishes = { ...wishes, ...change }
    expect(choosePanel(wishes)).toBe(panel)
  }
})

it.each(['/p/a/t', '/threads/t', '/topics/t', '/dms/d'])('shows what is handed over in %s', (path) => {
  const wishes = { ...all, path, isBrowserOpen: false, isProfileOpen: false, discussedThreadId: null }
  expect(choosePanel(wishes)).toBe('artifacts')
})

it.each([
  ['no artifacts beside a page without a conversation', { path: '/flows' }],
  ['no project panel beside another page', { path: '/', areArtifactsOpen: false }],
])('shows %s', (_case, change) => {
  // Neither path names a conversation or a project, so the remaining wishes come to nothing.
  expect(choosePanel({ ...all, isBrowserOpen: false, isProfileOpen: false, ...change })).toBeNull()
})
