// @vitest-environment happy-dom
import { beforeEach, expect, it } from 'vitest'
import { ArtifactPanelStore } from './artifact-panel'
import { useFileConflictStore } from './conflict-panel'

/**
 * Path and copy together tell conflicts apart, so two copies beside one file count as two.
 */
const conflict = (path: string, copy = 'copy') => ({ path, conflictPath: copy })
const store = () => useFileConflictStore.getState()
const tabs = () =>
  [...ArtifactPanelStore.getState().artifacts.values()].map(({ id, title }) => `${id}: ${title}`)

beforeEach(() => {
  ArtifactPanelStore.getState().clearArtifacts()
  // Settled keys live in a store of their own, which clearArtifacts doesn't touch. Left over, they
  // would hide the same conflicts in a later test.
  useFileConflictStore.setState({ resolvedKeys: [], refreshNonce: 0 })
})

it('shows the open conflicts of a project in one tab, until the last is settled', () => {
  const settled = { ...conflict('c'), resolution: { action: 'keep' as const } }
  const conflicts = [conflict('a'), conflict('a', 'other copy'), settled]
  store().openConflicts({ projectId: 'My  Project', conflicts })
  expect(tabs()).toEqual(['conflict-batch:my_project: Merge conflicts (2)'])

  store().markResolved(conflict('a'), 'My  Project')
  // Settling a conflict twice keeps its key once, but the nonce rises each time, hence 2 below.
  store().markResolved(conflict('a'), 'My  Project')
  expect(tabs()).toEqual(['conflict-batch:my_project: Merge conflicts (1)'])
  expect(store()).toMatchObject({ resolvedKeys: ['\0a\0copy'], refreshNonce: 2 })

  store().markResolved(conflict('a', 'other copy'), 'My  Project')
  expect(tabs()).toEqual([])
  // Both keys are remembered and `c` came settled, so nothing is left to open. The new conflict
  // `b` then gets a tab that counts only itself.
  store().openConflicts({ projectId: 'My  Project', conflicts })
  expect(tabs()).toEqual([])
  store().openConflicts({ projectId: 'My  Project', conflicts: [conflict('b')] })
  expect(tabs()).toEqual(['conflict-batch:my_project: Merge conflicts (1)'])
})
