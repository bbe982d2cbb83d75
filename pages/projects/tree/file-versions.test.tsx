// @vitest-environment happy-dom
import { cleanup, fireEvent, screen, within } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { queryClient } from '@/core/query/query-cache'
import { playBackend, showPage, toldWindows } from '@/workspace/testing'
import { FileVersionHistoryDialog } from './file-versions'

// The query cache outlives a rendered page, so the versions left in it could otherwise turn up in
// a later test.
afterEach(() => {
  cleanup()
  queryClient.removeQueries()
})

it('shows a restored version as the current one, and says so to every window', async () => {
  // The backend's answers are worked out from this list at each request, so adding to it changes
  // what the next fetch returns.
  const ids = ['new', 'old']
  const { written } = playBackend({
    'GET /projects/P/files/entry/versions?path=plan.md': () => ({
      versions: ids.map((id, place) => ({
        id,
        versionId: id,
        createdAt: '2026-09-15T09:00:00Z',
        sizeBytes: ids.length - place,
      })),
    }),
    'POST /projects/P/files/entry/restore': () => {
      ids.unshift('restored')
      return {}
    },
  })
  showPage(() => null, {
    screen: <FileVersionHistoryDialog projectId="P" filePath="plan.md" onClose={() => {}} />,
  })
  const [, old] = await screen.findAllByRole('listitem')
  fireEvent.click(within(old!).getByRole('button', { name: 'Restore' }))
  // Sizes count down from the number of versions: first 2 B and 1 B, then 3 B, 2 B and 1 B. This
  // text can appear only after the list was fetched again.
  await screen.findByText('3 B')
  expect(written()).toEqual(['POST /projects/P/files/entry/restore {"versionId":"old"}'])
  expect(toldWindows()).toContain('versions')
})
