// @vitest-environment happy-dom
import { render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { useFileConflictStore } from '@/chat/place/conflict-panel'
import { AtomRegistryProvider } from '@/core/atom-registry'
import { errorFromStatus } from '@/core/api/errors'
import { projectsApi } from '@/core/endpoints/projects'
import { ConflictResolver } from './conflict-resolver'
import { MergeConflictList } from './merge-conflict-list'

vi.mock('@/ui/editor/conflict-diff-editor', () => ({
  ConflictDiffEditor: ({ projectText, merged }: { projectText: string; merged: string }) => (
    <output>{`"${projectText}" and "${merged}"`}</output>
  ),
}))

it('merges into a file that the project has deleted, whatever the service says of that', async () => {
  vi.spyOn(projectsApi, 'getFileContent').mockImplementation(async (_project, path) => {
    if (path === 'plan.md') throw errorFromStatus(404, '', path, null)
    return 'Of the agent'
  })
  const conflict = { path: 'plan.md', conflictPath: 'plan.conflict.md' }
  render(<ConflictResolver projectId="P" conflict={conflict} onResolved={() => {}} />)
  expect(await screen.findByText('"" and "Of the agent"')).toBeTruthy()
})

it('asks about no conflict again that was settled while another conversation showed', () => {
  const conflict = { path: 'settled.png', conflictPath: 'settled.conflict.png', reason: 'binary' }
  useFileConflictStore.getState().markResolved(conflict, 'P')
  render(<MergeConflictList projectId="P" conflicts={[conflict]} onResolved={() => {}} />, {
    wrapper: AtomRegistryProvider,
  })
  expect(screen.getByText('All conflicts resolved.')).toBeTruthy()
})
