// @vitest-environment happy-dom
import { cleanup, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { reloadProjectFilesSilently } from '@/chat/place/selected-project-files'
import { projectTextFileCache } from '@/files/file-contents'
import { playBackend, showPage } from '@/workspace/testing'
import { ProjectTextFileEditor } from './project-text-file-editor'

afterEach(() => {
  cleanup()
  // A new TextFile starts from this cache, so a text left in it would show before the backend has
  // answered.
  projectTextFileCache.clear()
})

it('shows the new text of a file that a revert, a push or a command has changed', async () => {
  let held = 'Before'
  playBackend({ 'GET /projects/P/files/plan.md': () => new Response(held) })
  showPage(() => null, {
    screen: <ProjectTextFileEditor file={{ projectId: 'P', filePath: 'plan.md' }} />,
  })
  await screen.findByText('Before')
  // The route reads `held` at each request, so the next read gets the new text while the editor
  // stays mounted.
  held = 'After'
  reloadProjectFilesSilently()
  expect(await screen.findByText('After')).toBeTruthy()
})
